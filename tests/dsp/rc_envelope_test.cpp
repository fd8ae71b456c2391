/*
 * Renders AdsrRc in blocks and checks where its stages start and end, that its curve has no jumps,
 * and that block size, very long notes and damaged settings do not upset it. The envelope keeps
 * its position between calls, so successive renders continue one curve, and gate or setting
 * changes take effect between them.
 */
#include "engine/dsp/rc_envelope.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace kqv::dsp::ctrl::env {
namespace {

std::vector<float> render(AdsrRc& envelope, int samples, int blockSize = 64) {
    std::vector<float> out(static_cast<std::size_t>(samples));
    for (int done = 0; done < samples; done += blockSize)
        envelope.process_block(out.data() + done, std::min(blockSize, samples - done));
    return out;
}

// Passing the last value of the previous render as before includes the seam between two renders in
// the search.
float largestStep(const std::vector<float>& values, float before) {
    float largest = 0.0f;
    for (float value : values) largest = std::max(largest, std::abs(value - std::exchange(before, value)));
    return largest;
}

TEST(Envelope, StagesEndOnTheirSample) {
    struct Case {
        float rate, attack, decay, sustain, release;
        int attackSamples;
    };
    constexpr Case cases[] = {
        { 44100.0f, 0.005f, 0.05f, 0.75f, 0.1f, 221 },  // 220.5, rounded up
        { 48000.0f, 0.001f, 0.001f, 0.2f, 0.001f, 48 },
        { 192000.0f, 32.0f, 0.5f, 0.5f, 8.0f, 6144000 },  // a millionth per sample
    };
    for (const Case& c : cases) {
        AdsrRc envelope;
        envelope.set_sample_freq(c.rate);
        envelope.set_atk_time(c.attack);
        envelope.set_dcy_time(c.decay);
        envelope.set_sus_lvl(c.sustain);
        envelope.set_rls_time(c.release);
        EXPECT_EQ(render(envelope, 100), std::vector<float>(100, 0.0f));

        envelope.note_on();
        const auto rise = render(envelope, c.attackSamples);
        // The attack begins on 0 and stays below 1 for its whole length; the peak of exactly 1 is
        // the first sample of the decay.
        EXPECT_EQ(rise.front(), 0.0f);
        EXPECT_TRUE(std::is_sorted(rise.begin(), rise.end()));
        EXPECT_LT(rise.back(), 1.0f);

        // The two extra samples cover a fraction that is rounded up and the first sample at the
        // final level: 0.05 s at 44100 Hz is 2205 samples, so 2207 are rendered.
        const auto fall = render(envelope, static_cast<int>(c.decay * c.rate) + 2);
        EXPECT_EQ(fall.front(), 1.0f) << c.attack;
        // Sorted when read backwards means that the curve never rises.
        EXPECT_TRUE(std::is_sorted(fall.rbegin(), fall.rend()));
        EXPECT_EQ(fall.back(), c.sustain) << c.decay;
        EXPECT_EQ(largestStep(render(envelope, 1000), fall.back()), 0.0f);

        envelope.note_off();
        const auto fade = render(envelope, static_cast<int>(c.release * c.rate) + 2);
        EXPECT_EQ(fade.front(), fall.back());
        // A release that drops to 0 early would still pass the other checks, so the middle must be
        // above 0.
        EXPECT_GT(fade[fade.size() / 2], 0.0f);
        EXPECT_EQ(fade.back(), 0.0f) << c.release;
    }
}

TEST(Envelope, ContinuesFromWhereItIs) {
    AdsrRc envelope;  // its steepest curve, the attack, moves 1.5 * 1.1 / 220 = 0.0075 per sample
    float last = 0.0f;
    // last is carried from call to call, so a jump caused by the change just before the render is
    // seen. The limit of 0.0105 leaves some room above the steepest regular step of 0.0075.
    const auto expectNoJump = [&](const char* after, int samples) {
        const auto values = render(envelope, samples);
        EXPECT_LT(largestStep(values, last), 0.0105f) << after;
        last = values.back();
    };
    envelope.note_on();
    expectNoJump("gate opened", 100);
    // After 100 samples the attack of about 220 is still under way, so the release has to start
    // below the peak.
    envelope.note_off();
    expectNoJump("closed in the attack", 500);
    envelope.note_on();
    expectNoJump("opened in the release", 700);
    envelope.set_sus_lvl(0.3f);
    expectNoJump("sustain level changed in the decay", 100);
    envelope.set_dcy_time(0.01f);
    expectNoJump("decay time changed in the decay", 5000);
    EXPECT_NEAR(last, 0.3f, 0.01f);
    envelope.set_sus_lvl(0.9f);
    expectNoJump("sustain level changed while held", 5000);
    EXPECT_NEAR(last, 0.9f, 0.01f);
    envelope.set_sample_freq(96000.0f);
    expectNoJump("rate changed", 100);
    // The gate is still open. A sustain with an end must lead into the release by itself and reach
    // exactly 0 within 2000 samples, about 21 ms.
    envelope.set_sus_time(0.01f);
    expectNoJump("sustain made to end", 2000);
    EXPECT_EQ(last, 0.0f);
}

TEST(Envelope, IsTheSameForEveryBlockSize) {
    const auto play = [](int blockSize) {
        AdsrRc envelope;
        // Long stages move very little per sample, so rounding that depends on how blocks are cut
        // would add up here.
        envelope.set_atk_time(2.0f);
        envelope.set_rls_time(32.0f);
        envelope.note_on();
        auto values = render(envelope, 100000, blockSize);
        envelope.note_off();
        const auto fade = render(envelope, 900000, blockSize);
        values.insert(values.end(), fade.begin(), fade.end());
        return values;
    };
    const auto expected = play(64);
    // 17 does not divide either length, so these renders end on a short block.
    for (int blockSize : { 1, 17, 1000 }) {
        const auto values = play(blockSize);
        float difference = 0.0f;
        for (std::size_t i = 0; i < values.size(); ++i)
            difference = std::max(difference, std::abs(values[i] - expected[i]));
        EXPECT_LT(difference, 1e-6f) << blockSize;
    }
}

TEST(Envelope, HoldsAsLongAsTheGateStaysOpen) {
    AdsrRc envelope;
    envelope.note_on();
    std::vector<float> block(1 << 16);
    // The loop runs 2^15 + 2 times over 2^16 samples, which is more than a signed 32-bit counter
    // can hold.
    for (int blocks = 0; blocks <= (1 << 15) + 1; ++blocks)  // 2^31 samples: 12 hours at 48 kHz
        envelope.process_block(block.data(), static_cast<int>(block.size()));
    EXPECT_NEAR(block.back(), 0.75f, 0.01f);
}

TEST(Envelope, SurvivesDamagedSettings) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    for (float bad : { nan, 0.0f, -1.0f, 1e30f }) {
        AdsrRc envelope;
        envelope.note_on();
        // Damage accumulates: each setter leaves its bad value in place for the next ones, so
        // after the last one all five settings are bad.
        for (auto set : { &AdsrRc::set_atk_time, &AdsrRc::set_dcy_time, &AdsrRc::set_sus_lvl, &AdsrRc::set_sus_time,
                          &AdsrRc::set_rls_time }) {
            (envelope.*set)(bad);
            for (float value : render(envelope, 200))
                ASSERT_TRUE(value >= 0.0f && value <= 1.0f) << value << " after " << bad;
        }
    }
}

}  // namespace
}  // namespace kqv::dsp::ctrl::env
