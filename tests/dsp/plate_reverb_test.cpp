/*
 * Plays impulses, tones and noise through ReverbDattorro and measures arrival times, levels and
 * smoothness. Most tests go through play, which cuts the input into blocks and leaves the reverb's
 * state in place, so consecutive calls form one continuous sound and their order matters. Expected
 * values come from delay lengths counted at 29761 Hz, from the loop's gain per trip or from a
 * filter formula, and are scaled to the sample rate in use.
 */
#include "engine/dsp/plate_reverb.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "engine/dsp/toolbox/numeric.h"
#include "tests/support/allocations.h"
#include "tests/support/tone.h"

namespace kqv::dsp::spat {
namespace {

using namespace tovex::test;
using Samples = std::vector<float>;
using Stereo = std::array<Samples, 2>;

constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

// Both inputs must have the same length, as only the left one is measured. The last block is
// shorter when the length is not a multiple of blockLength.
Stereo play(ReverbDattorro& reverb, const Samples& left, const Samples& right, int blockLength = 64) {
    Stereo out{ Samples(left.size()), Samples(left.size()) };
    for (std::size_t start = 0; start < left.size(); start += static_cast<std::size_t>(blockLength)) {
        const int length = std::min(blockLength, static_cast<int>(left.size() - start));
        reverb.process_block(&out[0][start], &out[1][start], &left[start], &right[start], length);
    }
    return out;
}

TEST(Plate, AnswersAnImpulseAtItsPickUps) {
    // An impulse on the left enters the second half. Its all-pass filter lets -0.75 through at once, the four after the
    // pick-ups 0.7 x 0.7 x 0.5 x 0.5. The first pick-ups are 121 (right) and 266 (left) samples into the plate at 29761
    // Hz.
    for (double rate : sampleRates) {
        ReverbDattorro reverb;
        reverb.set_sample_freq(rate);
        // 20 ms of sound is enough, because the later of the two arrivals comes after 266 / 29761
        // s, about 9 ms.
        Samples impulse(static_cast<std::size_t>(rate / 50)), silence(impulse.size());
        impulse[0] = 1.0f;
        const Stereo out = play(reverb, impulse, silence);
        const auto first = [](const Samples& samples) {
            return std::find_if(samples.begin(), samples.end(), [](float x) { return std::abs(x) > 1e-6f; });
        };
        // At 44100 Hz the left arrival is sample 394 (from 394.16) and the right one sample 179
        // (from 179.30).
        EXPECT_EQ(first(out[0]) - out[0].begin(), std::lround(266 * rate / 29761)) << rate;
        EXPECT_EQ(first(out[1]) - out[1].begin(), std::lround(121 * rate / 29761)) << rate;
        // 0.1225 is the product 0.7 x 0.7 x 0.5 x 0.5. The two sides are expected with opposite
        // signs.
        EXPECT_NEAR(*first(out[0]), -0.75 * 0.1225, 1e-6) << rate;
        EXPECT_NEAR(*first(out[1]), 0.75 * 0.1225, 1e-6) << rate;
    }
}

TEST(Plate, ADelayHoldsItsFullLength) {
    for (int longest : { 64, 65, 66 }) {  // 64 and a block fill a ring of 128 samples exactly
        PlainDelay delay;
        delay.set_max_len(longest);
        delay.set_delay(longest);
        Samples steps(256), out(steps.size());
        // Counting up from 1 makes each output value tell which input it came from: with a delay
        // of 64, out[192] must be 129, the value at index 128.
        std::iota(steps.begin(), steps.end(), 1.0f);
        for (std::size_t start = 0; start < steps.size(); start += 64)
            delay.process_block(&out[start], &steps[start], 64);
        EXPECT_EQ(out[192], steps[static_cast<std::size_t>(192 - longest)]) << longest;
    }
}

TEST(Plate, SoundsTheSameInBlocksOfAnySize) {
    const Samples left = sine(440, 48000, 48000), right = sine(1234, 48000, 48000);
    ReverbDattorro whole, split;
    whole.set_sample_freq(48000);
    split.set_sample_freq(48000);
    // Blocks of 7 do not divide 48000, so the split run ends with a block of a single sample.
    const Stereo expected = play(whole, left, right, 1000), out = play(split, left, right, 7);
    for (int i : { 0, 1 })
        EXPECT_THAT(out[static_cast<std::size_t>(i)],
                    testing::Pointwise(testing::FloatNear(1e-5f), expected[static_cast<std::size_t>(i)]));
}

// Adds the powers of both channels, not their decibels: two channels at -20 dB each give about -17
// dB.
double tailDb(const Stereo& sound) {
    return 10 * std::log10(std::pow(10, rmsDb(sound[0]) / 10) + std::pow(10, rmsDb(sound[1]) / 10));
}

TEST(Plate, DecaysAsSetOrKeepsItsTail) {
    for (double rate : sampleRates) {
        ReverbDattorro reverb;
        reverb.set_sample_freq(rate);
        reverb.set_decay(0.8f);
        const auto second = static_cast<std::size_t>(rate);
        Samples tone = sine(500, rate, static_cast<int>(second));
        const Samples silence(second);
        // Fills the plate; the two measurements after it are the first and the second second of
        // the tail.
        play(reverb, tone, tone);
        // A trip through both halves takes 0.726 s (21589 samples at 29761 Hz) and applies the factor 0.8 four times.
        const double early = tailDb(play(reverb, silence, silence)), late = tailDb(play(reverb, silence, silence));
        // A factor of 0.8 is -1.94 dB, so four of them in 0.726 s make about -10.7 dB per second,
        // which is the distance between the two measurements.
        EXPECT_NEAR(late - early, 4 * toDb(0.8) / 0.726, 2.0) << rate;

        // While frozen, the plate must neither take in the ten further seconds of tone nor lose
        // what it holds, so the level afterwards is compared with the one at the start.
        reverb.set_freeze(true);
        const double frozen = tailDb(play(reverb, tone, tone));
        for (int i = 0; i < 10; ++i) play(reverb, tone, tone);
        EXPECT_NEAR(tailDb(play(reverb, silence, silence)), frozen, 3.0) << rate;
        reverb.flush_tank();
        play(reverb, Samples(second / 100), Samples(second / 100));  // the tail fades out first
        // Two channels at the floor of -200 dB add up to about -197 dB. The comparison is exact,
        // so no remnant may be left in the plate, which is still frozen here.
        EXPECT_EQ(tailDb(play(reverb, silence, silence)), -200 + toDb(std::sqrt(2.0))) << rate;
    }
}

TEST(Plate, SettingsChangeWithoutAStep) {
    // In the second difference the tone itself stays below 0.01, and the bend at the start of a 5 ms fade below 0.02. A
    // step would show at its full height.
    const struct {
        const char* what;
        // Lambdas without captures convert to this plain function pointer. The flag is true on
        // even rounds and false on odd ones; entries that ignore it repeat the same call each
        // round.
        void (*change)(ReverbDattorro&, bool);
    } cases[] = {
        { "nothing", [](ReverbDattorro&, bool) {} },
        { "freeze", [](ReverbDattorro& plate, bool on) { plate.set_freeze(on); } },
        { "size", [](ReverbDattorro& plate, bool on) { plate.set_room_size(on ? 0.6f : 1.0f); } },
        { "pitch", [](ReverbDattorro& plate, bool on) { plate.set_pitch_shift(on ? 700.0f : 0.0f, true); } },
        { "one ramp, running all the time",
          [](ReverbDattorro& plate, bool) { plate.set_pitch_shift(-400.0f, false); } },
        { "flush", [](ReverbDattorro& plate, bool) { plate.flush_tank(); } },
    };
    const double rate = 48000;
    // 200 Hz at 48000 Hz has 240 samples per cycle, so this is 64 cycles and also 240 blocks of
    // 64.
    const Samples tone = sine(200, rate, 240 * 64);  // whole cycles, so that it can be repeated
    for (const auto& c : cases) {
        ReverbDattorro plate;
        plate.set_sample_freq(rate);
        plate.set_decay(0.7f);
        play(plate, tone, tone);
        float sharpest = 0.0f;
        for (int i = 0; i < 12; ++i) {
            c.change(plate, i % 2 == 0);
            const Samples out = play(plate, tone, tone)[0];
            // For a tone of amplitude A the second difference reaches about (2 pi * 200 / 48000)^2
            // * A, or 0.0007 * A, whereas a step of height h shows up as h. That is how a small
            // click stands out from a loud tone.
            for (std::size_t k = 2; k < out.size(); ++k)
                sharpest = std::max(sharpest, std::abs(out[k] - 2 * out[k - 1] + out[k - 2]));
        }
        EXPECT_LT(sharpest, 0.02f) << c.what;
    }
}

TEST(Plate, AFrozenLoopNeverGrows) {
    struct Case {
        float cents, size;
        bool isSpread;
    };
    // Frequencies that a downward shift makes inaudibly low would add up, past full scale after 20 seconds. Upwards,
    // jumps of the moving lines in step with the trips round the loop would repeat the same part of the sound for ever.
    for (const Case& c : { Case{ -1200.0f, 0.05f, false }, Case{ -1200.0f, 1.0f, false }, Case{ -1200.0f, 4.0f, false },
                           Case{ -100.0f, 1.0f, false }, Case{ 0.0f, 1.0f, false }, Case{ 1200.0f, 0.463f, true },
                           Case{ 900.0f, 0.537f, true }, Case{ 600.0f, 0.973f, true } }) {
        ReverbDattorro plate;
        plate.set_sample_freq(44100);
        plate.set_room_size(c.size);
        plate.set_pitch_shift(c.cents, c.isSpread);
        plate.set_tank_filter(2.5f, 20000.0f);
        // The vector called second is one second of silence, used below as a unit of time.
        const Samples second(44100), tone = sine(300, 44100, 44100);
        play(plate, tone, tone);
        plate.set_freeze(true);
        // One second passes between the freeze and the reference measurement, so the change itself
        // is not part of the reference.
        play(plate, second, second);
        const double frozen = tailDb(play(plate, second, second));
        double loudest = -200;
        for (int i = 0; i < 20; ++i) loudest = std::max(loudest, tailDb(play(plate, second, second)));
        // Only growth fails here. A loop that slowly fades passes, so this says nothing about how
        // well the sound is kept.
        EXPECT_LT(loudest, frozen + 4.0) << c.cents << " cents, size " << c.size;
    }
}

TEST(Plate, FullDecayOnASteadyToneStaysWithinReason) {
    ReverbDattorro plate;
    plate.set_sample_freq(48000);
    plate.set_decay(1.0f);
    const Samples tone = sine(300, 48000, 48000);
    double loudest = -200;
    for (int i = 0; i < 30; ++i) loudest = std::max(loudest, tailDb(play(plate, tone, tone)));
    // 20 dB is an amplitude of 10, measured over the power of both channels together.
    EXPECT_LT(loudest, 20.0);  // the loop is at full scale, and its pick-ups add up
}

TEST(Plate, FiltersItsOutputBetweenTwoCorners) {
    // The filter is after everything else, so the sound with and without it differs by its own curve: a high-pass and a
    // low-pass of first order.
    const double rate = 48000;
    // The level at one frequency is read from the second half of 131072 samples, about 1.4 s after
    // the start, when the reverb has had time to build up. The vector from play lives until the
    // end of the full expression, so the span stays valid while levelDb reads it.
    const auto level = [rate](double hz, float low, float high) {
        ReverbDattorro reverb;
        reverb.set_sample_freq(rate);
        reverb.set_input_filter(low, high);
        const Samples tone = sine(hz, rate, 1 << 17);
        return levelDb(std::span(play(reverb, tone, tone)[0]).subspan(1 << 16), hz, rate);
    };
    // The tangents give the frequency relative to the corner on the warped scale of the bilinear
    // transform. At the corner itself the result is 1, where a first-order filter is 3 dB down.
    const auto gain = [rate](double hz, double corner) {
        return std::tan(std::numbers::pi * hz / rate) / std::tan(std::numbers::pi * corner / rate);
    };
    for (double hz : { 100.0, 500.0, 3000.0, 9000.0 }) {
        const std::complex<double> i(0, 1), overLow = i * gain(hz, 400), overHigh = i * gain(hz, 4000);
        // High-pass times low-pass. For 100 Hz, overLow is about 0.25i, which gives 0.25 /
        // sqrt(1.0625) = 0.243 or -12.3 dB, while the low-pass takes almost nothing.
        const double band = std::abs(overLow / (1.0 + overLow) / (1.0 + overHigh));
        // With the corners crossed, the two filters are added instead of chained: what lies above
        // 4000 Hz or below 400 Hz passes and the middle is weakened.
        const double gap = std::abs(overHigh / (1.0 + overHigh) + 1.0 / (1.0 + overLow));
        EXPECT_NEAR(level(hz, 400, 4000) - level(hz, 0, 0), toDb(band), 0.15) << hz;
        EXPECT_NEAR(level(hz, 4000, 400) - level(hz, 0, 0), toDb(gap), 0.15) << hz;
    }
}

TEST(Plate, TransposesWhatCirculates) {
    // A short 400 Hz tone, after one or two trips round the loop: loudest near 400 Hz and near 800 Hz.
    const auto tail = [](float cents, bool isSpread) {
        ReverbDattorro reverb;
        reverb.set_sample_freq(48000);
        reverb.set_decay(0.9f);
        reverb.set_pitch_shift(cents, isSpread);
        Samples tone = sine(400, 48000, 9600);
        // 0.2 s of tone is followed by silence up to 1.6 s. The last 0.2 s are measured, when the
        // input has long ended and only circulating sound is left.
        tone.resize(76800);
        const Stereo out = play(reverb, tone, tone);
        std::array<double, 2> levels{ -200, -200 };
        // The loudest of several frequencies within 4 % counts, so a small detuning of the shifted
        // sound does not hide it. Octave 0 searches around 400 Hz, octave 1 around 800 Hz.
        for (int octave : { 0, 1 })
            for (double detune = 0.96; detune < 1.04; detune += 0.01) {
                double& level = levels[static_cast<std::size_t>(octave)];
                level =
                    std::max(level, levelDb(std::span(out[0]).subspan(67200), std::ldexp(400 * detune, octave), 48000));
            }
        return levels;
    };
    const auto plain = tail(0, false);
    for (bool isSpread : { false, true }) {
        const auto shifted = tail(1200, isSpread);
        // 1200 cents are one octave, so energy must leave the region of 400 Hz and turn up around
        // 800 Hz.
        EXPECT_LT(shifted[0], plain[0] - 8) << isSpread;
        EXPECT_GT(shifted[1], plain[1] + 25) << isSpread;
    }
}

TEST(Plate, StaysFiniteAndOffTheHeapWhateverMoves) {
    // A fixed seed makes a failing run repeatable.
    std::mt19937 random(5);
    std::uniform_real_distribution<float> share(0.0f, 1.0f);
    for (double rate : sampleRates) {
        ReverbDattorro reverb;
        reverb.set_sample_freq(rate);
        Samples left(64), right(64);
        float loudest = 0.0f;
        // The buffers are made before this call, so what is counted comes from the setters and the
        // processing.
        const auto allocations = tovex::allocationsIn([&] {
            for (int block = 0; block < 20000; ++block) {
                for (std::size_t i = 0; i < 64; ++i) {
                    left[i] = 2 * share(random) - 1;
                    right[i] = 2 * share(random) - 1;
                }
                // Seven of a hundred numbers change a setting, about one block in fourteen; the
                // other blocks just play.
                switch (random() % 100) {
                    case 0:
                        reverb.set_decay(0.98f * share(random));
                        break;
                    case 1:
                        // The fourth power favours small rooms: half of the draws stay below 4 /
                        // 16 + 1 / 256, about 0.254, while the largest come close to 4.
                        reverb.set_room_size(1.0f / 256 + 4 * std::pow(share(random), 4.0f));
                        break;
                    case 2:
                        reverb.set_pitch_shift(2400 * share(random) - 1200, random() % 2 == 0);
                        break;
                    case 3:
                        reverb.set_input_diffusion(share(random));
                        break;
                    case 4:
                        reverb.set_tank_diffusion(share(random));
                        break;
                    case 5:
                        // Both corners are drawn on their own, so they may be crossed, and at the
                        // lower rates they may lie above half the sample rate.
                        reverb.set_input_filter(40000 * share(random), 40000 * share(random));
                        break;
                    case 6:
                        reverb.set_tank_filter(40000 * share(random), 40000 * share(random));
                        break;
                }
                // Output overwrites input, and the length varies from 1 to 64. Samples beyond that
                // length are still the noise, at most 1 in size, and do no harm to the check
                // below.
                reverb.process_block(left.data(), right.data(), left.data(), right.data(),
                                     1 + static_cast<int>(random() % 64));
                // std::max would drop a NaN given as its second argument, so a value that is not
                // finite is replaced by one that must exceed the limit.
                for (const Samples* samples : { &left, &right })
                    for (float x : *samples) loudest = std::max(loudest, std::isfinite(x) ? std::abs(x) : 1e9f);
            }
        });
        EXPECT_LT(loudest, 50.0f) << rate;
        EXPECT_EQ(allocations, 0) << rate;
    }
}

}  // namespace
}  // namespace kqv::dsp::spat
