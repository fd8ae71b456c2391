// The ways in which a generator combines its value with its Other and Mixer inputs, the sound, the song, or chance.
#pragma once

#include "engine/shapes/sg_processor.h"

namespace tovex {

/// Some of the operations, by their place in the menu.
enum class ValueOperation { smaller = 8, inputLevel = 11, times10 = 19 };
/// Where the Process input chooses it.
constexpr float positionOf(ValueOperation operation) noexcept {
    constexpr int last = 47;  // of the places; the menu has fewer
    return static_cast<float>(operation) / last;
}

inline constexpr int delayOperation = 25;     // needs memory, see SG_Processor::delay_store
inline constexpr int delayCapacity = 192000;  // samples: two seconds up to 96 kHz, less above

/// A rhythm chosen by a control: none, twelve divisions of an LFO's cycle, or the segments of its shape.
inline constexpr int triggerChoices = 14;
/// The bit that marks the rhythm in a slice's triggers; 0 = none.
inline int triggerBit(int choice) noexcept {
    return choice == 0 ? 0 : choice == triggerChoices - 1 ? 0x1 : 0x2 << choice;
}

}  // namespace tovex
