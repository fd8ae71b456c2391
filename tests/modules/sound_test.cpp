// The modules' sound in real units.
#include "engine/modules/color_me.h"
#include "engine/modules/dist_apf.h"
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

namespace kqv::pi {
namespace {

using namespace tovex::test;

constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

/// The second half, after the module has settled.
std::span<const float> settled(const std::vector<float>& sound) {
    return std::span(sound).subspan(sound.size() / 2);
}

TEST(VowelFilter, FollowsItsFormants) {
    // Resonance 20 dB, Q 10, three formants. The expected curve is that of analogue peak filters, tuned by the tangent
    // rule, and the output gain 10 (10·9 + 1) / (9·10·32 + 1).
    struct Case {
        const char* vowel;
        float morph, transpose;
        double formantHz[3];
    };
    constexpr Case cases[] = {
        { "i", 0.0f, 0.5f, { 306, 2456, 3389 } },
        { "between i and é", 0.5f, 0.5f, { 361.5, 2403.5, 3258.5 } },
        { "é, an octave up", 1.0f, 1.0f, { 834, 4702, 6256 } },
    };
    for (double sampleRate : sampleRates)
        for (const Case& c : cases)
            for (double toneHz : { 100.0, c.formantHz[0], 1500.0, c.formantHz[1], c.formantHz[2], 9000.0 }) {
                ModulePlayer player(ModulePlayer::make<colorme::ColorMe>, sampleRate);
                player.set(0, c.morph);
                player.set(3, c.transpose);
                const auto sound = player.play(sine(toneHz, sampleRate, static_cast<int>(sampleRate / 2), 0.1));

                const auto tangent = [=](double f) { return std::tan(std::numbers::pi * f / sampleRate); };
                std::complex<double> gain = 910.0 / 2881.0;
                for (double formantHz : c.formantHz) {
                    const std::complex<double> s(0.0, tangent(toneHz) / tangent(formantHz));
                    gain *= 1.0 + 9.0 * 0.1 * s / (s * s + 0.1 * s + 1.0);
                }
                EXPECT_NEAR(levelDb(settled(sound), toneHz, sampleRate), toDb(0.1 * std::abs(gain)), 0.1)
                    << c.vowel << ", " << toneHz << " Hz at " << sampleRate;
            }
}

// A low tone, while resonance, selectivity, vowels and the number of formants jump from one end to the other. A bend in
// the wave gives a click away sooner than a step does. These stay below 0.06; one that is taken in a single sample
// reaches 2.9.
TEST(VowelFilter, NeverClicks) {
    ModulePlayer player(ModulePlayer::make<colorme::ColorMe>, 48000.0);
    const auto sound = sine(110.0, 48000.0, 96000, 0.25);
    std::vector<float> played;
    for (std::size_t start = 0; start < sound.size(); start += 64) {
        const std::size_t round = start / 64 / 20;
        const int parameter = std::array{ 1, 2, 4, 6 }[round % 4];
        player.set(parameter, round / 4 % 2 == 0 ? 1.0f : 0.0f);
        const auto slice = player.play(std::span(sound).subspan(start, 64));
        played.insert(played.end(), slice.begin(), slice.end());
    }
    float sharpest = 0.0f;
    for (std::size_t i = 2; i < played.size(); ++i)
        sharpest = std::max(sharpest, std::abs(played[i] - 2.0f * played[i - 1] + played[i - 2]));
    EXPECT_LT(sharpest, 0.1f);
}

TEST(AllPassDistortion, MovesItsBreakFrequencyWithTheSignal) {
    // A constant offset holds the break frequency still; a faint 2 kHz tone on it shows the all-pass filter's phase,
    // which is -2 atan(tan(pi 2000 / rate) / tan(pi break / rate)). The level stays within a hundredth of a decibel.
    struct Case {
        float offset;
        double breakHz;
    };
    for (double sampleRate : sampleRates)
        for (const Case& c : { Case{ -1.0f, 500.0 }, Case{ 0.0f, 11025.0 }, Case{ 1.0f, 21550.0 } }) {
            const std::vector<float> tone = sine(2000.0, sampleRate, static_cast<int>(sampleRate / 2), 1e-3);
            std::vector<float> sound = tone;
            for (float& x : sound) x += c.offset;
            const auto played = ModulePlayer(ModulePlayer::make<distapf::DistApf>, sampleRate).play(sound);

            const auto tangent = [=](double f) { return std::tan(std::numbers::pi * f / sampleRate); };
            const auto response =
                toneAt(settled(played), 2000.0, sampleRate) / toneAt(settled(tone), 2000.0, sampleRate);
            EXPECT_NEAR(std::arg(response), -2.0 * std::atan(tangent(2000.0) / tangent(c.breakHz)), 0.01)
                << c.breakHz << " Hz at " << sampleRate;
            EXPECT_NEAR(toDb(std::abs(response)), 0.0, 0.01) << c.breakHz << " Hz at " << sampleRate;
        }
}

// The slew limiter bends the control at sample positions, which no later filter can undo: 5 kHz at a gain of 12 dB has
// its strongest alias 35 dB below the tone, with oversampling 52 dB. The oversampler must add nothing to what the stage
// itself gives at four times the rate.
TEST(AllPassDistortion, OversamplingLeavesOnlyTheStagesOwnAliases) {
    const auto play = [](double sampleRate, float oversampling) {
        ModulePlayer player(ModulePlayer::make<distapf::DistApf>, sampleRate);
        player.set(0, 0.2f);
        player.set(2, oversampling);
        return player.play(sine(5000.0, sampleRate, static_cast<int>(sampleRate), 0.5));
    };
    const auto plain = play(48000.0, 0.0f), oversampled = play(48000.0, 1.0f), stage = play(192000.0, 0.0f);
    double strongest = -200.0, strongestPlain = -200.0;
    for (double aliasHz : { 2000.0, 3000.0, 7000.0, 8000.0, 12000.0, 13000.0, 17000.0, 18000.0, 22000.0, 23000.0 }) {
        const double level = levelDb(settled(oversampled), aliasHz, 48000.0);
        EXPECT_LT(level, levelDb(settled(stage), aliasHz, 192000.0) + 2.0) << aliasHz;
        strongest = std::max(strongest, level);
        strongestPlain = std::max(strongestPlain, levelDb(settled(plain), aliasHz, 48000.0));
    }
    const double toneDb = levelDb(settled(oversampled), 5000.0, 48000.0);
    EXPECT_NEAR(strongest - toneDb, -52.5, 1.0);
    EXPECT_NEAR(strongestPlain - toneDb, -35.5, 1.0);
}

// Switching the oversampling on and off while a low tone sounds must not click: no step between two samples may be
// larger than the tone's own.
TEST(AllPassDistortion, ChangesItsOversamplingWithoutAClick) {
    ModulePlayer player(ModulePlayer::make<distapf::DistApf>, 48000.0);
    const auto sound = sine(220.0, 48000.0, 48000, 0.4);
    const float ownStep = static_cast<float>(0.4 * 2.0 * std::numbers::pi * 220.0 / 48000.0);
    float last = 0.0f, largestStep = 0.0f;
    for (std::size_t start = 0; start + 997 <= sound.size(); start += 997) {
        player.set(2, start / 997 % 2 == 0 ? 1.0f : 0.0f);
        for (float x : player.play(std::span(sound).subspan(start, 997)))
            largestStep = std::max(largestStep, std::abs(x - std::exchange(last, x)));
    }
    EXPECT_LT(largestStep, 1.3f * ownStep);
}

}  // namespace
}  // namespace kqv::pi
