// How a control's movement reaches the sound.
#include "tests/support/modulation_rig.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

/// A knob, a generator that follows it, and the parameter that this generator moves.
struct Follow {
    ModulationRig rig;
    SG &knob = rig.add(2, 0), &follower = rig.add(3, 0);
    Follow() {
        ModulationRig::feed(follower, knob);
        rig.addParameter(&follower);
    }
    std::vector<float> turn(float value, int samples, int blockSize = 64) {
        std::vector<float> values;
        rig.turn(knob, value);
        rig.play(samples, blockSize, [&](const ModulationRig::Slice& slice) {
            for (int i = 0; i < slice.n; ++i) values.push_back(rig.root(0).at(i));
        });
        return values;
    }
};

TEST(FollowInput, TakesTheTimeThatItsSlotsAskFor) {
    struct Case {
        float up, down;
        double sampleRate;
    };
    constexpr Case cases[] = { { 0.5f, 0.25f, 48000.0 }, { 0.25f, 0.5f, 96000.0 }, { 0.6f, 0.0f, 44100.0 } };
    Follow follow;
    follow.rig.build();
    for (const Case& c : cases) {  // one tree for all: the sample rate may change later
        ModulationRig::setSlot(follow.follower, InputSlot::up, c.up);
        ModulationRig::setSlot(follow.follower, InputSlot::down, c.down);
        follow.rig.sampleRate = c.sampleRate;
        follow.turn(0.0f, 500000);
        const auto samplesOf = [&](float slot) { return 8.0 * std::pow(slot, 4.0) * c.sampleRate; };
        const auto rise = follow.turn(1.0f, 200000), fall = follow.turn(0.0f, 200000);
        const auto full = std::find(rise.begin(), rise.end(), 1.0f) - rise.begin();
        const auto empty = std::find(fall.begin(), fall.end(), 0.0f) - fall.begin();
        EXPECT_NEAR(static_cast<double>(full), samplesOf(c.up), 0.01 * samplesOf(c.up)) << c.up;
        const double expected = std::max(64.0, samplesOf(c.down));  // no fall is shorter
        EXPECT_NEAR(static_cast<double>(empty), expected, 0.01 * expected) << c.down;
    }
}

TEST(FollowInput, EasesFallsButNotRisesAndSwitches) {
    Follow follow;
    follow.rig.build();
    follow.turn(0.1f, 6400);
    EXPECT_EQ(follow.turn(0.9f, 6400)[0], 0.9f);
    const auto fall = follow.turn(0.1f, 6400);
    for (std::size_t i = 0; i < 80; ++i) {
        const float left = std::max(0.0f, 1.0f - static_cast<float>(i) / 64.0f);
        ASSERT_NEAR(fall[i], 0.1f + 0.8f * left, 1e-6f) << i;
    }

    for (SG* each : { &follow.knob, &follow.follower, follow.rig.parameters[0].get() })
        each->settings.SG_GUI_SHOWS_AS = 3;
    follow.turn(1.0f, 6400);
    EXPECT_EQ(follow.turn(0.0f, 6400)[0], 0.0f);
}

// Some hosts restore an older copy of the project when the song starts, and then set every control to where it was. The
// sound stays as it is, and so must the window.
TEST(FollowInput, ShowsWhatSoundsAfterARestore) {
    Follow follow;
    follow.rig.build();
    follow.turn(0.7f, 6400);
    SG* const shown[] = { &follow.knob, &follow.follower, follow.rig.parameters[0].get() };
    for (SG* each : shown) each->settings.SG_GUI_POS_CURRENT_OUT = each->settings.SG_GUI_POS_FOLLOW_OUT = 0.2f;
    follow.turn(0.7f, 6400);
    for (SG* each : shown) {
        EXPECT_EQ(each->settings.SG_GUI_POS_CURRENT_OUT, 0.7f) << each->settings.ID_LV;
        EXPECT_EQ(each->settings.SG_GUI_POS_FOLLOW_OUT, 0.7f) << each->settings.ID_LV;
    }
}

