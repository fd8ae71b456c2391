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

/// What a sound contains besides a steady tone of this frequency, relative to the whole.
double restDb(std::span<const float> sound, double hz, double sampleRate) {
    double cc = 0.0, cs = 0.0, ss = 0.0, cy = 0.0, sy = 0.0, yy = 0.0;  // least squares for a cosine and a sine
    for (std::size_t i = 0; i < sound.size(); ++i) {
        const double angle = 2.0 * std::numbers::pi * hz * static_cast<double>(i) / sampleRate;
        const double c = std::cos(angle), s = std::sin(angle), y = sound[i];
        cc += c * c, cs += c * s, ss += s * s, cy += c * y, sy += s * y, yy += y * y;
    }
    const double explained = (ss * cy * cy - 2.0 * cs * cy * sy + cc * sy * sy) / (cc * ss - cs * cs);
    return 10.0 * std::log10(std::max(yy - explained, 1e-12) / yy);
}

TEST(PitchShifter, IsInTuneAndAtLevel) {
    for (double sampleRate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (double semitones : { -12.0, -7.0, -0.5, 0.0, 0.1, 4.0, 6.0, 7.0, 12.0 })
            for (double hz : { 41.2, 987.8 }) {
                const double transposedHz = hz * std::exp2(semitones / 12.0);
                ModulePlayer player = shifter(sampleRate);
                player.set(pitch, atSemitones(semitones));
                const auto sound = player.play(sine(hz, sampleRate, static_cast<int>(sampleRate), 0.5));
                const auto settled = std::span(sound).subspan(sound.size() / 2);
                EXPECT_NEAR(cents(pitchNear(settled, transposedHz, sampleRate), transposedHz), 0.0, 0.1)
                    << hz << " Hz, " << semitones << " at " << sampleRate;
                EXPECT_NEAR(levelDb(settled, transposedHz, sampleRate), toDb(0.5), 0.05)
                    << hz << " Hz, " << semitones << " at " << sampleRate;
            }
}

// Ten milliseconds after each step of a melody nothing but the new note is left, however close to its end a reader was:
// with the note at its right pitch and level taken away, the rest is silence.
TEST(PitchShifter, EveryNoteOfAMelodyBeginsAtOnce) {
    constexpr double sampleRate = 48000.0;
    constexpr double melody[] = { 12, 7, 5, 0, 12, 7, 5, 0, -5, 12, -12, 0, -12, 12, -7, 7 };
    const struct {
        double stepSeconds;
        float windowPosition;  // as the instrument sets it for this length of step
    } paces[] = { { 0.5, 0.72f }, { 0.125, 0.43f }, { 0.0625, 0.41f } };
    for (const auto& pace : paces)
        for (double hz : { 41.2, 82.4, 110.0, 220.0, 440.0, 987.8 }) {
            const std::size_t step = static_cast<std::size_t>(pace.stepSeconds * sampleRate) / 64 * 64, before = 12800;
            const auto left = sine(hz, sampleRate, static_cast<int>(before + std::size(melody) * step), 0.5);
            auto right = left;
            for (float& x : right) x = -x;  // a sound whose sum is silence needs its wave continued, too
            ModulePlayer player = shifter(sampleRate);
            player.set(window, pace.windowPosition);
            player.play(std::span(left).first(before), std::span(right).first(before));
            for (std::size_t note = 0; note < std::size(melody); ++note) {
                player.set(pitch, atSemitones(melody[note]));
                const std::size_t start = before + note * step;
                const auto played =
                    player.play(std::span(left).subspan(start, step), std::span(right).subspan(start, step));
                const double transposedHz = hz * std::exp2(melody[note] / 12.0);
                EXPECT_LT(restDb(std::span(played[1]).subspan(480), transposedHz, sampleRate), -40.0)
                    << hz << " Hz, note " << note << ", " << pace.stepSeconds << " s";
            }
        }
}

TEST(PitchShifter, AddsNoMoreThanItsInterpolationAllows) {
    // Five semitones down, a 5 kHz tone leaves its strongest image at the sample rate less 5 kHz, transposed with it
    // and folded. A cubic through four points keeps it at these levels.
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
