// The tree as a whole: what it builds, when it calculates, and that neither the host's block size nor odd input can be
// heard.
#include "tests/support/allocations.h"
#include "tests/support/modulation_rig.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/value_operations.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <random>

namespace tovex {
namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;

/// A bit of everything that moves: an LFO with jumps and bends, one that morphs it, followers that slide and swing,
/// value operations, range and offset, and a parameter for each of them.
void addBand(ModulationRig& rig) {
    // The order of these generators matters to callers: AsksForNoMemoryWhileItSounds takes gate,
    // sway and depth by their index 0, 1 and 2.
    SG& gate = rig.addLfo(2, 0, 10);
    // Segments that start and end at the same x are jumps: at 0.25 from 0.2 to 0.9, and at 0.7
    // from 0.9 to 0.1. The others carry the bends.
    ModulationRig::setShape(gate, { { 0.0f, 1.0f, 0.8f, 0.2f, 0.25f, 0.2f },
                                    { 0.25f, 0.2f, 0.5f, 0.5f, 0.25f, 0.9f },
                                    { 0.25f, 0.9f, 0.5f, 0.5f, 0.7f, 0.9f },
                                    { 0.7f, 0.9f, 0.5f, 0.5f, 0.7f, 0.1f },
                                    { 0.7f, 0.1f, 0.2f, 0.7f, 1.0f, 1.0f } });
    gate.settings.SG_GENERATES_KELO_TRIGS = true;
    SG& sway = rig.addLfo(2, 1, 4);
    SG& depth = rig.add(2, 2);
    depth.settings.SG_GUI_POS_CURRENT_IN = 0.6f;
    SG& mixed = rig.addLfo(2, 3, 7);  // sway and gate crossfade, scaled by depth
    ModulationRig::feedSlot(mixed, InputSlot::other, gate);
    ModulationRig::feedSlot(mixed, InputSlot::mixer, sway);
    ModulationRig::feedSlot(mixed, InputSlot::range, depth);
    ModulationRig::feedSlot(mixed, InputSlot::offset, depth);
    ModulationRig::setSlot(mixed, InputSlot::process, positionOf(ValueOperation::crossfade));

    SG& sliding = rig.add(3, 0);
    ModulationRig::feed(sliding, gate);
    ModulationRig::setSlot(sliding, InputSlot::up, 0.25f);
    ModulationRig::setSlot(sliding, InputSlot::down, 0.3f);
    // Has the same source as the sliding one, but inertia as well, which makes it swing.
    SG& swinging = rig.add(3, 1);
    ModulationRig::feed(swinging, gate);
    for (int slot : { InputSlot::up, InputSlot::down, InputSlot::inertia })
        ModulationRig::setSlot(swinging, slot, 0.35f);
    // Third in a row behind gate and sliding, so a delay or a rounding error further up shows here
    // too.
    SG& bent = rig.add(4, 0);
    ModulationRig::feed(bent, sliding);
    ModulationRig::setShape(bent, { { 0.0f, 0.1f, 0.9f, 0.3f, 1.0f, 0.8f } });

    for (const SG* source : { &gate, &sway, &mixed, &sliding, &swinging, &bent }) rig.addParameter(source);
    // Without a source the parameter stands on its own knob.
    rig.addParameter(nullptr).settings.SG_GUI_POS_CURRENT_IN = 0.3f;
}

TEST(ModulationTree, SoundsTheSameInBlocksOfEverySize) {
    struct Take {
        std::vector<std::vector<float>> values;
        std::vector<int> triggers;
    };
    // Builds everything anew for each block size, so that the takes differ in nothing but the way
    // the samples are divided.
    const auto record = [](int blockSize) {
        ModulationRig rig;
        addBand(rig);
        rig.build();
        Take take{ std::vector<std::vector<float>>(rig.parameters.size()), {} };
        const auto store = [&](const ModulationRig::Slice& slice) {
            for (int i = 0; i < slice.n; ++i) {
                // Has to be read in the callback, while the slice is the current one.
                for (std::size_t p = 0; p < take.values.size(); ++p) take.values[p].push_back(rig.root(p).at(i));
                take.triggers.push_back(slice.triggers[i]);
            }
        };
        rig.play(200000, blockSize, store);
        // The first play ends after the same number of samples whatever the block size, so the
        // tempo changes on the same sample in all takes. With blocks of 17, that means a shorter
        // last block.
        rig.song.bpm = 87.0;
        rig.play(50000, blockSize, store);
        return take;
    };
    const Take reference = record(64);
    for (int blockSize : { 1, 17, 32, 1000 }) {
        const Take take = record(blockSize);
        // Triggers are bits on a sample and must agree exactly; only the values may differ by
        // rounding.
        EXPECT_EQ(take.triggers, reference.triggers) << "blocks of " << blockSize;
        for (std::size_t p = 0; p < take.values.size(); ++p)
            for (std::size_t i = 0; i < take.values[p].size(); ++i)
                ASSERT_NEAR(take.values[p][i], reference.values[p][i], 1e-5f)
                    << "parameter " << p << ", sample " << i << ", blocks of " << blockSize;
    }
}

/// Generators of every mode, shape and value operation, fed by any of those before them. Their values are coarse, so
/// that they often coincide and touch the edges.
void addRandomNetwork(ModulationRig& rig, unsigned seed) {
    // The same seed must lead to the same network on every call, because the test builds each one
    // once per block size. Adding or moving a draw below changes all that follow.
    std::mt19937 random(seed);
    const auto below = [&](unsigned count) { return static_cast<int>(random() % count); };
    // One of 0, 0.25, 0.5, 0.75 and 1.
    const auto value = [&] { return 0.25f * static_cast<float>(below(5)); };
    constexpr int levels = 4, perLevel = 4;
    for (int place = 0; place < levels * perLevel; ++place) {
        // Sixteen generators on levels 2 to 5. They are added in order, so place is also the index
        // in rig.generators: place 6 is level 3, index 2.
        const int level = 2 + place / perLevel, index = place % perLevel;
        // Four in five follow outright; the rest draw from all seven modes. A third of the places
        // become LFOs whatever was drawn here.
        const int mode = below(5) == 0 ? below(7) : SgMode::follow;
        SG& node = below(3) == 0 ? rig.addLfo(level, index, below(25)) : rig.add(level, index, mode);
        node.settings.SG_GUI_POS_CURRENT_IN = value();
        node.settings.SG_GENERATES_KELO_TRIGS = below(2) == 0;
        // Shared by both segments, so that the second starts where the first ends. An x of 0 or 1
        // leaves one of them without width.
        const float x = value(), y = value();
        ModulationRig::setShape(node,
                                { { 0.0f, value(), 0.5f, value(), x, y }, { x, y, value(), 0.5f, 1.0f, value() } });
        for (int slot : { InputSlot::up, InputSlot::down, InputSlot::inertia })
            if (below(3) == 0) ModulationRig::setSlot(node, slot, 0.5f * value());
        // A fixed number: a new operation would change all networks, and in some of those rounding adds up to more than
        // the tests allow. "PRE RNG" takes one value a slice when nothing feeds it.
        const int operation = below(2) * below(40);
        if (operation != ValueOperation::beforeRange)
            ModulationRig::setSlot(node, InputSlot::process, positionOf(operation));
        // Takes one of the four generators before this one: place 6 gets one of 2 to 5. Sources
        // are always older, so no circle can arise, and from level 3 on the index can't fall below
        // 0.
        if (level > 2 && below(4) > 0) ModulationRig::feed(node, *rig.generators[place - 1 - below(perLevel)]);
        for (int slot : { InputSlot::range, InputSlot::offset, InputSlot::other, InputSlot::mixer })
            if (index > 0 && below(3) == 0)
                ModulationRig::feedSlot(node, slot, *rig.generators[place - 1 - below(index)]);
    }
    // One parameter for each of the 16 generators, a number that the test below relies on when it
    // takes its list of values apart.
    for (const auto& node : rig.generators) rig.addParameter(node.get());
    std::fill(std::begin(rig.left), std::end(rig.left), 0.2f);
}

TEST(ModulationTree, AnyNetworkSoundsTheSameInBlocksOfEverySize) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        const auto record = [seed](int blockSize) {
            ModulationRig rig;
            addRandomNetwork(rig, seed);
            rig.build();
            std::vector<float> values;
            rig.play(20000, blockSize, [&](const ModulationRig::Slice& slice) {
                for (int i = 0; i < slice.n; ++i)
                    for (std::size_t p = 0; p < rig.parameters.size(); ++p) values.push_back(rig.root(p).at(i));
            });
            return values;
        };
        const auto expected = record(64), values = record(7);
        constexpr std::size_t parameters = 16, settled = 3000 * parameters;  // the four restarts fall on other samples
        // Starts at value 48000, which is sample 3000.
        for (std::size_t i = settled; i < values.size(); ++i)
            ASSERT_NEAR(values[i], expected[i], 2e-5f)
                << "network " << seed << ", parameter " << i % parameters << ", sample " << i / parameters;
    }
}

