// The ways in which a generator combines its value with its Other and Mixer inputs, the sound, the song, or chance.
#pragma once

#include "engine/shapes/sg_processor.h"

namespace tovex {

inline constexpr int delayOperation = 25;     // needs memory, see SG_Processor::delay_store
inline constexpr int delayCapacity = 192000;  // samples: two seconds up to 96 kHz, less above

}  // namespace tovex
