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
/// What a delay does to a tone.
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

/// 0.5 to 2.5 ms behind the sound. The feedback takes one sample more.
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

/// Rooms count their lengths in samples at 44.1 kHz. This factor keeps them about as long in seconds at other rates.
int lengthsAt(double rate) {
    return std::max(1, static_cast<int>(std::round(rate / 44100.0)));
}

/// What enters a room: the sound below a corner near 350 Hz, all of it, or the sound above a corner near 2,300 Hz.
Complex coloured(double colour, double hz, double rate) {
    if (colour == 0.5) return 1.0;
    const double bend = 0.3 * colour + 0.19, cornerHz = 0.22 * rate / lengthsAt(rate) * bend * bend + 0.2;
    const double f = 2.0 * std::sin(std::numbers::pi * cornerHz / (2.0 * rate)), damping = 0.66251934;
    const Complex z = late(1.0, hz, rate), rest = 1.0 - z;
    const Complex band = f / (rest + f * z * (damping + f / rest));
    return colour < 0.5 ? f * z * band / rest : rest * band / f;
}

/// Eight echoes that lose their treble, then four filters that blur them.
auto reverb(double size, double colour) {
    return [=](double hz, double rate) {
        const Complex z = late(1.0, hz, rate);
        Complex sum = 0.0;
        for (double length : { 1116.0, 1188.0, 1277.0, 1356.0, 1422.0, 1491.0, 1557.0, 1617.0 }) {
            const Complex echo = late(length * lengthsAt(rate), hz, rate);
            sum += echo / (1.0 - (0.7 + 0.28 * size) * echo * 0.8 / (1.0 - 0.2 * z));
        }
        for (double length : { 556.0, 441.0, 341.0, 225.0 }) {
            const Complex echo = late(length * lengthsAt(rate), hz, rate);
            sum *= (1.5 * echo - 1.0) / (1.0 - 0.5 * echo);
        }
        return coloured(colour, hz, rate) * sum * 0.015 * 3.0 * (0.5 + 0.5 * size);
    };
}

/// Four blurring filters, then eight echoes. Two numbers scatter the lengths.
auto ziroDovi(double size, double colour, double random1, double random2, bool isRight = false) {
    return [=](double hz, double rate) {
        const double scattered = random1 * 125.22545, rest = scattered - std::floor(scattered);
        Complex gain = 0.0;
        for (double seconds : { 0.0253, 0.029, 0.0322, 0.038, 0.043, 0.05, 0.053, 0.07 }) {
            const double samples = (0.02 * rest + 100.0 * random2 + seconds) * 0.01 * rate / lengthsAt(rate);
            gain += late(std::fmod(std::ceil(samples), 8192.0) * lengthsAt(rate), hz, rate);
        }
        for (double length : { 19.0, 80.0, 130.0, 225.0 }) {
            const double room = 17.0 * size + (isRight ? 0.011 : 0.01);
            const double samples = std::floor((3.0 * rest + 100.0 * random2 + length) * room * 4.3);
            const Complex echo = late(samples * lengthsAt(rate), hz, rate);
            gain *= (echo - 0.7071) / (1.0 - 0.7071 * echo);
        }
        return coloured(colour, hz, rate) * gain * 0.3;
    };
}

