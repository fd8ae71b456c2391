/*
 * Measures filter designs by playing sines or noise through the filters that use them and
 * comparing levels with the analogue formulas. Designs turn an analogue shape and a prewarped
 * frequency factor into coefficients, which then run in a scalar biquad, a four-lane version or a
 * state-variable filter that can be retuned while it sounds. Fast approximations of powers and
 * logarithms, an all-pass chain and an RMS limiter are checked as well. Block processors are often
 * fed uneven block sizes, so that state lost between calls shows up as an error.
 */
#include "engine/dsp/filters.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "tests/support/tone.h"

namespace kqv::dsp {
namespace {

using namespace tovex::test;
using Samples = std::vector<float>;

// The seed is fixed, so a failure can be repeated with the same samples.
Samples noise(int length, unsigned seed = 1) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> values(-1.0f, 1.0f);
    Samples samples(static_cast<std::size_t>(length));
    for (float& x : samples) x = values(random);
    return samples;
}

/// Runs `process(dst, src, length)` over the input in blocks of 1, 2, 3 ... samples.
template <typename Process>
Samples inGrowingBlocks(const Samples& input, Process process) {
    Samples output(input.size());
    const int length = static_cast<int>(input.size());
    // The start advances before the next size is chosen, so the last block is cut to what is left:
    // 400 samples run in blocks of 1 to 27 and then one of 22.
    for (int start = 0, size = 1; start < length; start += size, size = std::min(size + 1, length - start))
        process(&output[static_cast<std::size_t>(start)], &input[static_cast<std::size_t>(start)], size);
    return output;
}

TEST(FilterDesign, PutsEveryCornerWhereItBelongs) {
    // At four times the corner a second-order Butterworth loses 10 log10(1 + 4^4) = 24.1 dB and a
    // first-order filter 10 log10(1 + 4^2) = 12.3 dB. On the passing side the ratio turns over,
    // which leaves 0.017 and 0.26 dB.
    const struct {
        const char* name;
        AnalogueFilter filter;
        double below, above;  // level two octaves below and above the corner, for the analogue filter
    } cases[] = {
        { "low-pass 12 dB", butterworthLowpass, -0.017, -24.1 },
        { "high-pass 12 dB", butterworthHighpass, -24.1, -0.017 },
        { "low-pass 6 dB", firstOrderLowpass, -0.26, -12.3 },
        { "high-pass 6 dB", firstOrderHighpass, -12.3, -0.26 },
    };
    for (const auto& c : cases)
        for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 })
            for (double corner : { 100.0, 1000.0, 10000.0 })
                for (bool fast : { false, true }) {
                    // The fast approximation has to meet the same tolerances as the exact formula.
                    const double k = fast ? fastPrewarp(static_cast<float>(corner), static_cast<float>(rate))
                                          : prewarp(corner, rate);
                    iir::Biquad filter;
                    filter.set_coefs(bilinear(c.filter, k));
                    const auto level = [&](double hz) {
                        Samples signal = sine(hz, rate, 1 << 15);
                        // One filter measures several tones in turn, so the ringing of the last
                        // one has to be cleared first.
                        filter.clear_buffers();
                        filter.process_block(signal.data(), signal.data(), 1 << 15);
                        return levelDb(std::span(signal).subspan(1 << 14), hz, rate);
                    };
                    const auto where = [&] {
                        return testing::Message() << c.name << ' ' << corner << " Hz at " << rate << " fast " << fast;
                    };
                    EXPECT_NEAR(level(corner), -3.01, 0.03) << where();
                    // For the 10 kHz corner, four times the corner would also lie above half the
                    // rate at 44.1 and 48 kHz.
                    if (corner > 5000.0) continue;  // higher up the bilinear transform bends the slope
                    EXPECT_NEAR(level(corner / 4), c.below, 0.2) << where();
                    EXPECT_NEAR(level(corner * 4), c.above, 1.3) << where();
                }
}

