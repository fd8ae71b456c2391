/*
 * Keeps a list of the presets found on disk, with a JSON copy that saves opening the presets
 * again. The way in is refresh: it compares the times of the folders with that of the copy, loads
 * the copy if it is newer and usable, and otherwise reads the folders and writes a new one. Both
 * ways leave the list sorted by name. The copy is checked for size, encoding, depth and paths
 * before its entries are taken over.
 */
#include "gui/preset_cache.h"

#include "engine/dsp/files.h"
#include "engine/dsp/foreign_text.h"
#include "engine/dsp/paths.h"

#include <algorithm>

namespace tovex {
namespace {

namespace fs = std::filesystem;

/// The parser calls itself for every level; our file has two.
bool isFlat(std::string_view json) noexcept {
    // An array of objects reaches depth 2. The fifth bracket open at once, as in [[[[[, ends the
    // scan before the recursive parser sees the text.
    constexpr int deepest = 4;
    int depth = 0;
    bool isText = false;
    for (std::size_t i = 0; i < json.size(); ++i) {
        const char c = json[i];
        // The character after a backslash is skipped, so that an escaped quote doesn't end the
        // text and brackets within texts stay uncounted.
        if (isText && c == '\\')
            ++i;
        else if (c == '"')
            isText = !isText;
        else if (!isText && (c == '[' || c == '{') && ++depth > deepest)
            return false;
        else if (!isText && (c == ']' || c == '}'))
            --depth;
    }
    return true;
}

juce::var toVar(const PresetInfo& preset) {
    auto* const object = new juce::DynamicObject;
    object->setProperty("name", preset.name);
    object->setProperty("rank", preset.rank);
    object->setProperty("path", preset.path);
    return object;
}

PresetInfo parsePresetMetadata(const juce::File& file) {
    // A file without a trailer still gets an entry: Unknown, in group F with neither flag set.
    const auto trailer = PresetTrailer::readFrom(file);
    return { trailer ? trailer->name : "Unknown", trailer && trailer->marks ? trailer->marks->tag() : "F00",
             file.getFullPathName() };
}

bool isInit(const juce::File& file) {
    return file.getFileNameWithoutExtension().equalsIgnoreCase("INIT");
}

}  // namespace

PresetCacheManager::PresetCacheManager()
    : cacheFile(Paths::get(Folder::preferences).getChildFile("presets_cache.json")),
      presetsRoot(Paths::get(Folder::presets)) {}

void PresetCacheManager::sortPresetsByName() {
    std::ranges::sort(presets, [](const PresetInfo& a, const PresetInfo& b) {
        const int order = a.name.compareIgnoreCase(b.name);
        return order != 0 ? order < 0 : a.path < b.path;
    });
}

bool PresetCacheManager::loadCache() {
    constexpr juce::int64 longestFile = 64 << 20;
    juce::MemoryBlock data;
    if (!cacheFile.existsAsFile() || cacheFile.getSize() > longestFile || !cacheFile.loadFileAsData(data)) return false;
    const std::string_view text(static_cast<const char*>(data.getData()), data.getSize());
    // Both checks must precede the parse: fromUTF8 needs valid bytes, and the depth has to be
    // known before the parser recurses.
    if (!isUtf8(text) || !isFlat(text)) return false;
    juce::var document;
    const bool isParsed =
        juce::JSON::parse(juce::String::fromUTF8(text.data(), static_cast<int>(text.size())), document).wasOk();
    const auto* const entries = isParsed ? document.getArray() : nullptr;
    if (entries == nullptr) return false;

    PresetList read;
    for (const juce::var& entry : *entries) {
        read.push_back({ entry["name"].toString(), entry["rank"].toString(), entry["path"].toString() });
        const auto& path = read.back().path;
        // One path outside the presets folder rejects the whole file. The old list is still intact
        // then, since the entries went into a list of their own.
        if (!juce::File::isAbsolutePath(path) || !juce::File(path).isAChildOf(presetsRoot)) return false;
    }
    presets = std::move(read);
    sortPresetsByName();
    return true;
}

bool PresetCacheManager::isOutdated() const {
    std::error_code error;
    const auto made = fs::last_write_time(nativePath(cacheFile), error);
    if (error) return true;
    return std::ranges::any_of(listFolders(presetsRoot), [&](const juce::File& folder) {
        std::error_code gone;
        // Equal times count as outdated, and so does a folder whose time can't be read.
        return fs::last_write_time(nativePath(folder), gone) >= made || gone;
    });
}

void PresetCacheManager::rebuildCacheFromDisk() {
    // What changes while we read must count as newer than the file. Clocks of disks are coarse, up to two seconds.
    const auto asOf = fs::file_time_type::clock::now() - std::chrono::seconds(2);
    presets.clear();
    const auto files = listFiles(presetsRoot, ".txt");
    // One INIT is enough, and it is the user's own that counts.
    const auto isBetterInit = [&](const juce::File& a, const juce::File& b) {
        const auto rank = [&](const juce::File& file) {
            return isInit(file) ? file.getParentDirectory() == presetsRoot ? 2 : 1 : 0;
        };
        return rank(a) < rank(b);
    };
    // An INIT directly in the root ranks 2, one deeper 1, other files 0. Without any INIT the
    // maximum is some other file, hence the second test.
    const auto init = std::ranges::max_element(files, isBetterInit);
    if (init != files.end() && isInit(*init)) presets.push_back(parsePresetMetadata(*init));
    for (const auto& file : files)
        if (!isInit(file)) presets.push_back(parsePresetMetadata(file));

    juce::var list{ juce::Array<juce::var>() };
    for (const PresetInfo& preset : presets) list.append(toVar(preset));
    if (replaceFile(cacheFile, juce::JSON::toString(list))) {
        std::error_code ignored;
        fs::last_write_time(nativePath(cacheFile), asOf, ignored);
    }
    sortPresetsByName();
}

void PresetCacheManager::refresh() {
    if (isOutdated() || !loadCache()) rebuildCacheFromDisk();
}

}  // namespace tovex
