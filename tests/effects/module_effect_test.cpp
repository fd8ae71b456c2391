// The frame that runs a module in a slot, seen from both sides: what the module gets, and what the listener hears.
#include "engine/effects/module_effect.h"

#include "engine/modules/pitch_shift1.h"

#include "tests/effects/sound.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <map>
#include <numeric>

namespace tovex {
namespace {

using test::EffectPlayer;
using test::Stereo;

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

/// Outputs a constant 1, and notes the values that it gets. Its parameters are those of a pitch shifter.
class Probe final : public kqv::piapi::PluginInterface {
public:
    static inline std::map<int, float> told;
    static inline std::vector<int> lengths;  // of its blocks
    static inline float loudest = 0.0f;      // of its input, also while it only listened

private:
    int do_get_state() const noexcept override { return ready; }
    double do_get_param_val(kqv::piapi::ParamCateg, int, int) const noexcept override { return 0.0; }
    int do_reset(double, int, int&) override { return 0; }
    void do_process_block(kqv::piapi::ProcInfo& block) noexcept override {
        lengths.push_back(block.nbr_spl);
        hear(block.in_arr, block.nbr_spl);
        told.clear();
        for (int i = 0; i < block.nbr_evt; ++i) told[block.evt_arr[i]->index] = block.evt_arr[i]->val;
        for (int c = 0; c < block.nbr_chn_out; ++c) std::fill_n(block.out_arr[c], block.nbr_spl, 1.0f);
    }
    void do_listen(const float* const* in, int n) noexcept override { hear(in, n); }
    static void hear(const float* const* in, int n) noexcept {
        for (int side : { 0, 1 })
            for (int i = 0; i < n; ++i) loudest = std::max(loudest, std::abs(in[side][i]));
    }
};

/// More controls than the module has parameters, and one after the switch, as in some types.
constexpr EffectParameter controls[] = {
    { "first", 0, 0, 0.25f },       { "second", 0, 0, 0.5f },
    { "unused", 0, 0, 0.5f },       { "Dry/Wet", 0, 0, 1.0f, Role::dryWet },
    { "On", 0, 0, 1.0f, Role::on }, { "behind", 0, 0, 0.0f },
};

/// An effect with these controls, played with a constant input.
class Slot {
public:
    explicit Slot(std::unique_ptr<EffectObject> newEffect) : effect(std::move(newEffect)) {}

    std::vector<float> play(int slices, float input) {
        std::vector<float> sound;
        for (int i = 0; i < slices; ++i) {
            std::vector<float> left(64, input), right(64, input);
            const ParamPair pairs[] = { { curve != nullptr ? curve : &first, curve != nullptr },
                                        { &second },
                                        { &unused },
                                        { &mix },
                                        { &on },
                                        { &unused } };
            SliceAudio audio;
            audio.left = left.data();
            audio.right = right.data();
            audio.n = 64;
            effect->process(audio, SlotInputs(pairs, nullptr, 6));
            sound.insert(sound.end(), left.begin(), left.end());
        }
        return sound;
    }

