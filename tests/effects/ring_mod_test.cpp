/*
 * Plays silence, sines and triggers through the ring modulator effect and measures pitch, level,
 * aliases and steps in what comes out. Most tests turn Dry/Wet fully up, choose a mode with
 * Modulation and a note with Note, and judge the output after its beginning, when it has settled.
 * Changes in mid-play are made in a callback that receives the first frame of each slice. The last
 * two tests call the wave tables and the scale snapping directly, without a player.
 */
#include "tests/effects/sound.h"

#include "engine/effects/scales.h"
#include "engine/effects/waves.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using namespace test;

constexpr int ringModType = 7;
// Positions of the Modulation control. With the same note, tone plays it as it is and toneBelow an
// octave lower: 69 sounds as 57.
constexpr float ring = 1.0f / 6, loop = 3.0f / 6, tone = 5.0f / 6, toneBelow = 1.0f;
constexpr double wetGain = 0.5 * 0.794328;  // with the control in the middle: 0.5 x 10^(1.8 x 0.5 - 1)

float notePosition(int note) {
    return static_cast<float>(note) / 127.0f;
}

TEST(RingMod, PlaysInTuneAtItsLevel) {
    // clang-format off
    struct Case { int note; float pitch, fine, coarse, scale, mode; bool isDoubled; double expectedNote; };
    // Scale x 37 is the index that snapToScale() takes: 0 leaves the pitch alone, 1 allows
    // octaves, and 37 allows every semitone.
    constexpr float chromatic = 1.0f, octaves = 1.0f / 37;
    // Pitch spans 96 semitones with 0 in the middle, so 51.5 / 96 adds 3.5 and note 60 sounds as
    // 63.5; P.ENV.x2 doubles that to 7. With a scale the offset is snapped first: 3.6 becomes 4,
    // and 7 becomes 12 in octaves. In the last row Fine Post and Pitch Post at their opposite ends
    // add up to -10.
    constexpr Case cases[] = {
        { 69, 0.5f,         0.5f, 0.5f, 0.0f,      tone,      false, 69.0 },
        { 0,  0.5f,         0.5f, 0.5f, 0.0f,      tone,      false, 0.0 },
        { 21, 0.5f,         0.5f, 0.5f, 0.0f,      tone,      false, 21.0 },
        { 96, 0.5f,         0.5f, 0.5f, 0.0f,      tone,      false, 96.0 },
        { 69, 0.5f,         0.5f, 0.5f, 0.0f,      toneBelow, false, 57.0 },
        { 60, 51.5f / 96,   0.5f, 0.5f, 0.0f,      tone,      false, 63.5 },
        { 60, 51.5f / 96,   0.5f, 0.5f, 0.0f,      tone,      true,  67.0 },
        { 60, 51.6f / 96,   0.5f, 0.5f, chromatic, tone,      false, 64.0 },
        { 60, 55.0f / 96,   0.5f, 0.5f, octaves,   tone,      false, 72.0 },
        { 60, 0.5f,         1.0f, 0.0f, 0.0f,      tone,      false, 50.0 },
    };
    // clang-format on
    for (double rate : { 44100.0, 48000.0, 96000.0, 192000.0 }) {
        for (const Case& c : cases) {
            EffectPlayer player(ringModType, rate);
            player.set("Dry/Wet", 1.0f);
            player.set("Note", notePosition(c.note));
            player.set("Pitch", c.pitch);
            player.set("Fine Post", c.fine);
            player.set("Pitch Post", c.coarse);
            player.set("Scale", c.scale);
            player.set("Modulation", c.mode);
            player.set("P.ENV.x2", c.isDoubled ? 1.0f : 0.0f);
            player.play(Stereo(std::vector<float>(4800)));
            // Two seconds hold about 16 periods even of note 0, which lies near 8.2 Hz. A tenth of
            // a cent can't be told from a much shorter piece.
            const Stereo output = player.play(Stereo(std::vector<float>(static_cast<size_t>(rate * 2))));
            const double expectedHz = noteFrequencyHz(c.expectedNote);
            // The level is then measured at the pitch that was found, so a small error of pitch
            // doesn't show up as a loss of level too.
            const double hz = pitchNear(output.left, expectedHz, rate);
            EXPECT_NEAR(cents(hz, expectedHz), 0.0, 0.1) << "cents, note " << c.expectedNote << " at " << rate;
            EXPECT_NEAR(levelDb(output.left, hz, rate), toDb(0.5 * wetGain), 0.1)
                << "note " << c.expectedNote << " at " << rate;
        }
    }
}