/// Inertia lets a value swing around its goal. It must come to rest there, or a tiny buzz stays in the sound.
TEST(FollowInput, SwingsComeToRest) {
    for (float inertia : { 0.15f, 0.2f, 0.35f, 0.5f })
        for (float speed : { 0.0f, 0.35f }) {
            Follow follow;
            for (int slot : { InputSlot::up, InputSlot::down }) ModulationRig::setSlot(follow.follower, slot, speed);
            ModulationRig::setSlot(follow.follower, InputSlot::inertia, inertia);
            follow.rig.build();
            follow.turn(0.2f, 480000);
            const auto swing = follow.turn(0.8f, 480000);
            EXPECT_GT(*std::max_element(swing.begin(), swing.end()), 0.8f) << inertia << ", " << speed;
            EXPECT_EQ(*std::min_element(swing.end() - 48000, swing.end()), 0.8f) << inertia << ", " << speed;
            EXPECT_EQ(*std::max_element(swing.end() - 48000, swing.end()), 0.8f) << inertia << ", " << speed;
        }
}

/// A heavy value that has caught up with a slow curve stays on it: jumping over it and back would be heard as a buzz.
TEST(FollowInput, SwingsDontBuzzAroundASlowCurve) {
    ModulationRig rig;
    SG &lfo = rig.addLfo(2, 0, 0), &follower = rig.add(3, 0);  // 8 seconds a cycle
    ModulationRig::setShape(lfo,
                            { { 0.0f, 0.30f, 0.3f, 0.7f, 0.5f, 0.31f }, { 0.5f, 0.31f, 0.7f, 0.3f, 1.0f, 0.30f } });
    ModulationRig::feed(follower, lfo);
    ModulationRig::setSlot(follower, InputSlot::inertia, 0.25f);
    rig.addParameter(&follower);
    rig.build();
    rig.play(96000);
    float farthest = 0.0f;
    rig.play(480000, 64, [&](const ModulationRig::Slice& slice) {
        for (int i = 0; i < slice.n; ++i)
            farthest = std::max(farthest, std::abs(rig.root(0).at(i) - rig.node(lfo).at(i)));
    });
    EXPECT_LT(farthest, 1e-6f);
}

/// Whether a swing ends, and where the next one starts, must not depend on where a block happened to end.
TEST(FollowInput, SwingsAreTheSameInBlocksOfEverySize) {
    for (float inertia : { 0.1f, 0.2f, 0.35f, 0.5f }) {
        const auto record = [&](int blockSize) {
            Follow follow;
            ModulationRig::setSlot(follow.follower, InputSlot::inertia, inertia);
            follow.rig.build();
            std::vector<float> values;
            for (float goal : { 0.3f, 1.0f, 0.5f, 0.0f, 0.95f, 0.2f }) {
                const auto swing = follow.turn(goal, 64000, blockSize);
                values.insert(values.end(), swing.begin(), swing.end());
            }
            return values;
        };
        const auto expected = record(64);
        for (int blockSize : { 1, 17 }) {
            const auto values = record(blockSize);
            for (std::size_t i = 0; i < values.size(); ++i)
                ASSERT_NEAR(values[i], expected[i], 1e-5f)
                    << inertia << ", blocks of " << blockSize << ", sample " << i;
        }
    }
}

TEST(FollowInput, ParametersOfASilentEffectStandStill) {
    Follow follow;
    follow.rig.build();
    follow.turn(0.9f, 6400);
    follow.turn(0.1f, 64);  // the fall is under way
    follow.rig.activeEffects = { false };
    follow.rig.tree->prepare({ .sample_rate = 48000.0, .active_effects = &follow.rig.activeEffects });
    follow.rig.runSlice(64);
    for (int i = 0; i < 64; ++i) ASSERT_EQ(follow.rig.root(0).at(i), follow.rig.root(0).at(0)) << i;
}

}  // namespace
}  // namespace tovex
