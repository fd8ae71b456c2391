/*
 * Plays small networks of generators and checks what the operation in a generator's process slot
 * makes of its value and its inputs. Bench builds the usual network, with one node fed by three
 * others, and returns the samples of the parameter that the node moves. Settings are made first,
 * then the rig is built, and only then is it played. The tests cover resting values, independence
 * from the block size, and the operations with a memory: echo, hold and random walk.
 */
#include "engine/shapes/value_operations.h"
#include "tests/support/modulation_rig.h"

#include <gtest/gtest.h>

#include <utility>

namespace tovex {
namespace {

/// A generator with all inputs that an operation can read, upstream, Other and Mixer, and the parameter that it moves.
struct Bench {
    // Has to stay the first member. Members are initialised in this order, and the references
    // below come from rig.add.
    ModulationRig rig;
    SG &upstream, &node, &other, &mixer;

    Bench(int operation, int inputMode)
        : upstream(rig.add(2, 0, inputMode)),
          node(rig.add(3, 0)),
          other(rig.add(3, 1, inputMode)),
          mixer(rig.add(3, 2, inputMode)) {
        ModulationRig::feed(node, upstream);
        ModulationRig::feedSlot(node, InputSlot::other, other);
        ModulationRig::feedSlot(node, InputSlot::mixer, mixer);
        // The slot holds a position from 0 to 1, so the stored number of an operation is divided
        // by 47.
        ModulationRig::setSlot(node, InputSlot::process, static_cast<float>(operation) / 47.0f);
        rig.addParameter(&node);
    }