    float first = 0.25f, second = 0.5f, unused = 0.9f, mix = 1.0f, on = 1.0f;
    const float* curve = nullptr;  // in place of `first`
    std::unique_ptr<EffectObject> effect;
};

std::unique_ptr<EffectObject> makeProbe(const kqv::pi::ModuleNeeds& needs = {}) {
    Probe::lengths.clear();
    Probe::loudest = 0.0f;
    const kqv::pi::ModuleRow row{
        0,
        [](kqv::piapi::HostInterface&) -> std::unique_ptr<kqv::piapi::PluginInterface> {
            return std::make_unique<Probe>();
        },
        []() -> std::unique_ptr<kqv::piapi::PluginDescInterface> {
            return std::make_unique<kqv::pi::psh1::PitchShift1Desc>();
        },
        needs,
    };
    return std::make_unique<ModuleEffect>(row, controls, 48000.0);
}

TEST(ModuleEffect, TellsTheModuleWhatHasMoved) {
    Slot slot(makeProbe());
    slot.play(1, 0.0f);
    EXPECT_THAT(Probe::told,
                ElementsAre(Pair(0, 0.25f), Pair(1, 0.5f)));  // the controls' initial values, not those of the module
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

// If the control glided from one end to the other, it would pass the middle, where both sounds are at full level.
TEST(ModuleEffect, ALeapOfDryWetIsNoBump) {
    Slot slot(makeProbe());
    slot.play(5, 1.0f);
    for (float mix : { 0.0f, 1.0f, 0.0f }) {
        slot.mix = mix;
        for (float x : slot.play(3, 1.0f)) ASSERT_FLOAT_EQ(x, 1.0f) << "to " << mix;
    }
}

// When a switch or Dry/Wet is moved by hand, the sound changes in steps no larger than a 64th of the way.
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

TEST(ModuleEffect, RestsWhileItCannotBeHeardAndWakesUp) {
    Slot slot(makeProbe());
    slot.on = 0.0f;
    EXPECT_EQ(slot.play(3, 0.5f).back(), 0.5f);
    EXPECT_FALSE(slot.effect->is_active());

    slot.on = 1.0f;
    slot.mix = 0.0f;
    EXPECT_EQ(slot.play(3, 0.5f).back(), 0.5f);
    EXPECT_TRUE(Probe::lengths.empty());
    EXPECT_TRUE(slot.effect->is_active()) << "a slot that counts as silent gets no modulation, so it would never wake";

    slot.mix = 1.0f;
    EXPECT_EQ(slot.play(5, 0.5f).back(), 1.0f);
    slot.on = 0.0f;
    slot.play(5, 0.5f);
    EXPECT_FALSE(slot.effect->is_active());
}

TEST(ModuleEffect, RunsOnWhileDryWhereASweepOrATailWouldStop) {
    Slot slot(makeProbe({ .runsWhileDry = true }));
    slot.mix = 0.0f;
    EXPECT_EQ(slot.play(3, 0.5f).back(), 0.5f);
    EXPECT_EQ(Probe::lengths.size(), 3u);
}

TEST(ModuleEffect, RemovesTheOffsetThatItsModuleLeaves) {
    Slot slot(makeProbe({ .leavesOffset = true }));
    for (int start = 0; start < 2; ++start) {
        slot.on = 1.0f;
        slot.play(40, 0.0f);  // within 50 ms, as long as the offset is new
        EXPECT_NEAR(slot.play(1, 0.0f).back(), 0.0f, 0.01f);
        slot.on = 0.0f;
        slot.play(10, 0.0f);
    }
}

TEST(ModuleEffect, CutsTheSliceWhereAnExactSwitchRises) {
    constexpr int switches[] = { 0 };
    Slot slot(makeProbe({ .exactSwitches = switches }));
    float curve[65];
    for (int i = 0; i < 65; ++i) curve[i] = i >= 20 ? 1.0f : 0.0f;
    slot.curve = curve;
    slot.play(1, 0.5f);
    EXPECT_THAT(Probe::lengths, ElementsAre(20, 44));
    EXPECT_THAT(Probe::told, ElementsAre(Pair(0, 1.0f)));
}

// A delay line would repeat such a sample, and a freeze would hold it for ever.
TEST(ModuleEffect, KeepsWhatIsNoSoundFromItsModule) {
    for (const auto& [on, mix] : { std::pair(1.0f, 1.0f), { 1.0f, 0.0f }, { 0.0f, 1.0f } })
        for (float bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), 1e30f }) {
            Slot slot(makeProbe());
            slot.on = on;
            slot.mix = mix;
            EXPECT_TRUE(std::isfinite(slot.play(1, bad).back()));
            EXPECT_EQ(Probe::loudest, 0.0f);
        }
}

/// Every module in the slot of its type, at its initial values.
std::vector<std::unique_ptr<EffectPlayer>> allModules() {
    std::vector<std::unique_ptr<EffectPlayer>> players;
    for (const kqv::pi::ModuleRow& row : kqv::pi::moduleList()) {
        players.push_back(std::make_unique<EffectPlayer>(row.type));
        players.back()->set("On", 1.0f);
        players.back()->set("Dry/Wet", 1.0f);
    }
    return players;
}

// Filters ring, and the octave up plays the last 0.2 s of its input. After a rest nothing may be left of the sound
// before it, except for what a freeze holds.
TEST(ModuleEffect, ReturnsWithTheSoundOfNow) {
    for (const char* control : { "On", "Dry/Wet" })
        for (const auto& player : allModules()) {
            // Echoes, rooms and a phaser that howls ring out while Dry/Wet rests at 0, as drawn gates ask.
            constexpr int ringsOut[] = { 62, 71, 72, 75, 79, 88 };
            if (control != std::string_view("On") && std::ranges::count(ringsOut, player->row.type) > 0) continue;
            if (player->row.parameters[0].name != std::string_view("1 frz")) player->set(0, 1.0f);
            player->play(Stereo(std::vector<float>(12800, 0.5f)));
            player->set(control, 0.0f);
            player->play(Stereo(std::vector<float>(64000)));
            player->set(control, 1.0f);
            for (float x : player->play(Stereo(std::vector<float>(12800))).left)
                ASSERT_LT(std::abs(x), 1e-6f) << player->row.name << ' ' << control;
        }
}

TEST(ModuleEffect, AFreezeHoldsWhatSoundedBeforeItsEffectWasSwitchedOn) {
    constexpr int velvetFreeze = 90;
    EffectPlayer freeze(velvetFreeze);
    freeze.set("1 frz", 1.0f);
    freeze.set("MODE", 1.0f);  // without the dry sound
    freeze.set("On", 0.0f);
    freeze.play(Stereo(test::sine(440.0, 48000.0, 48000, 0.3)));
    freeze.set("On", 1.0f);
    const Stereo sound = freeze.play(Stereo(test::sine(1000.0, 48000.0, 96000, 0.3)));
    const auto held = std::span(sound.left).last(48000);
    EXPECT_GT(test::rmsDb(held), -20.0);
    EXPECT_LT(test::levelDb(held, 1000.0, 48000.0), -60.0);
}

// Struck resonances, detectors without any measurement yet, and offsets can make an effect begin up to 35 dB louder
// than it goes on.
TEST(ModuleEffect, BeginsNoLouderThanItGoesOn) {
    struct Case {
        int type;
        std::vector<std::pair<const char*, float>> settings;
        double toneHz;
    };
    const std::vector<Case> cases = {
        { 1, { { "Cutoff", 0.0f } }, 700.0 },      // a filter far below the sound
        { 64, { { "Bias Src", 1.0f } }, 4000.0 },  // a bias that follows the output
        { 64, { { "Bias Src", 1.0f } }, 110.0 },
        { 64, { { "Bias LPF", 1.0f } }, 700.0 },
        { 86, {}, 110.0 },
        { 87, { { "Type", 1.0f } }, 110.0 },
        { 75, { { "0_POLARITY", 0.5f } }, 4000.0 },  // between two notes
        { 66,                                        // an offset that the first stage makes for the second
          { { "Pre LPF", 1.0f },
            { "S1 Gain", 0.2f },
            { "S1 LPF Post", 1.0f },
            { "S2 Gain", 1.0f },
            { "S2 LPF Post", 1.0f },
            { "S12 Mix", 1.0f } },
          4000.0 },
    };
    for (const Case& c : cases)
        for (const char* control : { "On", "Dry/Wet" }) {
            const auto play = [&](float before) {
                EffectPlayer player(c.type);
                for (const auto& [name, value] : c.settings) player.set(name, value);
                player.set(control, before);
                return player.play(Stereo(test::sine(c.toneHz, 48000.0, 48000, 0.5)), [&](int begin) {
                    if (begin == 24000) player.set(control, 1.0f);
                });
            };
            const auto loudest = [](const Stereo& sound) {  // after the fade from the dry sound
                double level = -40.0;
                for (std::size_t begin = 24960; begin < 48000; begin += 480)
                    level = std::max(level, test::rmsDb(std::span(sound.left).subspan(begin, 480)));
                return level;
            };
            EXPECT_LT(loudest(play(0.0f)), loudest(play(1.0f)) + 3.0) << c.type << ' ' << c.toneHz << ' ' << control;
        }
}

// Behind it a gate would chop the offset into thumps.
TEST(ModuleEffect, NoDistortionLeavesAnOffset) {
    for (const int type : { 63, 64, 65, 66, 67, 68, 69, 84 })
        for (const float first : { 0.0f, 0.27f, 0.6f, 1.0f })
            for (const float others : { 0.3f, 1.0f }) {
                EffectPlayer player(type);
                for (int i = 0; i < player.size(); ++i) player.set(i, i == 0 ? first : others);
                player.set("On", 1.0f);
                player.set("Dry/Wet", 1.0f);
                const Stereo sound = player.play(Stereo(test::sine(2000.0, 48000.0, 96000, 0.25)));
                const double sum = std::accumulate(sound.left.begin() + 48000, sound.left.end(), 0.0);
                EXPECT_LT(std::abs(sum / 48000.0), 0.002) << player.row.name << ", " << first << ", " << others;
            }
}

}  // namespace
}  // namespace tovex
