// The frame that runs a module in a slot, seen from both sides: what the module is told, and what the listener hears.
#include "engine/effects/module_effect.h"

#include "engine/effects/built_in_effects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <map>

namespace tovex {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

/// Gives a constant 1, and notes what it is told.
class Probe final : public kqv::piapi::PluginInterface {
public:
    static inline std::map<int, float> told;
    static inline int blocks = 0;

private:
    int do_get_state() const noexcept override { return ready; }
    double do_get_param_val(kqv::piapi::ParamCateg, int, int) const noexcept override { return 0.0; }
    int do_reset(double, int, int&) override { return 0; }
    void do_process_block(kqv::piapi::ProcInfo& block) noexcept override {
        ++blocks;
        told.clear();
        for (int i = 0; i < block.nbr_evt; ++i) told[block.evt_arr[i]->index] = block.evt_arr[i]->val;
        for (int c = 0; c < block.nbr_chn_out; ++c) std::fill_n(block.out_arr[c], block.nbr_spl, 1.0f);
    }
};

/// An effect with two parameters of its own, played with a constant input.
class Slot {
public:
    explicit Slot(std::unique_ptr<EffectObject> newEffect) : effect(std::move(newEffect)) {}

    std::vector<float> play(int slices, float input) {
        std::vector<float> sound;
        for (int i = 0; i < slices; ++i) {
            std::vector<float> left(64, input), right(64, input);
            const ParamPair pairs[] = { { &first }, { &second }, { &mix }, { &on } };
            SliceAudio audio;
            audio.left = left.data();
            audio.right = right.data();
            audio.n = 64;
            effect->process(audio, SlotInputs(pairs, nullptr, 4));
            sound.insert(sound.end(), left.begin(), left.end());
        }
        return sound;
    }

    float first = 0.25f, second = 0.5f, mix = 1.0f, on = 1.0f;
    std::unique_ptr<EffectObject> effect;
};

std::unique_ptr<EffectObject> makeProbe() {
    Probe::blocks = 0;
    return std::make_unique<ModuleEffect>(
        [](kqv::piapi::HostInterface&) -> std::unique_ptr<kqv::piapi::PluginInterface> {
            return std::make_unique<Probe>();
        },
        48000.0);
}

TEST(ModuleEffect, TellsTheModuleWhatHasMoved) {
    Slot slot(makeProbe());
    slot.play(1, 0.0f);
    EXPECT_THAT(Probe::told,
                ElementsAre(Pair(0, 0.25f), Pair(1, 0.5f)));  // the module's own initial values don't count
    slot.play(1, 0.0f);
    EXPECT_THAT(Probe::told, IsEmpty());
    slot.second = 0.75f;
    slot.effect->set_Samplerate(96000.0);
    slot.play(1, 0.0f);
    EXPECT_THAT(Probe::told, ElementsAre(Pair(1, 0.75f)));
}

TEST(ModuleEffect, MixesBothSidesAtFullLevelInTheMiddle) {
    struct Case {
        float mix, expected;
    };  // input 0.5, module 1
    for (const Case& c :
         { Case{ 0.0f, 0.5f }, Case{ 0.25f, 1.0f }, Case{ 0.5f, 1.5f }, Case{ 0.75f, 1.25f }, Case{ 1.0f, 1.0f } }) {
        Slot slot(makeProbe());
        slot.mix = c.mix;
        EXPECT_FLOAT_EQ(slot.play(5, 0.5f).back(), c.expected) << c.mix;
    }
}

// Switches and a Dry/Wet that is moved by hand reach the ear in steps no larger than a 64th of the way.
TEST(ModuleEffect, NeverSteps) {
    Slot slot(makeProbe());
    float last = 0.0f, largest = 0.0f;
    const auto play = [&](int slices) {
        for (float x : slot.play(slices, 0.0f)) largest = std::max(largest, std::abs(x - std::exchange(last, x)));
    };
    for (const auto& [on, mix] : { std::pair(1.0f, 1.0f),
                                   { 0.0f, 1.0f },
                                   { 1.0f, 0.5f },
                                   { 1.0f, 0.0f },
                                   { 0.0f, 0.0f },
                                   { 0.0f, 1.0f },
                                   { 1.0f, 1.0f },
                                   { 1.0f, 0.2f } })
        for (int slices : { 1, 5 }) {
            slot.on = on;
            slot.mix = mix;
            play(slices);
        }
    EXPECT_LT(largest, 0.04f);
    EXPECT_GT(largest, 0.001f);
}

TEST(ModuleEffect, RestsWhenNobodyHearsItAndWakesUp) {
    Slot slot(makeProbe());
    slot.on = 0.0f;
    EXPECT_EQ(slot.play(3, 0.5f).back(), 0.5f);
    EXPECT_FALSE(slot.effect->is_active());

    slot.on = 1.0f;
    slot.mix = 0.0f;
    EXPECT_EQ(slot.play(3, 0.5f).back(), 0.5f);
    EXPECT_EQ(Probe::blocks, 0);
    EXPECT_TRUE(slot.effect->is_active()) << "a slot that counts as silent gets no modulation, so it would never wake";

    slot.mix = 1.0f;
    EXPECT_EQ(slot.play(5, 0.5f).back(), 1.0f);
    slot.on = 0.0f;
    slot.play(5, 0.5f);
    EXPECT_FALSE(slot.effect->is_active());
}

// Filters ring, and an octave up plays from the last 0.2 s. After a rest nothing may be left of the sound before it.
TEST(ModuleEffect, ReturnsWithTheSoundOfNow) {
    for (auto make : { makeColorMe, makeDistApf, makePitchShifter })
        for (float Slot::*control : { &Slot::on, &Slot::mix }) {
            Slot slot(make(48000.0));
            slot.first = 1.0f;
            slot.play(200, 0.5f);
            slot.*control = 0.0f;
            slot.play(1000, 0.0f);
            slot.*control = 1.0f;
            for (float x : slot.play(200, 0.0f)) ASSERT_EQ(x, 0.0f);
        }
}

TEST(ModuleEffect, RecoversFromASampleThatIsNotFinite) {
    for (auto make : { makeColorMe, makeDistApf, makePitchShifter }) {
        Slot slot(make(48000.0));
        slot.play(5, 0.1f);
        slot.play(1, std::numeric_limits<float>::infinity());
        slot.effect->reinitialise();
        EXPECT_TRUE(std::isfinite(slot.play(5, 0.1f).back()));
    }
}

}  // namespace
}  // namespace tovex
