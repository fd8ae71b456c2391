// LFOs against the song: the phase that a listener hears must be the one that the bar line asks for.
#include "engine/shapes/value_operations.h"
#include "tests/support/modulation_rig.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace tovex {
namespace {

// Distance to the nearest whole number of turns, so that values on both sides of the wrap count as
// close. For 0.98 and 0.01, d is 0.97 and the result is min(0.97, 0.03) = 0.03. If d is a whole
// number, both terms are 0.
double distanceOnCircle(double a, double b) {
    const double d = std::abs(a - b);
    return std::min(d - std::floor(d), std::ceil(d) - d);
}

/// The largest distance of any sample from the song's position, in cycles. The LFO's shape is a diagonal, so its value
/// is its phase.
struct PhaseCheck {
    ModulationRig rig;
    // worst is kept over all calls of play, so a scene may change the song between them and one
    // check at the end covers everything.
    double barsPerCycle = 1.0, speed = 1.0, worst = 0.0;
    int blockSize = 512;

    // The LFO under test has to be the first generator added to the rig. The song goes on from
    // where the last call left it, unless the scene moves it.
    void play(double seconds) {
        const SG_Processor& lfo = rig.node(*rig.generators[0]);
        rig.play(static_cast<int>(seconds * rig.sampleRate), blockSize, [&](const ModulationRig::Slice& slice) {
            for (int i = 0; i < slice.n; ++i) {
                // The expected phase is worked out afresh from the position of the slice, never
                // summed up, so an LFO that drifts can't hide behind the same drift here.
                const double ppq = slice.info.ppq + i * slice.info.bpm / (60.0 * rig.sampleRate);
                // A bar is as many beats as the numerator says. Beat 6 in 4/4 with two bars a
                // cycle gives 6 / 4 / 2 = 0.75.
                const double phase = ppq / slice.info.numerator / barsPerCycle * speed;
                worst = std::max(worst, distanceOnCircle(lfo.at(i), phase - std::floor(phase)));
            }
        });
    }
};

TEST(LfoTiming, KeepsToTheSongThroughEverythingAHostDoes) {
    using Scene = void (*)(PhaseCheck&);
    // In cycles: a 4/4 bar at this tempo has 96000 samples at 48 kHz, and a tenth of a sample is
    // then about 1.04e-6 of it.
    constexpr double aTenthOfASample = 1e-6;  // at 120 bpm
    struct Case {
        const char* name;
        double bpm;
        int numerator, rateStep;
        double barsPerCycle;
        Scene scene;
        double tolerance = aTenthOfASample;
    };
    const Case cases[] = {
        { "4/4 for five minutes", 120.0, 4, 7, 1.0, [](PhaseCheck& c) { c.play(300.0); } },
        { "3/4 for two minutes", 97.3, 3, 7, 1.0, [](PhaseCheck& c) { c.play(120.0); } },
        { "7/8, a ninth of a bar", 141.0, 7, 17, 1.0 / 9.0, [](PhaseCheck& c) { c.play(60.0); } },
        { "tempo changes", 120.0, 4, 3, 2.0,
          [](PhaseCheck& c) {
              // The position runs on through each change of tempo, so only the speed may change,
              // not the phase. At 5 bpm, 3.3 seconds are little more than a quarter of a beat.
              for (double bpm : { 60.0, 61.5, 200.0, 5.0, 400.0, 120.0 }) c.rig.song.bpm = bpm, c.play(3.3);
          } },
        { "a change of meter", 120.0, 4, 7, 1.0,
          [](PhaseCheck& c) {
              // A new meter moves the phase at once, because the same beat lies elsewhere in the
              // bar: beat 4.2 is at 0.4 in three and at 0.84 in five.
              for (int numerator : { 3, 5, 4 }) c.rig.song.numerator = numerator, c.play(2.1);
          } },
        { "a loop of three beats and a bit", 133.0, 4, 7, 1.0,
          [](PhaseCheck& c) {
              // The song jumps back from about beat 8.17 to beat 5, so the phase has to go from
              // 0.04 to 0.25 without a slide.
              for (int i = 0; i < 8; ++i) c.rig.song.ppq = 5.0, c.play(3.17 * 60.0 / 133.0);
          } },
        { "jumps forward", 120.0, 4, 10, 0.5,
          [](PhaseCheck& c) {
              // The first two jumps are long. The last is only 0.3 beats, from 400.8 to 401.1, and
              // must be followed just as exactly.
              for (double ppq : { 17.3, 400.0, 401.1 }) c.rig.song.ppq = ppq, c.play(0.4);
          } },
        { "stop and start in the middle of a bar", 120.0, 4, 7, 1.0,
          [](PhaseCheck& c) {
              c.play(0.7);
              c.rig.song.isPlaying = false;
              // Played without the check, as the phase isn't tied to the song while the host
              // stands still. Beat 9.25 then asks for 0.3125 from the first sample on.
              c.rig.play(5000);
              c.rig.song.isPlaying = true;
              c.rig.song.ppq = 9.25;
              c.play(0.7);
          } },
        { "a host that counts a millionth of a beat more in each block", 120.0, 4, 7, 1.0,
          [](PhaseCheck& c) {
              // The extra adds up to 0.01 beats, or 0.0025 cycles. That is some eighty times the
              // tolerance of this case, so an LFO that ignored it would fail, while one that lags
              // by up to three samples passes.
              for (int i = 0; i < 10000; ++i) c.play(512.0 / 48000.0), c.rig.song.ppq += 1e-6;
          },
          3e-5 },
        { "tiny blocks", 120.0, 4, 7, 1.0,
          [](PhaseCheck& c) {
              c.blockSize = 1;
              c.play(3.0);
          } },
        { "a shape that runs three times a cycle", 120.0, 4, 7, 1.0,
          [](PhaseCheck& c) {
              c.rig.generators[0]->SG_LFO_SHAPE[0].speed = 3.0f;
              // A shape that is changed directly takes effect through this call.
              c.rig.generators[0]->Update_Morph();
              c.speed = 3.0;
              c.play(5.0);
          } },
    };
    for (const Case& each : cases) {
        // A new rig for each case, since the phase and the song's position would otherwise carry
        // over.
        PhaseCheck check;
        check.rig.addParameter(&check.rig.addLfo(2, 0, each.rateStep));
        check.rig.song.bpm = each.bpm;
        check.rig.song.numerator = each.numerator;
        check.barsPerCycle = each.barsPerCycle;
        check.rig.build();
        each.scene(check);
        EXPECT_LT(check.worst, each.tolerance) << each.name;
    }
}

TEST(LfoTiming, WaitsAtItsStartWhileTheHostIsStopped) {
    ModulationRig rig;
    SG& lfo = rig.addLfo(2, 0);
    lfo.SG_LFO_SHAPE[0].start = 0.25f;
    lfo.Update_Morph();
    rig.addParameter(&lfo);
    rig.build();
    // 30000 samples are 0.3125 of a cycle, so the LFO has left its start by the time the host
    // stops.
    rig.play(30000);
    rig.song.isPlaying = false;
    rig.play(1000, 100, [&](const auto& slice) {
        for (int i = 0; i < slice.n; ++i) ASSERT_EQ(rig.node(lfo).at(i), 0.25f);
    });
}

/// A stopped host reports the same position for ever. With the transport off the sound moves all the same.
TEST(LfoTiming, RunsFreelyWhenTheTransportIsOff) {
    ModulationRig rig;
    rig.addParameter(&rig.addLfo(2, 0));
    rig.followsHost = false;
    rig.build();
    rig.play(6000);
    // Entry 63 is the last sample of a full slice. 6000 is no multiple of 64, so this first value
    // needn't lie 256 samples before the next, and block 0 is not compared.
    float previous = rig.root(0).at(63);
    for (int block = 0; block < 1000; ++block) {
        rig.song.ppq = 0.125;
        rig.play(256, 256);
        const float now = rig.root(0).at(63);
        if (block > 0) {
            // The remainder takes out the wrap: from 0.999 to 0.0017 the difference is -0.9973,
            // which becomes 0.0027. The 256000 samples pass the end of a cycle more than once.
            EXPECT_NEAR(std::remainder(now - previous, 1.0f), 256.0f / 96000.0f, 1e-5f) << "block " << block;
        }
        previous = now;
    }
}

/// Two bars at 120 bpm and 48 kHz: a cycle has 96000 samples and a tick 500. With slices of 17 samples, ticks fall on
/// every place in a slice.
TEST(LfoTiming, TriggersFallOnTheirSampleInSlicesOfAnyLength) {
    struct Case {
        // The bit comes at sample 0 and then at this spacing. Each spacing is a whole number of
        // ticks: 1500 samples are three.
        int bit, everySamples;
    };
    constexpr Case cases[] = { { 0x4, 48000 },   { 0x8, 32000 },   { 0x80, 8000 }, { 0x400, 3000 },
                               { 0x1000, 1500 }, { 0x2000, 6000 }, { 0x1, 48000 } };
    for (int blockSize : { 1, 17, 64, 1000 }) {
        ModulationRig rig;
        SG& lfo = rig.addLfo(2, 0);
        lfo.settings.SG_GENERATES_KELO_TRIGS = true;
        // The two segments meet at 0.5, which is sample 48000 of the cycle.
        ModulationRig::setShape(lfo,
                                { { 0.0f, 0.0f, 0.5f, 0.5f, 0.5f, 1.0f }, { 0.5f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } });
        rig.addParameter(&lfo);
        rig.build();
        std::array<std::vector<int>, std::size(cases)> found;
        // Counts on over all slices, so that triggers are placed in the song and not in their
        // slice.
        int position = 0;
        rig.play(192000, blockSize, [&](const ModulationRig::Slice& slice) {
            int all = 0;
            for (int i = 0; i < slice.n; ++i, ++position) {
                all |= slice.triggers[i];
                for (std::size_t c = 0; c < std::size(cases); ++c)
                    if (slice.triggers[i] & cases[c].bit) found[c].push_back(position);
            }
            // Entry 66 is no sample: it holds the bits of all samples in the slice together, so
            // 0x4 at one and 0x1000 at another make 0x1004. A failure leaves only this lambda, and
            // the playing goes on.
            ASSERT_EQ(slice.triggers[66], all);
        });
        for (std::size_t c = 0; c < std::size(cases); ++c) {
            std::vector<int> expected;
            for (int sample = 0; sample < 192000; sample += cases[c].everySamples) expected.push_back(sample);
            // Comparing whole lists finds triggers that are missing, doubled or a sample off.
            EXPECT_EQ(found[c], expected) << "bit " << cases[c].bit << ", blocks of " << blockSize;
        }
    }
}

/// Two thirds of a bar are 58,800 samples here, but for a rounding error.
TEST(LfoTiming, TriggersOnceWhereACycleEndsOnASample) {
    ModulationRig rig;
    rig.sampleRate = 44100.0;
    SG& lfo = rig.addLfo(2, 0, 9);
    lfo.settings.SG_GENERATES_KELO_TRIGS = true;
    rig.addParameter(&lfo);
    rig.build();
    // Far enough below zero that a trigger on sample 0 passes.
    int position = 0, last = -100;
    rig.play(441000, 512, [&](const ModulationRig::Slice& slice) {
        for (int i = 0; i < slice.n; ++i, ++position) {
            if (slice.triggers[i] == 0) continue;
            // Were the end of a cycle seen both just before and on its sample, triggers would come
            // at 58799 and 58800, and the second would fail here.
            EXPECT_GT(position, last + 1);
            last = position;
        }
    });
}

/// A rate that is set in seconds drives a bar-synced LFO at the bar multiple with the nearest period.
TEST(LfoTiming, RatesKeepTheirPeriodUnderAnotherSyncType) {
    ModulationRig rig;
    SG& lfo = rig.addLfo(2, 0);
    SG& rate = rig.add(2, 1);
    ModulationRig::setSlot(rate, InputSlot::sync, 1.0f / 9.0f);
    ModulationRig::feedSlot(lfo, InputSlot::rate, rate);
    rig.addParameter(&lfo);
    // Undoes the knob's curve, which is 0.001 + 7.999 * x^4 seconds.
    rig.turn(rate, std::pow((1.02f - 0.001f) / 7.999f, 0.25f));  // 1.02 s: half a bar at 120 bpm, a third at 80
    rig.build();
    rig.play(640);
    // The step is the part of a cycle covered by one sample. Half a bar lasts exactly 1 second, so
    // the 1.02 seconds asked for are rounded to the bar.
    EXPECT_DOUBLE_EQ(lfo.settings.lfo_step, 1.0 / 48000.0);
    rig.song.bpm = 80.0;
    rig.play(640);
    EXPECT_DOUBLE_EQ(lfo.settings.lfo_step, 1.0 / 48000.0);
    ModulationRig::setSlot(rate, InputSlot::sync,
                           0.0f);  // without a type it is a bar multiple: the knob's 14th step
    rig.play(640);
    // A bar at 80 bpm has 144000 samples, and six cycles in it have 24000 each.
    EXPECT_DOUBLE_EQ(lfo.settings.lfo_step, 6.0 / (3.0 * 48000.0));
}

/// "RETIME": the other LFO's curve bends the time of this one, whose own shape is a diagonal.
TEST(LfoTiming, AnotherLfoBendsThePhase) {
    struct Case {
        const char* name;
        int otherRate;
        std::vector<KELO_SHAPE_SEGMENT_Store> otherShape;
        double (*expected)(double);
    };
    const Case cases[] = {
        { "four times as fast, straight", 12, { {} }, [](double phase) { return phase; } },
        { "twice as fast, arrives early",
          10,
          { { 0.0f, 0.0f, 0.5f, 0.5f, 0.5f, 1.0f }, { 0.5f, 1.0f, 0.5f, 0.5f, 1.0f, 1.0f } },
          [](double phase) {
              // Twice per bar the phase runs at double speed and then waits. Phase 0.2 gives 0.8 /
              // 2 = 0.4, and 0.3 would give 1.2, which is held at 1, so 0.5.
              return (std::floor(phase * 2.0) + std::min(1.0, (phase * 2.0 - std::floor(phase * 2.0)) * 2.0)) / 2.0;
          } },
        { "half as fast, straight", 3, { {} }, [](double phase) { return phase; } },
    };
    for (const Case& each : cases) {
        ModulationRig rig;
        SG& lfo = rig.addLfo(2, 0, 7);
        SG& other = rig.addLfo(2, 1, each.otherRate);
        ModulationRig::setShape(other, each.otherShape);
        ModulationRig::feedSlot(lfo, InputSlot::other, other);
        ModulationRig::setSlot(lfo, InputSlot::process, positionOf(ValueOperation::retime));
        rig.addParameter(&lfo);
        rig.build();
        double worst = 0.0;
        rig.play(200000, 512, [&](const ModulationRig::Slice& slice) {
            for (int i = 0; i < slice.n; ++i) {
                // At 120 bpm and 48 kHz a beat has 24000 samples.
                const double bars = (slice.info.ppq + i / 24000.0) / 4.0;
                worst = std::max(worst, distanceOnCircle(rig.node(lfo).at(i), each.expected(bars - std::floor(bars))));
            }
        });
        EXPECT_LT(worst, 1e-5) << each.name;
    }
}

/// A time grows with the fourth power of its slot: 0.25 is 126 ms.
TEST(Envelopes, RiseHoldAndFallWithTheGate) {
    ModulationRig rig;
    SG& envelope = rig.add(2, 0, SgMode::env);
    SG& time = rig.add(2, 1);
    for (int slot : { InputSlot::attack, InputSlot::decay, InputSlot::release })
        ModulationRig::feedSlot(envelope, slot, time);
    SG& level = rig.add(2, 2);
    ModulationRig::feedSlot(envelope, InputSlot::sustain, level);
    rig.addParameter(&envelope);
    rig.turn(time, 0.25f);
    rig.turn(level, 0.6f);
    rig.build();
    const auto after = [&](double seconds) {
        // Reads the first sample of the last slice, so the value is slightly older than the time
        // that was played. Times add up from call to call.
        rig.play(static_cast<int>(seconds * rig.sampleRate), 100);
        return rig.root(0).at(0);
    };
    EXPECT_EQ(after(0.1), 0.0f);
    rig.gate = 60;
    EXPECT_GT(after(0.12), 0.9f);
    EXPECT_NEAR(after(0.5), 0.6f, 0.01f);
    rig.gate = -1;
    // About half of the release has passed. A straight fall from 0.6 would still be above 0.3.
    EXPECT_LT(after(0.06), 0.2f);
    EXPECT_EQ(after(0.1), 0.0f);
}

}  // namespace
}  // namespace tovex
