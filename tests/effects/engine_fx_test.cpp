#include "engine/effects/engine_fx.h"

#include "engine/effects/effect_types.h"
#include "engine/shapes/sg_looks.h"
#include "tests/support/allocations.h"
#include "tests/support/slot_player.h"

#include <gmock/gmock.h>

#include <limits>
#include <numbers>
#include <random>
#include <utility>

namespace tovex {
namespace {

using test::SlotPlayer;

constexpr float nan = std::numeric_limits<float>::quiet_NaN();
constexpr float infinite = std::numeric_limits<float>::infinity();

TEST(EffectTypes, DescribeTheirControls) {
    struct Case {
        int type, index;
        const char* name;
        int look, mode, unit;
        float initial, x, y, width, height;
    };
    // Names join the control and its effect with a colon. Positions are rounded to six decimals
    // here and so compared within 1e-6, while the initial value has to match exactly.
    constexpr Case cases[] = {
        { 0, 0, "Time:Delay", 0, 0, 0, 0.1f, 0.169812f, 0.075f, 0.082728f, 0.85f },
        { 0, 2, "Dry/Wet:Delay", 0, 0, 12, 1.0f, 0.831636f, 0.075f, 0.082728f, 0.85f },
        { 0, 5, "On:Delay", 3, 0, 11, 1.0f, -0.013392f, 0.075f, 0.082728f, 0.85f },
        { 1, 0, "Cutoff:Filter", 0, 0, 19, 0.8f, 0.075266f, 0.075f, 0.059091f, 0.85f },
        { 1, 10, "Dry/Wet:Filter", 0, 0, 12, 1.0f, 0.843454f, 0.075f, 0.059091f, 0.85f },
        { 7, 1, "Pitch:Ring/Amp Mod", 1, 0, 49, 0.5f, 0.051311f, 0.5f, 0.045872f, 0.5f },
        { 7, 6, "Dry/Wet:Ring/Amp Mod", 0, 0, 12, 0.3f, 0.850064f, 0.25f, 0.045872f, 0.5f },
        { 7, 7, "On:Ring/Amp Mod", 3, 0, 11, 1.0f, 0.005036f, 0.25f, 0.045872f, 0.5f },
        { 9, 0, "Reset:Cuedeck", 2, 0, 11, 0.0f, 0.08019f, 0.075f, 0.06894f, 0.85f },
        { 12, 24, "META 1:Viziz Everur", 11, 6, 11, 0.0f, 0.523f, 0.0f, 0.045872f, 0.5f },
        { 17, 4, "P1 L1:ZUDE FX", 0, 0, 7, 0.0f, 0.136033f, 0.0f, 0.045872f, 0.5f },
        { 17, 38, "LFO 1:ZUDE FX", 1, 0, 8, 0.5f, 0.802614f, 0.0f, 0.045872f, 0.5f },
        { 18, 3, "LFO M1P:ZUDE VC", 0, 0, 7, 0.0f, 0.066193f, 0.7075f, 0.026606f, 0.29f },
        { 18, 119, "O1 GSZ4:ZUDE VC", 0, 0, 7, 0.0f, 0.852787f, 0.7075f, 0.026606f, 0.29f },
        { 19, 3, "ACTIVE:MIDI FX", 3, 0, 11, 1.0f, 0.004992f, 0.075f, 0.04596f, 0.85f },
        { 35, 0, "NA:--", 0, 1, 0, 0.0f, 0.169812f, 0.075f, 0.082728f, 0.85f },
        { 76, 13, "LIN:KQV Moog LPF", 3, 0, 11, 1.0f, 0.743738f, 0.075f, 0.051705f, 0.85f },
        { 91, 54, "On:KQV Freeze Machine", 3, 0, 11, 1.0f, 0.005036f, 0.25f, 0.045872f, 0.5f },
    };
    for (const Case& c : cases) {
        SG parameter;
        // Both references are taken before describeParameter runs, so it has to fill these objects
        // in place. If it put a new object into looks, the checks would still read the old one.
        const SG_Settings& settings = parameter.settings;
        const SG_Looks& looks = *parameter.looks;
        describeParameter(parameter, c.type, c.index);
        EXPECT_STREQ(looks.SG_NAME, c.name);
        EXPECT_EQ(settings.SG_GUI_SHOWS_AS, c.look) << c.name;
        EXPECT_EQ(settings.SG_MODE, c.mode) << c.name;
        EXPECT_EQ(settings.SG_UNIT, c.unit) << c.name;
        EXPECT_EQ(settings.SG_GUI_POS_CURRENT_IN, c.initial) << c.name;
        EXPECT_NEAR(looks.SG_GUI_X, c.x, 1e-6f) << c.name;
        EXPECT_NEAR(looks.SG_GUI_Y, c.y, 1e-6f) << c.name;
        EXPECT_NEAR(looks.SG_GUI_W, c.width, 1e-6f) << c.name;
        EXPECT_NEAR(looks.SG_GUI_H, c.height, 1e-6f) << c.name;
    }
}

TEST(EffectTypes, AreFoundByTheirNumbers) {
    // Comparing addresses finds two rows with the same number, since the lookup can return only
    // one of them. It also needs effectTypes() to give access to the very rows that findEffectType
    // returns, not to copies.
    for (const EffectType& type : effectTypes())
        EXPECT_EQ(findEffectType(type.type), &type) << type.name << ": its number is another type's, or reserved";
    // A reserved number still has a row, named "--", whereas an unknown one gives null. Callers
    // can tell the two apart.
    for (int reserved : { 21, 59 }) EXPECT_STREQ(findEffectType(reserved)->name, "--");
    for (int unknown : { -1, 1000 }) EXPECT_EQ(findEffectType(unknown), nullptr);
}

TEST(EffectSlot, ReadsItsElement) {
    // PA counts in hundred-thousandths, so 25000 becomes 0.25. Control 0 is stored twice, and the
    // first entry wins although its tag is in lower case: 75000 would give 0.75.
    const auto element = juce::parseXML(R"(<FX3 A="0" B="-1" C="3" D="81">
        <sg0 A="5" B="2" C="6" D="9" PA="25000" PM="4"/><SG0 PA="75000"/><SG3 PA="0"/></FX3>)");
    const Engine_FX slot(element.get(), 48000.0, 512, true);
    ASSERT_EQ(slot.params.size(), 4u);
    const SG_Settings& pitch = slot.params[0]->settings;
    EXPECT_EQ(pitch.SG_GUI_POS_CURRENT_IN, 0.25f);
    EXPECT_EQ(pitch.SG_PENCIL_MODE, PencilMode::point);
    EXPECT_EQ(slot.params[2]->settings.SG_GUI_POS_CURRENT_IN, 1.0f);  // not stored: the type's initial Dry/Wet
    for (int i = 0; i < 4; ++i) {
        const SG_ID& address = slot.params[static_cast<std::size_t>(i)]->settings;
        // The address is made of the slot's own A, B and C and the control's index. The 5, 2, 6
        // and 9 stored in sg0 must not get through.
        EXPECT_EQ(address, (SG_ID{ 0, -1, 3, i }));  // whatever the element says
    }
    EXPECT_EQ(Engine_FX(element.get(), 48000.0, 512, false).type, 0);  // it looks for long keys, and there are none
    // Without an element the slot is still complete, with six controls, even at a rate and block
    // size of 0.
    EXPECT_TRUE(Engine_FX(nullptr, 0.0, 0, false).params.size() == 6u);
}

// An effect that shows what the slot does to it.
struct Probe final : EffectObject {
    void set_Samplerate(double rate) override { sampleRate = rate; }
    // Empty on purpose for these tests: only reinitialise clears the state, so a slot that called
    // nothing but Clear_Buffers after a bad sample would not recover.
    void Clear_Buffers() noexcept override {}
    void reinitialise() noexcept override { state = 0.0f; }
    bool is_active() const noexcept override { return true; }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        // A feedback loop with a gain of one half. Once state is NaN or infinite, no later input
        // can bring it back, which makes it a strict test of the slot's recovery.
        for (int i = 0; i < audio.n; ++i) audio.left[i] = state = audio.left[i] + 0.5f * state;
        source = inputs.source_sg(0);
        lastValue = inputs.pair(0).at(audio.n - 1);
    }
    SG* source = nullptr;
    float lastValue = 0.0f;
    double sampleRate = 0.0;
    float state = 0.0f;
};

TEST(EffectSlot, SurvivesOneBadSample) {
    for (float bad : { nan, infinite }) {
        SlotPlayer player(0);
        player.slot.effect = std::make_unique<Probe>();
        // The third sample spoils the loop from there on. The slot has to silence the whole slice
        // on both sides, including the two good samples before it and the right side, which was
        // finite throughout.
        float left[8] = { 1.0f, 1.0f, bad, 1.0f }, right[8] = { 1.0f };
        player.process(left, right, 8);
        EXPECT_THAT(left, testing::Each(0.0f));
        EXPECT_THAT(right, testing::Each(0.0f));
        left[0] = 1.0f;
        // From a cleared state the samples 1 and 0 give 1 and then 0 + 0.5 * 1 = 0.5. With
        // anything left in the loop the second would differ.
        player.process(left, right, 2);
        EXPECT_EQ(left[1], 0.5f);  // the loop works again, from silence
    }
}

TEST(EffectSlot, PassesOnWhatMovesItsParameters) {
    std::vector<std::unique_ptr<SG>> modulators;
    modulators.push_back(std::make_unique<SG>());  // at level 0, index 0
    Engine_FX slot(nullptr, 48000.0, 512, false);
    // Level 0 and index 0 point to the only modulator above, which the probe should then see as
    // the source of control 0.
    slot.params[0]->settings.CONNECTED_TO_PARENT_LV = slot.params[0]->settings.CONNECTED_TO_PARENT_SG = 0;
    slot.prepareToPlay(48000.0, 64, 512);
    auto owner = std::make_unique<Probe>();
    // The slot takes over ownership below. This reference stays valid for as long as the slot
    // keeps the effect.
    Probe& probe = *owner;
    slot.effect = std::move(owner);

    fast_Bezier curves;
    ModulationTree tree(&curves);
    slot.SG_Process_Construct_LEVEL_FX(tree);
    constexpr std::array<int, 512> levelColours{};
    tree.link(modulators, levelColours, { -1, -1, 0, -1 });

    float left[8] = {}, right[8] = {};
    SliceAudio audio;
    audio.left = left;
    audio.right = right;
    audio.n = 8;
    SgBlock& block = *slot.processors[0];
    // Each value tells its index: the last of 8 samples reads out[7] = 0.875, and reading one too
    // far would give 1.0. When the block has a single value for the slice, at() has to return
    // out[0] = 0 for the same sample.
    for (int i = 0; i <= 8; ++i) block.out[i] = 0.125f * static_cast<float>(i);
    for (int perSample : { 1, 0 }) {
        block.out_per_sample = perSample;
        slot.process(audio);
        EXPECT_EQ(probe.source, modulators[0].get());
        EXPECT_EQ(probe.lastValue, perSample == 1 ? 0.875f : 0.0f);
    }
}

TEST(EffectSlot, TellsWhetherItSounds) {
    struct Case {
        int type;
        bool atFirst, afterOn;
    };
    // The effect's own fade decides, or the switch of a type without an effect. Some types always count as active.
    constexpr Case cases[] = { { 6, false, true },  { 9, true, true },   { 14, true, true }, { 17, false, false },
                               { 19, false, true }, { 20, false, true }, { 40, true, true } };
    for (const Case& c : cases) {
        SlotPlayer player(c.type);
        // 0.5 still counts as off and 0.51 as on, so the two slices test both sides of the
        // switch's threshold. find returns a negative index for a type without such a control,
        // which is then left as it is.
        if (player.find(Role::on) >= 0) player.set(player.find(Role::on), 0.5f);
        float left[64] = {}, right[64] = {};
        player.process(left, right, 64);
        EXPECT_EQ(player.slot.get_is_active(), c.atFirst) << c.type;
        if (player.find(Role::on) >= 0) player.set(player.find(Role::on), 0.51f);
        player.process(left, right, 64);
        EXPECT_EQ(player.slot.get_is_active(), c.afterOn) << c.type;
    }
}

TEST(EffectSlot, WithoutAnEffectPassesItsSoundOn) {
    // The range begins below the first type and includes numbers without a row, so a slot of an
    // unknown type must let sound through as well. The comparison is exact, and the samples at
    // full scale must not be limited.
    for (int type = -1; type <= 100; ++type) {
        if (const EffectType* row = findEffectType(type); row != nullptr && row->hasEffect()) continue;
        SlotPlayer player(type);
        float left[] = { 0.25f, -1.0f }, right[] = { 0.5f, 1.0f };
        player.process(left, right, 2);
        EXPECT_THAT(left, testing::ElementsAre(0.25f, -1.0f)) << type;
        EXPECT_THAT(right, testing::ElementsAre(0.5f, 1.0f)) << type;
    }
}

// Every effect of the catalogue, so that a new one is covered at once.

class EveryEffect : public testing::TestWithParam<int> {};

/// A slot whose controls move at random, and which counts what it would otherwise hide: samples that aren't finite.
class RestlessSlot {
public:
    RestlessSlot(int type, double sampleRate) : player(type, sampleRate) {
        // Puts Watch between the slot and its real effect. The type must have an effect, because
        // Watch passes its calls on without a check for null. The raw pointer is valid while the
        // slot owns the Watch.
        auto owner = std::make_unique<Watch>();
        watch = owner.get();
        watch->effect = std::move(player.slot.effect);
        player.slot.effect = std::move(owner);
    }

