// The list of all presets. It is kept in a file, since reading the end of every preset takes its time on a slow disk.
// All instances share that file; each reads it again when its window or its menu opens.
#pragma once

#include "engine/chain/preset_trailer.h"

#include <vector>

namespace tovex {

using PresetList = std::vector<PresetInfo>;

class PresetCacheManager {
public:
    PresetCacheManager();

    /// Replaces the list by the file's. False, and nothing changes, when the file can't be read or names anything but
    /// presets in the preset folder, as after a move to another home.
    bool loadCache();
    /// Whether a folder of presets has changed since the file was made. [file worker]
    bool isOutdated() const;
    /// Looks at every preset and writes the file. [file worker]
    void rebuildCacheFromDisk();
    /// The list as it is on the disk now, by the shortest way. [file worker]
    void refresh();

    const juce::File cacheFile, presetsRoot;
    PresetList presets;  // sorted by the names of their files

private:
    void sortPresetsByName();
};

}  // namespace tovex
