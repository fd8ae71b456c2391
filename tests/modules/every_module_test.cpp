// What a slot relies on, whatever module it holds.
#include "engine/modules/module_list.h"
#include "tests/support/allocations.h"
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include "engine/dsp/toolbox/numeric.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

namespace kqv::pi {
namespace {

using tovex::test::ModulePlayer;

std::string nameOf(const ModuleRow& module) {
    return module.describe()->get_info().unique_id;
}

// At 8000 Hz half the rate is 4000 Hz, which lies below some filter corners, such as those of the
// speaker.
constexpr double sampleRates[] = { 8000.0, 44100.0, 48000.0, 96000.0, 192000.0 };

// Noise while all parameters jump about, out of their range and to NaN as well.
TEST(EveryModule, StaysFiniteAndOffTheHeap) {
    for (const ModuleRow& module : moduleList()) {
        const int parameterCount = module.describe()->get_nbr_param();
        for (double sampleRate : sampleRates) {
            ModulePlayer player(module.make, sampleRate);
            // The seed is fixed, so a failure comes back with the same noise, slice lengths and
            // settings.
            std::mt19937 random(1);
            std::uniform_real_distribution<float> value(-0.2f, 1.2f), noise(-1.0f, 1.0f);
            float in[2][64], out[2][64] = {};
            const float* const inputs[] = { in[0], in[1] };
            float* const outputs[] = { out[0], out[1] };
            bool isFinite = true;

            // Only the playing is counted. The player is built before, and the result is kept in a
            // flag because a failing EXPECT inside would allocate too.
            const auto allocations = tovex::allocationsIn([&] {
                for (int played = 0; played < static_cast<int>(sampleRate);) {
                    const int n = 1 + static_cast<int>(random() % 64);
                    for (auto& channel : in)
                        for (float& x : channel) x = noise(random);
                    // In each slice about one control in eight moves, and one move in 64 is to
                    // NaN. The other values run from -0.2 to 1.2, past both ends of the range of 0
                    // to 1.
                    for (int i = 0; i < parameterCount; ++i)
                        if (random() % 8 == 0)
                            player.set(i, random() % 64 == 0 ? std::numeric_limits<float>::quiet_NaN() : value(random));
                    player.playSlice(inputs, outputs, n);
                    for (const auto& channel : out) isFinite = isFinite && tovex::allFinite(channel, n);
                    played += n;
                }
            });
            EXPECT_TRUE(isFinite) << nameOf(module) << " at " << sampleRate;
            EXPECT_EQ(allocations, 0) << nameOf(module) << " at " << sampleRate;
        }
    }
}

// The host's block size decides how the sound is cut into slices, and must not be audible.
TEST(EveryModule, SoundsTheSameInSlicesOfAnyLength) {
    std::mt19937 random(2);
    std::vector<float> sound(4800);
    for (float& x : sound) x = std::uniform_real_distribution<float>(-0.5f, 0.5f)(random);
    for (const ModuleRow& module : moduleList()) {
        // Each run gets a new player, so nothing carries over from the one before.
        const std::vector<float> expected = ModulePlayer(module.make, 48000.0).play(sound);
        // Slices of 3 and 37 samples don't divide 64, so their cuts wander through the longer
        // slices. A module that updates something once per slice instead of on a fixed grid of
        // samples shows up here.
        for (int length : { 1, 3, 37 }) {
            const std::vector<float> played = ModulePlayer(module.make, 48000.0).play(sound, length);
            float difference = 0.0f;
            for (std::size_t i = 0; i < sound.size(); ++i)
                difference = std::max(difference, std::abs(played[i] - expected[i]));
            EXPECT_LT(difference, 1e-5f) << nameOf(module) << " in slices of " << length;
        }
    }
}

TEST(EveryModule, PlaysMonoOnBothSides) {
    const std::vector<float> sound = tovex::test::sine(440.0, 48000.0, 64, 0.5);
    const float* const in[] = { sound.data(), sound.data() };
    for (const ModuleRow& module : moduleList()) {
        float stereo[2][64], mono[2][64];
        // Both runs get the same samples. The second announces one input, and the module has to
        // fill both outputs from it.
        for (auto [out, inputCount] : { std::pair(stereo, 2), std::pair(mono, 1) }) {
            ModulePlayer player(module.make, 48000.0);
            for (int i = 0; i < module.describe()->get_nbr_param(); ++i) player.set(i, 0.9f);
            float* const to[] = { out[0], out[1] };
            player.playSlice(in, to, 64, inputCount);
        }
        // The comparison is exact, without room for rounding: both ways must do the same
        // arithmetic.
        for (int side : { 0, 1 })
            EXPECT_TRUE(std::equal(mono[side], mono[side] + 64, stereo[side])) << nameOf(module) << ", side " << side;
    }
}

// A clear request must leave nothing of the old sound behind; what a curve returns for silence doesn't count. It is
// also the way back after a sample that isn't finite.
TEST(EveryModule, IsSilentAfterAClear) {
    const std::vector<float> noise = [] {
        std::mt19937 random(3);
        std::vector<float> samples(9600);
        for (float& x : samples) x = std::uniform_real_distribution<float>(-1.0f, 1.0f)(random);
        // The infinity comes last, so it is still in the filters and delay lines when the clear
        // arrives.
        samples.back() = std::numeric_limits<float>::infinity();
        return samples;
    }();
    for (const ModuleRow& module : moduleList()) {
        ModulePlayer player(module.make, 48000.0);
        player.play(noise);
        player.clear();
        // The bound is -120 dB. NaN fails it too, since no comparison with NaN is true. ASSERT
        // stops at the first bad sample instead of reporting thousands.
        for (float x : player.play(std::vector<float>(4800))) ASSERT_LT(std::abs(x), 1e-6f) << nameOf(module);
    }
}

// The all-pass filters of oversamplers and crossovers, at 1 kHz and 700 Hz.
TEST(EveryModule, ReportsItsDelay) {
    struct Case {
        int type;
        double sampleRate;
        int samples;
    };
    // The gate's delay is a time and grows with the rate: 90 samples at 48 kHz and 180 at 96 kHz
    // are both 1.875 ms. The oversamplers' delay is counted in samples, so type 66 has 8 at 44.1
    // and at 48 kHz.
    for (const Case& c :
         { Case{ 66, 44100.0, 8 }, Case{ 66, 48000.0, 8 }, Case{ 69, 44100.0, 4 }, Case{ 64, 48000.0, 4 },
           Case{ 84, 48000.0, 4 }, Case{ 77, 44100.0, 82 }, Case{ 77, 48000.0, 90 }, Case{ 77, 96000.0, 180 } })
        EXPECT_EQ(ModulePlayer(c.type, c.sampleRate).latency, c.samples) << c.type << " at " << c.sampleRate;
}

}  // namespace
}  // namespace kqv::pi
