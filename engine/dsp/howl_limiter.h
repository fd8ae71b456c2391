// Holds a filter near full scale when it howls or when a leap of its controls has struck it. Quieter sound is
// unchanged.
#pragma once

#include "engine/dsp/filters.h"

#include <array>

namespace kqv::dsp::dyn {

class HowlLimiter {
public:
    HowlLimiter() noexcept {
        for (Side& side : sides) {
            side.steady.set_time(0.03);
            side.burst.set_time(0.0005);
            side.burst.set_level(1.5f);
        }
    }
    void set_sample_freq(double sampleRate) noexcept {
        for (Side& side : sides) {
            side.steady.set_sample_freq(sampleRate);
            side.burst.set_sample_freq(sampleRate);
        }
    }
    void clear_buffers() noexcept {
        for (Side& side : sides) {
            side.steady.clear_buffers();
            side.burst.clear_buffers();
        }
    }
    void process_block(float* const* sound, int n) noexcept {
        for (std::size_t i : { 0u, 1u }) {
            sides[i].steady.process_block(sound[i], sound[i], n);
            sides[i].burst.process_block(sound[i], sound[i], n);
        }
        runBothSides(sound, sound, n, softEnd);
    }

private:
    /// The first is too slow to bend the wave of a howl. The second catches what is over before the first has reacted.
    struct Side {
        LimiterRms steady, burst;
    };
    /// Straight up to 1.5, then bent, and constant at 2 from 2.5 on.
    static Float4 softEnd(Float4 x) noexcept {
        const Float4 inside = limited(x, Float4(-2.5f), Float4(2.5f));
        const Float4 bend = inside - limited(x, Float4(-1.5f), Float4(1.5f));
        return inside - Float4(0.5f) * bend * abs(bend);
    }

    std::array<Side, 2> sides;
};

}  // namespace kqv::dsp::dyn
