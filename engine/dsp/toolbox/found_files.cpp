/*
 * Finds and reads files in folders whose content nobody has checked, and treats what can't be read
 * as absent instead of reporting it. `listFiles` and `listFolders` share one walk through all
 * subfolders, while `entriesOf` looks at a single level and supplies the candidates for
 * `abandonedFiles`. Paths from the disk become juce::File objects through `readableFile`. Reading
 * goes from `readText` through `readFile` to `openFile`, which decides what counts as a file.
 */
#include "engine/dsp/toolbox/found_files.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"

#include <algorithm>
#include <set>

namespace tovex {
namespace {

namespace fs = std::filesystem;

/// No file where the path isn't valid text.
juce::File readableFile(const fs::path& path) {
    try {
        const std::u8string text = path.u8string();
        const std::string_view bytes(reinterpret_cast<const char*>(text.data()), text.size());
        // Outside Windows a name can be any bytes and arrives here unchanged, so it is checked
        // before a juce::String is made of it.
        if (isUtf8(bytes)) return juce::File(juce::String::fromUTF8(bytes.data(), static_cast<int>(bytes.size())));
    } catch (const std::exception&) {  // Windows allows names that have no UTF-8
    }
    return {};
}

/// Whether a folder lies somewhere inside another one. Both without links.
bool isInside(const fs::path& path, const fs::path& folder) {
    // Compares whole parts of the paths, so "/a/bc" isn't inside "/a/b". A folder also counts as
    // inside itself.
    return std::ranges::mismatch(path, folder).in2 == folder.end();
}

/// Enters every folder once, however links lead. Links are followed last: their target may itself be in this folder.
/// One that leads back to a folder around this one would lead to the whole disk.
template <typename Enter, typename Visit>
void walk(const fs::path& top, Enter enter, Visit visit) {
    std::set<fs::path> entered;
    std::vector<fs::path> folders{ top }, links;
    std::error_code error;
    const fs::path realTop = fs::canonical(top, error);
    while (!folders.empty() || !links.empty()) {
        // Folders found behind a link go back into `folders` and are finished before the next link
        // is taken.
        const bool isLink = folders.empty();
        auto& next = isLink ? links : folders;
        const fs::path current = std::move(next.back());
        next.pop_back();
        fs::path real = fs::canonical(current, error);
        if (std::error_code gone; error && fs::is_directory(current, gone)) {  // MinGW's fails on network drives
            real = current;
            error.clear();
        }
        // From "/music/packs", a link to "/music" is skipped here. The insertion comes last, so
        // that a skipped link doesn't mark its target as entered. Callers get `current`, the path
        // as it was reached, while `real` serves to recognise folders.
        if (error || (isLink && isInside(realTop, real)) || !entered.insert(real).second) continue;
        enter(current);
        // An error ends the listing of this folder alone: the next round's `canonical` sets
        // `error` anew.
        for (fs::directory_iterator entry(current, error), end; !error && entry != end; entry.increment(error)) {
            std::error_code gone;
            // This follows links, so a link to a folder is put aside for later. A broken link
            // isn't a directory and goes to `visit`.
            if (entry->is_directory(gone))
                (entry->is_symlink(gone) ? links : folders).push_back(entry->path());
            else
                visit(*entry);
        }
    }
}

std::vector<juce::File> sorted(std::vector<juce::File> files) {
    // Directories are listed in no particular order; sorting makes the result repeatable.
    std::ranges::sort(files, {}, [](const juce::File& file) -> const juce::String& { return file.getFullPathName(); });
    return files;
}

}  // namespace

std::unique_ptr<juce::FileInputStream> openFile(const juce::File& file) {
    std::error_code error;
    // Opening a pipe could wait for a writer without end, and a device has no useful length.
    if (!std::filesystem::is_regular_file(nativePath(file), error)) return nullptr;
    auto stream = std::make_unique<juce::FileInputStream>(file);
    return stream->openedOk() ? std::move(stream) : nullptr;
}

bool readFile(const juce::File& file, juce::MemoryBlock& content, juce::int64 longestBytes) {
    const auto stream = openFile(file);
    // The -1 stands for a file that couldn't be opened and fails the range check, so the null
    // stream isn't used. The limit is applied before memory is taken, and a file that shrinks
    // meanwhile fails the comparison of lengths.
    const juce::int64 bytes = stream != nullptr ? stream->getTotalLength() : -1;
    content.reset();
    return bytes >= 0 && bytes <= longestBytes &&
           stream->readIntoMemoryBlock(content, static_cast<juce::pointer_sized_int>(bytes)) ==
               static_cast<std::size_t>(bytes);
}

// An empty result may mean an empty file as well as one that is missing or too long.
juce::String readText(const juce::File& file, juce::int64 longestBytes) {
    juce::MemoryBlock content;
    if (!readFile(file, content, longestBytes)) return {};
    return juce::String::createStringFromData(content.getData(), static_cast<int>(content.getSize()));
}

std::vector<juce::File> listFiles(const juce::File& folder, std::string_view extension) {
    std::vector<juce::File> files;
    const juce::String ending(extension.data(), extension.size());
    walk(
        nativePath(folder), [](const fs::path&) {},
        [&](const fs::directory_entry& entry) {
            std::error_code gone;
            const auto file = readableFile(entry.path());
            // The name is compared first, which may spare a question to the disk. The second test
            // drops broken links and devices.
            if (file.hasFileExtension(ending) && entry.is_regular_file(gone)) files.push_back(file);
        });
    return sorted(std::move(files));
}

std::vector<juce::File> listFolders(const juce::File& folder) {
    std::vector<juce::File> folders;
    walk(
        nativePath(folder),
        [&](const fs::path& path) {
            // The walk enters the top folder first, so it is in the list too. Where a folder's
            // name isn't valid text, its subfolders are left out as well, because their paths
            // contain that name.
            if (const auto file = readableFile(path); file != juce::File()) folders.push_back(file);
        },
        [](const fs::directory_entry&) {});
    return sorted(std::move(folders));
}

std::vector<juce::File> entriesOf(const juce::File& folder) {
    std::vector<juce::File> entries;
    std::error_code error;
    for (fs::directory_iterator entry(nativePath(folder), error), end; !error && entry != end; entry.increment(error))
        if (const auto file = readableFile(entry->path()); file != juce::File()) entries.push_back(file);
    return entries;
}

// The ten minutes leave alone what another instance may still be writing.
bool isAbandoned(const juce::File& fileOrFolder) {
    return fileOrFolder.getLastModificationTime() < juce::Time::getCurrentTime() - juce::RelativeTime::minutes(10);
}

std::vector<juce::File> abandonedFiles(const juce::File& folder) {
    std::vector<juce::File> found;
    for (const auto& file : entriesOf(folder)) {
        // Ticks and a counter, unlike any date that a user writes.
        const auto parts = juce::StringArray::fromTokens(file.getFileNameWithoutExtension(), "-", {});
        constexpr int fewestTicks = 9;
        // Matches the names that `siblingOf` gives to new files, which a crash can leave behind:
        // "123456789012-7.new" splits into two numbers, the first of twelve digits.
        // "20301231-2.new" stays, as its first part has eight.
        const bool isOurs = file.hasFileExtension(".new") && file.existsAsFile() && parts.size() == 2 &&
                            parts[0].length() >= fewestTicks && parts.joinIntoString({}).containsOnly("0123456789");
        if (isOurs && isAbandoned(file)) found.push_back(file);
    }
    return found;
}

}  // namespace tovex