/// Left through the filter, which is retuned to `last` halfway through the sound.
Samples throughStateVariable(const Samples& sound, const AnalogueFilter& first, double firstK,
                             const AnalogueFilter& last, double lastK) {
    // The sound's length has to be a multiple of 128: the inner loop reads 64 samples for each
    // block, and the retuning happens only if a block starts exactly at the middle.
    iir::StateVariable filter;
    filter.tune(first, firstK);
    Samples output;
    for (std::size_t start = 0; start < sound.size(); start += 64) {
        if (start == sound.size() / 2) filter.tune(last, lastK);
        // The flag is true for the first block only, when no earlier tuning has sounded yet.
        filter.begin(64, start == 0);
        // The sample goes to the filter as a group of four lanes, of which only the first is kept.
        for (std::size_t i = start; i < start + 64; ++i)
            output.push_back(firstLane(filter.process_sample(Float4(sound[i]))));
    }
    return output;
}

// The expected level is that of the analogue filter at the frequency to which the bilinear transform moves the tone.
TEST(StateVariable, FollowsItsFormulaDownToTheLowestCorners) {
    const AnalogueFilter notch{ 1.0, 0.0, 1.0, 1.0, 0.2, 1.0 }, shifted{ 4.0, 0.3, 0.5, 2.0, 0.7, 0.1 };
    for (const AnalogueFilter& shape : { butterworthLowpass, butterworthHighpass, notch, shifted })
        for (double rate : { 44100.0, 192000.0 })
            for (double corner : { 20.0, 5000.0 })
                for (double ratio : { 0.5, 1.0, 3.0 }) {
                    const double hz = corner * ratio, k = prewarp(corner, rate);
                    // Dividing before multiplying rounds the length to a multiple of 128, as the
                    // helper requires: 44100 / 64 = 689, and 689 x 128 = 88192 samples, about two
                    // seconds.
                    const int length = static_cast<int>(rate) / 64 * 128;
                    const Samples output = throughStateVariable(sine(hz, rate, length), shape, k, shape, k);
                    // The bilinear transform puts a tone at this point on the imaginary axis. At
                    // the corner itself the prewarped factor cancels the tangent, so the point is
                    // i.
                    const std::complex<double> at(0.0, k * std::tan(std::numbers::pi * hz / rate));
                    // Both polynomials are evaluated from the highest power inwards.
                    const auto expected = std::abs((shape.b0 + at * (shape.b1 + at * shape.b2)) /
                                                   (shape.a0 + at * (shape.a1 + at * shape.a2)));
                    const double level = std::abs(toneAt(std::span(output).subspan(output.size() / 2), hz, rate));
                    // The notch has a level of zero at its corner, as 1 + i x i = 0, so the
                    // tolerance is relative only for levels above 1.
                    EXPECT_NEAR(level, expected, 2e-5 * std::max(1.0, expected)) << corner << " Hz at " << rate;
                }
}

// Retuned in a single step, the first of these releases 13 times the tone's level. The second has stored 50 times its
// input.
TEST(StateVariable, IsRetunedWhileItSounds) {
    // Both shapes are band-passes with a gain of b1 / a1 at the corner: 1 / 0.02 = 50 for the
    // sharp one and 1 for the dull one.
    const AnalogueFilter sharp{ 0.0, 1.0, 0.0, 1.0, 0.02, 1.0 }, dull{ 0.0, 1.0, 0.0, 1.0, 1.0, 1.0 };
    const Samples tone = sine(200.0, 48000.0, 1 << 16);
    const auto loudest = [](std::span<const float> sound) {
        float peak = 0.0f;
        for (float x : sound) peak = std::max(peak, std::abs(x));
        return peak;
    };
    const double low = prewarp(3.0, 48000.0), high = prewarp(3000.0, 48000.0), atTone = prewarp(200.0, 48000.0);
    // With its corner at 3 Hz the high-pass lets the 200 Hz tone through almost whole, and at 3000
    // Hz it nearly blocks it, so a peak after the change can only come from stored state.
    const Samples jump = throughStateVariable(tone, butterworthHighpass, low, butterworthHighpass, high);
    EXPECT_LT(loudest(jump), 2.5f);
    const Samples damped = throughStateVariable(tone, sharp, atTone, dull, atTone);
    EXPECT_NEAR(loudest(std::span(damped).first(damped.size() / 2)), 50.0f, 0.5f);
    // The stored energy gets 480 samples, or 10 ms, to drain before the peak has to be near the
    // dull filter's gain of 1.
    EXPECT_LT(loudest(std::span(damped).subspan(damped.size() / 2 + 480)), 1.5f);
}

