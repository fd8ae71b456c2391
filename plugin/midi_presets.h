// Presets called by a key or a program change on MIDI channel 2. Their files are named "=C3 Lead.txt" or "=12 Pad.txt".
#pragma once

#include "engine/dsp/toolbox/files.h"

#include <juce_core/juce_core.h>

#include <vector>

namespace tovex {

/// -1 = none.
struct MidiPresetKey {
    int note = -1, program = -1;
};

/// Used by one thread. Players name and remove files at any time, in other instances and in other programs.
class MidiPresets {
public:
    /// The preset that is called, or no file. Of several the last one counts.
    juce::File find(MidiPresetKey called);

private:
    struct Slot {
        MidiPresetKey key;
        juce::File file;
    };
    void search(const juce::File& presetFolder);

    /// A folder's stamp changes with the names in it, but not with those in its subfolders.
    struct FolderRead {
        juce::File folder;
        FileStamp stamp;
    };

    std::vector<Slot> slots;
    std::vector<FolderRead> foldersRead;  // when the slots were found. The preset folder is the first
};

}  // namespace tovex
