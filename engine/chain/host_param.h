// A control as the host sees it, and a MIDI controller that moves one.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

namespace juce { class AudioParameterChoice; class AudioParameterFloat; class RangedAudioParameter; }

namespace tovex {

struct KELO_HOST_PARAM {
    KELO_HOST_PARAM();
    ~KELO_HOST_PARAM();

    juce::RangedAudioParameter* parameter() const noexcept;
    /// Where the control stands, 0..1. A choice gives exactly the position of its step. [any thread]
    float position() const noexcept;
    /// The two ways to move a control that aren't the host's. Such a move never counts as automation, which a preset would
    /// have to leave alone. The view opens and closes the gesture itself.
    void setFromEditor(float newPosition);           // [message] tells the host at once
    void setFromEngine(float newPosition) noexcept;  // [audio] the message thread tells the host later

    /// The parameter until the processor claims it with `addParameter`, which then owns it.
    std::unique_ptr<juce::RangedAudioParameter> unclaimed;

    bool HP_IS_CHOICE = false;
    juce::AudioParameterChoice* HP_CHOICE = nullptr;  // one of the two, owned by the processor
    juce::AudioParameterFloat* HP_FLOAT = nullptr;
    char HP_NAME[128] = {};
    int HP_STEPS = 0;        // number of choices, 0 for a float
    int HP_HOST_INDEX = -1;  // sort key of the control, not its position in HOST_PARAMS
    float HP_LAST_VALUE = 0.0f;         // last value taken from the host; -1 lets the next update take it again
    std::uint32_t HP_LAST_HOST_MS = 0;  // and when; 0 = never
    std::atomic<bool> HP_EDITING { false };  // a gesture is open: set by the message thread, read by the audio thread
    std::atomic<bool> HP_NOTIFY { false };   // the engine has moved the control and the host doesn't know yet
    std::atomic<float> HP_OWN_VALUE { -1.0f };  // where the editor or the engine last put the control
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
