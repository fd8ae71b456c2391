// Splits a stereo sound at one frequency. Low and high add up to an all-pass of the input.
#pragma once

#include "engine/dsp/filters.h"

namespace kqv::dsp {

class Crossover {
public:
    /// Of the second-order all-pass that low and high add up to.
    static constexpr double directDamping = 1.5;

    void tune(double frequencyHz, double sampleRate) noexcept {
        constexpr double otherDamping = 0.5;
        const double k = prewarp(frequencyHz, sampleRate);
        sections.tune({ 1.0, -directDamping, 1.0, 1.0, directDamping, 1.0 }, k, 0, 1);
        sections.tune({ 1.0, -otherDamping, 1.0, 1.0, otherDamping, 1.0 }, k, 2, 3);
        turn.tune({ 1.0, -1.0, 0.0, 1.0, 1.0, 0.0 }, k);
    }
    void clear_buffers() noexcept {
        sections.clear_buffers();
        turn.clear_buffers();
    }
    void begin(int length, bool isSteady) noexcept {
        sections.begin(length, isSteady);
        turn.begin(length, isSteady);
    }

    /// Reads left and right in lanes 0 and 1. Returns the low band there and the high band in lanes 2 and 3, both twice
    /// as loud.
    Float4 process_sample(Float4 bothSides) noexcept {
        const Float4 x = sections.process_sample(pick<0, 1, 4, 5>(bothSides, bothSides));
        const Float4 branches = pick<0, 1, 6, 7>(x, turn.process_sample(x)), others = swapped(branches);
        return pick<0, 1, 4, 5>(branches + others, branches - others);
    }

private:
    iir::StateVariable sections;  // the direct branch in lanes 0 and 1, the other one in lanes 2 and 3
    iir::FirstOrder turn;         // only in the other branch
};

}  // namespace kqv::dsp
