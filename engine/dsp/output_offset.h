// Uneven curves turn a part of the sound into an offset, which a gate or an envelope behind them would make audible.
#pragma once

#include "engine/dsp/design.h"
#include "engine/dsp/simd.h"

#include <algorithm>

namespace kqv::dsp {

/// Removes the offset from the sound. When the effect starts, or its bias has leapt, the offset is new, so it is
/// removed quickly at first, and later slowly enough to spare the bass.
class OutputOffset {
public:
    void prepare(double sampleRate, double lowestHz) noexcept {
        const auto shareOf = [&](double hz) {
            const double g = 1.0 / prewarp(hz, sampleRate);
            return static_cast<float>(g / (1.0 + g));
        };
        share = shareOf(lowestHz);
        extraShare = shareOf(80.0) - share;
        step = static_cast<float>(1.0 / (0.05 * sampleRate));
    }
    /// As if the input had been at this level for a long time.
    void start(Float4 level) noexcept {
        memory = level;
        hurry = 1.0f;
    }
    /// After a leap of this height.
    void hurryUp(float height) noexcept { hurry = std::max(hurry, std::min(height, 1.0f)); }
    Float4 process_sample(Float4 x) noexcept {
        const Float4 rise = (x - memory) * Float4(share + extraShare * hurry * hurry), low = memory + rise;
        hurry = std::max(0.0f, hurry - step);
        memory = low + rise;
        return x - low;
    }

private:
    Float4 memory;
    float share = 0.0f, extraShare = 0.0f, hurry = 0.0f, step = 0.0f;
};

}  // namespace kqv::dsp
