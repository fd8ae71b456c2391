// The two effects that turn any input into a tone of their own: Flux and Vuvera 2.
#include "tests/effects/sound.h"

#include "engine/effects/scales.h"

namespace tovex {
namespace {

using namespace test;

constexpr int fluxType = 11, vuveraType = 15;
constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };
// Note 69 of 0 to 127 is A4, 440 Hz.
constexpr float a4 = 69.0f / 127.0f, points = 1.0f;  // positions of the note and rhythm controls

using Settings = std::vector<std::pair<const char*, float>>;

/// The effect alone, with one trigger after a fifth of a second.
Stereo played(int type, double rate, const Settings& settings, Stereo input) {
    EffectPlayer player(type, rate);
    player.set("Dry/Wet", 1.0f);
    for (const auto& [name, value] : settings) player.set(name, value);
    // Rounded down to the start of a slice, since the comparison below must meet it exactly: at
    // 44100 Hz, 8820 becomes 137 * 64 = 8768.
    const int trigger = static_cast<int>(rate / 5.0) / maxSliceSamples * maxSliceSamples;
    // Every other slice sets both entries back to 0, so the loop is cut just once.
    return player.play(std::move(input),
                       [&](int begin) { player.triggers[20] = player.triggers[66] = begin == trigger ? 1 : 0; });
}

// A loop holds two periods of the note, so A4 makes a tone of 220 Hz and its harmonics out of anything. "L/R" detunes
// the sides in opposite directions, at 0.7 by a twentieth of the pitch each.
TEST(Loops, PlayInTune) {
    struct Case {
        const char* name;
        int type;
        Settings settings;
        double loopHz;
    };
    // In the scale case 51.4 lies 3.4 semitones above the middle of the control, 48. The expected
    // tone is 3 semitones up, at 261.6 Hz, so the scale has to pull it to a note.
    const Case cases[] = {
        { "Flux", fluxType, { { "Note", a4 }, { "Trigs", points }, { "Flux", 0.0f }, { "L/R", 0.7f } }, 220.0 },
        { "Flux in a scale",
          fluxType,
          { { "Note", a4 }, { "Pitch", 51.4f / 96 }, { "Scale", 1.0f }, { "Trigs", points }, { "L/R", 0.7f } },
          220.0 * std::exp2(3.0 / 12) },
        { "Vuvera",
          vuveraType,
          { { "MOD", 3.0f / 6 }, { "Root", a4 }, { "Trigs", points }, { "P.L/R", 0.7f } },
          220.0 },
        { "Vuvera, an octave below",
          vuveraType,
          { { "MOD", 4.0f / 6 }, { "Root", a4 }, { "Trigs", points }, { "P.L/R", 0.7f } },
          110.0 },
    };
    for (const Case& c : cases)
        for (double rate : sampleRates) {
            // The input lies between the third and fourth harmonics of the loop, 748 Hz against
            // 660 and 880, so an input that merely passes through can't be taken for the tone.
            const Stereo sound =
                played(c.type, rate, c.settings, Stereo(sine(3.4 * c.loopHz, rate, static_cast<int>(rate * 1.2), 0.5)));
            for (const auto& [side, ratio] : { std::pair(&sound.left, 1.0 / 1.05), std::pair(&sound.right, 1.05) }) {
                // The trigger comes at 0.2 s of 1.2 s, which leaves 0.2 s before the measurement
                // starts.
                const auto settled = std::span(*side).last(static_cast<std::size_t>(rate * 0.8));
                const double hz = 3.0 * c.loopHz * ratio;
                EXPECT_NEAR(cents(pitchNear(settled, hz, rate), hz), 0.0, 1.0) << c.name << " at " << rate;
                // The pitch of a partial that is hardly there would prove nothing, so it must be
                // audible too.
                EXPECT_GT(levelDb(settled, hz, rate), -20.0) << c.name << " at " << rate;
            }
        }
}

TEST(Loops, FluxHasItsLevels) {
    const Settings loop{ { "Note", a4 }, { "Trigs", points }, { "Flux", 0.0f } };
    struct Case {
        const char* name;
        float evenness, noise, level;
        double peak, rms;  // dB
    };
    // A loop of two periods of A4 fits the 440 Hz input, so a sine comes back whole, with an rms
    // 3.01 dB below its peak. Noise spread evenly between -1 and 1 has 1/sqrt(3), or -4.77 dB. In
    // the pause 40 dB make 0.01 of 0.0001, far from full scale.
    const Case cases[] = {
        { "as loud as it was", 0.0f, 0.0f, 0.25f, 0.25, -15.05 },
        { "at full scale", 1.0f, 0.0f, 0.25f, 1.0, -3.01 },
        { "noise alone", 0.0f, 1.0f, 0.25f, 1.0, -4.77 },
        { "a pause, 40 dB louder at most", 1.0f, 0.0f, 1e-4f, 0.01, -43.01 },
    };
    for (const Case& c : cases)
        for (double rate : sampleRates) {
            // A fresh copy for each run, or the settings of earlier cases would pile up in the
            // list.
            Settings settings = loop;
            settings.insert(settings.end(), { { "Volume", c.evenness }, { "Noise", c.noise } });
            const Stereo sound =
                played(fluxType, rate, settings,
                       Stereo(sine(440.0, rate, static_cast<int>(rate), static_cast<double>(c.level))));
            const auto settled = std::span(sound.left).last(static_cast<std::size_t>(rate / 2));
            EXPECT_NEAR(std::ranges::max(settled), c.peak, 0.01 * c.peak) << c.name << " at " << rate;
            EXPECT_NEAR(rmsDb(settled), c.rms, 0.1) << c.name << " at " << rate;
        }
}

TEST(Loops, VuveraPlaysItsWavesAtTheirLevels) {
    // Positions of "MOD", in steps of a sixth.
    constexpr float ring = 1.0f / 6, tone = 5.0f / 6, toneBelow = 1.0f;
    struct Case {
        const char* name;
        float mode, wave, pitch, spread;
        double hz, peak;
    };
    // Pitch 53 of 96 is 5 semitones above the middle, and as only the left side is measured, the
    // spread of 0.7 divides by 1.05: 559.4 Hz. The factor 0.6495 is (sqrt(3)/2)^3, three sines of
    // 60 degrees multiplied. In the `ring` case the peak is the input's own 0.8, from a sine at
    // full scale.
    const Case cases[] = {
        { "sine", tone, 0.0f, 0.5f, 0.5f, 440.0, 0.5 },
        { "sine, an octave below", toneBelow, 0.0f, 0.5f, 0.5f, 220.0, 0.5 },
        { "sine, a fourth above, apart", tone, 0.0f, 53.0f / 96, 0.7f, 440.0 * std::exp2(5.0 / 12) / 1.05, 0.5 },
        { "three sines multiplied", tone, 6.0f / 38, 0.5f, 0.5f, 440.0, 0.5 * 0.6495 },
        { "sine, times the sound", ring, 0.0f, 0.5f, 0.5f, 440.0, 0.8 },
    };
    for (const Case& c : cases)
        for (double rate : sampleRates) {
            // A constant input has no pitch, so the tone that is measured must come from the
            // oscillator.
            const Stereo sound = played(vuveraType, rate,
                                        { { "MOD", c.mode },
                                          { "Root", a4 },
                                          { "O.Type", c.wave },
                                          { "P.Pitch", c.pitch },
                                          { "P.L/R", c.spread },
                                          { "O.Noise", 0.0f },
                                          { "O.Vol", 1.0f } },
                                        Stereo(std::vector<float>(static_cast<std::size_t>(rate), 0.8f)));
            const auto settled = std::span(sound.left).last(static_cast<std::size_t>(rate / 2));
            EXPECT_NEAR(cents(pitchNear(settled, c.hz, rate), c.hz), 0.0, 1.0) << c.name << " at " << rate;
            // Takes the highest sample, not the largest magnitude, so an offset would show here as
            // well.
            EXPECT_NEAR(std::ranges::max(settled), c.peak, 0.01 * c.peak) << c.name << " at " << rate;
        }
}

}  // namespace
}  // namespace tovex
