/*
 * Moves the controls of built-in effects while a tone plays, and compares the largest step in the
 * output with the steps of the same effect at rest. The parameterised test walks through the
 * controls of a type that shouldAct says are heard, and runs expectNoClick with the rows of moves
 * for that control, or with a plain sweep if there are none. A separate test feeds one bad sample
 * into effects and expects them to sound again once they are reinitialised.
 */
#include "engine/shapes/sg.h"
#include "tests/effects/acting_controls.h"
#include "tests/effects/sound.h"

#include <limits>
#include <map>

namespace tovex {
namespace {

using namespace test;

// Whatever is switched or moved while a tone plays, nothing may click: no step in the output may be larger than the
// sound's own steps, such as those of pulses, apart from what a ramp of 64 samples adds.

using Settings = std::vector<std::pair<const char*, float>>;

/// For types at whose initial values some controls can't be heard.
const std::map<int, Settings> audibleSettings = {
    { 2, { { "S.BYP", 1.0f } } },
    { 7, { { "Modulation", 5.0f / 6 }, { "Dry/Wet", 1.0f } } },
    { 8, { { "Sample", 1.0f }, { "Dry/Wet", 1.0f }, { "Level", 0.8f } } },
    { 11, { { "Note", 0.4f }, { "Trigs", 1.0f }, { "Dry/Wet", 1.0f } } },
    { 12,
      { { "0 SUB", 0.1f },
        { "1 SUB", 0.1f },
        { "2 SUB", 0.1f },
        { "3 SUB", 0.1f },
        { "4 SUB", 0.1f },
        { "5 SUB", 0.1f },
        { "6 SUB", 0.1f },
        { "7 SUB", 0.1f } } },
    { 15, { { "MOD", 5.0f / 6 } } },
};

/// For controls that don't move from one end to the other, or need certain settings to be heard.
struct Move {
    int type;
    // Applied on top of audibleSettings for the type, so a row can override those.
    Settings settings;
    const char* control;
    float from = 0.0f, to = 1.0f;
    float allowance = 0.05f;  // of the level. A filter that is swept through all octaves at once chirps
};

// A control may have several rows, and each of them is played. Having a row replaces the plain
// sweep from 0 to 1, so a control that needs both has to list both, as "Modulation" of type 7
// does.
const std::vector<Move> moves = {
    { 1, {}, "Cutoff", 0, 1, 0.15f },
    { 1, {}, "TRANSP", 0, 1, 0.15f },
    { 1, { { "Type", 1.0f } }, "POLE3" },
    { 1, { { "APF DW", 1.0f } }, "APF GN" },
    { 1, { { "APF DW", 1.0f }, { "APF GN", 0.5f } }, "APF SR." },
    { 1, { { "APF DW", 1.0f }, { "APF GN", 0.5f } }, "APF PRE", 0, 1, 0.07f },
    { 2, {}, "x4", 0, 1, 0.07f },
    { 4, {}, "Position", 0, 1, 0.15f },
    { 4, {}, "L/R", 0, 1, 0.15f },
    { 6, {}, "On" },
    { 6, { { "Level", 0.0f } }, "On" },
    { 6, { { "HAS DLY", 1.0f }, { "PH SHF", 0.03f } }, "On" },
    { 6, { { "P.LAW", 0.0f } }, "Pan" },
    { 6, { { "Pan", 0.2f } }, "P.LAW" },
    { 6, { { "Level", 0.1f } }, "V.F ON" },
    { 6, { { "V.F ON", 1.0f }, { "V.F DB", 0.5f } }, "VOL.FINE" },
    { 6, { { "V.F ON", 1.0f }, { "VOL.FINE", 0.2f } }, "V.F DB" },
    { 6, { { "Level", 0.0f } }, "Dry/Wet" },
    { 6, { { "Dry/Wet", 0.0f } }, "Main D/W" },
    { 6, { { "PH SHF", 0.03f } }, "HAS DLY" },
    { 6, { { "HAS DLY", 1.0f } }, "PH SHF", 0, 0.02f },
    { 7, {}, "Modulation", 1.0f / 6, 5.0f / 6 },
    { 7, {}, "Modulation" },
    { 7, { { "Modulation", 1.0f / 6 } }, "On" },
    { 7, { { "Pitch", 0.53f } }, "Scale" },
    { 7, { { "Pitch", 0.53f } }, "P.ENV.x2" },
    { 7, { { "Modulation", 3.0f / 6 } }, "Flux" },
    { 7, { { "IFM / FM", 0.55f } }, "Sl Up" },
    { 7, { { "IFM / FM", 0.55f } }, "Sl Dw" },
    { 7, {}, "IFM / FM", 0, 1, 0.06f },
    { 7, { { "OSYNC", 1.0f } }, "PHASE", 0, 0.5f },
    { 7, {}, "OSC", 0, 3.0f / 38 },
    { 7, {}, "Note", 0.3f, 0.35f },
    { 7, { { "PHASE", 0.5f } }, "L/R", 0.4f, 0.5f },
    { 8, { { "ON DC", 1.0f } }, "DCOffset" },
    { 8, { { "ON DC", 1.0f }, { "ON SR", 0.0f }, { "ON MATH", 0.0f } }, "ON Bit" },
    { 8, { { "ON DC", 1.0f }, { "ON Bit", 0.0f }, { "ON MATH", 0.0f } }, "ON SR" },
    { 8, { { "ON DC", 1.0f }, { "ON Bit", 0.0f }, { "ON SR", 0.0f } }, "ON MATH" },
    { 8, { { "DCOffset", 0.7f } }, "ON DC" },
    { 8, { { "ON DC", 1.0f }, { "DCOffset", 0.7f } }, "AUTODC" },
    { 8, {}, "Dry/Wet", 0, 1, 0.15f },
    { 11, { { "Pitch", 0.53f } }, "Scale" },
    { 12, {}, "Dry/Wet", 0, 1, 0.15f },
    { 13, {}, "Dry/Wet", 0, 0.5f },
    { 15, { { "MOD", 3.0f / 6 }, { "Trigs", 1.0f } }, "Trigs" },
    { 15, { { "MOD", 3.0f / 6 }, { "Trigs", 1.0f } }, "Flux" },
    { 15, { { "P.Pitch", 0.53f } }, "Scale" },
    { 16, {}, "D/W", 0, 0.5f },
    { 91, {}, "Dry/Wet", 0, 0.5f },
};

void expectNoClick(const Move& move, SG& curve) {
    constexpr double rate = 48000.0;
    const bool isBand = move.type == 12 && std::isdigit(static_cast<unsigned char>(move.control[0])) != 0;
    // The digit that starts the control's name selects the tone: band 0 has a period of 512
    // samples, or 93.75 Hz, and band 7 one of 4 samples, or 12000 Hz.
    const int period = isBand ? 512 >> (move.control[0] - '0') : 256;  // each band of the gate gets a tone of its own
    const Stereo input(sine(rate / period, rate, 48000, 0.5), sine(rate / period, rate, 48000, 0.3));
    /// Moves the control on a crest of the tone and back in a trough, where steps show most.
    const auto play = [&](int sliceLength, float from, float to) {
        EffectPlayer player(move.type, rate);
        Stereo main = input;
        // With one side inverted, the main input differs from the effect's own input. If they were
        // equal, a control that blends one into the other couldn't be heard.
        for (float& x : main.left) x = -x;
        player.mainInput = &main;
        player.sources.assign(player.row.parameters.size(), &curve);
        // The order matters, as later calls win: settings of the type, then those of the row, then
        // the start value of the control. Thus the Dry/Wet row of type 8 starts at 0 although
        // audibleSettings puts it at 1.
        if (const auto found = audibleSettings.find(move.type); found != audibleSettings.end())
            for (const auto& [name, value] : found->second) player.set(name, value);
        for (const auto& [name, value] : move.settings) player.set(name, value);
        player.set(move.control, from);
        return player.play(
            input,
            [&](int begin) {
                // With the usual period of 256, sample 64 * 181 = 11584 lies 64 samples into a
                // cycle, a quarter turn, and 64 * 451 = 28864 lies 192 samples into one, three
                // quarters. Both are multiples of 64 and 16, so a slice begins there at either
                // slice length.
                if (begin == 64 * 181) player.set(move.control, to);
                if (begin == 64 * 451) player.set(move.control, from);
                // The triggers are held for one slice and then cleared, once in 6400 samples, so
                // that effects which need a trigger keep sounding.
                player.triggers[0] = player.triggers[66] = begin % 6400 == 0 ? 0x7fffffff : 0;
            },
            sliceLength);
    };
    // Leaves out the first 0.1 s, where the start of the effect would count as a step. The control
    // first moves later, at about 0.24 s.
    const auto settled = [](const std::vector<float>& side) { return std::span(side).subspan(4800); };
    const Stereo before = play(64, move.from, move.from), after = play(64, move.to, move.to);
    // If both positions sounded the same, the absence of a click would prove nothing.
    EXPECT_TRUE(before.left != after.left || before.right != after.right) << "isn't heard";
    for (int sliceLength : { 64, 16 }) {
        const Stereo output = play(sliceLength, move.from, move.to);
        for (auto side : { &Stereo::left, &Stereo::right }) {
            float level = 0.0f;
            for (float x : output.*side) level = std::max(level, std::abs(x));
            // Silence has no steps either, so it would pass the check below.
            EXPECT_GT(level, 0.01f);
            const float own = std::max(largestStep(settled(before.*side)), largestStep(settled(after.*side)));
            // At a level of 0.5 the default allowance gives 0.025. A sine of period 256 at that
            // level steps by about 0.012, and a ramp over 64 samples adds 0.008, which fits; a
            // jump from the crest to 0 would be 0.5. For sounds with large steps of their own,
            // such as pulses, the second limit takes over.
            EXPECT_LT(largestStep(settled(output.*side)), std::max(level * move.allowance, own * 1.05f));
        }
    }
}

class BuiltInEffect : public testing::TestWithParam<int> {};

TEST_P(BuiltInEffect, MovesWithoutAClick) {
    SG curve;  // the curve of the drawn distortion
    curve.SG_LFO_SHAPE_MORPHED.speed = 3.0f;
    curve.SG_LFO_SHAPE_MORPHED.segments[0].cy = 0.8f;
    // Dereferenced unchecked, so the numbers in the list of types below must exist in the
    // catalogue.
    const EffectType& type = *findEffectType(GetParam());
    for (int i = 0; i < static_cast<int>(type.parameters.size()); ++i) {
        // A resting control would fail the check that its two ends sound different.
        if (!shouldAct(type, i)) continue;
        const char* const control = type.parameters[static_cast<std::size_t>(i)].name;
        // Adds the control's name to failures that are reported inside expectNoClick.
        SCOPED_TRACE(control);
        bool hasRow = false;
        for (const Move& move : moves) {
            if (move.type != type.type || std::string_view(move.control) != control) continue;
            expectNoClick(move, curve);
            hasRow = true;
        }
        if (!hasRow) expectNoClick({ type.type, {}, control }, curve);
    }
}

// These are type numbers, not places in the catalogue. Types 9 and 14 are left out: the first has
// no acting control, the second no effect.
INSTANTIATE_TEST_SUITE_P(Types, BuiltInEffect, testing::Values(0, 1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13, 15, 16, 91));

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
        // 1e30 is finite and so passes a plain check for NaN and infinity, but its square
        // overflows a float.
        for (float bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), 1e30f }) {
            EffectPlayer player(type);
            player.triggers[66] = player.triggers[0] = 1;
            for (const auto& [name, value] : setting) player.set(name, value);
            std::vector<float> input = sine(300.0, 48000.0, 48000, 0.5);
            // In slices of 64 samples, 9601 is the second sample of the slice that begins at 9600.
            // The effect is reinitialised at 9664, where the next one begins, and the checks start
            // there too.
            input[9601] = bad;
            const Stereo output = player.play(Stereo(input), [&](int begin) {
                if (begin == 9664) player.effect->reinitialise();  // as the slot does when it finds such a sample
            });
            const std::span<const float> later(output.left.data() + 9664, output.left.size() - 9664);
            EXPECT_TRUE(allFinite(later.data(), static_cast<int>(later.size()))) << type << ' ' << bad;
            // The effect also has to sound again. One that stays silent after the bad sample would
            // pass the check for finite values.
            EXPECT_GT(rmsDb(later.last(9600)), -40.0) << type << ' ' << bad;
        }
    }
}

}  // namespace
}  // namespace tovex
