#include "engine/shapes/sg.h"
#include "tests/effects/sound.h"

#include <limits>

namespace tovex {
namespace {

using namespace test;

// Whatever is switched or moved while a tone plays, nothing may click: no step in the output may be larger than the
// sound's own steps, such as those of pulses, but for what a ramp of 64 samples adds.

struct Move {
    int type;
    std::vector<std::pair<const char*, float>> setting;
    const char* control;
    float from, to;
    float allowance = 0.05f;  // of the level. A filter that is swept through all octaves at once chirps
};

const std::vector<Move> moves = {
    { 6, {}, "On", 0, 1 },
    { 6, { { "Level", 0.0f } }, "On", 0, 1 },
    { 6, { { "HAS DLY", 1.0f }, { "PH SHF", 0.03f } }, "On", 0, 1 },
    { 6, {}, "Level", 0, 1 },
    { 6, { { "P.LAW", 0.0f } }, "Pan", 0, 1 },
    { 6, { { "Pan", 0.2f } }, "P.LAW", 0, 1 },
    { 6, { { "Level", 0.1f } }, "V.F ON", 0, 1 },
    { 6, { { "V.F ON", 1.0f }, { "VOL.FINE", 0.2f } }, "V.F DB", 0, 1 },
    { 6, { { "Level", 0.0f } }, "Dry/Wet", 0, 1 },
    { 6, { { "Dry/Wet", 0.0f } }, "Main D/W", 0, 1 },
    { 6, {}, "PH INV", 0, 1 },
    { 6, { { "PH SHF", 0.03f } }, "HAS DLY", 0, 1 },
    { 6, { { "HAS DLY", 1.0f } }, "PH SHF", 0, 0.02f },
    { 7, { { "Modulation", 1.0f / 6 }, { "Dry/Wet", 1.0f } }, "On", 0, 1 },
    { 7, { { "Dry/Wet", 1.0f } }, "Modulation", 1.0f / 6, 5.0f / 6 },
    { 7, { { "Dry/Wet", 1.0f } }, "Modulation", 0, 1 },
    { 7, { { "Modulation", 5.0f / 6 } }, "Dry/Wet", 0, 1 },
    { 7, { { "Modulation", 5.0f / 6 }, { "Dry/Wet", 1.0f } }, "Volume", 0, 1 },
    { 7, { { "Modulation", 5.0f / 6 }, { "Dry/Wet", 1.0f } }, "Wet Gain", 0, 1 },
    { 7, { { "Modulation", 5.0f / 6 }, { "Dry/Wet", 1.0f } }, "OSC", 0, 3.0f / 38 },
    { 7, { { "Modulation", 5.0f / 6 }, { "Dry/Wet", 1.0f } }, "Note", 0.3f, 0.35f },
    { 7, { { "Modulation", 5.0f / 6 }, { "Dry/Wet", 1.0f }, { "PHASE", 0.5f } }, "L/R", 0.4f, 0.5f },
    { 0, {}, "Time", 0, 1 },
    { 0, {}, "Feedback", 0, 1 },
    { 0, {}, "Dry/Wet", 0, 1 },
    { 0, {}, "Send", 0, 1 },
    { 0, {}, "L/R", 0, 1 },
    { 0, {}, "On", 0, 1 },
    { 1, {}, "Cutoff", 0, 1, 0.15f },
    { 1, {}, "Reso", 0, 1 },
    { 1, {}, "Type", 0, 1 },
    { 1, {}, "TRANSP", 0, 1, 0.15f },
    { 1, {}, "POLE3", 0, 1 },
    { 1, {}, "APF GN", 0, 1 },
    { 1, {}, "APF SR.", 0, 1 },
    { 1, {}, "APF PRE", 0, 1 },
    { 1, {}, "APF DW", 0, 1 },
    { 1, {}, "Dry/Wet", 0, 1 },
    { 1, {}, "On", 0, 1 },
    { 2, { { "S.BYP", 1.0f } }, "STRENGTH", 0, 1 },
    { 2, { { "S.BYP", 1.0f } }, "x4", 0, 1 },
    { 2, { { "S.BYP", 1.0f } }, "WET LEVEL", 0, 1 },
    { 2, {}, "S.BYP", 0, 1 },
    { 2, { { "S.BYP", 1.0f } }, "Dry/Wet", 0, 1 },
    { 2, { { "S.BYP", 1.0f } }, "On", 0, 1 },
    { 3, {}, "Position", 0, 1 },
    { 3, {}, "Feedback", 0, 1 },
    { 3, {}, "Invert", 0, 1 },
    { 3, {}, "L/R", 0, 1 },
    { 3, {}, "Dry/Wet", 0, 1 },
    { 3, {}, "On", 0, 1 },
    { 4, {}, "Position", 0, 1, 0.15f },
    { 4, {}, "Feedback", 0, 1 },
    { 4, {}, "L/R", 0, 1, 0.15f },
    { 4, {}, "Dry/Wet", 0, 1 },
    { 4, {}, "On", 0, 1 },
    { 5, {}, "Size", 0, 1 },
    { 5, {}, "Color", 0, 1 },
    { 5, {}, "Dry/Wet", 0, 1 },
    { 5, {}, "On", 0, 1 },
    { 8, {}, "Bit", 0, 1 },
    { 8, {}, "Sample", 0, 1 },
    { 8, {}, "WS", 0, 1 },
    { 8, {}, "Level", 0, 1 },
    { 8, {}, "DCOffset", 0, 1 },
    { 8, {}, "ON Bit", 0, 1 },
    { 8, {}, "ON SR", 0, 1 },
    { 8, {}, "ON MATH", 0, 1 },
    { 8, {}, "ON DC", 0, 1 },
    { 8, {}, "AUTODC", 0, 1 },
    { 8, {}, "Dry/Wet", 0, 1, 0.15f },
    { 8, {}, "On", 0, 1 },
    { 10, {}, "Size", 0, 1 },
    { 10, {}, "Send", 0, 1 },
    { 10, {}, "Color", 0, 1 },
    { 10, {}, "L Rnd 1", 0, 1 },
    { 10, {}, "L Rnd 2", 0, 1 },
    { 10, {}, "R_Rnd 1", 0, 1 },
    { 10, {}, "R_Rnd 2", 0, 1 },
    { 10, {}, "Dry/Wet", 0, 1 },
    { 10, {}, "On", 0, 1 },
    { 11, {}, "Note", 0, 1 },
    { 11, {}, "Pitch", 0, 1 },
    { 11, {}, "PS Fine", 0, 1 },
    { 11, {}, "Noise", 0, 1 },
    { 11, {}, "L/R", 0, 1 },
    { 11, {}, "Trigs", 0, 1 },
    { 11, {}, "Scale", 0, 1 },
    { 11, {}, "Flux", 0, 1 },
    { 11, {}, "Volume", 0, 1 },
    { 11, {}, "Dry/Wet", 0, 1 },
    { 11, {}, "On", 0, 1 },
    { 12, {}, "0 SUB", 0, 1 },
    { 12, {}, "0 SOLO", 0, 1 },
    { 12, {}, "LR Link", 0, 1 },
    { 12, {}, "GENERAL", 0, 1 },
    { 12, {}, "Dry/Wet", 0, 1, 0.15f },
    { 12, {}, "On", 0, 1 },
    { 13, {}, "Export Stereo", 0, 1 },
    { 13, {}, "Dry/Wet", 0, 0.5f },
    { 13, {}, "On", 0, 1 },
    { 15, {}, "MOD", 0, 1 },
    { 15, {}, "Root", 0, 1 },
    { 15, {}, "O.Type", 0, 1 },
    { 15, {}, "O.Noise", 0, 1 },
    { 15, {}, "O.Sync", 0, 1 },
    { 15, {}, "O.Vol", 0, 1 },
    { 15, {}, "Trigs", 0, 1 },
    { 15, {}, "Scale", 0, 1 },
    { 15, {}, "Flux", 0, 1 },
    { 15, {}, "P.Pitch", 0, 1 },
    { 15, {}, "P.L/R", 0, 1 },
    { 15, {}, "Dry/Wet", 0, 1 },
    { 15, {}, "On", 0, 1 },
    { 16, {}, "D/W", 0, 0.5f },
    { 16, {}, "On", 0, 1 },
    { 91, {}, "Dry/Wet", 0, 0.5f },
    { 91, {}, "On", 0, 1 },
};

TEST(BuiltInEffects, MoveWithoutAClick) {
    constexpr double rate = 48000.0;
    const Stereo input(sine(rate / 256, rate, 48000, 0.5));
    SG curve;  // what the distortion draws its sound from
    curve.SG_LFO_SHAPE_MORPHED.speed = 3.0f;
    for (const Move& move : moves) {
        /// There on a crest of the tone and back in a trough, where steps show most.
        const auto play = [&](int sliceLength, float from, float to) {
            EffectPlayer player(move.type, rate);
            Stereo main = input;
            for (float& x : main.left) x = -x;
            player.mainInput = &main;
            player.sources.assign(player.row.parameters.size(), &curve);
            for (const auto& [name, value] : move.setting) player.set(name, value);
            player.set(move.control, from);
            return player.play(
                input,
                [&](int begin) {
                    if (begin == 64 * 181) player.set(move.control, to);
                    if (begin == 64 * 451) player.set(move.control, from);
                },
                sliceLength);
        };
        const auto settled = [](const std::vector<float>& side) { return std::span(side).subspan(4800); };
        const Stereo before = play(64, move.from, move.from), after = play(64, move.to, move.to);
        for (int sliceLength : { 64, 16 }) {
            const Stereo output = play(sliceLength, move.from, move.to);
            for (auto side : { &Stereo::left, &Stereo::right }) {
                float level = 0.0f;
                for (float x : output.*side) level = std::max(level, std::abs(x));
                EXPECT_GT(level, 0.01f) << move.control;
                const float own = std::max(largestStep(settled(before.*side)), largestStep(settled(after.*side)));
                EXPECT_LT(largestStep(settled(output.*side)), std::max(level * move.allowance, own * 1.05f))
                    << findEffectType(move.type)->name << ' ' << move.control;
            }
        }
    }
}

TEST(BuiltInEffects, ForgetABadSample) {
    const std::pair<int, std::vector<std::pair<const char*, float>>> settings[] = {
        { 6, { { "HAS DLY", 1.0f }, { "PH SHF", 0.5f } } },
        { 7,
          { { "Modulation", 5.0f / 6 },
            { "IFM / FM", 1.0f },
            { "OSYNC", 1.0f },
            { "Sl Up", 0.3f },
            { "Sl Dw", 0.3f } } },
        { 7, { { "Modulation", 3.0f / 6 }, { "Flux", 1.0f } } },
    };
    for (const auto& [type, setting] : settings) {
        for (float bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), 1e30f }) {
            EffectPlayer player(type);
            player.triggers[66] = player.triggers[0] = 1;
            for (const auto& [name, value] : setting) player.set(name, value);
            std::vector<float> input = sine(300.0, 48000.0, 48000, 0.5);
            input[9601] = bad;
            const Stereo output = player.play(Stereo(input), [&](int begin) {
                if (begin == 9664) player.effect->reinitialise();  // as the slot does when it finds one
            });
            const std::span<const float> later(output.left.data() + 9664, output.left.size() - 9664);
            EXPECT_TRUE(allFinite(later.data(), static_cast<int>(later.size()))) << type << ' ' << bad;
            EXPECT_GT(rmsDb(later.last(9600)), -40.0) << type << ' ' << bad;
        }
    }
}

}  // namespace
}  // namespace tovex
