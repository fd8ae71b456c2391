/*
 * Checks the spectrum of RealTransform against a directly summed Fourier transform, then turns it
 * back into samples. Both directions work in two halves: the input halves go in before the
 * spectrum is read, and the spectrum goes in before the output halves are fetched.
 */
#include "engine/dsp/real_transform.h"

#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <random>

namespace kqv::dsp {
namespace {

TEST(RealTransform, GivesTheSpectrumAndTheSamplesBack) {
    constexpr int length = 64;
    std::mt19937 random(1);
    std::vector<float> samples(length), returned(length);
    double mean = 0.0, alternating = 0.0;
    for (float& x : samples) x = std::uniform_real_distribution<float>(-1.0f, 1.0f)(random);
    for (int i = 0; i < length; ++i) {
        const double x = static_cast<double>(samples[static_cast<std::size_t>(i)]);
        // The mean is the share of the lowest bin in every sample, the alternating sum that of the
        // highest. Neither survives the way back, so both are subtracted from the expected
        // samples.
        mean += x / length;
        alternating += (i % 2 == 0 ? x : -x) / length;
    }

    RealTransform transform(length);
    std::vector<RealTransform::Complex> bins(length / 2);
    for (int half : { 0, 1 }) transform.takeHalf(samples.data(), half);
    transform.giveSpectrum(bins.data(), length / 2);
    // Bin 0 is skipped, as the comparison covers bins 1 to 31.
    for (int k = 1; k < length / 2; ++k) {
        std::complex<double> expected = 0.0;
        for (int i = 0; i < length; ++i)
            expected += static_cast<double>(samples[static_cast<std::size_t>(i)]) *
                        std::polar(1.0, -2.0 * std::numbers::pi * k * i / length);
        EXPECT_NEAR(std::abs(expected - std::complex<double>(bins[static_cast<std::size_t>(k)])), 0.0, 1e-5) << k;
    }

    transform.takeSpectrum(bins.data(), length / 2);
    for (int half : { 0, 1 }) transform.giveHalf(returned.data(), half);
    for (int i = 0; i < length; ++i)  // the lowest and the highest bin are left out
        EXPECT_NEAR(
            returned[static_cast<std::size_t>(i)],
            static_cast<double>(samples[static_cast<std::size_t>(i)]) - mean - (i % 2 == 0 ? 1 : -1) * alternating,
            1e-6)
            << i;
}

}  // namespace
}  // namespace kqv::dsp
