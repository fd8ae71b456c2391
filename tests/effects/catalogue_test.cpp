/*
 * Checks the whole catalogue of effect types against the module list and the table of acting
 * controls. The Catalogue tests run once per entry: one compares the output with what the table
 * promises, one finds out by experiment which controls change the sound, and one compares a used
 * effect with a fresh one after both are reinitialised. Settings and noise come from generators
 * with fixed seeds, so a failure can be repeated. The experiments rely on equal effects giving
 * equal output for equal input and settings.
 */
#include "engine/modules/module_list.h"
#include "engine/shapes/sg.h"
#include "tests/effects/acting_controls.h"
#include "tests/effects/sound.h"

#include <cmath>
#include <random>

namespace tovex {
namespace {

using namespace test;

TEST(ModuleList, HasAllRowsOfEachModule) {
    for (const kqv::pi::ModuleRow& module : kqv::pi::moduleList()) {
        const std::string name = module.describe()->get_info().unique_id + ", type " + std::to_string(module.type);
        const EffectType* const type = findEffectType(module.type);
        // Goes on to the next module, so that one run reports all missing rows.
        if (type == nullptr) {
            ADD_FAILURE() << name << ": its row in effect_types.cpp is missing";
            continue;
        }
        // Exactly one: a missing row and a duplicated one both fail.
        for (const auto& [role, control] : { std::pair(Role::dryWet, "Dry/Wet"), { Role::on, "On" } })
            EXPECT_EQ(std::ranges::count(type->parameters, role, &EffectParameter::role), 1)
                << name << ": its controls in effect_parameters.h need one row with the role of " << control;
    }
}

// The parameter is a place in effectTypes(), not a type number; the tests compare type.type where
// they mean the number. The effects keep pointers to curve, which lives as long as the test.
class Catalogue : public testing::TestWithParam<int> {
protected:
    Catalogue() {
        curve.SG_LFO_SHAPE_MORPHED.segments[0].y1 = 0.3f;  // the curve of the drawn distortion
    }

