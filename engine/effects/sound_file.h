// Recorded sound as a file of its own.
#pragma once

#include <juce_core/juce_core.h>

#include <span>

namespace tovex {

/// Writes a 32-bit float WAV under a free name: `wanted`, or the first "wanted (2)" that nobody has. Makes its folder.
/// False when there was no room or no right to write; then nothing is left behind. [not the audio thread]
[[nodiscard]] bool saveSound(const juce::File& wanted, std::span<const float* const> channels, int samples,
                             double sampleRate) noexcept;

}  // namespace tovex
