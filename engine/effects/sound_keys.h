// What the recorder sorts its sounds by and can't know while it records them.
#pragma once

#include <span>
#include <vector>

namespace tovex {

/// How loud the sound is overall: the mean of the peaks in windows of about a millisecond. Each sample is the larger
/// magnitude of both sides.
float loudnessOf(std::span<const float> magnitudes) noexcept;

/// The MIDI note that the sound is heard as, 0..127. [not the audio thread]
int noteOf(const std::vector<float>& mono, double sampleRate);

}  // namespace tovex