TEST(ModulationTree, TurnedKnobsMakeNoLargerStepsInSmallBlocks) {
    // Returns the largest change from one sample to the next that either parameter makes while the
    // knob is turned down in three moves.
    const auto largestStep = [](int blockSize) {
        ModulationRig rig;
        SG& knob = rig.add(2, 0);
        SG& slow = rig.add(3, 0);
        ModulationRig::feed(slow, knob);
        ModulationRig::setSlot(slow, InputSlot::up, 0.2f);
        rig.addParameter(&knob);
        rig.addParameter(&slow);
        rig.turn(knob, 0.9f);
        rig.build();
        rig.play(6400);
        // 6400 samples are exactly 100 slices of 64, so entry 63 is the last sample that was
        // played and the steps below join on without a gap.
        float previous[] = { rig.root(0).at(63), rig.root(1).at(63) }, largest = 0.0f;
        for (float value : { 0.7f, 0.1f, 0.05f }) {
            rig.turn(knob, value);
            rig.play(640, blockSize, [&](const ModulationRig::Slice& slice) {
                for (int i = 0; i < slice.n; ++i)
                    for (std::size_t p : { 0, 1 }) {
                        // The previous value is kept from slice to slice and from turn to turn, so
                        // a jump at a border counts as well.
                        largest = std::max(largest, std::abs(rig.root(p).at(i) - previous[p]));
                        previous[p] = rig.root(p).at(i);
                    }
            });
        }
        return largest;
    };
    const float reference = largestStep(64);
    // The largest move is from 0.7 to 0.1. Spread over 64 samples it makes steps of 0.0094, just
    // under the limit of 0.01.
    EXPECT_LT(reference, 0.6f / 60.0f);  // a fall takes 64 samples
    // A move that was squeezed into one block would jump by 0.6 at once with blocks of one sample.
    for (int blockSize : { 1, 17, 32 })
        EXPECT_LE(largestStep(blockSize), reference + 1e-5f) << "blocks of " << blockSize;
}