// A host that changes the sample rate plays the song from its start next.
TEST(RingMod, StaysInTuneWhenTheSampleRateChanges) {
    EffectPlayer player(ringModType, 48000.0);
    player.set("Dry/Wet", 1.0f);
    player.set("Note", notePosition(69));
    player.set("Modulation", tone);
    player.play(Stereo(std::vector<float>(4800)));
    // If the oscillator kept its step per sample from 48 kHz, the tone would come out at 880 Hz,
    // and the level at 440 Hz would be far too low.
    player.effect->set_Samplerate(96000.0);
    player.effect->reinitialise();
    player.play(Stereo(std::vector<float>(9600)));
    const Stereo output = player.play(Stereo(std::vector<float>(96000)));
    EXPECT_NEAR(levelDb(output.left, 440.0, 96000.0), toDb(0.5 * wetGain), 0.1);
}

// As long as both sides sound the same, only the left one is calculated. When they part, the right one must continue
// from there.
TEST(RingMod, ItsSidesPartAndMeetWithoutAStep) {
    // For 64 frames after the sides meet again they may still differ, so that stretch is left out
    // of the comparisons.
    constexpr int apart = 6400, together = 12800, faded = together + 64, end = 19200;
    EffectPlayer player(ringModType);
    player.set("Dry/Wet", 1.0f);
    player.set("Modulation", tone);
    player.set("Note", notePosition(69));
    player.play(Stereo(std::vector<float>(9600)));
    const Stereo output = player.play(Stereo(std::vector<float>(end)), [&](int begin) {
        player.set("L/R", begin >= apart && begin < together ? 1.0f : 0.5f);
    });
    // The left side before they part shows how steep the wave is by itself. The factor of 1.2
    // leaves room for the change of pitch, but not for a jump where the right side sets in.
    const float steepest = largestStep(std::span(output.left).first(apart));
    for (const auto* side : { &output.left, &output.right })
        EXPECT_LT(largestStep(std::span(*side).first(together)), 1.2f * steepest);
    const auto distance = [&](int from, int to) {
        float largest = 0.0f;
        for (auto i = static_cast<size_t>(from); i < static_cast<size_t>(to); ++i)
            largest = std::max(largest, std::abs(output.left[i] - output.right[i]));
        return largest;
    };
    // Exactly 0, as the right side must be a copy of the left one here, not a second calculation
    // that comes close.
    EXPECT_EQ(distance(0, apart), 0.0f);
    EXPECT_GT(distance(apart, together), 0.1f);
    EXPECT_EQ(distance(faded, end), 0.0f);
}

TEST(RingMod, MultipliesTheInput) {
    constexpr double rate = 48000.0;
    EffectPlayer player(ringModType, rate);
    player.set("Dry/Wet", 1.0f);
    player.set("Note", notePosition(69));
    player.set("Modulation", ring);
    const Stereo output = player.play(Stereo(sine(1000.0, rate, 48000)));
    // The first 9600 frames are left out, while the output settles.
    const std::span<const float> settled(output.left.data() + 9600, 38400);
    // The product of two sines consists of their difference and their sum, each at half the level:
    // 1000 - 440 = 560 Hz and 1000 + 440 = 1440 Hz. Neither the input nor the oscillator may
    // remain.
    for (double hz : { 560.0, 1440.0 }) EXPECT_NEAR(levelDb(settled, hz, rate), toDb(0.5 * wetGain), 0.1) << hz;
    for (double hz : { 440.0, 1000.0 }) EXPECT_LT(levelDb(settled, hz, rate), -80.0) << hz;
}

