/*
 * Keeps the list of presets and its JSON copy on disk in step with the preset folders. In refresh,
 * the times of the folders are compared first, then the copy is read by ListReader and its paths
 * are checked, and finally its names are compared with the files found. If one of these steps
 * fails, the folders are read anew and the copy is rewritten. Whether loaded or rebuilt, the list
 * ends up sorted by file name.
 */
#include "gui/presets/preset_cache.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace tovex {
namespace {

namespace fs = std::filesystem;

constexpr const char* extension = ".txt";

/// Reads the file of the list: an array of objects whose values are texts. Anything else isn't ours, and the list is
/// built again. JUCE 7's own parser breaks emoji in the names that JUCE itself has written, and recurses for every
/// level that a damaged file opens.
class ListReader {
public:
    // Keeps a view, so the text must outlive the reader.
    explicit ListReader(std::string_view json) noexcept : rest(json) {}

    /// False when the file can't be read.
    bool read(PresetList& presets) {
        if (!take('[')) return false;
        // A comma is needed before each entry but the first. An empty array is valid, while a
        // comma before the closing bracket fails, as readPreset then finds no brace. On failure
        // the list keeps what was read so far, so callers should pass one they can throw away.
        for (bool isFirst = true; !take(']'); isFirst = false)
            if ((!isFirst && !take(',')) || !readPreset(presets.emplace_back())) return false;
        return true;
    }

private:
    bool readPreset(PresetInfo& preset) {
        if (!take('{')) return false;
        juce::String other;
        for (bool isFirst = true; !take('}'); isFirst = false) {
            if ((!isFirst && !take(',')) || !readText() || !take(':')) return false;
            // The target has to be picked before the next readText, which overwrites the key in
            // text with the value. Unknown keys are read into other and dropped; keys that are
            // missing leave their field empty.
            juce::String& value = text == "name"   ? preset.name
                                  : text == "rank" ? preset.rank
                                  : text == "path" ? preset.path
                                                   : other;
            if (!readText()) return false;
            value = juce::String::fromUTF8(text.data(), static_cast<int>(text.size()));
        }
        return true;
    }

