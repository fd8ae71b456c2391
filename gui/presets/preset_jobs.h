// What the browser does to preset files. Every function may be slow, and runs on the file worker. Whatever fails, each
// preset stays intact: in its old place, in its new place, or in the trash.
#pragma once

#include "engine/chain/preset_trailer.h"
#include "engine/dsp/toolbox/files.h"

#include <functional>
#include <vector>

namespace tovex {

enum class FileJob {
    done,
    missing,  // the preset doesn't exist any more
    refused,  // it is damaged, or of another kind
    taken,    // another one has this name: ask before it is replaced
    failed,   // no room or no permission
};

/// The folders in the preset folder, including those that the player has created outside the plug-in.
juce::StringArray findPackNames();

FileJob markPreset(const juce::File& file, bool isFavourite);
/// INIT is copied.
FileJob movePreset(const juce::File& from, const juce::File& to, bool mayReplace);
FileJob deletePreset(const juce::File& file);
FileJob copyPreset(const juce::File& from, const juce::File& to, bool mayReplace);

/// For names that the user typed, and names from archives. Empty when nothing usable is left.
juce::String packFolderOf(const juce::File& archive);

struct MovedPreset {
    juce::String from, to;    // "Haze", "Stage/Haze"
    FileStamp before, after;  // the file stores its name, too
};
struct PackExport {
    FileJob result = FileJob::done;
    juce::StringArray leftOut;       // damaged or deleted
    std::vector<MovedPreset> moved;  // or only rewritten in their place
};
/// Writes the archive with these presets and those that the pack's folder holds, then moves them there. They are no
/// longer favourites.
PackExport exportPack(const juce::String& pack, const juce::StringArray& names, const juce::File& archive);

struct PackImport {
    int errorCode = 0;  // shown in the box: 2 no folder, 3 no archive, 5 not written
    int added = 0;
    juce::StringArray damaged{};
    std::vector<MovedPreset> moved{};  // the user's own, which have made room
};
/// Imports all presets of the archive or none. A preset that sounds the same stays as it is; one of the user's own that
/// is in the way gets a new name, and any other goes to the trash and leaves its star to the new one.
PackImport importPack(const juce::File& archive, const std::function<bool()>& isCancelled);

}  // namespace tovex
