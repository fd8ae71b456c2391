// The ways in which a generator combines its value with its Other and Mixer inputs, the sound, the song, or chance.
#pragma once

#include "engine/dsp/toolbox/numeric.h"

namespace tovex {

/// In the order of the menu, whose texts are in engine/chain/units.cpp. Projects store the place, so it never changes.
struct ValueOperation {
    // clang-format off
    enum {
        /*  0 */ thru, plus, plus05, minus, minus05, times, timesBi, timesTop,
        /*  8 */ smaller, larger, input, inputLevel, subInput, subLevel, crossfade, squareCrossfade,
        /* 16 */ dryWet, noise, times100, times10, derive, retime, invert, playStop,
        /* 24 */ divide16, delay, lfoSwitch, chaos, timesBi2, rangeOffset, minusInverted, beforeRange,
        /* 32 */ lfoSwitch2, quantTrigger, lfoBi, lfoBiPercent, velocity, plusMinus1, noteNumber, crossfadeTimes,
        /* 40 */ firstUnused, count = 48
    };
    // clang-format on
};
/// The operation that a position of the Process input chooses, and back.
inline int operationAt(float position) noexcept {
    return quantize_01(position, ValueOperation::count);
}
constexpr float positionOf(int operation) noexcept {
    return static_cast<float>(operation) / (ValueOperation::count - 1);
}
/// Whether its result moves while all inputs rest: live sound, chance, the transport, and values held for a while.
bool movesByItself(int operation) noexcept;

inline constexpr int delayCapacity = 192000;  // samples: two seconds up to 96 kHz, less above

/// A rhythm chosen by a control: none, twelve divisions of an LFO's cycle, or the segments of its shape.
inline constexpr int triggerChoices = 14;
/// The bit that marks the rhythm in a slice's triggers; 0 = none.
inline int triggerBit(int choice) noexcept {
    return choice == 0 ? 0 : choice == triggerChoices - 1 ? 0x1 : 0x2 << choice;
}

}  // namespace tovex
