// The 39 single-cycle waves that the pitched effects play.
#pragma once

#include <array>

namespace tovex {

inline constexpr int waveCount = 39, waveLength = 1024;

/// One cycle, -1..1, in the order of the "OSC" control. Not band-limited yet. Never on the audio thread.
std::array<float, waveLength> singleCycleWave(int index);

}  // namespace tovex
