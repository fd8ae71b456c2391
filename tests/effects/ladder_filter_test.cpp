// The ladder filter as effects use it.
#include "engine/effects/ladder_filter.h"

#include "tests/support/tone.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

using namespace test;
constexpr double rate = 48000.0;

struct Player {
    std::vector<float> play(std::vector<float> sound, int mode = 0) {
        std::vector<float> other = sound;
        for (std::size_t start = 0; start < sound.size(); start += 64)
            filter.process(sound.data() + start, other.data() + start,
                           static_cast<int>(std::min<std::size_t>(64, sound.size() - start)),
                           { .mode = mode,
                             .resonance = resonance,
                             .gainCompensation = compensation,
                             .isLinear = isLinear,
                             .cutoff = { &cutoff },
                             .envelopeGain = { &gain } });
        return sound;
    }
    float cutoff = 0.5f, resonance = 0.0f, compensation = 0.0f, gain = 0.25f;
    bool isLinear = true;
    LadderFilter filter{ rate };
};

// The four poles together lose 12 dB at the cutoff. With the control in the middle that is 640 Hz, or 20 * 1024^0.657
// where the control isn't linear.
TEST(LadderFilter, PutsItsCutoffWhereTheControlIs) {
    for (const auto& [isLinear, hz] : { std::pair(true, 640.0), std::pair(false, 1901.5) }) {
        Player player;
        player.isLinear = isLinear;
        const auto sound = player.play(sine(hz, rate, 24000, 0.1));
        EXPECT_NEAR(levelDb(std::span(sound).subspan(12000), hz, rate), -20.0 - 12.04, 0.1) << hz;
    }
}

TEST(LadderFilter, SingsWithinFullScale) {
    Player player;
    player.resonance = player.compensation = 1.0f;
    std::vector<float> click(96000);
    click[0] = 0.1f;
    const auto sound = player.play(click);
    EXPECT_GT(rmsDb(std::span(sound).subspan(48000)), -12.0);
    EXPECT_LT(rmsDb(std::span(sound).subspan(48000)), 0.1);
}

// Without a quick limit a leap of the resonance, or a kick that strikes it, would burst at 26 dBFS for 10 ms.
TEST(LadderFilter, IsStruckWithoutABurst) {
    for (int mode = 0; mode < 10; ++mode) {
        Player player;
        player.resonance = 0.2f;
        const auto tone = sine(440.0, rate, 24000, 0.5);
        player.play(tone, mode);
        player.resonance = 1.0f;
        EXPECT_LE(std::ranges::max(player.play(tone, mode)), 2.0f) << mode;
    }
}

// A shape may change the mode in every slice, and still the sound must not break off.
TEST(LadderFilter, ChangesItsModeWithoutAGap) {
    Player player;
    player.cutoff = 0.9f;
    const auto input = sine(200.0, rate, 9600, 0.5);
    player.play(input);
    const auto slice = [&](int i) { return std::vector(input.begin() + 64 * i, input.begin() + 64 * (i + 1)); };
    std::vector<float> sound;
    for (int i = 0; i < 150; ++i) {
        const auto played = player.play(slice(i), i % 2 == 0 ? 0 : 1);
        sound.insert(sound.end(), played.begin(), played.end());
    }
    EXPECT_NEAR(levelDb(sound, 200.0, rate), toDb(0.5), 0.3);
    sound.clear();
    for (int i = 0; i < 150; ++i) {
        const auto played = player.play(slice(i), i < 75 ? 0 : 10);
        sound.insert(sound.end(), played.begin(), played.end());
    }
    EXPECT_NEAR(levelDb(std::span(sound).last(2400), 200.0, rate), toDb(0.125), 0.1) << "the envelope gain alone";
}

// A drawn cutoff may leap through all ten octaves. If it glided, the tone would appear or vanish within a few samples.
TEST(LadderFilter, LeapsWithoutAClick) {
    Player player;
    const auto input = sine(110.0, rate, 64 * 300, 0.5);
    std::vector<float> sound;
    for (int i = 0; i < 300; ++i) {
        player.cutoff = i / 17 % 2 == 0 ? 1.0f : 0.0f;
        const auto played = player.play(std::vector(input.begin() + 64 * i, input.begin() + 64 * (i + 1)));
        sound.insert(sound.end(), played.begin(), played.end());
    }
    float sharpest = 0.0f;
    for (std::size_t i = 2; i < sound.size(); ++i)
        sharpest = std::max(sharpest, std::abs(sound[i] - 2.0f * sound[i - 1] + sound[i - 2]));
    EXPECT_GT(*std::ranges::max_element(sound), 0.2f);
    EXPECT_LT(sharpest, 0.01f);
}

}  // namespace
}  // namespace tovex
