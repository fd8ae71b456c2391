// The two modules that play pulses in place of the sound.
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

namespace kqv::pi {
namespace {

using namespace tovex::test;

/// Times at which the sound passes the middle between its levels. The sample that holds an edge is a mixture of both.
std::vector<double> edges(std::span<const float> sound, bool isRising) {
    std::vector<double> times;
    const auto riseAround = [&](std::size_t i) { return (sound[i + 1] - sound[i - 1]) * (isRising ? 1.0f : -1.0f); };
    for (std::size_t i = 2; i + 2 < sound.size(); ++i) {
        if (riseAround(i) < 0.2f || riseAround(i + 1) > riseAround(i)) continue;
        times.push_back(static_cast<double>(i) -
                        static_cast<double>((sound[i] - sound[i - 1]) / (sound[i + 1] - sound[i - 1])));
        i += 2;
    }
    return times;
}

TEST(Pulses, StandWhereTheSoundRisesToAHundredthOfASample) {
    for (int type : { 67, 68 })
        for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 }) {
            ModulePlayer player(type, rate);
            if (type == 67) player.setNatural(0, 0.001);
            if (type == 68) player.setNatural(8, 500.0);  // half a period is a pulse
            const auto sound = player.play(sine(97.3, rate, static_cast<int>(rate), 0.3));
            const auto settled = std::span(sound).subspan(sound.size() / 2);
            const auto rising = edges(settled, true), falling = edges(settled, false);
            ASSERT_GT(rising.size(), 40u);
            for (std::size_t i = 1; i < rising.size(); ++i)
                EXPECT_NEAR(rising[i] - rising[i - 1], rate / 97.3, 0.01) << type << " at " << rate;
            const std::size_t first = falling[0] < rising[0] ? 1 : 0;
            for (std::size_t i = 0; i + 1 < rising.size(); ++i)
                EXPECT_NEAR(falling[i + first] - rising[i], 0.001 * rate, 0.01) << type << " at " << rate;
        }
}

TEST(Pulses, FollowOctavesAndTheLevel) {
    // One per cycle, two per cycle, one in two cycles and one in four: the lowest partial of a 100 Hz tone.
    constexpr double lowestHz[] = { 100.0, 200.0, 50.0, 25.0 };
    for (int oscillator = 0; oscillator < 4; ++oscillator) {
        const auto play = [&](double gain) {
            ModulePlayer player(68, 48000.0);
            for (int i = 0; i < 4; ++i) player.setNatural(7 + 3 * i, i == oscillator ? 1.0 : 0.0);
            player.set(6 + 3 * oscillator, 0.5f);  // "Cycle", which is 0 initially
            player.setNatural(8 + 3 * oscillator, 400.0);
            player.setNatural(3, 0.0);  // all of the level
            auto sound = player.play(sine(100.0, 48000.0, 96000, gain));
            sound.erase(sound.begin(), sound.begin() + 48000);
            return sound;
        };
        const auto loud = play(0.05), quiet = play(0.025);
        for (double hz : { 25.0, 50.0, 100.0, 200.0 }) {
            const double level = levelDb(loud, hz, 48000.0);
            if (hz == lowestHz[oscillator]) {
                EXPECT_GT(level, hz < 30.0 ? -72.0 : -66.0) << oscillator;  // a low-cut at 30 Hz removes offsets
            }
            if (hz < lowestHz[oscillator]) {
                EXPECT_LT(level, -80.0) << oscillator;
            }
        }
        EXPECT_NEAR(rmsDb(loud) - rmsDb(quiet), 6.02, 0.1) << oscillator;
    }
}

// A drawn curve seldom rests after a leap. If each small move began a new glide, the level would need half a second.
TEST(Pulses, ReachTheirLevelInTimeWhileItMovesOn) {
    const auto tone = sine(44100.0 / 64.0, 44100.0, 64, 0.5);
    const auto level = [&](float unrest) {
        ModulePlayer player(68, 44100.0);
        player.set(7, 0.0f);
        player.play(tone);
        for (int slice = 0; slice < 80; ++slice) {
            player.set(7, 1.0f - unrest * static_cast<float>(slice % 2));
            player.play(tone);
        }
        return rmsDb(player.play(tone));
    };
    EXPECT_NEAR(level(0.001f), level(0.0f), 0.1);
}

}  // namespace
}  // namespace kqv::pi