TEST(BuiltInEffects, FollowTheirFormulas) {
    struct Case {
        const char* name;
        int type;
        std::vector<std::pair<const char*, float>> settings;
        std::function<Complex(double hz, double rate)> gain;
        double seconds = 0.5;  // until the tone has settled
        std::vector<float> Stereo::*side = &Stereo::left;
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
        { "reverb", 5, { { "Size", 0.0f }, { "Color", 0.5f }, { "Dry/Wet", 1.0f } }, reverb(0.0, 0.5), 2.0 },
        { "reverb, dull", 5, { { "Size", 0.3f }, { "Color", 0.0f }, { "Dry/Wet", 1.0f } }, reverb(0.3, 0.0), 2.5 },
        { "reverb, thin", 5, { { "Size", 0.0f }, { "Color", 1.0f }, { "Dry/Wet", 1.0f } }, reverb(0.0, 1.0), 2.0 },
        { "ZiroDovi",
          10,
          { { "Size", 0.07f }, { "Color", 0.5f }, { "Dry/Wet", 1.0f } },
          ziroDovi(0.07, 0.5, 0.5, 0.5),
          2.0 },
        { "ZiroDovi, scattered and dull",
          10,
          { { "Size", 0.05f }, { "Color", 0.0f }, { "Dry/Wet", 1.0f }, { "R_Rnd 1", 0.3f }, { "R_Rnd 2", 0.12f } },
          ziroDovi(0.05, 0.0, 0.3, 0.12, true),
          2.0,
          &Stereo::right },
    };
    constexpr double tonesHz[] = { 100.0, 640.0, 900.0, 2500.0, 6000.0 };
    for (const Case& c : cases)
        for (double rate : sampleRates) {
            EffectPlayer player(c.type, rate);
            for (const auto& [name, value] : c.settings) player.set(name, value);
            std::vector<float> tones(static_cast<std::size_t>(rate * c.seconds));
            for (double hz : tonesHz) {
                const auto tone = sine(hz, rate, static_cast<int>(tones.size()), 0.003);
                std::ranges::transform(tones, tone, tones.begin(), std::plus());
            }
            const Stereo sound = player.play(Stereo(tones));
            for (double hz : tonesHz) {
                const auto settled = [&](const std::vector<float>& side) {
                    return toneAt(std::span(side).last(static_cast<std::size_t>(rate / 10)), hz, rate);
                };
                const Complex gain = settled(sound.*c.side) / settled(tones), wanted = c.gain(hz, rate);
                EXPECT_LT(std::abs(gain - wanted), 0.012 * std::abs(wanted) + 0.0005)  // a tenth of a decibel
                    << c.name << ", " << hz << " Hz at " << rate << ": " << gain << " for " << wanted;
            }
        }
}

// Its types from the fourth on are the ladder's ten modes, then the voice, whose vowel follows the cutoff.
TEST(Filter, SoundsAsTheModulesInIt) {
    using Settings = std::vector<std::pair<const char*, float>>;
    const auto played = [](int type, double rate, const Settings& settings) {
        EffectPlayer player(type, rate);
        for (const auto& [name, value] : settings) player.set(name, value);
        player.set("Dry/Wet", 1.0f);
        std::vector<float> saw(static_cast<std::size_t>(rate / 4));
        for (std::size_t i = 0; i < saw.size(); ++i)
            saw[i] = 0.4f * static_cast<float>(std::fmod(static_cast<double>(i) * 110.0 / rate, 1.0) - 0.5);
        return player.play(Stereo(saw)).left;
    };
    const auto expectSame = [](const std::vector<float>& filter, const std::vector<float>& module) {
        float difference = 0.0f;
        for (std::size_t i = filter.size() / 2; i < filter.size(); ++i)
            difference = std::max(difference, std::abs(filter[i] - module[i]));
        EXPECT_LT(difference, 5e-4f);
        EXPECT_GT(rmsDb(std::span(filter).last(filter.size() / 2)), -60.0);
    };
    constexpr float reso = 0.36f, cutoff = 0.45f;
    for (double rate : sampleRates) {
        for (int mode = 0; mode < 10; ++mode) {
            SCOPED_TRACE(mode);
            expectSame(
                played(1, rate,
                       { { "Type", static_cast<float>(mode + 3) / 14 }, { "Cutoff", cutoff }, { "Reso", reso } }),
                played(76, rate,
                       { { "Mode", static_cast<float>(mode) / 10 },
                         { "Cutoff", cutoff },
                         { "Reso", 0.5f * reso },
                         { "GComp", 0.3f },
                         { "ENV Table", 1.0f } }));
        }
        constexpr float peak = 0.8f * reso + 0.2f;
        for (float type : { 13.0f, 14.0f })
            expectSame(played(1, rate,
                              { { "Type", type / 14 },
                                { "Cutoff", cutoff },
                                { "Reso", reso },
                                { "TRANSP", 0.6f },
                                { "POLE3", 1.0f } }),
                       played(60, rate,
                              { { "Reso", peak },
                                { "Q", peak * peak },
                                { "Transp", 0.6f },
                                { "N.Form", 1.0f },
                                { "N.Vow", 0.0f },
                                { "Type 1", cutoff } }));
    }
}

