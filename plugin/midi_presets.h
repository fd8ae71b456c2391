// Presets called by a key or a program change on MIDI channel 2. Their files are named "=C5 Lead.txt" or "=12 Pad.txt".
#pragma once

#include <juce_core/juce_core.h>

#include <array>
#include <cstdint>
#include <vector>

namespace tovex {

struct MidiPresetSlot {
    int note = -1, program = -1;  // 0..127, -1 = none
    juce::File file;
};

inline constexpr int maxMidiPresets = 64;

/// The first 64, sorted by path.
std::vector<MidiPresetSlot> findMidiPresets(const juce::File& presetFolder);

/// The note and program that call each slot, in the form that the audio thread reads.
struct MidiPresetCalls {
    MidiPresetCalls() { notes.fill(-1), programs.fill(-1); }
    explicit MidiPresetCalls(const std::vector<MidiPresetSlot>& slots);

    std::array<std::int16_t, maxMidiPresets> notes, programs;
};

}  // namespace tovex
