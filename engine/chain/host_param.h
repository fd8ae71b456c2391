// A control as the host sees it, and a MIDI controller that moves one.
#pragma once

#include <atomic>
#include <cstdint>

namespace juce { class AudioParameterChoice; class AudioParameterFloat; }

namespace tovex {

struct KELO_HOST_PARAM {
    bool HP_IS_CHOICE = false;
    juce::AudioParameterChoice* HP_CHOICE = nullptr;  // one of the two, owned by the processor
    juce::AudioParameterFloat* HP_FLOAT = nullptr;
    char HP_NAME[128] = {};
    int HP_STEPS = 0;       // number of choices, 0 for a float
    int HP_HOST_INDEX = -1; // sort key of the control, not its position in HOST_PARAMS
    float HP_LAST_VALUE = 0.0f;         // last value taken from the host; -1 lets the next update take it again
    std::uint32_t HP_LAST_HOST_MS = 0;  // and when; 0 = never
    std::atomic<bool> HP_EDITING { false };  // a gesture is open: set by the message thread, read by the audio thread
    bool HP_HAS_FOLLOW = false;
    int HP_MIDI_CH = 0, HP_MIDI_CC = 0;  // channel 1..16, 0 = none
    int HP_MASTER_INDEX = -1;            // position in MASTER_SG_CHAIN and in the view's element list; -1 = gone
};

/// Controllers 0..127, 130 pitch bend, 131 channel pressure.
struct MIDIMAP_Structure {
    int MIDIMAP_CH = 0, MIDIMAP_CC = 0;
    int MIDIMAP_HOST_POS = -1;  // position in HOST_PARAMS
};

}  // namespace tovex