TEST(FilterDesign, NoFrequencyMakesAFilterRunAway) {
    const double infinite = std::numeric_limits<double>::infinity(), nan = std::numeric_limits<double>::quiet_NaN();
    // At a rate of 32000 Hz, the values from 20480 upwards lie beyond half the rate, where the
    // tangent used for prewarping changes sign and would give an unstable filter if nothing held
    // it back.
    for (double hz : { -1.0, 0.0, 20480.0, 22050.0, 1e6, infinite, nan })
        for (const AnalogueFilter& shape : { butterworthLowpass, butterworthHighpass, firstOrderHighpass })
            for (double k :
                 { prewarp(hz, 32000.0), static_cast<double>(fastPrewarp(static_cast<float>(hz), 32000.0f)) }) {
                iir::Biquad filter;
                filter.set_coefs(bilinear(shape, k));
                Samples signal = noise(1 << 14);
                filter.process_block(signal.data(), signal.data(), 1 << 14);
                // Uniform noise between -1 and 1 has an RMS level of about -4.8 dB, which leaves
                // room for a slight resonance but not for growth.
                EXPECT_LT(rmsDb(signal), 1.0) << hz;
            }
}

TEST(FilterDesign, FirstOrderSectionsJoinIntoOneOfSecondOrder) {
    const OnePoleCoefs high = bilinearFirstOrder(firstOrderHighpass, prewarp(5, 48000));
    const OnePoleCoefs low = bilinearFirstOrder(firstOrderLowpass, prewarp(3000, 48000));
    iir::OnePole first, second;
    first.set_coefs(high);
    second.set_coefs(low);
    iir::Biquad both;
    both.set_coefs(inSeries(high, low));
    // The high-pass comes first in both paths. The tolerance allows for rounding, because the
    // joined form keeps a 5 Hz pole very close to the unit circle.
    for (float x : noise(1000))
        EXPECT_NEAR(both.process_sample(x), second.process_sample(first.process_sample(x)), 1e-4);
}

TEST(FastMaths, StaysWithinItsErrors) {
    // The odd step makes the loop land on many different fractions instead of repeating a few.
    for (float x = -20.0f; x < 20.0f; x += 0.0137f) {
        // The error of the power is relative, while that of the logarithm below is absolute, in
        // octaves.
        EXPECT_NEAR(fastExp2(x) / std::exp2(x), 1.0, 0.0035) << x;
        EXPECT_NEAR(fastLog2(std::exp2(x)), x, 0.01) << x;
        EXPECT_EQ(fastFloor(x), static_cast<int>(std::floor(x)));
    }
    // Whole octaves have to come out exactly, down to 2^-126, the smallest normal float.
    for (int octave : { -126, -3, -1, 0, 1, 12, 126 }) {
        EXPECT_EQ(fastExp2(static_cast<float>(octave)), std::ldexp(1.0f, octave));
        EXPECT_EQ(fastLog2(std::ldexp(1.0f, octave)), static_cast<float>(octave));
    }
    constexpr float nan = std::numeric_limits<float>::quiet_NaN(), infinite = std::numeric_limits<float>::infinity();
    // Even 1e9, whose true power is far beyond a float, has to give a finite result.
    for (float x : { nan, infinite, -infinite, 1e9f }) EXPECT_TRUE(std::isfinite(fastExp2(x))) << x;
    // Input without a logarithm is treated as 1e-8, about -26.6 octaves. This is a substitute and
    // not a lower bound, since 2^-126 still gives -126 above.
    for (float x : { nan, 0.0f, -1.0f }) EXPECT_EQ(fastLog2(x), fastLog2(1e-8f)) << x;
}

/// Four different resonances, so that a lane in the wrong place shows.
constexpr AnalogueFilter resonance{ 1, 2, 1, 1, 0.3, 1 };
// Lanes 0 to 3 resonate at 500, 1000, 1500 and 2000 Hz.
BiquadCoefs section(int lane) {
    return bilinear(resonance, prewarp(500.0 * (lane + 1), 48000.0));
}

