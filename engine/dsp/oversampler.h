// Four times the host's rate for a stage that bends the wave: what it adds above the audible range is filtered out
// before it can fold back.
#pragma once

#include "engine/dsp/halfband.h"

#include <cstddef>
#include <vector>

namespace kqv::dsp {

/// The filters between four and two times the rate, and between two times and the rate itself.
struct HalfbandPair {
    HalfbandPair(double transition42, double transition21)
        : coefs42(halfband::design<3>(transition42)), coefs21(halfband::design<8>(transition21)) {}
    /// Removes more of what would fold back.
    static const HalfbandPair& deep() {
        static const HalfbandPair filters(0.225513, 0.0159287);
        return filters;
    }
    /// Keeps a little more of the treble.
    static const HalfbandPair& steep() {
        static const HalfbandPair filters(0.255, 0.01);
        return filters;
    }

    std::array<double, 3> coefs42;
    std::array<double, 8> coefs21;
};

/// Both channels cost as much as one.
class Oversampler {
public:
    explicit Oversampler(const HalfbandPair& newFilters) : filters(newFilters) {
        upsampler.set_coefs(filters.coefs42.data(), filters.coefs21.data());
        downsampler.set_coefs(filters.coefs42.data(), filters.coefs21.data());
    }
    void prepare(int maxBlockLength) {
        for (auto& samples : fast) samples.assign(static_cast<std::size_t>(4 * maxBlockLength), 0.0f);
    }
    void clear_buffers() noexcept {
        upsampler.clear_buffers();
        downsampler.clear_buffers();
    }

    /// Four samples for each input sample, left and right. The stage works in place.
    float* const* up(const float* const* in, int n) noexcept {
        upsampler.process_block(sides[0] = fast[0].data(), sides[1] = fast[1].data(), in[0], in[1], n);
        return sides;
    }
    void down(float* const* out, int n) noexcept { downsampler.process_block(out[0], out[1], sides[0], sides[1], n); }
    /// The delay of the way up and back down, at 1 kHz.
    double delaySamples(double sampleRate) const noexcept;

private:
    const HalfbandPair& filters;  // of static life
    iir::Upsampler4xSimd<3, 8> upsampler;
    iir::Downsampler4xSimd<3, 8> downsampler;
    std::vector<float> fast[2];
    float* sides[2]{};
};

}  // namespace kqv::dsp
