/*
 * Plays constant levels and sines through the volume effect and compares what comes out. With a
 * constant input of 1, the output is the gain itself; sines show delay and added tones. The player
 * keeps its position and the effect's state, so a second play() continues the first, and a case
 * that must start afresh makes a new player.
 */
#include "tests/effects/sound.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using namespace test;

constexpr int volumeType = 6;

Stereo steady(float left, float right, int length = 640) {
    return { std::vector<float>(static_cast<size_t>(length), left),
             std::vector<float>(static_cast<size_t>(length), right) };
}

TEST(Volume, LevelPanAndFineVolumeGiveTheirGains) {
    // clang-format off
    struct Case { const char* what; float level, pan, law; bool fine; float finePosition, fineRangeDb; float left, right; };
    // At pan 0.25, law[1] gives sqrt(2 * 0.75) = 1.2247 and sqrt(2 * 0.25) = 0.7071, while law[2]
    // follows a quarter circle: sqrt(2) * cos(22.5 degrees) = 1.3066.
    constexpr float law[] = { 0.0f, 1.0f / 3.0f, 2.0f / 3.0f, 1.0f };
    constexpr Case cases[] = {
        { "half level",          0.5f, 0.5f,  law[0], false, 0.5f, 0,  0.5f,    0.5f },
        { "right, 3 dB law",     1.0f, 1.0f,  law[0], false, 0.5f, 0,  0.0f,    1.5f },
        { "half left, 3 dB",     1.0f, 0.25f, law[0], false, 0.5f, 0,  1.25f,   0.5f },
        { "half left, 4.5 dB",   1.0f, 0.25f, law[1], false, 0.5f, 0,  1.2247f, 0.7071f },
        { "half left, power",    1.0f, 0.25f, law[2], false, 0.5f, 0,  1.3066f, 0.5412f },
        { "left, power",         1.0f, 0.0f,  law[2], false, 0.5f, 0,  1.4142f, 0.0f },
        { "half left, linear",   1.0f, 0.25f, law[3], false, 0.5f, 0,  1.0f,    0.5f },
        { "fine, 12 dB up",      0.1f, 0.5f,  law[0], true,  1.0f, 24, 3.9811f, 3.9811f },
        { "fine, range of 0 dB", 0.1f, 0.5f,  law[0], true,  1.0f, 0,  1.0f,    1.0f },
    };
    // clang-format on
    for (const Case& c : cases) {
        EffectPlayer player(volumeType);
        player.set("Level", c.level);
        player.set("Pan", c.pan);
        player.set("P.LAW", c.law);
        player.set("V.F ON", c.fine ? 1.0f : 0.0f);
        player.set("VOL.FINE", c.finePosition);
        // The control takes the range as a fraction of 35 dB. Position 1.0 adds half the range: 24
        // dB gives 12 dB up, a gain of 3.9811, and the Level of 0.1 plays no part.
        player.set("V.F DB", c.fineRangeDb / 35.0f);
        const Stereo sound = player.play(steady(1.0f, 1.0f));
        EXPECT_NEAR(sound.left.back(), c.left, 1e-4f) << c.what;
        EXPECT_NEAR(sound.right.back(), c.right, 1e-4f) << c.what;
    }
}

TEST(Volume, IsTransparentToTheBit) {
    for (float law : { 0.0f, 0.33f, 0.67f, 1.0f }) {
        EffectPlayer player(volumeType);
        player.set("P.LAW", law);
        player.play(steady(0.0f, 0.0f));  // fades in
        const Stereo input(sine(440.0, 48000.0, 640), sine(3000.0, 48000.0, 640, 0.3));
        const Stereo output = player.play(input);
        EXPECT_EQ(output.left, input.left) << law;
        EXPECT_EQ(output.right, input.right) << law;
    }
}

TEST(Volume, MixesWithTheMainInput) {
    // Must be at least as long as the sound played below, because playSlice copies from it at the
    // current position.
    const Stereo main = steady(0.5f, -0.5f);
    struct Case {
        float isMain, mix, left;
    };
    // At mix 0.25 the main input is still whole and the effect half in: 0.5 + 0.5 * 0.25 = 0.625.
    // With Main D/W at 0, the effect's own input takes the place of the main one.
    constexpr Case cases[] = {
        { 1, 0.0f, 0.5f }, { 1, 0.25f, 0.625f }, { 1, 0.5f, 0.75f }, { 0, 0.0f, 0.25f }, { 1, 1.0f, 0.25f }
    };
    for (const Case& c : cases) {
        EffectPlayer player(volumeType);
        player.mainInput = &main;
        player.set("Main D/W", c.isMain);
        player.set("Dry/Wet", c.mix);
        EXPECT_FLOAT_EQ(player.play(steady(0.25f, 0.25f)).left.back(), c.left) << c.isMain << ' ' << c.mix;
    }
}

TEST(Volume, TellsTheTransportWhatToDoEvenWhileItIsOff) {
    EffectPlayer player(volumeType);
    player.set("On", 0.0f);
    player.set("SYNC", 1.0f);
    player.set("16offset", 0.7f);
    player.play(steady(0.0f, 0.0f));
    EXPECT_FALSE(player.transportSync);
    player.set("Main D/W", 1.0f);
    player.play(steady(0.0f, 0.0f));
    EXPECT_TRUE(player.transportSync);
    EXPECT_EQ(player.syncOffset, 0.7f);
}

// 4413 samples: 100 ms at 44.1 kHz, on top of the shortest delay of three, which counts as none.
TEST(Volume, DelayGlidesLikeATapeAndEndsOnAWholeSample) {
    constexpr double rate = 44100.0;
    EffectPlayer player(volumeType, rate);
    player.set("HAS DLY", 1.0f);
    const Stereo input(sine(1000.0, rate, 60000));
    const Stereo output = player.play(input, [&](int begin) {
        // 640 must be the start of a slice, or the control never moves. Gliding over 4410 samples
        // takes 44100, so it ends near 44740: after the measured window, before sample 50000.
        if (begin == 640) player.set("PH SHF", 1.0f);
    });
    EXPECT_EQ(output.left[600], input.left[600]);
    for (size_t i : { size_t(50000), size_t(59999) }) EXPECT_EQ(output.left[i], input.left[i - 4413]);
    // The delay grows by a tenth of a sample each sample, so the tone drops to 900 Hz, and no other may appear.
    const std::span<const float> gliding(output.left.data() + 5000, 32768);
    EXPECT_NEAR(levelDb(gliding, 900.0, rate), 0.0, 0.1);
    EXPECT_LT(levelDb(gliding, 5310.0, rate), -70.0);  // a sawtooth in the position would add 4410 Hz
}

TEST(Volume, SwitchedOnItsDelayPlaysWhatJustPassed) {
    EffectPlayer player(volumeType);
    player.set("PH SHF", 0.5f);
    player.play(steady(1.0f, 1.0f, 6400));
    // Even a delay of 100 ms is only about 4800 samples, so 6400 push the loud part out of reach.
    // A memory that stood still while switched off would bring it back.
    player.play(steady(0.1f, 0.1f, 6400));
    player.set("HAS DLY", 1.0f);
    EXPECT_THAT(player.play(steady(0.1f, 0.1f)).left, testing::Each(testing::FloatNear(0.1f, 1e-6f)));
}

}  // namespace
}  // namespace tovex