TEST(FourBiquads, SoundLikeFourInARowInBlocksOfAnySize) {
    iir::Biquad4Simd lanes;
    std::array<iir::Biquad, 4> row;
    for (int i = 0; i < 4; ++i) {
        lanes.set_coefs(i, section(i));
        row[static_cast<std::size_t>(i)].set_coefs(section(i));
    }
    const Samples input = noise(400);
    const Samples output = inGrowingBlocks(input, [&](float* dst, const float* src, int n) {
        // The copy lets the filter run in place, with source and destination the same. Blocks of 1
        // to 27 samples include many that are not multiples of four.
        std::copy(src, src + n, dst);
        lanes.process_block_serial_immediate(dst, dst, n);
    });
    for (std::size_t i = 0; i < input.size(); ++i) {
        float expected = input[i];
        for (auto& filter : row) expected = filter.process_sample(expected);
        // Sample i is compared with sample i, so this mode must not add any delay.
        ASSERT_NEAR(output[i], expected, 2e-3f) << "sample " << i;
    }
}

TEST(FourBiquads, SoundLikeTwoInARowForEachOfTwoChannels) {
    iir::Biquad4Simd lanes;
    std::array<iir::Biquad, 4> sections;
    for (int i = 0; i < 4; ++i) {
        lanes.set_coefs(i, section(i));
        sections[static_cast<std::size_t>(i)].set_coefs(section(i));
    }
    Samples frames = noise(600);
    const Samples input = frames;
    lanes.process_block_2x2_latency(frames.data(), frames.data(), 300);
    // The output comes one stereo frame, or two floats, late, so the last frame has nothing to
    // compare with. Even samples pass sections 0 and 2, odd ones 1 and 3.
    for (std::size_t i = 0; i + 2 < frames.size(); ++i)
        ASSERT_NEAR(frames[i + 2], sections[i % 2 + 2].process_sample(sections[i % 2].process_sample(input[i])), 1e-4f)
            << i;
}

TEST(AllPassChain, PassesEveryLevelAndKeepsItsStagesWhenResized) {
    iir::AllPass1pChain chain;
    chain.reserve(12);
    // Reserving room adds no stages: a chain of length zero hands its input through unchanged.
    EXPECT_EQ(chain.process_sample(0.5f, 0.7f), 0.5f);
    chain.set_length(6);
    for (double hz : { 100.0, 1000.0, 9000.0 }) {
        Samples signal = sine(hz, 48000, 1 << 14);
        for (float& x : signal) x = chain.process_sample(x, -0.8f);
        EXPECT_NEAR(levelDb(std::span(signal).subspan(1 << 13), hz, 48000), 0.0, 0.01) << hz;
    }
    const float fourth = chain.get_stage_output(3);
    // Growing keeps the state of the first six stages and starts the new ones from silence, so a
    // change of length does not reset the sound.
    chain.set_length(12);
    EXPECT_EQ(chain.get_stage_output(3), fourth);
    EXPECT_EQ(chain.get_stage_output(11), 0.0f);
    // Shrinks to the very stage being watched, whose output has to survive as the new end of the
    // chain.
    chain.set_length(4);
    EXPECT_EQ(chain.get_stage_output(3), fourth);
}

TEST(RmsLimiter, HoldsTheLevelWhateverTheBlocks) {
    dyn::LimiterRms limiter;
    limiter.set_sample_freq(48000);
    limiter.set_time(0.03);
    limiter.set_level(0.125f);
    const Samples quiet = sine(440, 48000, 4800, 0.1);
    // A sine of 0.1 has an RMS of 0.071, below the limit of 0.125, and has to come through bit for
    // bit.
    EXPECT_EQ(inGrowingBlocks(quiet, [&](auto... block) { limiter.process_block(block...); }), quiet);

    // The copy is taken after the quiet passage, so both limiters meet the loud one in the same
    // state.
    dyn::LimiterRms whole = limiter;
    const Samples loud = sine(440, 48000, 48000, 3.0);
    const Samples output = inGrowingBlocks(loud, [&](auto... block) { limiter.process_block(block...); });
    EXPECT_NEAR(rmsDb(std::span(output).subspan(24000)), -18.06, 0.05);
    Samples atOnce(loud.size());
    whole.process_block(atOnce.data(), loud.data(), 48000);
    // Exact equality means that the gain may not depend on where blocks begin or end.
    EXPECT_EQ(output, atOnce);
}

}  // namespace
}  // namespace kqv::dsp
