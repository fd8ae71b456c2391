// A control as the host sees it, and a MIDI controller that moves one.
#pragma once

#include <array>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <memory>

namespace juce {
class AudioParameterChoice;
class AudioParameterFloat;
class RangedAudioParameter;
}  // namespace juce

namespace tovex {

/// Whether a control is still where it was put: parameters round to 0.01 percent.
inline bool isSamePosition(float a, float b) noexcept {
    constexpr float hostStep = 1e-4f;
    return std::abs(a - b) < hostStep;
}

/// What every block reads lies together in front, in one cache line: a project can hold hundreds of instances.
struct alignas(64) KELO_HOST_PARAM {
    /// `needsLook` is raised whenever the next block must look at this control.
    explicit KELO_HOST_PARAM(std::atomic<bool>& needsLook);
    ~KELO_HOST_PARAM();

    juce::RangedAudioParameter* parameter() const noexcept;
    /// Position of the control, 0..1. A choice is always exactly on one of its steps. [any thread]
    float position() const noexcept;

    /// For every move that isn't the host's. Such a move never counts as automation, which a preset would have to leave
    /// alone.
    void setFromEditor(float newPosition);           // [message] notifies the host at once
    void setFromPlayer(float newPosition) noexcept;  // [audio] keys and controllers; tellHost notifies the host later
    void setFromEngine(float newPosition) noexcept;  // [audio] presets and projects; the same
    void setUntold(float newPosition) noexcept;      // [audio] the host isn't notified at all

    /// Between a gesture's begin and end a host records what moves, and pauses its own automation. One drag of the
    /// mouse is one gesture. [message]
    void beginEdit();
    void endEdit();
    /// Reports to the host what the engine has moved, unless the host already knows. [outside]
    void tellHost();
    /// The same, but what is played becomes a gesture too, from its first value to 0.4 s after its last. [message]
    void tellHostInGestures(std::uint32_t nowMs);
    bool isOwnMove(float movedTo) const noexcept;  // [audio]
    /// Tells the host's own moves from its echoes: hosts and their control surfaces send back what they are told, late
    /// and rounded. An echo counts for nothing while a newer one may be on its way, or a knob that is turned would fall
    /// back to where it was. After that, the host's last word counts. It is never answered, or the answer would
    /// overwrite newer automation. True when the host has just moved the control while echoes were on their way.
    /// [audio] once a block
    bool hearHost(double secondsPlayed) noexcept;
    /// The next block takes the position over, wherever it is.
    void takeAgain() noexcept;

    bool HP_IS_CHOICE = false;
    juce::AudioParameterChoice* HP_CHOICE = nullptr;  // one of the two, owned by the processor
    juce::AudioParameterFloat* HP_FLOAT = nullptr;
    int HP_STEPS = 0;                         // number of choices, 0 for a float
    float HP_LAST_VALUE = 0.0f;               // as last taken over; -1 lets the next update take it again
    std::atomic<std::uint32_t> awaited{ 0 };  // of the last positions that the host was told, those it may send back
    std::atomic<bool> HP_EDITING{ false };    // the view holds a gesture open
    bool wasEditing = false;                  // at the last update
    bool isOnlyEchoed = false;                // by Audacity: no automation, and the last echo may come minutes late

    std::unique_ptr<juce::RangedAudioParameter> unclaimed;  // the same one, until the processor takes it
    char HP_NAME[128] = {};
    int HP_HOST_INDEX = -1;  // sort key of the control, not its position in HOST_PARAMS
    bool HP_HAS_FOLLOW = false;
    int HP_MASTER_INDEX = -1;  // position in MASTER_SG_CHAIN and in the view's element list; -1 = gone

    // Inside the engine's gate.
    std::uint32_t HP_LAST_HOST_MS = 0;   // when the host last moved it while playing; 0 = never
    double lastHostSeconds = 0.0;        // the same in seconds of sound
    int HP_MIDI_CH = 0, HP_MIDI_CC = 0;  // channel 1..16, 0 = none
    int playedAfter = 0;                 // the last call of a preset when MIDI last moved this control

    // Between the threads.
    enum class Mover { nobody, engine, player, host };  // host: what it sends next is no echo
    std::atomic<Mover> HP_NOTIFY{ Mover::nobody };      // who has moved the control without the host's knowledge
    std::atomic<float> HP_OWN_VALUE{ -1.0f };           // where editor or engine last put it

private:
    float hostsPosition() const noexcept;
    bool isSentBack(float heard, float sent) const noexcept;
    std::uint32_t findTold(float position) const noexcept;
    void awaitEcho(float newPosition) noexcept;
    void move(float newPosition, Mover mover) noexcept;
    void sendToHost(Mover mover);
    void endPlaying();

    std::atomic<bool>& needsLook;    // of the whole list
    bool isPlayed = false;           // [message] a gesture of the player's is open
    std::uint32_t lastPlayedMs = 0;  // [message]

    static constexpr std::uint32_t mostTold = 64;  // half a second of the mouse
    std::array<std::atomic<float>, mostTold> told{};
    std::atomic<std::uint32_t> toldCount{ 0 };
    std::uint32_t heardCount = 0;  // [audio] of those told
    double awaitedUntil = 0.0;     // [audio] in seconds of sound
};

/// Controllers 0..127, 130 pitch bend, 131 channel pressure.
struct MIDIMAP_Structure {
    int MIDIMAP_CH = 0, MIDIMAP_CC = 0;
    int MIDIMAP_HOST_POS = -1;  // position in HOST_PARAMS
};

}  // namespace tovex