TEST(ModulationTree, StaysWithinRangeWhateverComesIn) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    for (int mode : { SgMode::follow, SgMode::lfo, SgMode::seq, SgMode::env, SgMode::wave, SgMode::out, SgMode::meta })
        for (int operation = 0; operation < ValueOperation::count; ++operation) {
            ModulationRig rig;
            SG& source = rig.addLfo(2, 0);
            SG& target = rig.add(3, 0, mode);
            SG& other = rig.add(3, 1);
            ModulationRig::feed(target, source);
            // One knob feeds every slot but the one that chooses the operation, so a bad value
            // reaches all of them together.
            for (int slot = 0; slot < InputSlot::count; ++slot)
                if (slot != InputSlot::process) ModulationRig::feedSlot(target, slot, other);
            ModulationRig::setSlot(target, InputSlot::process, positionOf(operation));
            rig.addParameter(&target);
            rig.build();
            // All checks of a round run on the same rig, so a bad value that stays behind in some
            // state makes a later check fail too.
            const auto check = [&](const char* what) {
                rig.play(640, 100, [&](const ModulationRig::Slice& slice) {
                    for (int i = 0; i < slice.n; ++i)
                        ASSERT_TRUE(rig.root(0).at(i) >= 0.0f && rig.root(0).at(i) <= 1.0f)
                            << what << ": " << rig.root(0).at(i) << ", mode " << mode << ", operation " << operation;
                });
            };
            check("plain");
            rig.turn(other, nan);
            check("a knob that is not a number");
            rig.turn(other, 0.0f);
            rig.left[3] = nan;
            check("sound that is not a number");
            rig.left[3] = 0.0f;
            // At 0 bpm a beat never ends, so any period worked out from the tempo has no finite
            // value.
            for (double bpm : { 0.0, 5.0, 10000.0 }) {
                rig.song.bpm = bpm;
                check("extreme tempo");
            }
            // An endless position has no phase: infinity minus its whole part is not a number.
            rig.song.ppq = infinity;
            rig.song.bpm = 120.0;
            check("endless song");
            // The network must recover after the song returns to a finite position.
            rig.song.ppq = 0.0;
            rig.left[3] = 0.0f;
            check("and back");
        }
}

