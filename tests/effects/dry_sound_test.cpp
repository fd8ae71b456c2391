// Where an effect's sound meets the dry one: after its own Dry/Wet, and at the end of the chain, where the plug-in's
// own input is mixed in again.
#include "engine/shapes/sg.h"
#include "tests/effects/sound.h"

#include <gtest/gtest.h>

#include <utility>

namespace tovex {
namespace {

using namespace test;

constexpr double rate = 48000.0;
using Setting = std::pair<const char*, float>;

struct Case {
    const char* name;
    int type;
    std::vector<Setting> settings;  // that let all frequencies pass
    double lowestDb = 2.0;          // of the two together, relative to the louder one
};

std::vector<Setting> doubleDistortion(float secondStage) {
    return { { "Pre LPF", 1.0f },     { "Dyn.Att.", 0.5f },      { "Dyn.Rel.", 0.5f }, { "S1 Bias", 0.5f },
             { "S1 Gain", 0.25f },    { "S1 LPF Post", 1.0f },   { "S2 Bias", 0.5f },  { "S2 Gain", 0.25f },
             { "S2 LPF Post", 1.0f }, { "S12 Mix", secondStage } };
}

const Case cases[] = {
    { "drawn distortion", 2, { { "x4", 1.0f }, { "S.BYP", 1.0f }, { "STRENGTH", 0.0f } } },
    { "filter, ladder", 1, { { "Type", 3.0f / 14.0f }, { "Cutoff", 1.0f }, { "Reso", 0.0f } } },
    { "diode clipper", 63, {} },
    { "distortion 3", 64, {} },
    { "all-pass distortion", 65, { { "Slewrate", 1.0f } } },
    { "all-pass distortion, oversampled", 65, { { "Slewrate", 1.0f }, { "OverSmp", 1.0f } } },
    { "double distortion, first stage", 66, doubleDistortion(0.0f) },
    { "double distortion, both stages", 66, doubleDistortion(0.5f) },
    { "double distortion, second stage", 66, doubleDistortion(1.0f) },
    { "simple distortion", 69, {} },
    { "ladder", 76, { { "Mode", 0.0f }, { "Cutoff", 1.0f }, { "Reso", 0.0f } } },
    { "pitch shifter at rest", 81, {} },
    { "squeezer", 84, { { "Freq", 1.0f }, { "Reso", 0.0f }, { "Drive", 0.3f } }, 0.5 },
};

struct Played {
    std::vector<float> sound, main;  // of the slot, and the plug-in's own input after it
};

/// Moves one more control at sample 4800.
Played play(const Case& c, float mix, const std::vector<float>& input, Setting later) {
    SG straight;
    EffectPlayer player(c.type, rate);
    player.sources.assign(static_cast<std::size_t>(player.size()), &straight);
    for (const auto& [control, position] : c.settings) player.set(control, position);
    player.set("On", 1.0f);
    player.set("Dry/Wet", mix);
    Played played;
    player.mainOutput = &played.main;
    played.sound = player
                       .play(Stereo(input),
                             [&](int begin) {
                                 if (begin == 4800) player.set(later.first, later.second);
                             })
                       .left;
    return played;
}

// A few samples between the two make a hole of 20 dB or more in the treble; opposite polarity makes one in the bass.
TEST(DrySound, MeetsTheWetOneInStep) {
    for (const Case& c : cases)
        for (double hz : { 100.0, 1000.0, 3000.0, 5000.0, 6000.0, 8000.0, 10000.0, 12000.0 }) {
            const auto input = sine(hz, rate, 14400, 0.01);
            const auto levelOf = [&](const std::vector<float>& sound) {
                return levelDb(std::span(sound).subspan(7200), hz, rate) + 40.0;
            };
            Played wet = play(c, 1.0f, input, { "On", 1.0f });
            const double loudest = std::max(0.0, levelOf(wet.sound));
            EXPECT_GT(levelOf(play(c, 0.5f, input, { "On", 1.0f }).sound) - loudest, c.lowestDb)
                << c.name << ", Dry/Wet at " << hz;
            std::ranges::transform(wet.sound, wet.main, wet.sound.begin(), std::plus());
            EXPECT_GT(levelOf(wet.sound) - loudest, c.lowestDb) << c.name << ", the plug-in's input at " << hz;
        }
}

// The dry sound is delayed only while the effect acts. Without it both inputs pass unchanged.
TEST(DrySound, IsExactBehindAnEffectThatIsOffOrDry) {
    const auto input = sine(1000.0, rate, 9600, 0.25);
    for (const Case& c : cases)
        for (const Setting& rest : { Setting{ "On", 0.0f }, Setting{ "Dry/Wet", 0.0f } }) {
            const Played played = play(c, 0.5f, input, rest);
            for (std::size_t i = 5200; i < input.size(); ++i) {
                ASSERT_EQ(played.sound[i], input[i]) << c.name << ", " << rest.first;
                ASSERT_EQ(played.main[i], input[i]) << c.name << ", " << rest.first;
            }
            EXPECT_LT(largestStep(played.main), 0.04f) << c.name;  // the tone's own is 0.033
        }
}

}  // namespace
}  // namespace tovex
