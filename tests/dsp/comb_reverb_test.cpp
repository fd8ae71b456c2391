/*
 * Compares a stereo reverb core, sample by sample, with a plain reference of eight parallel damped
 * combs and four all-pass stages in a row, then judges the mono reverb by levels alone. The core
 * receives an impulse in short blocks, so state has to carry over from one call to the next. The
 * mono tests work in place on one object, and their steps depend on the tail left by the steps
 * before.
 */
#include "engine/dsp/comb_reverb.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "tests/support/tone.h"

namespace kqv::dsp::spat {
namespace {

using namespace tovex::test;
using Samples = std::vector<float>;

Samples impulse(int length) {
    Samples samples(static_cast<std::size_t>(length));
    samples[0] = 1.0f;
    return samples;
}

// The last block is whatever remains: 30000 samples in blocks of 61 give 491 full blocks and one
// of 49.
template <typename Process>
Samples inBlocks(const Samples& input, int blockLength, Process process) {
    Samples output(input.size());
    const int length = static_cast<int>(input.size());
    for (int start = 0; start < length; start += blockLength)
        process(&output[static_cast<std::size_t>(start)], &input[static_cast<std::size_t>(start)],
                std::min(blockLength, length - start));
    return output;
}

/// The same room, one sample at a time, exactly by its formulas.
Samples plainRoom(const Samples& input, int spread, int multiple, float feedback, float damping) {
    struct Line {
        Samples ring;
        float store = 0;
        std::size_t index = 0;
    };
    std::vector<Line> combs, allPasses;
    // Spread is added before the multiple, and to the combs only: the first comb of channel 1 at
    // 96 kHz holds (1116 + 23) x 2 = 2278 samples.
    for (int delay : { 1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617 })
        combs.push_back({ Samples(static_cast<std::size_t>((delay + spread) * multiple)) });
    for (int delay : { 556, 441, 341, 225 })
        allPasses.push_back({ Samples(static_cast<std::size_t>(delay * multiple)) });
    Samples output;
    for (float x : input) {
        float sum = 0;
        for (Line& comb : combs) {
            // The cell is read before it is overwritten, so it holds what was written exactly one
            // ring length ago.
            float& cell = comb.ring[comb.index++ % comb.ring.size()];
            sum += cell;
            comb.store = comb.store * damping + cell * (1 - damping);
            cell = x + comb.store * feedback;
        }
        for (Line& allPass : allPasses) {
            float& cell = allPass.ring[allPass.index++ % allPass.ring.size()];
            const float echo = cell;
            // The input passes at once with its sign turned, so four stages in a row restore the
            // sign of the first echo.
            cell = sum + echo * 0.5f;
            sum = echo - sum;
        }
        output.push_back(sum);
    }
    return output;
}

TEST(CombReverb, SoundsLikeItsFormulasAtEveryRate) {
    const struct {
        double rate;
        int multiple;
    } cases[] = { { 32000, 1 }, { 44100, 1 }, { 48000, 1 }, { 88200, 2 }, { 96000, 2 }, { 192000, 4 } };
    for (const auto& c : cases) {
        fv::FreeverbCore core;
        core.set_sample_freq(c.rate);
        core.set_reverb(0.9f, 0.3f);
        for (int channel : { 0, 1 }) {
            // One core serves both channels in turn, so channel 1 fails if it picks up anything
            // from the tail of channel 0.
            const auto process = [&](float* dst, const float* src, int n) { core.process_block(channel, dst, src, n); };
            const Samples output = inBlocks(impulse(30000), 61, process);
            const Samples expected = plainRoom(impulse(30000), channel * 23, c.multiple, 0.9f, 0.3f);
            EXPECT_THAT(output, testing::Pointwise(testing::FloatNear(2e-6f), expected))
                << c.rate << ", channel " << channel;
        }
    }
}

TEST(MonoReverb, KeepsAFrozenTailAndForgetsItWhenMuted) {
    revmodel reverb;
    const auto level = [&](const Samples& input) {
        Samples sound = input;
        reverb.processmono(sound.data(), static_cast<int>(sound.size()));
        return rmsDb(std::span(sound).subspan(sound.size() / 2));
    };
    const Samples silence(44100), tone = sine(440, 44100, 44100);
    level(tone);
    reverb.set_freeze(true);
    const double frozen = level(silence);
    EXPECT_GT(frozen, -40.0);
    // Tone blocks alternate with silent ones to show that a frozen tail neither takes in new sound
    // nor fades.
    for (int i = 0; i < 20; ++i) level(i % 2 == 0 ? silence : tone);
    EXPECT_NEAR(level(silence), frozen, 2.0);
    // Muting while frozen has to leave the tail alone, so the next level is unchanged. Only the
    // mute after unfreezing may clear it.
    reverb.mute();
    EXPECT_NEAR(level(silence), frozen, 2.0);

    reverb.set_freeze(false);
    EXPECT_LT(level(silence), frozen - 20.0);
    // A host's bad sample must not silence the reverb for good.
    level({ std::numeric_limits<float>::quiet_NaN() });
    level(tone);
    reverb.mute();
    EXPECT_EQ(level(silence), -200.0);
    EXPECT_GT(level(tone), -40.0);
}

TEST(MonoReverb, HasItsLevels) {
    // The first echo arrives after 1116 samples and passes the four all-pass filters at once: 0.015 x 1 x wet x (width
    // / 2 + 1/2).
    for (float width : { 0.0f, 1.0f }) {
        revmodel reverb;
        reverb.set_wet(3.0f);
        reverb.set_width(width);
        Samples sound = impulse(1200);
        reverb.processmono(sound.data(), 1200);
        EXPECT_FLOAT_EQ(sound[0], 0.0f);
        // Only the shortest comb has answered by now, as the next needs 1188 samples. Width 0
        // gives 0.0225 and width 1 gives 0.045.
        EXPECT_FLOAT_EQ(sound[1116], 0.015f * 3.0f * (width / 2 + 0.5f));
    }
}

}  // namespace
}  // namespace kqv::dsp::spat
