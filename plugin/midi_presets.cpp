/*
 * Finds the preset file that a note or program number calls, using a cached list of slots. A
 * lookup searches the disk again only if the preset folder is another one or a stamp from the last
 * search no longer fits. The search turns file names into keys, so a lookup just compares numbers.
 */
#include "plugin/midi_presets.h"

#include "engine/chain/units.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/xml.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr std::size_t maxMidiPresets = 64;

int noteOf(const juce::String& key) {
    for (int note = 0; note < 128; ++note) {
        juce::String name;
        UNIT_note_to_string(name, note);
        if (name.equalsIgnoreCase(key)) return note;
    }
    return -1;
}

}  // namespace

juce::File MidiPresets::find(MidiPresetKey called) {
    const auto folder = Paths::get(Folder::presets);
    const auto isUnchanged = [](const FolderRead& read) { return stampOf(read.folder) == read.stamp; };
    if (foldersRead.empty() || foldersRead.front().folder != folder || !std::ranges::all_of(foldersRead, isUnchanged))
        search(folder);
    juce::File found;
    // Without the tests for >= 0, a -1 in the call would match each slot that lacks that kind of
    // key.
    for (const Slot& slot : slots)
        if ((called.note >= 0 && slot.key.note == called.note) ||
            (called.program >= 0 && slot.key.program == called.program))
            found = slot.file;
    return found;
}

/// Keeps the first 64, sorted by path.
void MidiPresets::search(const juce::File& presetFolder) {
    foldersRead.clear();
    // Stamped before the files are listed, so that a change in between shows at the next lookup.
    for (const auto& folder : listFolders(presetFolder)) foldersRead.push_back({ folder, stampOf(folder) });
    slots.clear();
    for (const auto& file : listFiles(presetFolder, ".txt")) {
        if (!file.getFileName().startsWithChar('=')) continue;
        if (slots.size() == maxMidiPresets) break;
        // A preset in a subfolder has no key and counts as program 0.
        const bool isInFolder = file.getParentDirectory() == presetFolder;
        const auto key = isInFolder
                             ? file.getFileNameWithoutExtension().substring(1).upToFirstOccurrenceOf(" ", false, false)
                             : juce::String();
        Slot slot{ { .note = noteOf(key) }, file };
        // "=12 Pad.txt" gives "12", which is no note, hence program 12. With "=128" both stay -1:
        // the slot is never found but still counts towards the limit.
        if (const int program = leadingInteger(key); slot.key.note < 0 && program >= 0 && program < 128)
            slot.key.program = program;
        slots.push_back(slot);
    }
}

}  // namespace tovex
