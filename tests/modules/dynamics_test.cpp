// Compressor and gates: the output level for each input level.
#include "engine/modules/noise_bleach.h"
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

namespace kqv::pi {
namespace {

using namespace tovex::test;
constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

/// Equal power at every sample: left is a quarter of a turn ahead of right.
ModulePlayer::Stereo steadyPower(double hz, double rate, int length, double gain) {
    ModulePlayer::Stereo sound{ sine(hz, rate, length, gain), sine(hz, rate, length + 1000, gain) };
    // The right side becomes a cosine, so left² + right² is gain² at every sample and the level
    // has no ripple at twice the tone's frequency. A side alone still has an RMS of gain /
    // sqrt(2).
    for (int i = 0; i < length; ++i)
        sound[1][static_cast<std::size_t>(i)] =
            static_cast<float>(gain * std::cos(2.0 * std::numbers::pi * hz * i / rate));
    sound[1].resize(static_cast<std::size_t>(length));
    return sound;
}

double settledDb(const std::vector<float>& sound) {
    // The first three quarters are left to the attack and the filters. Of half a second, the last
    // 0.125 s count.
    return rmsDb(std::span(sound).subspan(sound.size() * 3 / 4));
}

TEST(Compressor, FollowsItsCurve) {
    // Threshold -24.08 dB (-4 octaves). Above it 4:1, below it 1:2, with a knee of 12 dB: at the threshold itself the
    // parabola lies 6.02 dB (1/4 - 2) / 4 * 1 below the lines. All levels are RMS.
    struct Case {
        double inputDb, outputDb;
    };
    // At -4 dB the input lies 20.08 dB above the threshold, a quarter of which remains: -19.06 dB.
    // At -40 dB it lies 15.92 dB below, which doubles: -55.92 dB. In the middle of the knee, 6.02
    // * 0.4375 = 2.63 dB are lost: -26.71 dB. The last case expects -90 dB to pass unchanged,
    // where the 1:2 line would lead to -155.92 dB.
    constexpr Case cases[] = {
        { -4.0, -24.08 + 20.08 / 4.0 },  { -12.0, -24.08 + 12.08 / 4.0 }, { -24.08, -24.08 - 6.02 * 0.4375 },
        { -40.0, -24.08 - 2.0 * 15.92 }, { -50.0, -24.08 - 2.0 * 25.92 }, { -90.0, -90.0 },
    };
    // The slowest attack needs a filter of 10 Hz, and seconds to settle.
    struct Timing {
        double rate, attackSeconds, seconds;
    };
    for (const Timing& t : { Timing{ 44100.0, 0.0001, 0.5 }, Timing{ 48000.0, 0.0001, 0.5 },
                             Timing{ 96000.0, 0.0001, 0.5 }, Timing{ 192000.0, 0.1, 3.0 } })
        for (const Case& c : cases) {
            ModulePlayer player(61, t.rate);
            // Controls 0 and 1 are slopes in dB of output per dB of input, so 4:1 is 0.25 and 1:2
            // is 2. The threshold is in octaves of level: 2^-4 = 0.0625, or -24.08 dB.
            player.setNatural(0, 0.25);
            player.setNatural(1, 2.0);
            player.setNatural(2, -4.0);
            player.setNatural(3, t.attackSeconds);
            player.setNatural(4, 0.1);
            player.setNatural(6, 2.0);
            // The 3.0103 dB turn an RMS level into the height of a sine. For -24.08 dB the height
            // is 0.0884, whose RMS is 0.0625.
            const auto sound = steadyPower(500.0, t.rate, static_cast<int>(t.seconds * t.rate),
                                           std::pow(10.0, (c.inputDb + 3.0103) / 20.0));
            const auto played = player.play(sound[0], sound[1]);
            EXPECT_NEAR(settledDb(played[0]), c.outputDb, 0.1) << c.inputDb << " dB at " << t.rate;
        }
}

TEST(Gates, FollowTheirCurve) {
    // Shut up to the threshold t, open from 20 t on. In between, the notch removes (20 t / r - 1) / 19; a band of the
    // other gate keeps the fourth power of the rest.
    constexpr double threshold = 0.001;
    // Ratio 0.5 is fully shut and 30 fully open. At 3, (20 / 3 - 1) / 19 = 0.298 is removed, so
    // the notch keeps 0.702 (-3.1 dB) and the band 0.702^4 = 0.243 (-12.3 dB).
    for (int type : { 77, 78 })
        for (double rate : sampleRates)
            for (double ratio : { 0.5, 3.0, 10.0, 30.0 }) {
                // A whole number of periods in 64 samples, so that the level is constant.
                const double hz = std::round(15000.0 * 64.0 / rate) * rate / 64.0;
                ModulePlayer player(type, rate);
                player.setNatural(0, threshold);
                // A band's gate does nothing until its control is raised; control 8 belongs to the
                // top band, which holds this tone. The other gate needs a notch placed right on
                // the tone, or the sound beside it would leak through.
                if (type == 77) player.setNatural(8, 1.0);
                if (type == 78) player.setNatural(13, hz);
                if (type == 78) player.setNatural(15, 1.0);
                const double rms = ratio * threshold, shut = std::max(0.0, (20.0 / std::max(ratio, 1.0) - 1.0) / 19.0);
                const auto played = player.play(sine(hz, rate, static_cast<int>(rate), rms * std::sqrt(2.0)));
                const double level = settledDb(played), open = std::pow(1.0 - shut, type == 77 ? 4.0 : 1.0);
                // At ratio 0.5, shut is exactly 1 and the expected level would be the logarithm of
                // 0. A shut gate is therefore held to a bound, 40 dB below its input.
                if (shut < 1.0) {
                    EXPECT_NEAR(level, toDb(rms * open), 0.1) << type << ' ' << ratio << " at " << rate;
                } else {
                    EXPECT_LT(level, toDb(rms) - 40.0) << type << " at " << rate;
                }
            }
}

TEST(EightNotches, CutAsWideAsTheirSelectivity) {
    for (double rate : sampleRates)
        for (double hz : { 300.0, 800.0, 1500.0, 8000.0 }) {
            ModulePlayer player(78, rate);
            player.setNatural(0, 1.0);  // above any input
            player.setNatural(13, 1000.0);
            player.setNatural(14, 2.0);
            player.setNatural(15, 1.0);
            const auto played = player.play(sine(hz, rate, static_cast<int>(rate), 0.01));
            // A selectivity of 2 gives a damping of 1/2, corrected a little for the rate: 0.5004
            // at 48 kHz.
            const double turns = 1000.0 / rate, damping = 0.5 / (1.0 - 1.875 * turns * turns);
            const std::complex<double> s(
                0.0, std::tan(std::numbers::pi * hz / rate) / std::tan(std::numbers::pi * 1000.0 / rate));
            // What remains is the sound minus a band-pass. At 1500 Hz and 48 kHz that leaves
            // 0.858, or -1.3 dB. At 1000 Hz nothing would be left, so the list of tones avoids it.
            const std::complex<double> left = 1.0 - damping * s / (s * s + damping * s + 1.0);
            EXPECT_NEAR(levelDb(std::span(played).subspan(played.size() / 2), hz, rate), toDb(0.01 * std::abs(left)),
                        0.1)
                << hz << " Hz at " << rate;
        }
}

/// The eight-band gate with all that a caller can set.
struct ControlledGate {
    explicit ControlledGate(double threshold) {
        player.setNatural(0, threshold);
        for (int i = 1; i <= 8; ++i) player.setNatural(i, 1.0);
    }
    void play(const std::vector<float>& left, const std::vector<float>& right) {
        // Whole slices only, and 48000 samples are 750 of them. Both sides must be equally long,
        // and no longer than the buffers in out.
        for (std::size_t start = 0; start + 64 <= left.size(); start += 64) {
            float* outputs[21];
            for (int i = 0; i < 20; ++i) outputs[i] = out[i].data() + start;
            // This slot carries no sound but the address of the control block, through which
            // settings go in and meters come back. The block must therefore outlive the call, and
            // the output count of 21 must include its slot.
            outputs[nzbl::controlOutput] = reinterpret_cast<float*>(&control);
            const float* const inputs[] = { left.data() + start, right.data() + start };
            player.playSlice(inputs, outputs, 64, 2, 21);
        }
    }