// "Time" is the fourth root of the delay as a share of eight seconds, and "Feedback" the gain from one repeat to the
// next. At its ends "L/R" halves the "Time" of one side, which then keeps more of each repeat.
TEST(BuiltInEffects, RepeatInTime) {
    struct Case {
        float time, balance;
        std::vector<float> Stereo::*side;
        double repeatGain;
    };
    const Case cases[] = { { 0.25f, 0.5f, &Stereo::left, 0.5 },
                           { 0.5f, 0.0f, &Stereo::left, 0.75 },
                           { 0.5f, 1.0f, &Stereo::right, 0.75 } };
    for (const Case& c : cases)
        for (double rate : sampleRates) {
            EffectPlayer player(0, rate);
            player.set("Time", c.time);
            player.set("L/R", c.balance);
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
                    const double x = static_cast<double>((sound.*c.side)[static_cast<std::size_t>(i)]);
                    area += x;
                    moment += x * i;
                }
                EXPECT_NEAR(area, sum * std::pow(c.repeatGain, repeat - 1), 0.01) << repeat << " at " << rate;
                EXPECT_NEAR(moment / area, start + 19.5 + repeat * delay, 0.05) << repeat << " at " << rate;
            }
        }
}

// A line that begins at 0.4, half blended with the diagonal: 0.2 + 0.8 x. Beyond 1 a sound runs back through the curve,
// then forwards and back again through its mirror image. The shape's start bends the lower half of each run.
TEST(DrawnDistortion, FoldsTheSoundIntoItsCurve) {
    constexpr struct {
        float driven, start, output;
    } cases[] = {
        { 0.25f, 0.0f, 0.4f },    { 1.0f, 0.0f, 1.0f },      { 1.5f, 0.0f, 0.6f },
        { 2.25f, 0.0f, -0.4f },   { 3.5f, 0.0f, -0.6f },     { 5.0f, 0.0f, 1.0f },
        { 0.25f, 0.6f, 0.4834f }, { 2.25f, 0.6f, -0.4834f }, { 0.75f, 0.6f, 0.8f },
    };
    SG line;
    line.SG_LFO_SHAPE_MORPHED.segments[0].y1 = 0.4f;
    line.SG_LFO_SHAPE_MORPHED.speed = 10.0f;
    for (double rate : sampleRates)
        for (const auto& [driven, start, output] : cases) {
            line.SG_LFO_SHAPE_MORPHED.start = start;
            EffectPlayer player(2, rate);
            player.sources.assign(static_cast<std::size_t>(player.size()), &line);
            player.set("STRENGTH", 0.5f);
            player.set("S.BYP", 1.0f);
            const std::vector<float> level(640, driven / 10.0f), below(640, -driven / 10.0f);
            const Stereo sound = player.play(Stereo(level, below));
            EXPECT_NEAR(sound.left.back(), output, 5e-4f) << driven << " at " << rate;
            EXPECT_EQ(sound.right.back(), -sound.left.back());
        }
}

/// The strongest part of a distorted 5 kHz tone that isn't one of its harmonics, relative to the tone.
double strongestAliasDb(std::span<const float> sound, double rate) {
    double strongest = -200.0;
    for (double hz = 1000.0; hz < 24000.0; hz += 1000.0)
        if (std::fmod(hz, 5000.0) != 0.0) strongest = std::max(strongest, levelDb(sound, hz, rate));
    return strongest - levelDb(sound, 5000.0, rate);
}

// A straight line changes nothing up to 1, and folds what is louder. Even at sixteen times the rate the folding has
// aliases of its own; the change of rate must add none.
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