// Harmonics above half the rate fold back. Up to 0.45 of the rate the filters leave less than -80 dB of them; what is
// left above that lies beyond 19.8 kHz at every rate.
TEST(RingMod, KeepsAliasesOfAFiveKilohertzToneBelow80Decibels) {
    for (double rate : { 44100.0, 48000.0, 96000.0 }) {
        for (float wave : { 21.0f, 28.0f, 38.0f }) {  // saw, square, narrow pulse
            EffectPlayer player(ringModType, rate);
            player.set("Dry/Wet", 1.0f);
            player.set("Modulation", tone);
            player.set("OSC", wave / 38.0f);
            player.set("Note", notePosition(111));
            player.play(Stereo(std::vector<float>(9600)));
            const Stereo output = player.play(Stereo(std::vector<float>(32768)));
            const double hz = noteFrequencyHz(111.0);
            const double limitDb = toDb(0.5 * wetGain) - 80.0;
            // Makes sure that the tone is there at all. Silence would pass every check for aliases
            // below.
            EXPECT_GT(levelDb(output.left, hz, rate), limitDb + 40.0);
            for (int harmonic = 2; harmonic < 60; ++harmonic) {
                // remainder() gives the distance to the nearest multiple of the rate. The fifth
                // harmonic of 4978 Hz, 24890 Hz, lies 19210 Hz from 44100 and is heard there. The
                // first four stay below half of that rate, so they belong to the wave and are
                // skipped.
                const double folded = std::abs(std::remainder(harmonic * hz, rate));
                if (harmonic * hz < rate / 2.0 || folded > 0.45 * rate) continue;
                EXPECT_LT(levelDb(output.left, folded, rate), limitDb)
                    << folded << " Hz at " << rate << ", wave " << wave;
            }
        }
    }
}

TEST(RingMod, SyncTakesTheInputsPeriod) {
    EffectPlayer player(ringModType);
    player.set("Dry/Wet", 1.0f);
    player.set("Modulation", tone);
    player.set("Note", notePosition(72));
    player.set("OSYNC", 1.0f);
    // Note 72 is about 523 Hz and doesn't fit into 240 frames, so the output can repeat in this
    // period only if the input restarts the oscillator.
    constexpr size_t period = 240;  // of 200 Hz
    std::vector<float> input = sine(200.0, 48000.0, 9600, 0.5);
    for (float& x : input) x += 0.001f;  // rises through zero between two samples
    const Stereo output = player.play(Stereo(input));
    for (size_t i = 4800; i < 9600; ++i) ASSERT_NEAR(output.left[i], output.left[i - period], 2e-4f) << i;
    // Each restart cuts the wave after about 2.6 of its own periods, away from where it began, and
    // would jump without a fade.
    EXPECT_LT(largestStep(std::span(output.left).subspan(4800)), 0.04f);  // restarts are faded
}

// A loop holds two periods of the note, so A4 makes a tone of 220 Hz and its harmonics out of anything.
TEST(RingMod, LoopsTheInputInTuneAndWithoutASeam) {
    for (float renewal : { 0.0f, 1.0f }) {
        EffectPlayer player(ringModType);
        player.set("Dry/Wet", 1.0f);
        // By the formula at wetGain: 0.5 x 10^(1.8 x 0.7228 - 1) = 1.
        player.set("Wet Gain", 0.7228f);  // 1
        player.set("Modulation", loop);
        player.set("Note", notePosition(69));
        player.set("Flux", renewal);
        const Stereo input(sine(750.0, 48000.0, 96000, 0.5));  // renewed in phase
        // Both triggers are set for the one slice that begins at 9600 and cleared in the others. A
        // frame at which no slice begins would never set them.
        const Stereo output =
            player.play(input, [&](int begin) { player.triggers[66] = player.triggers[20] = begin == 9600 ? 1 : 0; });
        EXPECT_EQ(output.left[9599], 0.0f);  // nothing to loop yet
        const std::vector<float> settled(output.left.begin() + 19200, output.left.end());
        // The harmonic of 220 Hz nearest to the input's 750 Hz is the third, 660 Hz. It is the
        // strongest to be expected, and 750 Hz itself would mean that the loop isn't tuned to the
        // note.
        EXPECT_NEAR(cents(pitchNear(settled, 660.0, 48000.0), 660.0), 0.0, 0.1) << renewal;
        EXPECT_GT(rmsDb(settled), -14.0) << renewal;
        EXPECT_LT(largestStep(output.left), 1.5f * largestStep(input.left)) << renewal;
    }
}

