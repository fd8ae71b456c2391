/*
 * Compares an LfoModule with values worked out by hand. Some tests place it with set_phase and
 * read the value at once, others advance it with tick and watch phase or value over many slices.
 * Each case starts from a fresh module, so settings do not leak between cases, but within a test
 * they stay until set again.
 */
#include "engine/dsp/lfo.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

namespace kqv::dsp::ctrl::lfo {
namespace {

using Type = LfoModule::Type;

TEST(Lfo, DrawsItsWaveforms) {
    struct Case {
        Type type;
        double phase, value, variation0 = 0.0, variation1 = 0.0;
    };
    // The variSlope rows with 0.2 describe a ramp that is lowest at 0.2 and climbs over the other
    // 0.8 of the turn: at 0.6 it is halfway, so 0. With a second variation of 1 it jumps between 1
    // and -1.
    constexpr Case cases[] = {
        { Type::sine, 0.0, 0.0 },
        { Type::sine, 0.25, 1.0 },
        { Type::sine, 0.75, -1.0 },
        { Type::triangle, 0.0, -1.0 },
        { Type::triangle, 0.5, 1.0 },
        { Type::square, 0.49, -1.0 },
        { Type::square, 0.5, 1.0 },
        { Type::saw, 0.75, 0.5 },
        { Type::parabola, 0.5, 1.0 },
        { Type::parabola, 0.0, -1.0 },
        { Type::variSlope, 0.2, -1.0, 0.2 },
        { Type::variSlope, 0.6, 0.0, 0.2 },
        { Type::variSlope, 0.1, 1.0, 0.2, 1.0 },
        { Type::variSlope, 0.9, -1.0, 0.2, 1.0 },
        { Type::biphase, 0.5, 1.0, 0.0, 0.75 },      // the second step has begun: 0.5 + 0.75 turns
        { Type::nPhase, 0.1875, 0.9239, 0.0, 1.0 },  // the second of eight steps: 0.1875 + 1/8 turns
    };
    for (const Case& c : cases) {
        LfoModule lfo;
        lfo.set_type(c.type);
        lfo.set_variation(0, c.variation0);
        lfo.set_variation(1, c.variation1);
        lfo.set_phase(c.phase);
        EXPECT_NEAR(lfo.get_val(), c.value, 0.001) << static_cast<int>(c.type) << " at " << c.phase;
        // Inverting and then moving -1..1 to 0..1 gives 0.5 - 0.5 * value: a sine peak of 1
        // becomes 0, a trough of -1 becomes 1.
        lfo.set_sign(true);
        lfo.set_polarity(true);
        lfo.set_phase(c.phase);
        EXPECT_NEAR(lfo.get_val(), 0.5 - 0.5 * c.value, 0.001) << static_cast<int>(c.type) << " at " << c.phase;
    }
}

TEST(Lfo, KeepsTimeThroughChangesOfWaveformAndSliceLength) {
    LfoModule lfo;
    lfo.set_sample_freq(48000.0);
    lfo.set_period(0.5);
    // 486000 samples at 24000 per period are 20.25 turns, hence the phase of 0.25 below.
    for (int sample = 0; sample < 48000 * 10 + 6000; sample += 48) {
        lfo.set_type(sample % 96 == 0 ? Type::saw : Type::noiseFlt2);
        lfo.tick(48);
    }
    EXPECT_NEAR(lfo.get_phase(), 0.25, 1e-6);

    lfo.set_type(Type::saw);
    lfo.set_phase_dist(0.25);  // the first half of the waveform takes a quarter of the turn
    lfo.set_phase(0.25);
    // A quarter of the turn is now the middle of the saw, where 2 * 0.5 - 1 = 0.
    EXPECT_NEAR(lfo.get_val(), 0.0, 1e-9);
}

TEST(Lfo, StumblesWithoutLosingItsTempo) {
    LfoModule lfo;
    lfo.set_sample_freq(48000.0);
    lfo.set_chaos(1.0);
    double largestDistance = 0.0;
    int stumbles = 0;
    bool wasInTime = true;
    for (int slice = 0; slice < 750 * 200; ++slice) {
        lfo.tick(64);
        // No period is set, so this counts on a default of one turn per second; 750 slices of 64
        // samples make one second.
        const double ideal = (slice + 1) * 64 / 48000.0;
        // The remainder measures the short way round the turn: 0.999 against 0.001 is 0.002 apart,
        // and 0.5 is the most possible.
        const double distance = std::abs(std::remainder(lfo.get_phase() - ideal, 1.0));
        const bool isInTime = distance < 1e-6;
        // Only a departure from the beat counts, so the phase must return to it before another
        // stumble can be counted.
        stumbles += wasInTime && !isInTime;
        wasInTime = isInTime;
        largestDistance = std::max(largestDistance, distance);
    }
    EXPECT_GT(largestDistance, 0.4);
    EXPECT_GT(stumbles, 50);
}

TEST(Lfo, HoldsAndSmooths) {
    LfoModule lfo;
    lfo.set_sample_freq(48000.0);
    lfo.set_type(Type::saw);
    lfo.set_phase(0.0);
    lfo.set_snh(0.25);
    std::set<long> values;
    // One turn, held at phases 0, 0.25, 0.5 and 0.75. Rounding to thousandths lets the set merge
    // equal levels.
    for (int slice = 0; slice < 750; ++slice) {
        lfo.tick(64);
        values.insert(std::lround(lfo.get_val() * 1000.0));
    }
    EXPECT_EQ(values, (std::set<long>{ -1000, -500, 0, 500 }));

    lfo.set_type(Type::square);
    lfo.set_snh(0.0);
    lfo.set_smooth(0.25);  // 10.7 % of the period is the time that three stages need for most of a step
    double last = lfo.get_val(), largestStep = 0.0, highest = -1.0;
    for (int slice = 0; slice < 1500; ++slice) {
        lfo.tick(64);
        // The exchange returns the previous value and stores the new one. Without smoothing, the
        // square would step by 2.
        largestStep = std::max(largestStep, std::abs(lfo.get_val() - std::exchange(last, lfo.get_val())));
        highest = std::max(highest, lfo.get_val());
    }
    EXPECT_LT(largestStep, 0.03);
    EXPECT_GT(highest, 0.98);
}

TEST(Lfo, NoiseFillsItsRangeAtAnyRateAndRepeatsAfterAClear) {
    for (Type type : { Type::noiseFlt1, Type::noiseFlt2 })
        for (double rate : { 44100.0, 192000.0 }) {
            LfoModule lfo;
            lfo.set_sample_freq(rate);
            lfo.set_period(0.1);
            lfo.set_type(type);
            double sum = 0.0, first = 0.0;
            // As many slices as the rate has hertz last 64 seconds at either rate.
            const int slices = static_cast<int>(rate);
            for (int slice = 0; slice < slices; ++slice) {
                lfo.tick(64);
                sum += lfo.get_val() * lfo.get_val();
                if (slice == 99) first = lfo.get_val();
            }
            EXPECT_NEAR(std::sqrt(sum / slices), 0.5, 0.25) << rate;
            lfo.clear_buffers();
            for (int slice = 0; slice < 100; ++slice) lfo.tick(64);
            // Exact equality holds only if the clear restores all that shapes the noise, as the
            // first 100 slices began on a new module.
            EXPECT_EQ(lfo.get_val(), first);
        }
}

}  // namespace
}  // namespace kqv::dsp::ctrl::lfo
