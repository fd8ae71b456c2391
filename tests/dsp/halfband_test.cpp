/*
 * Checks half-band filters in two uses: fourfold resampling up and down, and splitting a signal
 * into two outputs a quarter turn apart. Coefficients come from a design function given a
 * transition width, and sines then measure what passes, what leaks and how the phases lie. Most
 * levels are taken from the second half of the output, after the filters have settled. Resamplers
 * are also run in blocks of changing size and compared exactly with a single call.
 */
#include "engine/dsp/halfband.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/support/tone.h"

namespace kqv::dsp {
namespace {

using namespace tovex::test;
using Samples = std::vector<float>;

// The stage between the double and fourfold rates has a wide transition and manages with 3
// coefficients, while the one next to the base rate needs 8 for its narrow one.
const auto coefs42 = halfband::design<3>(0.225513);
const auto coefs21 = halfband::design<8>(0.0159287);

template <typename Resampler>
Resampler standard() {
    Resampler resampler;
    // The order of the two sets has to match the template arguments, 3 and then 8, because only
    // bare pointers are passed and no lengths.
    resampler.set_coefs(coefs42.data(), coefs21.data());
    return resampler;
}
using Upsampler = iir::Upsampler4xSimd<3, 8>;
using Downsampler = iir::Downsampler4xSimd<3, 8>;

Samples upsampled(const Samples& input) {
    Samples output(4 * input.size());
    // A new resampler for each call starts without history, so equal inputs give equal outputs.
    standard<Upsampler>().process_block(output.data(), input.data(), static_cast<int>(input.size()));
    return output;
}

Samples downsampled(const Samples& input) {
    Samples output(input.size() / 4);
    // The length counts samples at the low rate, so four times as many are read from the input.
    standard<Downsampler>().process_block(output.data(), input.data(), static_cast<int>(output.size()));
    return output;
}

/// The second half, where filters have settled.
std::span<const float> settled(const Samples& samples) {
    return std::span(samples).subspan(samples.size() / 2);
}

TEST(HalfbandDesign, GivesTheKnownCoefficients) {
    using testing::DoubleNear;
    using testing::Pointwise;
    EXPECT_THAT(coefs42, Pointwise(DoubleNear(5e-7), { 0.075135, 0.298677, 0.695974 }));
    EXPECT_THAT(coefs21, Pointwise(DoubleNear(5e-7),
                                   { 0.063669, 0.225264, 0.422155, 0.602449, 0.743571, 0.845472, 0.918193, 0.974253 }));
    EXPECT_THAT(halfband::design<7>(0.05), Pointwise(DoubleNear(5e-7), { 0.045728099, 0.168088, 0.332501, 0.504486,
                                                                         0.663202, 0.80378097, 0.93385601 }));
}

TEST(Oversampling, KeepsTheBandAndAddsNoImages) {
    for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (double tone :
             { 0.001, 0.02, 0.1, 0.3, 0.45, 0.484 }) {  // as a share of the rate; 0.484 is 21.3 kHz at 44.1 kHz
            const double hz = tone * rate;
            const Samples output = upsampled(sine(hz, rate, 1 << 14));
            EXPECT_NEAR(levelDb(settled(output), hz, 4 * rate), 0.0, 0.001) << hz << " Hz at " << rate;
            // Upsampling mirrors the tone around multiples of the old rate. For 21.3 kHz at 44.1
            // kHz the nearest image is at 22.8 kHz, just above the band.
            for (double image : { rate - hz, rate + hz, 2 * rate - hz })
                EXPECT_LT(levelDb(settled(output), image, 4 * rate), -77.0)
                    << hz << " Hz at " << rate << ", image " << image;
        }
}

TEST(Oversampling, FoldsNothingBackIntoTheBand) {
    for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 }) {
        EXPECT_NEAR(levelDb(settled(downsampled(sine(0.4 * rate, 4 * rate, 1 << 15))), 0.4 * rate, rate), 0.0, 0.001);
        // These tones lie above half the low rate and would fold back, 0.7 to 0.3 for instance.
        // The total level is measured, so it does not matter where they land.
        for (double tone : { 0.516, 0.7, 0.9, 0.98, 1.1, 1.4, 1.516, 1.75, 1.99 })
            EXPECT_LT(rmsDb(settled(downsampled(sine(tone * rate, 4 * rate, 1 << 15)))), -77.0)
                << tone << " of " << rate;
    }
}

TEST(Oversampling, KeepsChannelsApartAndBlocksJoined) {
    constexpr int length = 192;
    const Samples left = sine(997, 44100, length), right = sine(6011, 44100, length);
    const Samples expectedLeft = upsampled(left), expectedRight = upsampled(right);

    auto up = standard<Upsampler>();
    auto down = standard<Downsampler>();
    Samples upLeft(4 * length), upRight(4 * length), downLeft(length), downRight(length);
    // Block sizes double from 1 to 64, which covers 127 samples, and a last block takes the other
    // 65.
    for (int start = 0, size = 1; start < length; start += size, size = std::min(2 * size, length - start)) {
        up.process_block(&upLeft[4 * start], &upRight[4 * start], &left[start], &right[start], size);
        // Reads what the upsampler has just written, so the order of the two calls matters.
        down.process_block(&downLeft[start], &downRight[start], &upLeft[4 * start], &upRight[4 * start], size);
    }
    EXPECT_EQ(upLeft, expectedLeft);
    EXPECT_EQ(upRight, expectedRight);
    EXPECT_EQ(downLeft, downsampled(expectedLeft));
    EXPECT_EQ(downRight, downsampled(expectedRight));
}

template <int NC>
void expectQuadrature(double transition, double toleranceDegrees) {
    halfband::PhaseHalfPiSse<NC> splitter;
    splitter.set_coefs(halfband::design<NC>(transition).data());
    // The lower tone is kept at 0.001 or above, as at 0.00005 the measured half would hold fewer
    // than two periods.
    for (double tone : { std::max(transition, 0.001), 0.01, 0.1, 0.25, 0.4, 0.499 - transition }) {
        splitter.clear_buffers();
        const Samples input = sine(tone, 1.0, 1 << 16);
        Samples cosine(input.size()), delayed(input.size());
        for (int start = 0; start < 1 << 16;) {  // odd sizes, so that blocks start on both banks
            const int size = std::min(4093, (1 << 16) - start);
            splitter.process_block(&cosine[start], &delayed[start], &input[start], size);
            start += size;
        }
        const auto ahead = toneAt(settled(cosine), tone, 1.0), behind = toneAt(settled(delayed), tone, 1.0);
        EXPECT_NEAR(std::abs(ahead), 1.0, 1e-4) << NC << " coefficients at " << tone;
        EXPECT_NEAR(std::abs(behind), 1.0, 1e-4) << NC << " coefficients at " << tone;
        // Both outputs turn against the input by amounts that depend on the frequency. Dividing
        // one by the other cancels what they share and leaves the difference, which has to be 90
        // degrees.
        EXPECT_NEAR(std::arg(ahead / behind) * 180.0 / std::numbers::pi, 90.0, toleranceDegrees)
            << NC << " coefficients at " << tone;
    }
}

TEST(PhaseSplitter, HoldsNinetyDegreesBetweenItsTransitions) {
    // The ripple that each design allows.
    expectQuadrature<4>(0.01, 2.4);
    // Going from 8 to 16 coefficients allows a transition twenty times narrower and still cuts the
    // phase error from 0.7 to 0.15 degrees.
    expectQuadrature<8>(0.001, 0.7);
    expectQuadrature<16>(0.00005, 0.15);
}

}  // namespace
}  // namespace kqv::dsp
