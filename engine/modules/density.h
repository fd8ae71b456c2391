// Restores part of the level that a sound had before it was distorted.
#pragma once

#include "engine/dsp/design.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kqv::pi {

/// The level follows the wave itself a little, so a gain updated only once per slice would beat with the sound.
constexpr int gainPiece = 8;
/// At the end of each piece of a block.
using PieceLevels = std::array<float, 64 / gainPiece>;

/// Of both sides together: fast up, slow down.
class LevelFollower {
public:
    void set_sample_freq(double sampleRate) noexcept {
        attack = dsp::followerCoef(0.001, sampleRate);
        release = dsp::followerCoef(0.05, sampleRate);
    }
    void clear_buffers() noexcept { meanSquare = 0.0f; }
    /// The mean squares.
    PieceLevels follow(const float* const* sound, int n) noexcept {
        PieceLevels levels;
        float level = meanSquare;
        for (int i = 0; i < n; ++i) {
            const float square = 0.5f * (sound[0][i] * sound[0][i] + sound[1][i] * sound[1][i]) + 1e-30f;
            level += (square - level) * (square >= level ? attack : release);
            levels[static_cast<std::size_t>(i / gainPiece)] = level;
        }
        meanSquare = level;
        return levels;
    }

private:
    float attack = 1.0f, release = 1.0f, meanSquare = 0.0f;
};

/// From the distorted sound's level to the one before it, or to `lowest` where that was quieter. Density 1 leaves the
/// sound unchanged, and the gain never exceeds 1.
inline float restoringGain(float inputSquare, float outputSquare, float lowest, float density) noexcept {
    const float toFull = 1.0f / std::sqrt(std::max(outputSquare, 1e-30f));
    const float toInput = std::min(1.0f, std::max(lowest, std::sqrt(inputSquare)) * toFull);
    return std::min(2.0f * toFull, std::pow(toInput, 1.0f - density));
}

/// Moves the gain from that of the last block to what `gainOf` returns for each piece, given the sample at which the
/// piece ends.
template <class Gain>
void followGain(float* const* sound, int n, float& gain, bool isSteady, Gain gainOf) noexcept {
    for (int begin = 0; begin < n; begin += gainPiece) {
        const int count = std::min(gainPiece, n - begin);
        const float wanted = gainOf(static_cast<std::size_t>(begin / gainPiece), static_cast<float>(begin + count));
        if (isSteady && begin == 0) gain = wanted;
        const float step = (wanted - gain) / static_cast<float>(count);
        for (int side : { 0, 1 })
            for (int i = 0; i < count; ++i) sound[side][begin + i] *= gain + step * static_cast<float>(i + 1);
        gain = wanted;
    }
}

}  // namespace kqv::pi