TEST(ModulationTree, AsksForNoMemoryWhileItSounds) {
    ModulationRig rig;
    addBand(rig);
    SG& morphing = rig.addLfo(2, 4, 7);
    // Adds sway's shape and gate's by turns to the one it has, which makes five shapes to morph
    // through.
    for (int i = 1; i < 5; ++i) morphing.SG_LFO_SHAPE.push_back(rig.generators[i % 2]->SG_LFO_SHAPE[0]);
    morphing.Update_Morph();
    ModulationRig::feedSlot(morphing, InputSlot::morph, *rig.generators[1]);
    for (int operation : { ValueOperation::noise, ValueOperation::delay, ValueOperation::chaos }) {
        // The number of the operation serves as the index, which gives each of the three its own
        // place on level 5.
        SG& operated = rig.addLfo(5, operation, 7);
        ModulationRig::setSlot(operated, InputSlot::process, positionOf(operation));
        ModulationRig::setSlot(operated, InputSlot::other, 0.2f);
        rig.addParameter(&operated);
    }
    rig.addParameter(&morphing);
    rig.build();
    // Building stays outside the count; only what happens while it sounds is measured.
    const auto asked = allocationsIn([&] {
        for (int i = 0; i < 3000; ++i) {
            // Moves depth every hundredth slice, so that the path from a turned knob to the slots
            // is counted as well.
            if (i % 100 == 0) rig.turn(*rig.generators[2], static_cast<float>(i) / 3000.0f);
            rig.runSlice(64);
            // runSlice leaves the song where it is, so it is moved on by hand, with 24000 samples
            // to a beat. The loop lasts 8 beats, or two bars.
            rig.song.ppq += 64.0 / 24000.0;
        }
    });
    EXPECT_EQ(asked, 0);
}

TEST(ModulationTree, BuildsEachGeneratorOnceAndBreaksCircles) {
    ModulationRig rig;
    constexpr int levels = 60;  // two links from each level to the next: 2^60 ways through
    for (int level = 0; level < levels; ++level) {
        SG& a = rig.add(level, 0);
        SG& b = rig.add(level, 1);
        ModulationRig::feedSlot(a, InputSlot::up, b);
        ModulationRig::feedSlot(a, InputSlot::down, b);
        for (SG* each : { &a, &b }) {
            each->settings.CONNECTED_TO_PARENT_LV = (level + 1) % levels;  // the last level leads back to the first
            // Both generators of a level hang on the first one of the next. From there the way
            // leads on directly or through b, which doubles the ways at every level.
            each->settings.CONNECTED_TO_PARENT_SG = 0;
        }
    }
    rig.addParameter(rig.generators[0].get());
    rig.turn(*rig.generators[0], 0.4f);
    rig.build();
    rig.play(640);
    // All 120 generators are there, each of them once, although many ways lead to each.
    EXPECT_EQ(rig.tree->SG_PROC_CHAIN.size(), rig.generators.size());
    // One more than the generators, for the single parameter.
    EXPECT_EQ(rig.tree->SG_PROC_ORDER.size(), rig.generators.size() + 1);
    EXPECT_TRUE(std::isfinite(rig.root(0).out[0]));
}

