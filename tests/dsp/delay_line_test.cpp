/*
 * Drives a ring-buffer delay line, a reader that changes its delay smoothly, the helper that
 * splits blocks at ring ends, and a feedback comb with a limiter. The delay tests mostly write a
 * block first and then read it back from a position of minus its length, which is the block's own
 * start. Expected values come from sines, whose delayed phase, pitch and steepness are known
 * exactly.
 */
#include "engine/dsp/delay_line.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "engine/dsp/comb.h"
#include "tests/support/tone.h"

namespace kqv::dsp {
namespace {

using namespace tovex::test;
using Samples = std::vector<float>;

/// A line of half a second that has just received `input`.
struct Line {
    // The line takes its interpolator by reference, and the tests declare the interpolator first
    // so that it outlives the line.
    explicit Line(rspl::InterpolatorInterface& interpolator, double rate = 48000) {
        delay.set_sample_freq(rate);
        delay.set_max_delay_time(0.5);
        delay.set_interpolator(interpolator);
    }
    /// Runs a reader behind the writer and returns what it read.
    Samples run(const Samples& input, int blockLength, const std::function<void(float*, int, int)>& read) {
        Samples output(input.size());
        for (int start = 0, end = static_cast<int>(input.size()); start < end; start += blockLength) {
            const int length = std::min(blockLength, end - start);
            // Writing comes before reading, so a delay shorter than the block can still find its
            // samples. The callback also gets the block's start, from which it can work out a
            // moving delay.
            delay.write_block(&input[static_cast<std::size_t>(start)], length);
            read(&output[static_cast<std::size_t>(start)], length, start);
        }
        return output;
    }
    dly::DelayLine delay;
};

TEST(DelayLine, DelaysByFractionsAcrossTheEndOfItsRing) {
    rspl::InterpolatorHermite43 hermite;
    rspl::InterpolatorLerp lerp;
    const struct {
        rspl::InterpolatorInterface& interpolator;
        double tolerance;  // how far the curve deviates from a 200 Hz sine
    } cases[] = { { hermite, 2e-6 }, { lerp, 1e-4 } };
    for (const auto& c : cases)
        for (double samples : { 4.0, 4.25, 100.5, 12345.678, 24000.0 }) {
            Line line(c.interpolator);
            const Samples input = sine(200, 48000, 100000);  // passes the ring's end three times
            const Samples output = line.run(input, 61, [&](float* dst, int n, int) {
                line.delay.read_block(dst, n, samples / 48000, samples / 48000, -n);
            });
            // Skips the stretch in which the longest delay still reads from before the input
            // began.
            for (std::size_t i = 25000; i < output.size(); ++i) {
                const double expected =
                    std::sin(2 * std::numbers::pi * 200 * (static_cast<double>(i) - samples) / 48000);
                ASSERT_NEAR(output[i], expected, c.tolerance) << samples << " samples, output " << i;
            }
        }
}

TEST(DelayLine, AMovingDelayBendsThePitch) {
    rspl::InterpolatorHermite43 hermite;
    Line line(hermite);
    const double rate = 48000, speed = 1.5;  // the delay shrinks by half a second for each second
    const Samples output = line.run(sine(1000, rate, 30000), 64, [&](float* dst, int n, int start) {
        // The end delay of one block is the start delay of the next, so the ramp has no corners.
        // Input is first heard when 0.45 - 0.5t equals t, at 0.3 s or sample 14400, well before
        // the measured part.
        const auto delayAt = [&](int i) { return 0.45 - (speed - 1) * i / rate; };
        line.delay.read_block(dst, n, delayAt(start), delayAt(start + n), -n);
    });
    EXPECT_NEAR(levelDb(std::span(output).subspan(22000), speed * 1000, rate), 0.0, 0.01);
}

TEST(DelayLine, ReportsHowMuchCanBeReadBeforeItIsWritten) {
    rspl::InterpolatorHermite43 hermite;
    Line line(hermite);
    EXPECT_DOUBLE_EQ(line.delay.get_min_delay_time(), 4.0 / 48000);
    const double seconds = 100.5 / 48000;
    // Counts how many samples a feedback loop may read before the matching input is written.
    // Reading them at position 0 before the write and at -length after it covers the same stretch,
    // so exact equality proves that no unwritten sample was touched.
    const int length = line.delay.estimate_max_one_shot_proc_w_feedback(seconds);
    const Samples input = sine(300, 48000, 1 << 15);
    Samples ahead(static_cast<std::size_t>(length)), behind = ahead;
    line.delay.write_block(input.data(), 20000);
    line.delay.read_block(ahead.data(), length, seconds, seconds, 0);
    line.delay.write_block(&input[20000], length);
    line.delay.read_block(behind.data(), length, seconds, seconds, -length);
    EXPECT_EQ(ahead, behind);
    // Nearly the whole delay of 100.5 samples has to be usable, or feedback loops would be cut
    // into needlessly short blocks.
    EXPECT_GE(length, 97);
}

TEST(DelayLineReader, ChangesItsDelayWithoutAStep) {
    // The largest step between neighbouring samples of the sine, about 0.039. Reading at double
    // speed doubles it, and the fade adds at most 2 / 256, so the bound below is about 0.086.
    const double rate = 48000, hz = 300, steepest = 2 * std::numbers::pi * hz / rate;
    const struct {
        const char* name;
        int glide;
        double speed;  // at most, while the delay moves
    } cases[] = { { "fade", 0, 2.0 }, { "glide", 9600, 2.0 }, { "too fast, so it fades", 64, 2.0 } };
    // Going from 0.1 s to 0.21 s moves the delay by 5280 samples. Over 9600 samples that is a
    // reading speed of 0.45, within the limits, but over 64 samples it is far outside them.
    for (const auto& c : cases) {
        rspl::InterpolatorHermite43 hermite;
        Line line(hermite);
        Samples scratch(100);
        dly::DelayLineReader reader;
        reader.set_delay_line(line.delay);
        reader.set_tmp_buf(scratch.data(), static_cast<int>(scratch.size()));
        reader.set_crossfade(256);
        reader.set_speed_limits(0.0, c.speed);
        reader.set_delay_time(0.1, 0);
        reader.clear_buffers();
        const Samples output = line.run(sine(hz, rate, 48000), 61, [&](float* dst, int n, int start) {
            // Block 200 starts at sample 12200 and block 201 only 61 samples later, so the second
            // change arrives well inside the 256-sample crossfade.
            if (start / 61 == 200) reader.set_delay_time(0.21, c.glide);
            if (start / 61 == 201) reader.set_delay_time(0.1371, c.glide);  // during the first fade
            reader.read_data(dst, n, -n);
        });
        for (std::size_t i = 12000; i < output.size(); ++i)
            ASSERT_LT(std::abs(output[i] - output[i - 1]), c.speed * steepest + 2.0 / 256)
                << c.name << ", sample " << i;
        // A sine lies a quarter turn behind a cosine, hence the added half pi. Sample 36000 is 225
        // whole periods in, so the phase that remains comes from the delay alone, and adding the
        // delay's phase back must leave a multiple of a full turn.
        const double phase = std::arg(toneAt(std::span(output).subspan(36000), hz, rate)) + std::numbers::pi / 2;
        EXPECT_NEAR(std::remainder(phase + 2 * std::numbers::pi * hz * 0.1371, 2 * std::numbers::pi), 0.0, 1e-3)
            << c.name;
    }
}

TEST(RingBufVectorizer, CutsABlockWhereAnyCursorWraps) {
    // The cursor at 60 wraps after 4 samples, the one at 10 after 50 more, and the first again
    // after 14. The remaining 32 complete the 100, leaving the cursors at 110 - 64 = 46 and 160 -
    // 128 = 32.
    dly::RingBufVectorizer runs(64, 100);
    const int slow = runs.add_cursor(10), fast = runs.add_cursor(60);
    std::vector<int> lengths;
    for (; runs.get_run_len() > 0; runs.next()) lengths.push_back(runs.get_run_len());
    EXPECT_THAT(lengths, testing::ElementsAre(4, 50, 14, 32));
    EXPECT_EQ(runs.get_pos(slow), 46);
    EXPECT_EQ(runs.get_pos(fast), 32);
}

// Feeds the same sound to both channels in place and drops the second. The length must not exceed
// the 64 samples of the local buffer.
void playThrough(iir::FilterComb& comb, float* sound, int length) {
    float other[64];
    std::copy_n(sound, length, other);
    float* const both[] = { sound, other };
    comb.process_block(both, both, length);
}

TEST(Comb, RingsInTuneAndDiesAway) {
    for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (double hz : { 110.0, 441.0, 1234.5 }) {
            iir::FilterComb comb;
            comb.set_sample_freq(rate);
            comb.set_min_freq(20);
            // The limit is out of reach here: a tone of 0.01 with feedback 0.999 builds up to at
            // most about 10, so only the loop itself shapes the decay.
            comb.set_limit(100.0f, 0.03);
            comb.set_freq(hz);
            comb.set_feedback(0.999f);
            comb.clear_buffers();
            Samples sound = sine(hz, rate, 1 << 17, 0.01);
            std::fill(sound.begin() + (1 << 15), sound.end(), 0.0f);
            for (int start = 0; start < 1 << 17; start += 64)
                playThrough(comb, &sound[static_cast<std::size_t>(start)], 64);
            const auto tail = std::span(sound).subspan(1 << 16, 1 << 15);
            EXPECT_NEAR(cents(pitchNear(tail, hz, rate), hz), 0.0, 0.3) << hz << " Hz at " << rate;
            const double lost =
                rmsDb(std::span(sound).subspan(1 << 15, 1 << 14)) - rmsDb(std::span(sound).subspan(3 << 15, 1 << 14));
            // The two windows lie 65536 samples apart, and each turn of the loop costs 0.0087 dB.
            // At 441 Hz and 44.1 kHz that makes 655 turns, or about 5.7 dB.
            EXPECT_NEAR(lost, -toDb(0.999) * hz * (1 << 16) / rate, 0.1 + 0.3 * hz / 441) << hz << " Hz at " << rate;
        }
}

TEST(Comb, HoldsAnEndlessLoopAtItsLimit) {
    iir::FilterComb comb;
    comb.set_sample_freq(48000);
    comb.set_min_freq(20);
    comb.set_limit(0.125f, 0.03);
    // Feedback above 1 would grow without end, so only the limiter can hold the level near 0.125,
    // which is -18.06 dB.
    comb.set_feedback(1.3f);
    Samples sound = sine(997, 48000, 1 << 17, 0.5);
    std::fill(sound.begin() + 4800, sound.end(), 0.0f);
    for (int start = 0; start < 1 << 17; start += 64) {
        // The pitch rises by 1 Hz every ten blocks, from 200 to 404 Hz.
        comb.set_freq(200 + (start / 640) % 400);  // glides meanwhile
        playThrough(comb, &sound[static_cast<std::size_t>(start)], 64);
    }
    EXPECT_LT(rmsDb(std::span(sound).subspan(1 << 16)), -17.0);
}

}  // namespace
}  // namespace kqv::dsp
