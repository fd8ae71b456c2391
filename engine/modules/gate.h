// What the noise gates share: how they measure a band's level, and how far they close on it.
#pragma once

#include "engine/dsp/design.h"
#include "engine/dsp/simd.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::gate {

/// From the level at which a gate is shut to the one at which it is fully open.
constexpr float openRatio = 20.0f;

/// How far a gate is shut: 0 open, 1 shut. A threshold of 0 never shuts it.
inline float shutShare(float meanSquare, float threshold) noexcept {
    if (!(threshold > 0.0f)) return 0.0f;
    const float level = std::max(std::sqrt(std::max(meanSquare, 0.0f)), threshold);
    return std::max(0.0f, (openRatio * threshold / level - 1.0f) / (openRatio - 1.0f));
}

/// Follows the mean square of four signals, one step a block.
class PowerFollower {
public:
    /// Slow enough for the band's lowest frequency not to pump.
    void setTimes(double lowestHz, double sampleRate, int firstLane = 0, int lastLane = 3) noexcept {
        const double period = 8.0 / (std::numbers::pi * lowestHz);
        const auto keep = [&](double seconds) {
            return dsp::Float4(1.0f - dsp::followerCoef(std::max(seconds, period), sampleRate));
        };
        attack = dsp::mergeLanes(firstLane, lastLane, keep(0.005), attack);
        release = dsp::mergeLanes(firstLane, lastLane, keep(0.05), release);
    }
    /// A gate that starts shut would swallow the first notes, so it starts at the level where it is just open.
    void open(dsp::Float4 thresholds) noexcept {
        const dsp::Float4 level = thresholds * dsp::Float4(openRatio);
        meanSquare = level * level;
    }
    void follow(dsp::Float4 sumOfSquares, int n) noexcept {
        const dsp::Float4 rise = sumOfSquares * dsp::Float4(1.0f / static_cast<float>(n)) - meanSquare;
        dsp::Float4 factor = rise.lanes >= 0.0f ? attack.lanes : release.lanes, kept(1.0f);
        for (int rest = n; rest > 0; rest /= 2, factor = factor * factor)
            if (rest % 2 != 0) kept = kept * factor;
        meanSquare = meanSquare + rise * (dsp::Float4(1.0f) - kept);
    }

    dsp::Float4 meanSquare;

private:
    dsp::Float4 attack, release;  // the share of the distance that is left after a sample
};

}  // namespace kqv::pi::gate
