/*
 * Installs an archive by way of a work folder beside the target: everything is unpacked into its
 * `New`, then each file is renamed into place after its predecessor was copied to `Old`, and
 * finally the work folder is deleted. The list of relative places that `unpack` fills drives both
 * the moves and the way back. A failure in either stage leaves `isInstalled` false, and the
 * clean-up still runs.
 */
#include "gui/window/update_file.h"

#include "engine/dsp/toolbox/archive_reader.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"

#include <algorithm>

namespace tovex {
namespace {

// A rename replaces an existing file without copying, but can't cross volumes: it relies on the
// work folder lying beside the target.
bool moveOver(const juce::File& from, const juce::File& to) {
    if (to.getParentDirectory().createDirectory().failed()) return false;
    std::error_code error;
    std::filesystem::rename(nativePath(from), nativePath(to), error);
    return !error;
}

bool unpack(const juce::File& archive, const juce::File& folder, juce::StringArray& files) {
    constexpr std::size_t largest = 256 << 20;
    ArchiveReader reader(archive, { .packedBytes = largest, .entryBytes = largest, .allBytes = largest });
    juce::MemoryBlock content;
    for (const auto& entry : reader.entries()) {
        const auto place = entry.isPlainFile ? placeInside(entry.path) : juce::String();
        if (place.isEmpty()) continue;
        const auto file = fileIn(folder, place);  // getChildFile would follow a "~"
        if (!reader.read(entry, content) || file.getParentDirectory().createDirectory().failed() ||
            !replaceFile(file, content))
            return false;
        // Listed once even if two entries share a place: a second move would find its source gone
        // and undo everything.
        files.addIfNotAlreadyThere(place);
    }
    return !files.isEmpty();
}

/// When one file can't be put in its place, the earlier files are restored.
bool moveAllOver(const juce::File& from, const juce::File& to, const juce::File& aside,
                 const juce::StringArray& places) {
    for (int i = 0; i < places.size(); ++i) {
        const auto target = fileIn(to, places[i]), old = fileIn(aside, places[i]);
        std::error_code error;
        const bool hasContent = std::filesystem::is_regular_file(nativePath(target), error);  // opening a pipe hangs
        const bool isKept =
            !hasContent || (old.getParentDirectory().createDirectory().wasOk() && target.copyFileTo(old));
        if (isKept && moveOver(fileIn(from, places[i]), target)) continue;
        // Starts below the place that failed: a failure at 2 restores 1, then 0.
        while (--i >= 0) {
            const auto before = fileIn(aside, places[i]), arrived = fileIn(to, places[i]);
            // No copy in `aside` means that no regular file was there before, so the new one goes.
            before.existsAsFile() ? moveOver(before, arrived) : arrived.deleteFile();
        }
        return false;
    }
    return true;
}

}  // namespace

UpdateResult installUpdate(const juce::File& archive, const juce::File& folder) {
    const auto work = folder.getSiblingFile("Update " + juce::Uuid().toString()), unpacked = work.getChildFile("New");
    juce::StringArray files;
    UpdateResult result;
    result.isInstalled = unpack(archive, unpacked, files);
    // For Tools.zip this is Tools_ReadMe.txt: returned in the result, not installed.
    if (const auto readMe = archive.getFileNameWithoutExtension() + "_ReadMe.txt"; files.contains(readMe)) {
        result.readMe = readText(unpacked.getChildFile(readMe));
        files.removeString(readMe);
    }
    result.isInstalled = result.isInstalled && moveAllOver(unpacked, folder, work.getChildFile("Old"), files);
    work.deleteRecursively();
    return result;
}

}  // namespace tovex
