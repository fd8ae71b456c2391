// Gives a distorted sound some of the level back that it had before.
#pragma once

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi {

/// Of both sides together: quick up, slow down.
class LevelFollower {
public:
    void set_sample_freq(double sampleRate) noexcept {
        attack = dsp::followerCoef(0.001, sampleRate);
        release = dsp::followerCoef(0.05, sampleRate);
    }
    void clear_buffers() noexcept { meanSquare = 0.0f; }
    /// The mean square at the end of the block.
    float follow(const float* const* sound, int n) noexcept {
        float level = meanSquare;
        for (int i = 0; i < n; ++i) {
            const float square = 0.5f * (sound[0][i] * sound[0][i] + sound[1][i] * sound[1][i]) + 1e-30f;
            level += (square - level) * (square >= level ? attack : release);
        }
        return meanSquare = level;
    }

private:
    float attack = 1.0f, release = 1.0f, meanSquare = 0.0f;
};

/// From the distorted sound's level to the one before it, or to `lowest` where that was quieter. Density 1 leaves the
/// sound as it is, and nothing is ever raised.
inline float restoringGain(float inputSquare, float outputSquare, float lowest, float density) noexcept {
    const float toFull = 1.0f / std::sqrt(std::max(outputSquare, 1e-30f));
    const float toInput = std::min(1.0f, std::max(lowest, std::sqrt(inputSquare)) * toFull);
    return std::min(2.0f * toFull, std::pow(toInput, 1.0f - density));
}

}  // namespace kqv::pi
