// The list of all presets. It is kept in a file, since reading the end of every preset is slow on some disks. All
// instances share that file; each reads it again when its window or its menu opens.
#pragma once

#include "engine/chain/preset_trailer.h"

#include <vector>

namespace tovex {

using PresetList = std::vector<PresetInfo>;

class PresetCacheManager {
public:
    PresetCacheManager();

    /// Replaces the list with the file's. Returns false and changes nothing when the file can't be read, or names
    /// anything except presets in the preset folder, as after a move to another home folder.
    bool loadCache();
    /// Whether a folder of presets has changed since the file was written. [file worker]
    bool isOutdated() const;
    /// Reads every preset and writes the file. [file worker]
    void rebuildCacheFromDisk();
    /// Updates the list from the disk, in the fastest way. [file worker]
    void refresh();

    const juce::File cacheFile, presetsRoot;
    PresetList presets;  // sorted by the names of their files

private:
    /// A folder that is copied with its date, as from a backup, looks older than the file.
    bool namesAllFiles() const;
    void sortPresetsByName();
};

}  // namespace tovex