// At the lowest rate of a slot the highest note would pass several loops in each sample, and read beyond their end.
TEST(RingMod, LoopsTheHighestNoteAtTheLowestRate) {
    // Note 127 is about 12544 Hz and its loop repeats at half of that, which is 3.1 loops in each
    // sample at 2000 Hz. Going back by a single loop length wouldn't bring the position into the
    // loop again.
    EffectPlayer player(ringModType, 2000.0);
    player.set("Dry/Wet", 1.0f);
    player.set("Modulation", loop);
    player.set("Note", notePosition(127));
    const Stereo output = player.play(Stereo(sine(100.0, 2000.0, 200000, 0.5)), [&](int begin) {
        player.triggers[66] = player.triggers[20] = begin == 6400 ? 1 : 0;
    });
    EXPECT_LT(std::ranges::max(output.left), 0.5f);
}

TEST(Waves, HaveTheirForms) {
    struct Case {
        const char* name;
        int index, sample;
        float value;
    };
    // A cycle has 1024 samples: a sine has its top at 256, and a square turns from 1 to -1 between
    // 511 and 512.
    constexpr Case cases[] = {
        { "Sin 1", 0, 256, 1.0f },  { "Sin 2", 1, 0, -0.875f },  { "Tri 3", 5, 256, 0.6818f },
        { "FM 1", 6, 341, 1.0f },   { "FM 4", 9, 171, 0.9728f }, { "Log 1", 15, 512, -0.7321f },
        { "Ell 3", 20, 0, 1.0f },   { "Saw 1", 21, 768, 0.5f },  { "Saw 4", 24, 605, 0.8538f },
        { "Squ 1", 28, 511, 1.0f }, { "Squ 1", 28, 512, -1.0f }, { "Pul 1", 35, 64, -1.0f },
    };
    for (const Case& c : cases)
        EXPECT_NEAR(singleCycleWave(c.index)[static_cast<size_t>(c.sample)], c.value, 1e-3f)
            << c.name << ' ' << c.sample;
    for (int i = 0; i < waveCount; ++i) {
        const auto wave = singleCycleWave(i);
        EXPECT_LE(std::ranges::max(wave), 1.0f) << i;
        EXPECT_GE(std::ranges::min(wave), -1.0f) << i;
        // A wave that is flat or nearly silent would still pass the two limits above.
        EXPECT_GT(std::ranges::max(wave) - std::ranges::min(wave), 0.9f) << i;
    }
}

TEST(Scales, MoveAnOffsetToTheNearestDegree) {
    // clang-format off
    struct Case { int scale; double offset, snapped; };
    // Between two degrees the middle decides: in major 3.1 lies above the 3 between 2 and 4 and
    // becomes 4, while 1.0 is just halfway and goes down to 0. Scale 37 rounds halves up instead,
    // 3.5 to 4 and -0.5 to 0. An offset may also reach the next octave, as 23.7 does with 24.
    constexpr Case cases[] = {
        { 0, 3.3, 3.3 },    { 37, 3.5, 4.0 },   { 37, -0.5, 0.0 },  { 38, 3.3, 3.3 },
        { 1, 18.0, 12.0 },  { 1, 18.1, 24.0 },  { 1, -12.0, -12.0 },  // octaves; halfway snaps down
        { 21, 1.0, 0.0 },   { 21, 3.1, 4.0 },   { 21, 11.5, 11.0 }, { 21, 23.7, 24.0 },  // major
        { 36, 8.4, 8.0 },   { 36, 9.6, 11.0 },
    };
    // clang-format on
    for (const Case& c : cases) EXPECT_EQ(snapToScale(c.offset, c.scale), c.snapped) << c.scale << ": " << c.offset;
}

}  // namespace
}  // namespace tovex
