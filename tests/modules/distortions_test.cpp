// The distortions: their curves, how loud their output is, and what folds back from above the audible range.
#include "engine/modules/wave_shaper.h"
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <numeric>

namespace kqv::pi {
namespace {

using namespace tovex::test;

std::span<const float> settled(const std::vector<float>& sound) {
    return std::span(sound).subspan(sound.size() / 2);
}

// The curves from tables have their own tests.
TEST(WaveShaper, BendsByItsFormulas) {
    struct Case {
        WaveShaper::Type type;
        float input, output;
    };
    constexpr Case cases[] = {
        { WaveShaper::asym1, 0.3f, 0.299783f },  // 0.5 - 0.2 - 0.5^9 / 9
        { WaveShaper::asym1, -0.6f, -0.52f },    // -0.4 - 0.2 + 0.4^2 / 2
        { WaveShaper::prog3, -3.0f, -0.75f },
        { WaveShaper::sudden, 0.4f, 0.4f },
        { WaveShaper::sudden, 2.0f, 0.875f },  // 1 - 0.25 / 2
        { WaveShaper::hardclip, -1.5f, -1.0f },
        { WaveShaper::bitcrush, 0.4f, 0.5f },
        { WaveShaper::bitcrush, 0.375f, 0.5f },  // 1.5 quarters: to the even one
        { WaveShaper::bitcrush, 0.125f, 0.0f },
        { WaveShaper::squareRoot, 4.0f, 2.0f },
        { WaveShaper::squareRoot, -0.25f, -0.5f },
        { WaveShaper::squareRoot, 2.5f, 1.625f },  // straight between 1 and 4
        { WaveShaper::belt, 16.0f, 2.0f },
        { WaveShaper::belt, 3.0f, 1.5f },
        { WaveShaper::badMood, 4.0f, -1.0f },
        { WaveShaper::badMood, 2.0f, 1.0f },
        { WaveShaper::light1, 1.5f, 1.25f },  // the square of the half above 1
        { WaveShaper::light1, -6.0f, -5.0f },
        { WaveShaper::light2, 1.5f, 1.0800781f },
        { WaveShaper::light3, -3.9f, -2.0f },
        { WaveShaper::light3, 0.0f, 0.0f },
    };
    for (const Case& c : cases) {
        WaveShaper shaper;
        float x = c.input;
        shaper.process(c.type, &x, 1);
        EXPECT_NEAR(x, c.output, 0.002f * std::abs(c.output)) << c.type << ' ' << c.input;
    }
}

TEST(WaveShaper, FallsAsFastAsItsBallAndItsSlewRate) {
    WaveShaper shaper;
    shaper.set_sample_freq(192000.0f);
    std::vector<float> step(19200, 1.0f), throwOff(1920);
    shaper.process(WaveShaper::slewRate, step.data(), 1920);
    EXPECT_NEAR(step[192], 0.6283f, 0.004f) << "628.3 a second";
    for (std::size_t i = 0; i < throwOff.size(); ++i) throwOff[i] = i < 20 ? 0.01f * static_cast<float>(i) : 0.0f;
    shaper.process(WaveShaper::bounce, throwOff.data(), 1920);
    EXPECT_GT(*std::max_element(throwOff.begin(), throwOff.end()), 0.2f) << "higher than what threw it";
    EXPECT_LT(throwOff.back(), 0.02f) << "and down again";
}

// The fundamental of a wave that is clipped all the way to a square is 4/pi of its height, which full scale reaches
// after a factor of 8. A faint tone passes unchanged.
TEST(Distortions, AreAsLoudAsTheirCurves) {
    struct Case {
        const char* name;
        int type;
        std::vector<std::pair<int, double>> settings;
        double inputLevel, outputDb;
    };
    const double squareDb = toDb(4.0 / std::numbers::pi / 8.0);
    const std::vector<Case> cases = {
        { "double, faint", 66, {}, 1e-4, -80.0 },
        { "double, square", 66, { { 6, 6.0 }, { 7, 1000.0 }, { 11, 6.0 }, { 12, 1000.0 } }, 0.5, squareDb },
        { "double, without drive", 66, { { 6, 6.0 }, { 7, 0.1 }, { 11, 6.0 }, { 12, 0.1 } }, 0.1, -20.0 },
        { "amplifier, faint", 64, { { 8, 6.0 } }, 1e-4, -80.0 + 6.02 },  // class A receives the sound twice
        { "amplifier, square", 64, { { 8, 6.0 }, { 1, 1000.0 } }, 0.5, squareDb },
        { "simple, faint", 69, { { 2, 0.0 } }, 1e-4, -80.0 },
        // +0.0861 above, -0.0875 below
        { "simple, square", 69, { { 0, 1000.0 }, { 2, 0.0 } }, 0.5, toDb(4.0 / std::numbers::pi * 0.0868) },
        { "diodes, faint", 63, {}, 1e-4, -80.0 },
    };
    for (const Case& c : cases)
        for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 }) {
            ModulePlayer player(c.type, rate);
            for (const auto& [index, value] : c.settings) player.setNatural(index, value);
            const auto sound = player.play(sine(500.0, rate, static_cast<int>(rate / 2), c.inputLevel));
            EXPECT_NEAR(levelDb(settled(sound), 500.0, rate), c.outputDb, 0.1) << c.name << " at " << rate;
        }
}

