// Audacity reads the state of a VST2 only before its window opens, when it closes and when the effect is applied. Just
// before a preview or a song plays, it writes that old state back, and then the present positions of all controls. What
// the player has chosen or drawn since would be lost. So a state that the host has had already waits until the
// positions have come. If they change nothing, the host has only missed the newer sound, which stays. A knob that was
// turned while a song played may stand a little beside its last position, which comes only now: Audacity sends
// positions back late, and often not the last one.
#pragma once

#include "engine/chain/host_param.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

namespace tovex {

class ReturnedState {
public:
    using Positions = std::vector<float>;
    struct Change {
        juce::MemoryBlock state;
        Positions positions;  // to be set after the state
        Positions own;        // where the plug-in had put the controls: the next block takes over what the host sets
    };

    void noteRead(const juce::MemoryBlock& state) {
        const std::lock_guard lock(access);
        known = state;
    }
    /// True if the state has to wait, false if it is to be applied at once.
    bool keepWaiting(const void* data, int bytes, bool hasWindow, Positions now, Positions own) {
        const std::lock_guard lock(access);
        waiting.reset();
        juce::MemoryBlock state(data, static_cast<std::size_t>(std::max(0, bytes)));
        if (hasWindow && state == known)
            waiting = Change{ std::move(state), std::move(now), std::move(own) };
        else
            known = std::move(state);
        return waiting.has_value();
    }
    /// What the host has asked for while the state waited, if anything.
    std::optional<Change> take(const Positions& now) {
        constexpr float rounding = 1e-5f;  // by hosts that keep positions as text
        const std::lock_guard lock(access);
        auto change = std::exchange(waiting, std::nullopt);
        if (!change) return std::nullopt;
        bool isMeant = false;
        for (std::size_t i = 0; i < now.size(); ++i)
            isMeant |= std::abs(now[i] - change->positions[i]) > rounding && !isSamePosition(now[i], change->own[i]);
        if (!isMeant) return std::nullopt;
        change->positions = now;
        return change;
    }

private:
    std::mutex access;
    juce::MemoryBlock known;  // what the host has last read or written
    std::optional<Change> waiting;
};

}  // namespace tovex
