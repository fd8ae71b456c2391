// The controls that both freezes share: four slots, and a crossfade that lifts the slots near its place.
#pragma once

#include "engine/dsp/framework/param_desc.h"

#include <cmath>
#include <cstddef>

namespace kqv::pi {

inline constexpr double freezeGlide = 0.01;
inline constexpr param::Scale freezeGainScale = param::logSegments(10, 0.0, 2.0, 1.4142135623730951);

constexpr param::ParamRow freezeSwitch(int slot) {
    return { "Slot %d freeze\nS%d freeze\nS%d frz\nS%dF",
             "",
             param::choice("Off\nOn"),
             0.0,
             param::chosenText(),
             0,
             0.0,
             slot };
}
constexpr param::ParamRow freezeGain(int slot) {
    return {
        "Slot %d gain\nS%d gain\nS%dG", "dB", freezeGainScale, 1.0, param::decibels("%+5.1f"), 0, freezeGlide, slot
    };
}

}  // namespace kqv::pi