    bool take(char wanted) noexcept {
        // Spaces are consumed even if the wanted character doesn't follow. That does no harm to
        // the next attempt, which would skip them as well.
        const auto isSpace = [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
        while (!rest.empty() && isSpace(rest.front())) rest.remove_prefix(1);
        if (!rest.starts_with(wanted)) return false;
        rest.remove_prefix(1);
        return true;
    }

    bool readText() {
        text.clear();
        if (!take('"')) return false;
        for (;;) {
            // Copies whole runs up to the next quote or backslash, so plain UTF-8 passes through
            // unchanged.
            const auto end = std::ranges::find_if(rest, [](char c) { return c == '"' || c == '\\'; });
            text.append(rest.begin(), end);
            rest.remove_prefix(static_cast<std::size_t>(end - rest.begin()));
            // A closing quote may be the last character, but a backslash needs one more, because
            // readEscape takes it without asking. An empty rest means that the text was never
            // closed.
            if (rest.size() < 2 && !rest.starts_with('"')) return false;
            const char found = rest.front();
            rest.remove_prefix(1);
            if (found == '"') return true;
            if (!readEscape()) return false;
        }
    }

    bool readEscape() {
        // The two strings run in parallel: the place of a code in the first is the place of its
        // character in the second.
        constexpr std::string_view codes = "\"\\/bfnrt", characters = "\"\\/\b\f\n\r\t";
        const char code = rest.front();
        rest.remove_prefix(1);
        if (const auto place = codes.find(code); place != std::string_view::npos)
            return text += characters[place], true;
        // An unknown code gives 0, which is refused below like missing digits and the character
        // zero.
        std::uint32_t character = code == 'u' ? readUnit() : 0;
        constexpr std::uint32_t firstHigh = 0xD800, firstLow = 0xDC00, afterLow = 0xE000;
        // Characters above FFFF come as two units. For D83D and DE00 the sum is 10000 + (3D << 10)
        // + 200 = 1F600, in hexadecimal. A second unit outside the low range gives 0.
        if (character >= firstHigh && character < firstLow && rest.starts_with("\\u")) {
            rest.remove_prefix(2);
            const std::uint32_t low = readUnit();
            character =
                low >= firstLow && low < afterLow ? 0x10000 + ((character - firstHigh) << 10) + (low - firstLow) : 0;
        }
        // Half a pair left alone isn't a character and can't be written as UTF-8.
        if (character == 0 || (character >= firstHigh && character < afterLow)) return false;
        // Up to four bytes of UTF-8 and the zero that ends them for the append.
        char bytes[5] = {};
        juce::CharPointer_UTF8(bytes).write(static_cast<juce::juce_wchar>(character));
        text += bytes;
        return true;
    }

    /// Four hexadecimal digits; 0 if they are missing.
    std::uint32_t readUnit() noexcept {
        constexpr std::size_t digits = 4;
        std::uint32_t unit = 0;
        if (rest.size() < digits) return 0;
        const char* const end = rest.data() + digits;
        // from_chars also stops early at a character that is no digit, so the end pointer has to
        // prove that four were read.
        const bool isRead = std::from_chars(rest.data(), end, unit, 16).ptr == end;
        rest.remove_prefix(digits);
        return isRead ? unit : 0;
    }

    std::string_view rest;
    // The last text read, with escapes resolved. Keys and values share it.
    std::string text;
};

juce::var toVar(const PresetInfo& preset) {
    auto* const object = new juce::DynamicObject;
    object->setProperty("name", preset.name);
    object->setProperty("rank", preset.rank);
    object->setProperty("path", preset.path);
    return object;
}

PresetInfo parsePresetMetadata(const juce::File& file) {
    const auto trailer = PresetTrailer::readFrom(file);
    // The rank falls back to group F without flags, so that a file with no readable trailer still
    // appears in the list.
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

/// By the names of the files, which are what the player sees. The stored name can be older.
void PresetCacheManager::sortPresetsByName() {
    // Each name is folded once, not in every comparison.
    std::vector<std::pair<juce::String, PresetInfo>> folded;
    folded.reserve(presets.size());
    for (PresetInfo& preset : presets) {
        // A path ending in Stage/haze.txt is sorted as HAZE; its folder matters just for equal
        // names.
        const auto file = preset.path.fromLastOccurrenceOf(juce::File::getSeparatorString(), false, false);
        folded.emplace_back(file.upToLastOccurrenceOf(".", false, false).toUpperCase(), std::move(preset));
    }
    std::ranges::sort(folded, [](const auto& a, const auto& b) {
        // Comparing bytes of UTF-8 gives the order of the code points. The path decides between
        // equal names, so the order doesn't depend on how the files were found.
        const int order = std::strcmp(a.first.toRawUTF8(), b.first.toRawUTF8());
        return order != 0 ? order < 0 : a.second.path < b.second.path;
    });
    // The entries were moved out of presets above. The vector has kept its size, so they can be
    // moved back in place.
    std::ranges::transform(folded, presets.begin(), [](auto& entry) { return std::move(entry.second); });
}

bool PresetCacheManager::loadCache() {
    constexpr juce::int64 longestFile = 64 << 20;
    juce::MemoryBlock data;
    if (!readFile(cacheFile, data, longestFile)) return false;
    const std::string_view text(static_cast<const char*>(data.getData()), data.getSize());
    PresetList read;
    if (!isUtf8(text) || !ListReader(text).read(read)) return false;
    const juce::String separator = juce::File::getSeparatorString();
    // The separator at the end keeps a neighbouring folder whose name merely begins like the
    // root's from passing. The second text finds paths that start below the root but climb out of
    // it again.
    const std::string root = (presetsRoot.getFullPathName() + separator).toStdString(),
                      up = (separator + ".." + separator).toStdString();
    const auto isPreset = [&](const PresetInfo& preset) {
        const std::string_view path = preset.path.toRawUTF8();
        // The last test refuses a file that has an ending but no name. These are comparisons of
        // text, with no access to the disk.
        return path.starts_with(root) && path.find(up) == std::string_view::npos &&
               preset.path.endsWithIgnoreCase(extension) && !preset.path.endsWithIgnoreCase(separator + extension);
    };
    // A single bad entry discards the file as a whole, and presets still holds its former content.
    if (!std::ranges::all_of(read, isPreset)) return false;
    presets = std::move(read);
    sortPresetsByName();
    return true;
}

bool PresetCacheManager::isOutdated() const {
    std::error_code error;
    const auto made = fs::last_write_time(nativePath(cacheFile), error);
    // A copy dated in the future would look newer than folders that change after it.
    if (error || made > fs::file_time_type::clock::now()) return true;  // the clock has been set back since
    return std::ranges::any_of(listFolders(presetsRoot), [&](const juce::File& folder) {
        std::error_code gone;
        return fs::last_write_time(nativePath(folder), gone) >= made || gone;
    });
}

// Catches files that came or went without the time of a folder showing it. It reads presets, so
// loadCache must have succeeded before.
bool PresetCacheManager::namesAllFiles() const {
    std::vector<juce::String> named, found;  // without INIT, of which the list has only one
    for (const PresetInfo& preset : presets)
        if (!isInit(juce::File(preset.path))) named.push_back(preset.path);
    for (const auto& file : listFiles(presetsRoot, extension))
        if (!isInit(file)) found.push_back(file.getFullPathName());
    std::ranges::sort(named);
    // Just one side is sorted here: the comparison counts on listFiles giving its paths in
    // ascending order. Otherwise the lists would differ and lead to a rebuild.
    return named == found;
}

void PresetCacheManager::rebuildCacheFromDisk() {
    // What changes while we read must count as newer than the file. Times on disks are coarse, up to two seconds.
    const auto asOf = fs::file_time_type::clock::now() - std::chrono::seconds(2);
    presets.clear();
    const auto files = listFiles(presetsRoot, extension);
    // One INIT is enough, and the user's own takes precedence.
    const auto isBetterInit = [&](const juce::File& a, const juce::File& b) {
        const auto rank = [&](const juce::File& file) {
            return isInit(file) ? file.getParentDirectory() == presetsRoot ? 2 : 1 : 0;
        };
        return rank(a) < rank(b);
    };
    const auto init = std::ranges::max_element(files, isBetterInit);
    // The best file is an INIT only if there is one; in a folder without any, the maximum is an
    // ordinary preset, which the loop below adds.
    if (init != files.end() && isInit(*init)) presets.push_back(parsePresetMetadata(*init));
    for (const auto& file : files)
        if (!isInit(file)) presets.push_back(parsePresetMetadata(file));

    juce::var list{ juce::Array<juce::var>() };
    for (const PresetInfo& preset : presets) list.append(toVar(preset));
    // If writing fails, the list in memory is still complete, and the copy's time isn't touched.
    // The order within the file doesn't matter, as loadCache sorts after reading.
    if (replaceFile(cacheFile, juce::JSON::toString(list))) {
        std::error_code ignored;
        fs::last_write_time(nativePath(cacheFile), asOf, ignored);
    }
    sortPresetsByName();
}

void PresetCacheManager::refresh() {
    // The order counts: the times are the cheapest test, and namesAllFiles needs the list that
    // loadCache has just filled.
    if (isOutdated() || !loadCache() || !namesAllFiles()) rebuildCacheFromDisk();
}

}  // namespace tovex
