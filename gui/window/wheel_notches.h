// Counts the notches of a mouse wheel, for everything that it moves in steps.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <cmath>
#include <utility>

namespace tovex {

/// A notch arrives as 0.195 on Linux and as 0.47 on Windows, and from a trackpad as many small movements. These are
/// added up until they make a notch. One event never counts as more than one, however fast the wheel turns.
class WheelNotches {
public:
    explicit WheelNotches(float leastWay = 0.19f) : notch(leastWay) {}

    /// 1 when a notch away from the player has just been completed, -1 for one towards the player, 0 before that.
    int turn(const juce::MouseWheelDetails& wheel) noexcept {
        const float way = wheel.isReversed ? -wheel.deltaY : wheel.deltaY;
        if (way == 0.0f) return 0;                    // sideways
        rest = way * rest < 0.0f ? way : rest + way;  // turning back begins at once
        const bool isWhole = mouseIsKnown && !wheel.isSmooth;
        if (std::abs(rest) < notch && !isWhole) return 0;
        return std::exchange(rest, 0.0f) > 0.0f ? 1 : -1;
    }

private:
#if JUCE_MAC
    static constexpr bool mouseIsKnown = true;  // isSmooth is false for a mouse; a slow notch arrives as 0.004
#else
    static constexpr bool mouseIsKnown = false;
#endif
    float notch, rest = 0.0f;
};

}  // namespace tovex