// Kirchhoff's rule for each crest: the current through the resistor equals that through the diodes. 1 at the input is 8
// volts.
TEST(DiodeClipper, SolvesItsCircuit) {
    constexpr double saturation[][2] = { { 1e-16, 1e-16 }, { 1e-16, 1e-7 }, { 8e-6, 8e-6 }, { 5e-6, 1e-5 } };
    constexpr double ideality[][2] = { { 40, 40 }, { 40, 160 }, { 400, 400 }, { 400, 800 } };
    for (int shape = 0; shape < 4; ++shape)
        for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 }) {
            double height = 0.0;
            for (int side : { 0, 1 }) {
                double low = 0.0, high = 4.0;  // volts
                for (int i = 0; i < 60; ++i) {
                    const double v = (low + high) / 2.0, thermal = 0.026 * ideality[shape][side] / 29.0;
                    ((4.0 - v) / 2200.0 > saturation[shape][side] * std::expm1(v / thermal) ? low : high) = v;
                }
                height += low / 8.0;
            }
            ModulePlayer player(63, rate);
            player.setNatural(2, shape);
            const auto sound = player.play(sine(1000.0, rate, static_cast<int>(rate), 0.5));
            std::vector<float> sorted(settled(sound).begin(), settled(sound).end());
            std::ranges::sort(sorted);  // the outermost samples ring a little
            const std::size_t crest = sorted.size() / 20;
            EXPECT_NEAR(toDb(static_cast<double>(sorted[sorted.size() - crest] - sorted[crest])), toDb(height), 0.1)
                << shape << " at " << rate;
        }
}

/// The strongest part of a distorted 5 kHz tone that is none of its harmonics, against the tone, at 48 kHz.
double strongestAliasDb(std::span<const float> sound, double sampleRate) {
    double strongest = -200.0;
    for (double hz = 1000.0; hz < 24000.0; hz += 1000.0)
        if (std::fmod(hz, 5000.0) != 0.0) strongest = std::max(strongest, levelDb(sound, hz, sampleRate));
    return strongest - levelDb(sound, 5000.0, sampleRate);
}

// Recorded from these modules. A difference of a decibel is inaudible here, and far above rounding.
TEST(Distortions, FoldBackAsLittleAsTheyCan) {
    struct Case {
        const char* name;
        int type;
        std::vector<std::pair<int, double>> settings;
        double aliasDb;
    };
    const std::vector<Case> cases = {
        { "diodes", 63, {}, -62.6 },
        { "diodes, driven", 63, { { 0, 100.0 } }, -31.2 },
        { "diodes behind the hard clipper", 63, { { 0, 4.0 }, { 3, 1.0 } }, -77.5 },
        { "amplifier", 64, {}, -39.6 },
        { "amplifier, driven", 64, { { 1, 100.0 } }, -21.3 },
        { "double", 66, {}, -88.8 },
        { "double, driven", 66, { { 7, 100.0 } }, -39.5 },
        { "simple", 69, {}, -56.6 },
        { "simple, driven", 69, { { 0, 100.0 }, { 2, 0.0 } }, -30.4 },
        { "squeezer", 84, { { 2, 0.0 } }, -81.3 },
        { "ladder", 76, {}, -76.8 },
    };
    for (const Case& c : cases) {
        ModulePlayer player(c.type, 48000.0);
        for (const auto& [index, value] : c.settings) player.setNatural(index, value);
        const auto sound = player.play(sine(5000.0, 48000.0, 48000, 0.5));
        EXPECT_NEAR(strongestAliasDb(settled(sound), 48000.0), c.aliasDb, 1.0) << c.name;
    }
}