    /// Plays noise and the odd burst, with `foreign` as the first sample. Returns the number of bad slices.
    int play(double seconds, float foreign = 0.0f) {
        // The counter runs on over the slot's whole life, so the result is the difference. This
        // lets a test ignore one stretch and judge the next.
        const int before = watch->badSlices;
        for (int left = static_cast<int>(seconds * player.slot.sample_rate), n; left > 0; left -= n) {
            // Slices of 1 to 64 samples, so that an effect can't rely on a fixed length.
            n = 1 + static_cast<int>(random() % 64);
            moveControls(n);
            float sides[2][64];
            // About one slice in a hundred is a thousand times louder than full scale.
            const float level = position(random) < 0.01f ? 1000.0f : 1.0f;
            for (auto& side : sides)
                for (int i = 0; i < n; ++i) side[i] = level * (2.0f * position(random) - 1.0f);
            // Only the first slice gets the foreign sample, as exchange leaves 0 for the others.
            // Adding NaN or infinity to finite noise keeps it NaN or infinite.
            sides[0][0] += std::exchange(foreign, 0.0f);
            allocations += allocationsIn([&] { player.process(sides[0], sides[1], n); });
        }
        return watch->badSlices - before;
    }

    std::int64_t allocations = 0;

private:
    struct Watch final : EffectObject {
        void set_Samplerate(double rate) override { effect->set_Samplerate(rate); }
        void Clear_Buffers() noexcept override { effect->Clear_Buffers(); }
        void reinitialise() noexcept override { effect->reinitialise(); }
        bool is_active() const noexcept override { return effect->is_active(); }
        void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
            effect->process(audio, inputs);
            // Looks at the effect's output before the slot silences a bad slice, as it does in
            // SurvivesOneBadSample. From outside, such a slice would pass for a quiet one. A slice
            // counts once, even if both sides are bad.
            badSlices += !allFinite(audio.left, audio.n) || !allFinite(audio.right, audio.n);
        }
        std::unique_ptr<EffectObject> effect;
        int badSlices = 0;
    };

