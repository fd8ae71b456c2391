/*
 * Checks the numeric helpers at their edges: rounding to steps, finding bad samples, the limit of
 * loudness and the table of note frequencies. Each test is a short list of inputs with the results
 * expected, without shared state.
 */
#include "engine/dsp/toolbox/numeric.h"

#include "engine/dsp/toolbox/notes.h"

#include <gtest/gtest.h>

#include <limits>

namespace tovex {
namespace {

constexpr float nan = std::numeric_limits<float>::quiet_NaN();
constexpr float infinite = std::numeric_limits<float>::infinity();

TEST(Quantize, FindsTheNearestStepForAnyInput) {
    struct Case {
        float position;
        int steps, step;
    };
    // With 5 steps, 0.125 * 4 = 0.5 rounds up to step 1, and 0.1249 * 4 = 0.4996 goes down to 0.
    // Positions out of range end at the first or last step, and step counts below 2 give 0.
    constexpr Case cases[] = {
        { 0.0f, 5, 0 },    { 1.0f, 5, 4 },  { 0.125f, 5, 1 },  // halfway rounds up
        { 0.1249f, 5, 0 }, { 7.0f, 5, 4 },  { -1.0f, 5, 0 },   { nan, 5, 0 },    { infinite, 5, 4 }, { 0.7f, 1, 0 },
        { 0.7f, 0, 0 },    { 0.7f, -3, 0 }, { 0.5f, 100, 49 }, { 0.5f, 30, 14 },  // the half step, rounded to single
                                                                                  // precision, ends just below the edge
    };
    for (const Case& c : cases) EXPECT_EQ(quantize_01(c.position, c.steps), c.step) << c.position << " of " << c.steps;
}

TEST(AllFinite, SeesOneBadSample) {
    for (float bad : { nan, infinite, -infinite }) {
        float samples[64] = {};
        EXPECT_TRUE(allFinite(samples, 64));
        samples[37] = bad;
        EXPECT_FALSE(allFinite(samples, 64));
        // The count ends just before the bad sample, which must not be looked at.
        EXPECT_TRUE(allFinite(samples, 37));
    }
}

TEST(IsSound, EndsAt120DecibelsAboveFullScale) {
    for (float sign : { 1.0f, -1.0f }) {
        // The limit is 2^20 = 1048576, about 120.4 dB, and no longer counts as sound. It is still
        // finite, so isSound is stricter than allFinite.
        const float loud[] = { 0.0f, sign * 1048575.0f, 1e-30f }, broken[] = { 0.0f, sign * 1048576.0f, 0.0f };
        EXPECT_TRUE(isSound(loud, 3));
        EXPECT_FALSE(isSound(broken, 3));
        EXPECT_TRUE(allFinite(broken, 3));
    }
}

TEST(NoteFrequencies, AreExactToTheLastBit) {
    constexpr std::pair<std::size_t, double> cases[] = {
        { 0, 8.175798915643707 }, { 57, 220.0 }, { 60, 261.6255653005986 }, { 69, 440.0 }, { 127, 12543.853951415984 },
    };
    for (const auto& [note, hz] : cases) EXPECT_EQ(NOTE_TO_FREQ[note], hz) << note;
}

}  // namespace
}  // namespace tovex
