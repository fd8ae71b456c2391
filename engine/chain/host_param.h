// A control as the host sees it, and a MIDI controller that moves one.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

namespace juce {
class AudioParameterChoice;
class AudioParameterFloat;
class RangedAudioParameter;
}  // namespace juce

namespace tovex {

struct KELO_HOST_PARAM {
    KELO_HOST_PARAM();
    ~KELO_HOST_PARAM();

    juce::RangedAudioParameter* parameter() const noexcept;
    /// Where the control stands, 0..1. A choice stands exactly on one of its steps. [any thread]
    float position() const noexcept;

    /// The two ways to move a control that aren't the host's. Such a move never counts as automation, which a preset
    /// would have to leave alone. The view opens and closes the gesture around its moves.
    void setFromEditor(float newPosition);           // [message] tells the host at once
    void setFromEngine(float newPosition) noexcept;  // [audio] the host is told later, by tellHost
    void tellHost();                                 // [outside] nothing when it knows already
    bool isOwnMove(float movedTo) const noexcept;    // [audio]
    /// Hosts send back what they are told, a few blocks later. Where the engine has moved on meanwhile, the control
    /// stays: a melody on the keyboard would fall back to an earlier note. [audio] once a block
    void ignoreEcho() noexcept;

    bool HP_IS_CHOICE = false;
    juce::AudioParameterChoice* HP_CHOICE = nullptr;  // one of the two, owned by the processor
    juce::AudioParameterFloat* HP_FLOAT = nullptr;
    std::unique_ptr<juce::RangedAudioParameter> unclaimed;  // the same one, until the processor takes it
    char HP_NAME[128] = {};
    int HP_STEPS = 0;        // number of choices, 0 for a float
    int HP_HOST_INDEX = -1;  // sort key of the control, not its position in HOST_PARAMS
    bool HP_HAS_FOLLOW = false;
    int HP_MASTER_INDEX = -1;  // position in MASTER_SG_CHAIN and in the view's element list; -1 = gone

    // Inside the engine's gate.
    float HP_LAST_VALUE = 0.0f;          // as last taken over; -1 lets the next update take it again
    std::uint32_t HP_LAST_HOST_MS = 0;   // when the host last moved it while playing; 0 = never
    double lastHostSeconds = 0.0;        // the same in seconds of sound
    bool wasEditing = false;             // at the last update
    int HP_MIDI_CH = 0, HP_MIDI_CC = 0;  // channel 1..16, 0 = none

    // Between the threads.
    std::atomic<bool> HP_EDITING{ false };     // the view holds a gesture open
    std::atomic<bool> HP_NOTIFY{ false };      // the engine has moved the control and the host doesn't know yet
    std::atomic<float> HP_OWN_VALUE{ -1.0f };  // where editor or engine last put it
    std::atomic<float> toldPosition{ -1.0f };  // what the host last heard from tellHost
    std::atomic<int> blocksForEcho{ 0 };       // in which it may still come back
};

/// Controllers 0..127, 130 pitch bend, 131 channel pressure.
struct MIDIMAP_Structure {
    int MIDIMAP_CH = 0, MIDIMAP_CC = 0;
    int MIDIMAP_HOST_POS = -1;  // position in HOST_PARAMS
};

}  // namespace tovex