    void moveControls(int n) {
        for (int parameter = 0; parameter < player.size(); ++parameter) {
            // Of the controls, 5 % jump, 15 % glide over the slice and the others rest. Two fifths
            // of the jumps go right to 0 or 1, because random values alone would hardly ever hit
            // the ends.
            const float chance = position(random), value = position(random);
            if (chance < 0.05f)
                player.set(parameter, value < 0.2f ? 0.0f : value > 0.8f ? 1.0f : value);
            else if (chance < 0.2f)
                player.glide(parameter, value, n);
        }
        player.triggers[66] = player.triggers[0] = static_cast<int>(random() % 4096);
    }

    SlotPlayer player;
    Watch* watch;
    // A fixed seed, so that a failure comes back in the next run.
    std::minstd_rand random{ 1 };
    std::uniform_real_distribution<float> position{ 0.0f, 1.0f };
};

TEST_P(EveryEffect, StaysFiniteAndOffTheHeapWhateverMoves) {
    for (double sampleRate : { 44100.0, 48000.0, 96000.0, 192000.0 }) {
        // A new slot for each rate, so nothing carries over from the last one. Building it may
        // allocate, since only the calls of process are counted.
        RestlessSlot slot(GetParam(), sampleRate);
        EXPECT_EQ(slot.play(10.0), 0) << sampleRate;
        EXPECT_EQ(slot.allocations, 0) << sampleRate;
    }
}

