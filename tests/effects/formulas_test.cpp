// The built-in effects against their formulas, at every rate that players use.
#include "engine/shapes/sg.h"
#include "tests/effects/sound.h"

#include <complex>
#include <numbers>

namespace tovex {
namespace {

using namespace test;
using Complex = std::complex<double>;
constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

double tangent(double hz, double rate) {
    return std::tan(std::numbers::pi * hz / rate);
}
/// What a delay of so many samples does to a tone.
Complex late(double samples, double hz, double rate) {
    return std::polar(1.0, -2.0 * std::numbers::pi * hz * samples / rate);
}

/// Cutoff 0.5 is 640 Hz, five octaves above 20 Hz.
auto resonance(double reso, std::array<double, 3> shares) {
    return [=](double hz, double rate) {
        const Complex s(0.0, tangent(hz, rate) / tangent(640.0, rate));
        const double q = 0.25 + 21.75 * std::sqrt(reso);
        return (shares[0] + s * (shares[1] + s * shares[2])) / (1.0 + s / q + s * s);
    };
}

/// 0.5 to 2.5 ms behind the sound. What comes back is a sample later.
auto flanger(double position, double feedback, double mix) {
    return [=](double hz, double rate) {
        const double samples = rate * (0.0005 + 0.002 * position) + 1.0;
        return 1.0 - mix + mix * late(samples, hz, rate) / (1.0 - feedback * late(samples + 1.0, hz, rate));
    };
}

/// Six all-pass stages from 50 Hz to 5 kHz, added to the sound.
auto phaser(double position, double feedback) {
    return [=](double hz, double rate) {
        const double corner = 2.0 * (50.0 + 4950.0 * position) / rate, a = (1.0 - corner) / (1.0 + corner);
        const Complex z = late(1.0, hz, rate), stages = std::pow((z - a) / (1.0 - a * z), 6.0);
        return 1.0 + stages / (1.0 - feedback * z * stages);
    };
}

TEST(BuiltInEffects, FollowTheirFormulas) {
    struct Case {
        const char* name;
        int type;
        std::vector<std::pair<const char*, float>> settings;
        std::function<Complex(double hz, double rate)> gain;
    };
    const Case cases[] = {
        { "low-pass", 1, { { "Cutoff", 0.5f }, { "Reso", 0.04f } }, resonance(0.04, { 1.0, 0.0, 0.0 }) },
        { "band-pass",
          1,
          { { "Cutoff", 0.5f }, { "Reso", 0.04f }, { "Type", 1.0f / 14.0f } },
          resonance(0.04, { 0.0, 1.0, 0.0 }) },
        { "high-pass",
          1,
          { { "Cutoff", 0.5f }, { "Reso", 0.0f }, { "Type", 2.0f / 14.0f } },
          resonance(0.0, { 0.0, 0.0, 1.0 }) },
        { "flanger", 3, { { "Position", 0.25f }, { "Feedback", 0.5f }, { "Dry/Wet", 0.5f } }, flanger(0.25, 0.5, 0.5) },
        { "flanger, inverted",
          3,
          { { "Position", 1.0f }, { "Feedback", 0.0f }, { "Dry/Wet", 0.25f }, { "Invert", 1.0f } },
          [](double hz, double rate) { return 2.0 * 0.75 - flanger(1.0, 0.0, 0.25)(hz, rate); } },
        { "phaser", 4, { { "Position", 0.2f }, { "Feedback", 0.0f } }, phaser(0.2, 0.0) },
        { "phaser, resonant", 4, { { "Position", 0.5f }, { "Feedback", 0.5f } }, phaser(0.5, 0.5) },
    };
    for (const Case& c : cases)
        for (double rate : sampleRates)
            for (double hz : { 100.0, 640.0, 900.0, 2500.0, 6000.0 }) {
                EffectPlayer player(c.type, rate);
                for (const auto& [name, value] : c.settings) player.set(name, value);
                constexpr double level = 0.1;
                const Stereo sound = player.play(Stereo(sine(hz, rate, static_cast<int>(rate / 2), level)));
                EXPECT_NEAR(levelDb(std::span(sound.left).subspan(sound.left.size() / 2), hz, rate),
                            toDb(level * std::abs(c.gain(hz, rate))), 0.1)
                    << c.name << ", " << hz << " Hz at " << rate;
            }
}

// "Time" is the fourth root of the share of eight seconds. Each repeat is one "Feedback" quieter.
TEST(BuiltInEffects, RepeatInTime) {
    for (double rate : sampleRates) {
        EffectPlayer player(0, rate);
        player.set("Time", 0.25f);
        player.set("Feedback", 0.5f);
        const double delay = (8.0 * rate - 10.0) / 256.0;
        constexpr int start = 4800;
        std::vector<float> blip(static_cast<std::size_t>(start + 5.0 * delay));
        for (int i = 0; i < 40; ++i)
            blip[start + i] = static_cast<float>(std::sin(std::numbers::pi * (i + 0.5) / 40.0));
        const double sum = 1.0 / std::sin(std::numbers::pi / 80.0);
        const Stereo sound = player.play(Stereo(blip));
        for (int repeat = 1; repeat <= 4; ++repeat) {
            double area = 0.0, moment = 0.0;
            const int first = start + static_cast<int>(repeat * delay) - 100;
            for (int i = first; i < first + 240; ++i) {
                const double x = static_cast<double>(sound.left[static_cast<std::size_t>(i)]);
                area += x;
                moment += x * i;
            }
            EXPECT_NEAR(area, sum * std::pow(0.5, repeat - 1), 0.01) << repeat << " at " << rate;
            EXPECT_NEAR(moment / area, start + 19.5 + repeat * delay, 0.05) << repeat << " at " << rate;
        }
    }
}

/// The strongest part of a distorted 5 kHz tone that is none of its harmonics, against the tone.
double strongestAliasDb(std::span<const float> sound, double rate) {
    double strongest = -200.0;
    for (double hz = 1000.0; hz < 24000.0; hz += 1000.0)
        if (std::fmod(hz, 5000.0) != 0.0) strongest = std::max(strongest, levelDb(sound, hz, rate));
    return strongest - levelDb(sound, 5000.0, rate);
}

// A straight line bends nothing up to 1, and folds what is louder. That alone, at sixteen times the rate, has aliases
// of its own; the way up and down must add none.
TEST(DrawnDistortion, LeavesOnlyTheAliasesOfItsCurve) {
    for (const auto& [drive, recordedDb] : { std::pair(1.8f, -70.7), std::pair(5.0f, -51.6) }) {
        SG line;
        line.SG_LFO_SHAPE_MORPHED.speed = drive;
        EffectPlayer player(2);
        player.sources.assign(static_cast<std::size_t>(player.size()), &line);
        player.set("S.BYP", 1.0f);
        player.set("x4", 1.0f);
        const Stereo sound = player.play(Stereo(sine(5000.0, 48000.0, 48000, 1.0)));
        const double aliasDb = strongestAliasDb(std::span(sound.left).subspan(24000), 48000.0);
        EXPECT_NEAR(aliasDb, recordedDb, 1.0) << drive;

        constexpr double fast = 16.0 * 48000.0;
        std::vector<float> alone = sine(5000.0, fast, 76800, static_cast<double>(drive));
        for (float& x : alone) x = std::asin(std::sin(std::numbers::pi_v<float> / 2.0f * x));
        EXPECT_LT(aliasDb, strongestAliasDb(alone, fast) + 1.0) << drive;
    }
}

}  // namespace
}  // namespace tovex
