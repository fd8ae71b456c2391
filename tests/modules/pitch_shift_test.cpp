#include "engine/modules/pitch_shift1.h"

#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <random>

namespace kqv::pi::psh1 {
namespace {

using namespace tovex::test;

enum Parameter { pitch, window };
float atSemitones(double semitones) {
    return static_cast<float>(0.5 + semitones / 24.0);
}

ModulePlayer shifter(double sampleRate) {
    return { ModulePlayer::make<PitchShift1>, sampleRate };
}

TEST(PitchShifter, IsInTuneAndAtLevel) {
    for (double sampleRate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (double semitones : { -12.0, -7.0, -0.5, 0.0, 0.1, 4.0, 6.0, 7.0, 12.0 }) {
            // The readers take over from each other every 0.1 s. Tones that then stand where they stood come out whole.
            const double rate = std::exp2(semitones / 12.0), spacing = rate == 1.0 ? 10.0 : 10.0 / std::abs(rate - 1.0);
            const double hz = spacing * std::max(1.0, std::round(440.0 / spacing));
            ModulePlayer player = shifter(sampleRate);
            player.set(pitch, atSemitones(semitones));
            const auto sound = player.play(sine(hz, sampleRate, static_cast<int>(2.0 * sampleRate), 0.5));
            const auto settled = std::span(sound).subspan(sound.size() / 2);
            EXPECT_NEAR(cents(pitchNear(settled, hz * rate, sampleRate), hz * rate), 0.0, 0.1)
                << semitones << " at " << sampleRate;
            EXPECT_NEAR(levelDb(settled, hz * rate, sampleRate), toDb(0.5), 0.05) << semitones << " at " << sampleRate;
        }
}

TEST(PitchShifter, AddsNoMoreThanItsInterpolationAllows) {
    // Five semitones down, a 5 kHz tone leaves its strongest image at the sample rate less 5 kHz, transposed with it
    // and folded. A cubic through four points holds it at these levels.
    const struct {
        double sampleRate, imageDb;
    } cases[] = { { 44100.0, -48.0 }, { 48000.0, -49.5 }, { 96000.0, -70.0 }, { 192000.0, -89.0 } };
    for (const auto& c : cases) {
        const double rate = std::exp2(-5.0 / 12.0), spacing = 10.0 / (1.0 - rate);
        const double hz = spacing * std::round(5000.0 / spacing);
        ModulePlayer player = shifter(c.sampleRate);
        player.set(pitch, atSemitones(-5.0));
        const auto sound = player.play(sine(hz, c.sampleRate, static_cast<int>(c.sampleRate)));
        const auto settled = std::span(sound).subspan(sound.size() / 2);
        const double image = std::abs(std::remainder(rate * (c.sampleRate - hz), c.sampleRate));
        EXPECT_LT(levelDb(settled, image, c.sampleRate), c.imageDb) << c.sampleRate;
    }
}

TEST(PitchShifter, ReturnsToTheShortestDelay) {
    // From any transposition back to none: the output is the input four samples later.
    for (double semitones : { -12.0, 12.0 }) {
        ModulePlayer player = shifter(48000.0);
        const auto sound = sine(441.0, 48000.0, 96000);
        player.set(pitch, atSemitones(semitones));
        player.play(std::span(sound).first(48000));
        player.set(pitch, atSemitones(0.0));
        const auto played = player.play(std::span(sound).subspan(48000));
        for (std::size_t i = 24000; i < played.size(); ++i)
            ASSERT_NEAR(played[i], sound[48000 + i - 4], 1e-5) << semitones;
    }
}

// The largest step between two samples, while a drawn shape moves both controls or they jump, is that of the fastest
// tone.
TEST(PitchShifter, NeverClicks) {
    const double sampleRate = 48000.0, hz = 220.0;
    const double steepest = 2.0 * std::numbers::pi * hz / sampleRate;
    std::mt19937 random(4);
    std::uniform_real_distribution<float> anywhere(0.0f, 1.0f);
    for (bool jumps : { false, true }) {
        ModulePlayer player = shifter(sampleRate);
        const auto sound = sine(hz, sampleRate, 480000);
        float last = 0.0f;
        for (std::size_t start = 0; start < sound.size(); start += 64) {
            const float turn = static_cast<float>(start) / 30000.0f;
            if (!jumps) {
                player.set(pitch, 0.5f + 0.5f * std::sin(turn));
                player.set(window, 0.5f + 0.5f * std::sin(3.7f * turn));
            } else if (random() % 50 == 0) {
                player.set(pitch, anywhere(random));
                player.set(window, anywhere(random));
            }
            for (float x : player.play(std::span(sound).subspan(start, 64))) {
                // Twice the speed, plus what the shortest fade adds: two units within 10 ms, 1.5 times that in its
                // middle.
                ASSERT_LT(std::abs(x - last), 2.0 * steepest + 3.0 / 480.0)
                    << "sample " << start << (jumps ? " jumps" : " moves");
                last = x;
            }
        }
    }
}

// A reader that catches up with the input would play it untransposed until the other one has taken over.
TEST(PitchShifter, LeavesNothingOfTheOldPitch) {
    ModulePlayer player = shifter(48000.0);
    player.set(pitch, atSemitones(12.0));
    const auto sound = sine(1000.0, 48000.0, 1 << 18);
    std::vector<float> played;
    for (std::size_t start = 0; start < sound.size(); start += 64) {
        player.set(window, start / 24000 % 2 == 0 ? 0.0f : 1.0f);
        const auto slice = player.play(std::span(sound).subspan(start, 64));
        played.insert(played.end(), slice.begin(), slice.end());
    }
    EXPECT_LT(levelDb(std::span(played).subspan(1 << 17), 1000.0, 48000.0), -90.0);
}

}  // namespace
}  // namespace kqv::pi::psh1