    ModulePlayer player{ 77, 48000.0 };
    nzbl::GateControl control;
    std::array<std::vector<float>, 20> out = [] {
        std::array<std::vector<float>, 20> silence;
        silence.fill(std::vector<float>(48000));
        return silence;
    }();
};

TEST(EightBandGate, GivesWhatItIsAskedFor) {
    const auto low = sine(60.0, 48000.0, 48000, 0.1), high = sine(2800.0, 48000.0, 48000, 0.1);
    std::vector<float> both = low;
    for (std::size_t i = 0; i < both.size(); ++i) both[i] += high[i];
    // The window of 19200 samples holds 24 periods of 60 Hz and 1120 of 2800 Hz, so neither tone
    // leaks into the measurement of the other. Levels are heights: 0.1 reads as -20 dB.
    const auto levelOf = [](const std::vector<float>& sound, double hz) {
        return levelDb(std::span(sound).subspan(24000, 19200), hz, 48000.0);
    };
    {
        SCOPED_TRACE("what it takes away and what it leaves are the whole sound");
        // The open gate is the reference, not the input, because the bands delay the sound. Its
        // threshold of 1e-7 lies far more than a factor of 20 below both tones.
        ControlledGate gate(0.02), open(1e-7);
        gate.control.givesRemoved = 1.0f;
        gate.play(both, both);
        open.play(both, both);
        for (std::size_t i = 0; i < both.size() - 64; ++i)
            ASSERT_NEAR(gate.out[0][i] + gate.out[2][i], open.out[0][i], 3e-5f);
        // Guards against a sum that is right only because nothing was removed. By the curve, about
        // 0.675 of the 60 Hz tone goes, which is -23.4 dB.
        EXPECT_GT(levelOf(gate.out[2], 60.0), -26.0);
    }
    {
        SCOPED_TRACE("solo and monitor");
        ControlledGate gate(1e-7);
        gate.control.isSolo[0] = 1.0f;
        gate.control.isMonitoring = 1.0f;
        gate.control.monitorBand = 5.0f;
        gate.play(both, both);
        EXPECT_NEAR(levelOf(gate.out[0], 60.0), -20.0, 0.1);
        EXPECT_LT(levelOf(gate.out[0], 2800.0), -100.0);
        // The monitored band still sounds at full level here, although the solo of band 0 has
        // taken its gain in the mix to 0.
        EXPECT_NEAR(levelOf(gate.out[4 + 5], 2800.0), -20.0, 0.1);
        EXPECT_EQ(gate.control.gain[5], 0.0f);
        EXPECT_GT(gate.control.meter[0], 0.2f);
    }
    {
        SCOPED_TRACE("a band that follows another one's gate");
        // A threshold of 1.0 is above both tones, so band 5 can pass its 2800 Hz only through the
        // link. Controls count bands from 1 and the arrays from 0: control 1 opens band 0, the
        // source of the link.
        ControlledGate gate(1.0);
        for (std::size_t band : { 0u, 5u }) gate.control.isOpen[band] = 0.0f;
        gate.player.setNatural(1, 0.0);  // band 1 is open
        gate.control.linkSource[5] = 0.0f;
        gate.control.linkAmount[5] = 1.0f;
        gate.play(both, both);
        EXPECT_NEAR(levelOf(gate.out[0], 2800.0), -20.0, 0.1);
    }
    {
        SCOPED_TRACE("inverted");
        ControlledGate gate(1e-7);
        gate.control.isInverted = 1.0f;
        gate.play(both, both);
        EXPECT_LT(levelOf(gate.out[0], 2800.0), -100.0);
    }
    {
        SCOPED_TRACE("a loud left side opens both");
        // The left side's RMS of 0.0707 is 17.7 times the threshold, so its gate is nearly open. A
        // silent right side must not pull the shared gain down.
        ControlledGate gate(0.004);
        gate.play(high, std::vector<float>(48000, 0.0f));
        EXPECT_GT(gate.control.gateGain[5], 0.3f);
    }
}

}  // namespace
}  // namespace kqv::pi