TEST_P(EveryEffect, ForgetsAForeignSampleThatIsNotFinite) {
    RestlessSlot slot(GetParam(), 48000.0);
    for (int i = 0; i < 40; ++i) {
        // The result is ignored, because the foreign sample itself may well make a slice bad. The
        // next quarter of a second has to be free of it. All rounds use the same slot, so the
        // sample meets many positions of the controls.
        slot.play(0.25, i % 2 == 0 ? nan : infinite);  // a delay may repeat it once
        EXPECT_EQ(slot.play(0.25), 0) << i;
    }
}

TEST_P(EveryEffect, IsTransparentWhenOffAndWithoutAStepWhenSwitched) {
    SlotPlayer player(GetParam());
    const int onSwitch = player.find(Role::on);
    constexpr double turn = 2.0 * std::numbers::pi * 200.0 / 48000.0;
    // 0.5 * 2 pi * 200 / 48000, about 0.013 from one sample to the next.
    constexpr float ownStep = 0.5f * static_cast<float>(turn);  // the largest of the tone itself
    // phase and last live outside the lambda, so the tone goes on from call to call, and the step
    // between the last sample before a switch and the first one after it is measured too.
    double phase = 0.0;
    float last = 0.0f;
    const auto play = [&](int slices, bool isOn) {  // the largest step, and the difference from the input
        if (onSwitch >= 0) player.set(onSwitch, isOn ? 1.0f : 0.0f);
        std::pair<float, float> largest;
        for (int slice = 0; slice < slices; ++slice) {
            float left[64], right[64], input[64];
            for (float& x : input) x = 0.5f * static_cast<float>(std::sin(phase += turn));
            std::copy_n(input, 64, left);
            std::copy_n(input, 64, right);
            player.process(left, right, 64);
            for (int i = 0; i < 64; last = left[i++]) {
                largest.first = std::max(largest.first, std::abs(left[i] - last));
                largest.second = std::max(largest.second, std::abs(left[i] - input[i]));
            }
        }
        return largest;
    };
    // Gives a fade-out time to end before the exact comparison. Its result is of no use, as last
    // starts at 0.
    play(100, false);
    EXPECT_EQ(play(100, false).second, 0.0f);  // to the bit
    const float switchingOn = play(8, true).first;
    // An effect may be quieter than the tone, but the tone itself is heard while the two overlap,
    // so its own step is the least to allow for.
    const float steady = std::max(play(1500, true).first, ownStep);
    const float switchingOff = play(8, false).first;
    // Both sounds overlap, and a resonance that the tone strikes rings for a moment. A cut would be a step of up to 1.
    const float allowed = std::max(1.25f * steady, 0.04f);
    EXPECT_LE(switchingOn, allowed);
    EXPECT_LE(switchingOff, allowed);
    play(100, false);
    EXPECT_EQ(play(100, false).second, 0.0f);
}

