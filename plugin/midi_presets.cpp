#include "plugin/midi_presets.h"

#include "engine/chain/units.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/xml.h"

namespace tovex {
namespace {

int noteOf(const juce::String& key) {
    for (int note = 0; note < 128; ++note) {
        juce::String name;
        UNIT_note_to_string(name, note);
        if (name.equalsIgnoreCase(key)) return note;
    }
    return -1;
}

}  // namespace

std::vector<MidiPresetSlot> findMidiPresets(const juce::File& presetFolder) {
    std::vector<MidiPresetSlot> slots;
    for (const auto& file : listFiles(presetFolder, ".txt")) {
        if (!file.getFileName().startsWithChar('=')) continue;
        if (slots.size() == maxMidiPresets) break;
        MidiPresetSlot slot;
        slot.file = file;
        // A preset in a subfolder has no key and counts as program 0.
        const bool isInFolder = file.getParentDirectory() == presetFolder;
        const auto key = isInFolder
                             ? file.getFileNameWithoutExtension().substring(1).upToFirstOccurrenceOf(" ", false, false)
                             : juce::String();
        slot.note = noteOf(key);
        if (const int program = leadingInteger(key); slot.note < 0 && program >= 0 && program < 128)
            slot.program = program;
        slots.push_back(slot);
    }
    return slots;
}

MidiPresetCalls::MidiPresetCalls(const std::vector<MidiPresetSlot>& slots) : MidiPresetCalls() {
    for (std::size_t i = 0; i < slots.size(); ++i) {
        notes[i] = static_cast<std::int16_t>(slots[i].note);
        programs[i] = static_cast<std::int16_t>(slots[i].program);
    }
}

}  // namespace tovex