// The gain that restores the level follows the sound's half-waves a little. Updated only once per slice, it would add
// 90 Hz at -53 dB to this tone.
TEST(DoubleDistortion, RestoresTheLevelWithoutABeat) {
    ModulePlayer player(66, 48000.0);
    player.setNatural(7, 10.0);
    player.setNatural(16, 0.0);
    const auto sound = player.play(sine(220.0, 48000.0, 96000, 0.5));
    EXPECT_LT(levelDb(settled(sound), 750.0 - 660.0, 48000.0), levelDb(settled(sound), 220.0, 48000.0) - 75.0);
}

// The bias follows the level. It must never hold a loud sound at the flat end of the curve, where nothing is left of
// it.
TEST(Amplifier, SoundsAtAnyGain) {
    for (double gain : { 1.0, 32.0, 1024.0 }) {
        ModulePlayer player(64, 48000.0);
        player.setNatural(1, gain);
        player.setNatural(5, 0.5);
        player.setNatural(6, 32.0);
        const auto sound = player.play(sine(220.0, 48000.0, 48000, 0.5));
        EXPECT_GT(levelDb(settled(sound), 220.0, 48000.0), -20.0) << gain;
    }
}

// A curve alone at four times the rate has aliases of its own. The way up and down must add none.
TEST(Distortions, OversamplingLeavesOnlyTheCurvesOwnAliases) {
    for (const auto& [index, type] : { std::pair(6.0, WaveShaper::hardclip), std::pair(11.0, WaveShaper::bitcrush) }) {
        ModulePlayer player(66, 48000.0);
        player.setNatural(6, index);
        player.setNatural(7, 2.0);
        player.setNatural(14, 0.0);  // the first stage alone
        const auto sound = player.play(sine(5000.0, 48000.0, 48000, 0.5));
        std::vector<float> alone = sine(5000.0, 192000.0, 192000, 8.0);
        WaveShaper().process(type, alone.data(), static_cast<int>(alone.size()));
        EXPECT_LT(strongestAliasDb(settled(sound), 48000.0), strongestAliasDb(alone, 192000.0) + 1.0) << type;
    }
}

// When the gain falls, the stages after it still hold the loud sound for a moment, and the makeup gain must not raise
// it.
TEST(Amplifier, LeapsBetweenGainsWithoutABurst) {
    const auto tone = sine(110.0, 48000.0, 6000, 0.5);
    for (const auto& [low, high] : { std::pair(0.0f, 1.0f), { 0.0f, 0.5f }, { 0.1f, 0.6f } }) {
        ModulePlayer player(64, 48000.0);
        double steady = -100.0, moving = -100.0;
        for (int i = 0; i < 40; ++i) {
            const bool isMoving = i >= 20;
            player.set(1, (isMoving ? i % 2 == 0 : i < 10) ? low : high);
            const auto sound = player.play(tone);
            for (std::size_t begin = 0; begin < sound.size(); begin += 480)
                if (const double level = rmsDb(std::span(sound).subspan(begin, 240)); isMoving)
                    moving = std::max(moving, level);
                else if (i % 10 > 4)
                    steady = std::max(steady, level);
        }
        EXPECT_LT(moving, steady + 2.0) << low << ' ' << high;
    }
}

// Pulses and a bias create an offset that would move with each note.
TEST(Distortions, LeaveNoOffset) {
    for (const int type : { 67, 68, 69 }) {
        ModulePlayer player(type, 48000.0);
        const std::vector<float> silence(24000);
        for (const double gain : { 0.5, 0.05 }) {
            const auto played = player.play(sine(200.0, 48000.0, 24000, gain), silence);
            for (const auto& side : played)
                EXPECT_NEAR(std::accumulate(side.begin() + 12000, side.end(), 0.0) / 12000.0, 0.0, 0.002) << type;
        }
    }
}

}  // namespace
}  // namespace kqv::pi