    /// The parameter's samples, with a tone as the sound.
    std::vector<float> play(int samples, int blockSize) {
        std::vector<float> values;
        for (int start = 0; start < samples; start += blockSize) {
            // The last block is shorter when samples isn't a multiple of blockSize.
            const int n = std::min(blockSize, samples - start);
            for (int i = 0; i < n; ++i) {
                rig.left[i] = static_cast<float>(std::sin((start + i) * 0.01));
                rig.right[i] = 0.5f * rig.left[i];
            }
            // The song's position in quarter notes: at 120 bpm and 48000 Hz, sample 24000 is 1.
            // Each call of play starts again at 0 while the rig keeps its state, so a second call
            // acts like a loop that jumps back.
            rig.song.ppq = start * rig.song.bpm / (60.0 * rig.sampleRate);
            rig.runSlice(n);
            // Read after each slice, because at counts from the start of the slice that has just
            // run.
            for (int i = 0; i < n; ++i) values.push_back(rig.root(0).at(i));
        }
        return values;
    }
};

TEST(ValueOperations, CombineValuesAtRest) {
    struct Case {
        int operation;  // as projects store it
        float a, b, m, result;
    };
    // Three to follow by hand: operation 5 multiplies, 0.5 * 0.6 = 0.3; operation 14 goes from a
    // towards b by m, 0.2 + 0.25 * 0.6 = 0.35; operation 1 adds, and 0.7 + 0.6 stops at 1.
    constexpr Case cases[] = {
        { 0, 0.3f, 0.6f, 0.5f, 0.3f },     { 1, 0.7f, 0.6f, 0.5f, 1.0f },    { 2, 0.7f, 0.6f, 0.5f, 0.8f },
        { 3, 0.7f, 0.6f, 0.5f, 0.1f },     { 4, 0.7f, 0.6f, 0.5f, 0.6f },    { 5, 0.5f, 0.6f, 0.5f, 0.3f },
        { 6, 0.9f, 0.5f, 0.5f, 0.7f },     { 7, 0.5f, 0.6f, 0.5f, 0.7f },    { 8, 0.7f, 0.6f, 0.5f, 0.6f },
        { 9, 0.7f, 0.6f, 0.5f, 0.7f },     { 14, 0.2f, 0.8f, 0.25f, 0.35f }, { 14, 0.2f, 0.8f, 1.0f, 0.8f },
        { 15, 0.2f, 0.8f, 0.25f, 0.5f },   { 16, 0.2f, 0.8f, 0.25f, 0.6f },  { 16, 0.2f, 0.8f, 0.0f, 0.2f },
        { 18, 0.02f, 0.1f, 0.5f, 0.218f }, { 19, 0.2f, 0.3f, 0.5f, 0.6f },   { 20, 0.8f, 0.5f, 0.5f, 0.65f },
        { 22, 0.8f, 0.0f, 0.5f, 0.8f },    { 23, 0.8f, 0.0f, 0.5f, 1.0f },   { 24, 0.8f, 0.2f, 0.5f, 0.2f },
        { 26, 0.8f, 0.6f, 0.5f, 0.8f },    { 28, 0.8f, 1.0f, 0.5f, 0.8f },   { 30, 0.2f, 0.6f, 0.5f, 0.4f },
        { 32, 0.5f, 0.6f, 0.7f, 0.3f },    { 32, 0.5f, 0.6f, 0.3f, 0.5f },   { 34, 0.2f, 1.0f, 0.75f, 0.7f },
        { 35, 0.2f, 0.6f, 0.75f, 0.4f },   { 35, 0.2f, 0.6f, 0.25f, 0.3f },  { 36, 0.2f, 0.6f, 0.5f, 1.0f },
        { 37, 0.2f, 0.6f, 0.5f, 0.4f },    { 38, 0.2f, 0.6f, 0.3f, 0.5f },   { 39, 0.5f, 0.8f, 0.5f, 0.325f },
        { 39, 0.5f, 0.8f, 1.0f, 0.4f },    { 44, 0.3f, 0.6f, 0.5f, 0.3f },
    };
    for (const Case& c : cases) {
        Bench bench(c.operation, SgMode::follow);
        bench.upstream.settings.SG_GUI_POS_CURRENT_IN = c.a;
        bench.other.settings.SG_GUI_POS_CURRENT_IN = c.b;
        bench.mixer.settings.SG_GUI_POS_CURRENT_IN = c.m;
        bench.rig.build();
        // Only the last of the 6400 samples counts, so the way to the resting value isn't checked
        // here.
        EXPECT_NEAR(bench.play(6400, 64).back(), c.result, 1e-6f)
            << "operation " << c.operation << " of " << c.a << ", " << c.b << ", " << c.m;
    }
}

/// With moving inputs the result is a curve, and slices must not show in it.
TEST(ValueOperations, DontDependOnTheBlockSize) {
    for (int operation = 0; operation < ValueOperation::firstUnused; ++operation) {
        const auto record = [&](int blockSize) {
            Bench bench(operation, SgMode::lfo);
            // Three different rates, so that the inputs drift against each other and meet in many
            // combinations.
            const std::pair<SG*, int> rates[] = { { &bench.upstream, 12 }, { &bench.other, 10 }, { &bench.mixer, 9 } };
            for (auto [lfo, rate] : rates) {
                ModulationRig::setSlot(*lfo, InputSlot::rate, static_cast<float>(rate) / 24.0f);
                ModulationRig::setSlot(*lfo, InputSlot::sync, 2.0f / 9.0f);
                lfo->settings.SG_GENERATES_KELO_TRIGS = true;
            }
            bench.rig.build();
            return bench.play(70000, blockSize);
        };
        const float tolerance = operation == ValueOperation::derive ? 1e-4f : 1e-5f;  // it magnifies rounding 500 times
        const auto expected = record(64);
        // Slices of 17 end at other samples than slices of 64, and slices of 1 end at each sample.
        // Every recording builds a new bench, so all of them start from the same state.
        for (int blockSize : { 1, 17 }) {
            const auto values = record(blockSize);
            // ASSERT stops at the first sample that differs, since an EXPECT could report up to
            // 70000 of them.
            for (std::size_t i = 0; i < values.size(); ++i)
                ASSERT_NEAR(values[i], expected[i], tolerance)
                    << "operation " << operation << ", blocks of " << blockSize << ", sample " << i;
        }
    }
}

TEST(ValueOperations, StartFromTheValueInEverySlice) {
    for (int mode : { SgMode::seq, SgMode::wave, SgMode::out, SgMode::meta }) {
        ModulationRig rig;
        SG& node = rig.add(3, 0, mode);
        node.settings.SG_GUI_POS_FOLLOW_OUT = 0.4f;
        ModulationRig::setSlot(node, InputSlot::process, positionOf(ValueOperation::times));
        ModulationRig::setSlot(node, InputSlot::other, 0.5f);
        rig.addParameter(&node);
        rig.build();
        rig.play(6400);
        // 0.4 * 0.5 = 0.2 after many slices as after one. If a slice took up the result of the one
        // before, the second would already give 0.1.
        EXPECT_EQ(rig.root(0).at(0), 0.2f) << "mode " << mode;
    }
}

TEST(ValueOperations, EchoTheValue) {
    Bench bench(ValueOperation::delay, SgMode::follow);
    bench.other.settings.SG_GUI_POS_CURRENT_IN = 0.125f;  // of two seconds
    bench.mixer.settings.SG_GUI_POS_CURRENT_IN = 1.0f;    // the echo alone
    bench.rig.build();
    // Lets the delay fill with the resting value 0 before the knob turns. An eighth of two seconds
    // is 12000 samples, so the turn at the start of the next run is heard at its sample 12000 and
    // not one earlier.
    bench.play(24000, 64);
    bench.rig.turn(bench.upstream, 0.7f);
    const auto values = bench.play(24000, 64);
    EXPECT_EQ(values[11999], 0.0f);
    EXPECT_EQ(values[12000], 0.7f);
    EXPECT_EQ(values.back(), 0.7f);
}

TEST(ValueOperations, HoldTheValueOnTheRhythm) {
    // The mode given here also applies to Other and Mixer, which have to stay plain values, so
    // only upstream is made an LFO afterwards.
    Bench bench(ValueOperation::quantTrigger, SgMode::follow);
    ModulationRig::setSlot(bench.upstream, InputSlot::rate, 7.0f / 24.0f);  // a bar: 96000 samples at 120 bpm
    ModulationRig::setSlot(bench.upstream, InputSlot::sync, 2.0f / 9.0f);
    bench.upstream.settings.SG_MODE = SgMode::lfo;
    bench.upstream.settings.SG_GENERATES_KELO_TRIGS = true;
    bench.other.settings.SG_GUI_POS_CURRENT_IN = 5.0f / 13.0f;  // eight times a cycle
    bench.rig.build();
    const auto values = bench.play(96000, 50);
    // The LFO rises from 0 to 1 in 96000 samples and is caught every 12000. The integer division
    // makes the steps: sample 30000 gives 2, hence 0.25.
    for (std::size_t i = 0; i < values.size(); ++i)
        ASSERT_NEAR(values[i], static_cast<float>(i / 12000) / 8.0f, 1e-6f) << i;
}

/// A knob that has come to rest still waits for the rhythm of an LFO elsewhere.
TEST(ValueOperations, TakeATurnedKnobWithTheNextBeat) {
    ModulationRig rig;
    SG &lfo = rig.addLfo(2, 0), &knob = rig.add(2, 1), &held = rig.add(3, 0), &rhythm = rig.add(3, 1);
    lfo.settings.SG_GENERATES_KELO_TRIGS = true;
    ModulationRig::feed(held, knob);
    ModulationRig::feedSlot(held, InputSlot::other, rhythm);
    ModulationRig::setSlot(held, InputSlot::process, positionOf(ValueOperation::quantTrigger));
    rhythm.settings.SG_GUI_POS_CURRENT_IN = 1.0f / 13.0f;  // every half cycle: a second
    // The order matters: root(0) belongs to the LFO and root(1), which is read below, to the held
    // value.
    for (const SG* source : { &lfo, &held }) rig.addParameter(source);
    rig.turn(knob, 0.2f);
    rig.build();
    // Stops at 4.5 seconds, between two beats. After 20000 more samples it is 4.92 seconds and the
    // old value still holds. The next 10000 pass the beat at 5 seconds, which takes the new one.
    rig.play(4 * 48000 + 24000);
    rig.turn(knob, 0.8f);
    rig.play(20000);
    EXPECT_EQ(rig.root(1).at(0), 0.2f);
    rig.play(10000);
    EXPECT_EQ(rig.root(1).at(0), 0.8f);
}

/// The first numbers drawn from seed 0 that fit lead from 0.5 to 0.5256, in half a cosine of 28431 samples.
TEST(ValueOperations, BeginARandomWalkInTheMiddle) {
    Bench bench(ValueOperation::chaos, SgMode::follow);
    bench.node.settings.SG_MODE = SgMode::lfo;
    ModulationRig::setSlot(bench.node, InputSlot::rate, 7.0f / 24.0f);
    ModulationRig::setSlot(bench.node, InputSlot::sync, 2.0f / 9.0f);
    bench.rig.build();
    // Shorter than the 28431 samples of the first half cosine, so the walk is still on its way to
    // its first goal.
    const auto walk = bench.play(25600, 64);
    struct Case {
        std::size_t sample;
        float value;
    };
    // The values follow 0.5 + 0.0256 * (1 - cos(pi * sample / 28431)) / 2. At 12800 the cosine is
    // about 0.156, which gives 0.5108.
    for (const Case& c : { Case{ 6400, 0.5031f }, { 12800, 0.5108f }, { 25599, 0.5250f } })
        EXPECT_NEAR(walk[c.sample], c.value, 1e-4f) << c.sample;
}

/// The walk is drawn from the song's position: a place sounds the same each time, and nothing jumps where a loop ends.
TEST(ValueOperations, RepeatARandomWalkWithTheSong) {
    Bench bench(ValueOperation::chaos, SgMode::follow);
    bench.node.settings.SG_MODE = SgMode::lfo;
    ModulationRig::setSlot(bench.node, InputSlot::rate, 10.0f / 24.0f);
    ModulationRig::setSlot(bench.node, InputSlot::sync, 2.0f / 9.0f);
    bench.other.settings.SG_GUI_POS_CURRENT_IN = 0.3f;
    bench.rig.song.isLooping = true;
    bench.rig.build();
    const auto first = bench.play(480000, 64), second = bench.play(480000, 64);
    // Starting from the last sample of the first run brings the seam between the runs into
    // largestStep.
    float lowest = 1.0f, highest = 0.0f, largestStep = 0.0f, difference = 0.0f, previous = first.back();
    for (std::size_t i = 0; i < second.size(); ++i) {
        lowest = std::min(lowest, second[i]);
        highest = std::max(highest, second[i]);
        largestStep = std::max(largestStep, std::abs(second[i] - std::exchange(previous, second[i])));
        // The first second is left out, because the first run starts in the middle and the second
        // goes on from where the first ended.
        if (i > 48000) difference = std::max(difference, std::abs(second[i] - first[i]));
    }
    EXPECT_LT(largestStep, 0.001f);
    EXPECT_LT(difference, 1e-4f);
    // A value that stands still would pass the two checks above, so the walk also has to cover a
    // wide range.
    EXPECT_LT(lowest, 0.2f);
    EXPECT_GT(highest, 0.8f);
}

}  // namespace
}  // namespace tovex