    const EffectType& type = effectTypes()[static_cast<std::size_t>(GetParam())];
    SG curve;
};

TEST_P(Catalogue, GivesWhatItsTypeDoes) {
    const bool hasNoEffect = type.type == 14 || (type.type >= 17 && type.type < 60);
    ASSERT_EQ(type.hasEffect(), !hasNoEffect)
        << "a module needs its row in module_list.cpp, any other effect a function in effect_types.cpp that makes it";
    if (hasNoEffect) return;
    EffectPlayer player(type.type);
    player.sources.assign(type.parameters.size(), &curve);
    for (std::size_t i = 0; i < type.parameters.size(); ++i) {
        // Found by role because the names vary: the mix of type 16 is called "D/W".
        if (type.parameters[i].role == Role::on) player.set(static_cast<int>(i), 1.0f);
        if (type.parameters[i].role == Role::dryWet) player.set(static_cast<int>(i), 0.5f);
    }
    const Stereo input(sine(330.0, 48000.0, 9600, 0.25), sine(550.0, 48000.0, 9600, 0.25));
    const Stereo output = player.play(input);
    // Both tones complete whole cycles in 9600 samples, 66 and 110, so the very last samples are
    // close to 0 and would hardly tell input from silence. 40 samples earlier the left side is
    // near its trough and the right one at about a quarter of its level.
    const auto last = static_cast<std::size_t>(input.size() - 40);
    const float gain = rowOf(type).gives == Gives::doubledInput ? 2.0f : 1.0f;
    // An exact comparison, so a type listed as giving its input may not even round it.
    const bool isInput = output.left[last] == gain * input.left[last] && output.right[last] == gain * input.right[last];
    if (rowOf(type).gives != Gives::sound) {
        EXPECT_TRUE(isInput) << output.left[last] / input.left[last];
    }
    EXPECT_TRUE(allFinite(output.left.data(), output.size()));
}

/// Plays three effects of this type that differ in one control only, while all others move.
bool acts(const EffectType& type, int control, SG& curve) {
    constexpr int rounds = 40, roundLength = 38 * maxSliceSamples;
    constexpr float places[] = { 0.0f, 0.4f, 1.0f };
    std::vector<std::unique_ptr<EffectPlayer>> players;
    for (std::size_t i = 0; i < std::size(places); ++i) {
        players.push_back(std::make_unique<EffectPlayer>(type.type));
        players.back()->sources.assign(type.parameters.size(), &curve);
    }
    // A seed of its own for each pair of type and control, so a result doesn't depend on which
    // tests ran before.
    std::mt19937 random(static_cast<unsigned>(type.type * 1000 + control));
    std::uniform_real_distribution<float> anywhere(0.0f, 1.0f);
    for (int round = 0; round < rounds; ++round) {
        for (int i = 0; i < players[0]->size(); ++i) {
            const EffectParameter& parameter = type.parameters[static_cast<std::size_t>(i)];
            // On and Dry/Wet are at 0 in only about one round out of eight, as nothing else could
            // be heard there. The other controls stand at an end in about a third of the draws,
            // since some act only there.
            const bool isFrame = parameter.role == Role::on || parameter.role == Role::dryWet;
            const float end = random() % 2 == 0 ? 0.0f : 1.0f;
            const float value = isFrame             ? (random() % 8 == 0 ? 0.0f : 0.8f)
                                : random() % 3 == 0 ? end
                                                    : anywhere(random);
            // Drawn once and given to all three players. Separate draws would make them differ
            // even where the tested control does nothing.
            for (auto& player : players) player->set(i, value);
        }
        for (std::size_t i = 0; i < players.size(); ++i) {
            // Overrides the shared value from the loop above, so it has to come after it. In every
            // fourth round all three get 0, and the next round moves two of them up from there.
            players[i]->set(control, round % 4 == 3 ? 0.0f : places[i]);  // some act when they are pressed again
            // Must follow the random values and precede play. It also makes "Export" itself count
            // as resting, which agrees with the table.
            if (type.type == 13) players[i]->set("Export", 0.0f);         // it would write files and open their folder
        }

        std::vector<float> left(roundLength), right(roundLength);
        const double step = 0.01 + 0.4 * static_cast<double>(anywhere(random));
        for (std::size_t i = 0; i < left.size(); ++i) {
            // 900 louder samples, then 300 quiet ones.
            const float level = i % 1200 < 900 ? 0.5f : 0.001f;  // with pauses, for gates
            left[i] = level * (static_cast<float>(std::sin(step * static_cast<double>(i))) + 0.2f * anywhere(random));
            right[i] = 0.7f * left[i] + 0.1f * anywhere(random);
        }
        std::vector<Stereo> outputs;
        for (auto& player : players)
            outputs.push_back(player->play(Stereo(left, right), [&](int begin) {
                // Cleared at the start of each slice, so a trigger lasts for one slice. In a round
                // of 38 slices it fires at slices 0, 10, 20 and 30.
                std::ranges::fill(player->triggers, 0);
                if (begin % (10 * maxSliceSamples) == 0) player->triggers[0] = player->triggers[66] = 0x7fffffff;
            }));
        // One differing sample is enough to prove that the control acts, so the remaining rounds
        // are skipped. A resting control costs all 40 rounds.
        for (const Stereo& output : outputs)
            if (output.left != outputs[0].left || output.right != outputs[0].right) return true;
    }
    return false;
}

TEST_P(Catalogue, EveryControlActsOrRests) {
    if (!type.hasEffect()) return;
    // Fails both ways: when a listed control turns out to act, and when one that should act has no
    // effect.
    for (int i = 0; i < static_cast<int>(type.parameters.size()); ++i)
        EXPECT_EQ(acts(type, i, curve), shouldAct(type, i)) << type.parameters[static_cast<std::size_t>(i)].name;
}

// So that a bounce doesn't depend on what was heard before it, at its own sample rate or another one.
TEST_P(Catalogue, ForgetsAllThatItHasHeard) {
    if (!type.hasEffect()) return;
    std::mt19937 random(static_cast<unsigned>(type.type));
    std::uniform_real_distribution<float> anywhere(0.0f, 1.0f);
    const auto noise = [&](int length) {
        std::vector<float> left(static_cast<std::size_t>(length)), right(left.size());
        for (auto* const side : { &left, &right })
            std::ranges::generate(*side, [&] { return anywhere(random) - 0.5f; });
        return Stereo(left, right);
    };
    const Stereo before = noise(101 * maxSliceSamples), song = noise(60 * maxSliceSamples);
    for (int round = 0; round < 20; ++round) {
        EffectPlayer used(type.type, round % 3 == 0 ? 96000.0 : 48000.0), fresh(type.type);
        // At 48000 Hz the noise then ends at second 0, where the song begins.
        used.startSeconds = -before.size() / 48000.0;
        for (EffectPlayer* player : { &used, &fresh }) player->sources.assign(type.parameters.size(), &curve);
        // Draws one value per control and gives it to all players passed in, so that used and
        // fresh keep equal settings while only used plays.
        const auto turnAll = [&](auto... players) {
            for (std::size_t i = 0; i < type.parameters.size(); ++i) {
                const bool isFrame = type.parameters[i].role == Role::on || type.parameters[i].role == Role::dryWet;
                const float end = random() % 2 == 0 ? 0.0f : 1.0f;
                const float value = isFrame             ? (random() % 8 == 0 ? 0.0f : 0.8f)
                                    : random() % 3 == 0 ? end
                                                        : anywhere(random);
                (players->set(static_cast<int>(i), value), ...);
            }
            if (type.type == 13) (players->set("Export", 0.0f), ...);  // it would write files and open their folder
        };
        // The controls turn at slices 0, 30, 60 and 90 of the 101, which leaves used with sound
        // from several settings.
        used.play(before, [&](int begin) {
            if (begin % (30 * maxSliceSamples) != 0) return;
            turnAll(&used, &fresh);
            // Has to come after turnAll, which may have switched the freezing on.
            if (type.type == 89 || type.type == 90)  // what they have frozen is meant to stay
                for (const char* freeze : { "1 frz", "2 frz", "3 frz", "4 frz" })
                    for (EffectPlayer* player : { &used, &fresh }) player->set(freeze, 0.0f);
        });
        // In even rounds the controls also move after the last sound, so reinitialise must bring
        // smoothed values straight to their targets. In odd rounds they stay as they were last
        // heard.
        if (round % 2 == 0) turnAll(&used, &fresh);
        if (round % 3 == 0) used.changeRate(48000.0);
        // Done after the change of rate, and to fresh as well, so what still differs can only come
        // from the past of used.
        for (EffectPlayer* player : { &used, &fresh }) player->effect->reinitialise();
        const Stereo again = used.play(song), first = fresh.play(song);
        float largest = 0.0f;
        int where = 0;
        for (std::size_t i = 0; i < song.left.size(); ++i)
            for (const auto& [a, b] : { std::pair(again.left[i], first.left[i]), { again.right[i], first.right[i] } })
                if (std::abs(a - b) > largest) largest = std::abs(a - b), where = static_cast<int>(i);
        // The limit is 100 dB below full level, and not 0, which leaves room for rounding.
        EXPECT_LT(largest, 1e-5f) << "round " << round << ", sample " << where;
    }
}

INSTANTIATE_TEST_SUITE_P(Types, Catalogue, testing::Range(0, static_cast<int>(effectTypes().size())),
                         [](const auto& test) {
                             // GoogleTest accepts only letters, digits and underscores in these
                             // names, and they must be unique. Two effects whose names differ in
                             // nothing but the removed characters would clash.
                             std::string name = effectTypes()[static_cast<std::size_t>(test.param)].name;
                             std::erase_if(name, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); });
                             return name;
                         });

}  // namespace
}  // namespace tovex
