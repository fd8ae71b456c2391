/*
 * Plays single cycles through ResamplerFlt and measures tuning, level, folded harmonics, steps,
 * start position and memory use. cycleOf turns a wave into a MipMapFlt; voice gives a resampler
 * its filters, cycle and pitch and then clears it, and play renders one block from such a voice.
 * Tests that change pitch or position midway keep the voice and call interpolate_block themselves.
 * Pitches count 1/65536 octaves from the cycle's own pitch.
 */
#include "engine/dsp/resampler.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>

#include "tests/support/allocations.h"
#include "tests/support/tone.h"

namespace kqv::dsp::resampler {
namespace {

using namespace tovex::test;
using Samples = std::vector<float>;

MipMapFlt cycleOf(const Samples& wave) {
    MipMapFlt cycle;
    cycle.init_sample();
    cycle.fill_sample(wave.data(), static_cast<int>(wave.size()));
    return cycle;
}

class ResamplerTest : public testing::Test {
protected:
    static constexpr int octave = 1 << 16;
    const InterpPack filters;
    const MipMapFlt sineCycle = cycleOf(sine(1, 1024, 1024));

    ResamplerFlt voice(const MipMapFlt& cycle, int pitch) const {
        ResamplerFlt result;
        result.set_interp(filters);
        result.set_sample(cycle);
        result.set_pitch(pitch);
        result.clear_buffers();
        return result;
    }
    Samples play(const MipMapFlt& cycle, int pitch, int length) const {
        Samples output(static_cast<std::size_t>(length));
        voice(cycle, pitch).interpolate_block(output.data(), length);
        return output;
    }
    // The cycle has 1024 samples, so pitch 0 sounds at rate / 1024. For 12000 Hz at 48000, 12000 *
    // 1024 / 48000 = 256, whose log2 is 8, which gives 8 * 65536 = 524288. Rounding to a whole
    // unit costs less than 0.01 cents, well within the 0.05 that the tuning test allows.
    static int pitchOf(double hz, double rate) {
        return static_cast<int>(std::lround(octave * std::log2(hz * 1024 / rate)));
    }
};

TEST_F(ResamplerTest, PlaysInTuneAndAtLevel) {
    for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (double hz : { 31.0, 47.0, 440.0, 1000.0, 5000.0, 12000.0 }) {
            const int length = 1 << 17;
            const Samples output = play(sineCycle, pitchOf(hz, rate), length);
            const auto late = std::span(output).subspan(length / 2);
            EXPECT_NEAR(cents(pitchNear(late, hz, rate), hz), 0.0, 0.05) << hz << " Hz at " << rate;
            EXPECT_NEAR(levelDb(late, hz, rate), 0.0, 0.15) << hz << " Hz at " << rate;
        }
}

TEST_F(ResamplerTest, AddsNothingThatCouldBeHeard) {
    Samples saw(1024);
    for (std::size_t i = 0; i < saw.size(); ++i) saw[i] = static_cast<float>(i) / 512.0f - 1.0f;
    const MipMapFlt cycle = cycleOf(saw);
    const int length = 1 << 14;
    for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (double hz : { 42.0, 60.0, 261.6, 440.0, 1000.0, 5000.0 }) {
            const int pitch = pitchOf(hz, rate);
            const Samples output = play(cycle, pitch, length);
            // Cycles per output sample; the frequencies below are fractions of the rate. 5000 Hz
            // at 48000 gives about 0.104, so the loop starts at harmonic 6, whose 30000 Hz would
            // fold to 18000 Hz, or 0.375.
            const double turns = std::exp2(pitch / 65536.0) / 1024;
            // A harmonic above half the rate would fold to this frequency. Above 0.45 of the rate it is inaudible.
            for (int harmonic = static_cast<int>(0.55 / turns) + 1; harmonic * turns < 1.0;
                 harmonic += 1 + static_cast<int>(0.02 / turns)) {
                // nearest is the distance to the closest true harmonic, counted in harmonics. For
                // 1000 Hz at 48000, harmonic 27 folds onto harmonic 21, so nearest is about 0 and
                // the level there would say nothing about folding.
                const double folded = 1.0 - harmonic * turns, nearest = folded / turns - std::round(folded / turns);
                if (std::abs(nearest) * turns * length < 8)
                    continue;  // too close to a true harmonic to tell them apart
                EXPECT_LT(levelDb(std::span(output).subspan(length / 2), folded, 1.0), -84.0)
                    << hz << " Hz at " << rate << ", harmonic " << harmonic;
            }
        }
}

TEST_F(ResamplerTest, GlidesThroughOctavesWithoutAStep) {
    ResamplerFlt gliding = voice(sineCycle, -octave / 2);
    Samples output(64 * 800);
    for (int block = 0; block < 800; ++block) {
        gliding.set_pitch(-octave / 2 + block * octave / 200);  // up to 3.5 octaves above the cycle's own pitch
        gliding.interpolate_block(&output[static_cast<std::size_t>(64 * block)], 64);
    }
    for (std::size_t i = 64; i < output.size(); ++i) {  // after the filters have filled
        // The largest step of a sine is 2 pi times its cycles per sample. Adding 1 to the block
        // number keeps this bound at or above the pitch that really plays at sample i.
        const double steepest = 2 * std::numbers::pi * std::exp2((static_cast<double>(i) / 64 + 1) / 200 - 0.5) / 1024;
        ASSERT_LT(std::abs(output[i] - output[i - 1]), 1.02 * steepest + 2e-4) << "sample " << i;
    }
}

TEST_F(ResamplerTest, SoundsTheSameInBlocksOfAnySize) {
    const Samples atOnce = play(sineCycle, 3 * octave / 2, 3000);
    ResamplerFlt split = voice(sineCycle, 3 * octave / 2);
    Samples output(3000);
    // The sizes run 1, 8, 15 and so on up to 197, then the last block is cut to the 129 samples
    // that remain. start has to advance before size is computed from it.
    for (int start = 0, size = 1; start < 3000; start += size, size = std::min(size + 7, 3000 - start))
        split.interpolate_block(&output[static_cast<std::size_t>(start)], size);
    EXPECT_EQ(output, atOnce);
}

TEST_F(ResamplerTest, SurvivesAnyPitchAndPlaceWithoutTakingMemory) {
    ResamplerFlt hostile = voice(sineCycle, 0);
    // Not on the heap, as the count of allocations below must show the resampler's alone.
    std::array<float, 200> output;
    const auto before = tovex::allocationsOfThisThread();
    // The closing 0 returns to an ordinary pitch with whatever state the extremes have left
    // behind.
    for (int pitch : { INT_MIN, -31 * octave, -1, 0, 11 * octave, 12 * octave, 40 * octave, INT_MAX, 0 })
        for (std::int64_t place : { INT64_MIN, std::int64_t{ -1 }, std::int64_t{ 1023 } << 32, INT64_MAX }) {
            hostile.set_pitch(pitch);
            hostile.set_playback_pos({ place });
            hostile.interpolate_block(output.data(), 200);
            // NaN fails this comparison as well.
            for (float x : output) ASSERT_LT(std::abs(x), 2.0f) << pitch;
        }
    // Where a cycle is shorter than a sample, the address sanitizer checks that no position is read outside of it.
    for (int i = 0; i < 100; ++i) {
        hostile.set_pitch(i % 2 == 0 ? 11 * octave + i * octave / 100 : 0);
        hostile.interpolate_block(output.data(), 200);
    }
    EXPECT_EQ(tovex::allocationsOfThisThread(), before);
}

TEST_F(ResamplerTest, StartsAtTheGivenPlace) {
    ResamplerFlt shifted = voice(sineCycle, 0);
    shifted.set_playback_pos(FixedPoint::from(256));
    Samples output(4096), reference = play(sineCycle, 0, 4096);
    shifted.interpolate_block(output.data(), 4096);
    // Both signals pass the same filters, so their delay cancels in the ratio and only the shift
    // of 256 out of 1024 samples remains, a quarter turn.
    const double quarter = std::arg(toneAt(output, 1, 1024) / toneAt(reference, 1, 1024));
    EXPECT_NEAR(quarter, std::numbers::pi / 2, 0.01);
}

TEST(MipMap, HalvesTheCycleDownToOneSample) {
    const MipMapFlt cycle = cycleOf(sine(1, 1024, 1024));
    std::vector<int> lengths;
    for (int i = 0; i < cycle.get_nbr_tables(); ++i) lengths.push_back(cycle.get_len(i));
    // Ten halvings lead from 1024 to 1. The twelfth table repeats the length 1, so that none is
    // empty.
    EXPECT_THAT(lengths, testing::ElementsAre(1024, 512, 256, 128, 64, 32, 16, 8, 4, 2, 1, 1));
}

}  // namespace
}  // namespace kqv::dsp::resampler