TEST(Engine_FX, WakesWithItsControlsWhereTheyAreAndNotOnTheirWay) {
    struct Case {
        int type, control;
    };
    constexpr Case cases[] = { { 6, 9 }, { 6, 10 }, { 86, 0 }, { 87, 0 } };
    for (const Case& c : cases) {
        // Plays the same tone twice with equal numbers of slices, so both runs can be compared
        // sample by sample. They differ only in whether the control moves just before the effect
        // is switched off or while it is off.
        const auto wake = [&c](bool movedWhileAsleep) {
            SlotPlayer player(c.type);
            if (c.type == 6) player.set(17, 1.0f);  // its delay
            std::vector<float> heard;
            int time = 0;
            const auto play = [&](bool isOn, int slices) {
                player.set(player.find(Role::on), isOn ? 1.0f : 0.0f);
                // Starts afresh with each call, so in the end heard holds just the 100 slices
                // after the effect wakes.
                for (heard.clear(); slices > 0; --slices) {
                    float left[64], right[64];
                    for (int i = 0; i < 64; ++i)
                        left[i] = right[i] = 0.5f * std::sin(0.03f * static_cast<float>(time++));
                    player.process(left, right, 64);
                    heard.insert(heard.end(), left, left + 64);
                }
            };
            play(true, 400);
            if (!movedWhileAsleep) player.set(c.control, 0.7f);
            play(false, 400);
            // The run that has moved already gets the same value again. In the other one this is
            // the move itself, made during sleep. If the control waited there and set off only on
            // waking, the two sounds would part.
            player.set(c.control, 0.7f);
            play(false, 2000);
            play(true, 100);
            return heard;
        };
        const auto one = wake(false), other = wake(true);
        float difference = 0.0f;
        for (std::size_t i = 0; i < one.size(); ++i) difference = std::max(difference, std::abs(one[i] - other[i]));
        EXPECT_LT(difference, 1e-3f) << "type " << c.type << ", control " << c.control;
    }
}

std::vector<int> typesWithEffect() {
    std::vector<int> numbers;
    for (const EffectType& row : effectTypes())
        if (row.hasEffect() && findEffectType(row.type) == &row) numbers.push_back(row.type);
    return numbers;
}
INSTANTIATE_TEST_SUITE_P(Types, EveryEffect, testing::ValuesIn(typesWithEffect()), [](const auto& tested) {
    std::string name;
    // GoogleTest accepts only letters, digits and underscores in these names, so "KQV Moog LPF"
    // becomes KQVMoogLPF. They must also be unique: two effects whose names differ only in spaces
    // or signs would clash. The cast is needed because isalnum is undefined for negative values.
    for (const char* c = findEffectType(tested.param)->name; *c != 0; ++c)
        if (std::isalnum(static_cast<unsigned char>(*c))) name += *c;
    return name;
});

}  // namespace
}  // namespace tovex
