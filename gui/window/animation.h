// Everything that moves in the window uses these two: a level that fades, and the frames that advance it.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>

namespace tovex {

/// A level between 0 and 1 that follows a switch in a straight line.
struct Fade {
    float value = 0.0f;
    float rise = 1.0f, fall = 1.0f;  // per second

    /// True when the level has changed and has to be drawn again.
    bool step(bool on, float seconds) noexcept {
        const float before = value;
        value = on ? std::min(value + rise * seconds, 1.0f) : std::max(value - fall * seconds, 0.0f);
        return value != before;
    }
};

/// Calls back once a frame until `sleep`. All of them share one timer, since every further timer would wake the host's
/// thread once more; while all sleep, nothing runs.
class FrameTicks {
public:
    /// What fetches new values runs before what draws them. Otherwise each frame would show the state of the one
    /// before, and have to be drawn again.
    enum class Turn { first, afterwards };

    /// `onFrame` gets the seconds since the last frame, at most 0.1: after a stall, movements continue where they were.
    explicit FrameTicks(std::function<void(float seconds)> onFrame, Turn turn = Turn::afterwards);
    ~FrameTicks();
    FrameTicks(const FrameTicks&) = delete;
    FrameTicks& operator=(const FrameTicks&) = delete;

    void wake();  // does nothing if awake
    void sleep();
    bool isAwake() const noexcept { return clock != nullptr; }

private:
    struct Clock;
    void frame(double nowMs);

    std::function<void(float)> onFrame;
    const Turn turn;
    double lastMs = 0.0;
    std::shared_ptr<Clock> clock;  // while awake
};

}  // namespace tovex