/// Most of an instrument rests. What rests must cost nothing, and must wake up for everything that can be heard.
TEST(ModulationTree, ComputesOnlyWhatCanChange) {
    ModulationRig rig;
    SG& knob = rig.add(2, 0);
    SG& behind = rig.add(3, 0);
    ModulationRig::feed(behind, knob);
    SG& follower = rig.add(4, 0);
    ModulationRig::setSlot(follower, InputSlot::process, positionOf(ValueOperation::inputLevel));
    SG& carrier = rig.add(5, 0, SgMode::meta);
    ModulationRig::setSlot(carrier, InputSlot::process, positionOf(ValueOperation::inputLevel));
    // Belongs to effect 1, which is off below. The roots are numbered in the order of these calls:
    // asleep, onSwitch, follower, behind, carrier.
    SG& asleep = rig.addParameter(&behind, 1);
    SG& onSwitch = rig.addParameter(&follower, 1);
    onSwitch.settings.fx_active_hold = true;
    rig.addParameter(&follower);
    rig.addParameter(&behind);
    rig.addParameter(&carrier);
    rig.activeEffects = { true, false };
    rig.build();
    // 1100 slices without any change, long enough for everything that can come to rest to do so.
    rig.play(64 * 1100);
    EXPECT_FALSE(rig.node(behind).needs_process);
    EXPECT_FALSE(rig.root(0).needs_process);
    EXPECT_FALSE(asleep.settings.fx_active);
    // These two listen to the sound, which can change at any time without a knob being turned, so
    // they may not rest.
    EXPECT_TRUE(rig.node(follower).needs_process);
    EXPECT_TRUE(rig.node(carrier).needs_process);

    std::fill(std::begin(rig.left), std::end(rig.left), 1.0f);
    std::fill(std::begin(rig.right), std::end(rig.right), 1.0f);
    rig.play(128);
    // Must be calculated although its effect is off, or nothing could ever turn that effect on.
    EXPECT_EQ(rig.root(1).at(0), 1.0f) << "the switch of a silent effect";
    EXPECT_EQ(rig.root(2).at(0), 1.0f);
    rig.turn(knob, 0.5f);
    rig.play(64);
    // One slice is enough for the turn to wake the knob, the generator behind it and the
    // parameter, and to arrive at its goal on the last sample.
    EXPECT_EQ(rig.root(3).at(63), 0.5f);
}

TEST(ModulationTree, ChoosingAnotherSyncTypeTakesEffectAndStays) {
    ModulationRig rig;
    SG& lfo = rig.addLfo(2, 0);
    rig.addParameter(&lfo);
    rig.build();
    rig.play(640);
    ModulationRig::setSlot(lfo, InputSlot::sync, 1.0f / 9.0f);
    rig.play(64);
    EXPECT_EQ(lfo.settings.SG_SYNC, SgSync::seconds);
    ModulationRig::setSlot(lfo, InputSlot::rate, 0.3f);
    rig.play(64);
    // A change in another slot must not bring the old sync type back.
    EXPECT_EQ(lfo.settings.SG_SYNC, SgSync::seconds);
}

TEST(ModulationTree, EditedSlotsAreHeardAtOnceAndKept) {
    ModulationRig rig;
    SG& knob = rig.add(2, 0);
    SG& range = rig.add(2, 1);
    ModulationRig::feedSlot(knob, InputSlot::range, range);
    ModulationRig::setSlot(knob, InputSlot::offset, 0.8f);
    rig.addParameter(&knob);
    rig.turn(knob, 0.2f);
    rig.turn(range, 0.25f);
    rig.build();
    rig.play(640);
    // Ten slices give a change time to arrive before the value is read.
    const auto value = [&] {
        rig.play(640);
        return rig.root(0).at(0);
    };
    EXPECT_FLOAT_EQ(value(), 0.2f) << "one slot alone doesn't count";

    const SG_ID id = knob.settings;
    rig.tree->SG_Process_Store_Value_To_Fake(id);
    rig.editor.enabled = true;
    rig.editor.edited_id = id;
    EXPECT_FLOAT_EQ(value(), 0.65f) << "0.75 * 0.8 + 0.25 * 0.2";
    rig.tree->PROCESSOR_SGS[InputSlot::offset]->set_constant(0.4f);
    // 0.75 * 0.4 + 0.25 * 0.2.
    EXPECT_FLOAT_EQ(value(), 0.35f);
    EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_FOLLOW_OUT, 0.35f) << "the view shows what is heard";
    rig.turn(range, 0.5f);
    // Range is now 0.5: 0.5 * 0.4 + 0.5 * 0.2.
    EXPECT_FLOAT_EQ(value(), 0.3f) << "a generator that feeds a slot goes on moving it";
    ModulationRig::setSlot(knob, InputSlot::offset, 0.6f);  // as a preset does
    // A slot that is set from outside replaces the edited 0.4: 0.5 * 0.6 + 0.5 * 0.2.
    EXPECT_FLOAT_EQ(value(), 0.4f);

    rig.tree->SG_Process_Restore_Value_From_Fake(id);
    rig.editor.enabled = false;
    EXPECT_FLOAT_EQ(value(), 0.2f);
    // Leaving the editor takes the effect of the lone slot away, but not the value that was last
    // set in it.
    EXPECT_EQ(knob.settings.SGC_GUI_CURRENT_IN[InputSlot::offset], 0.6f);
    EXPECT_EQ(rig.tree->PROCESSOR_SGS[InputSlot::offset], nullptr);
}

}  // namespace
}  // namespace tovex
