// Delays, rooms and sweeps in real units: times, levels, frequencies.
#include "tests/support/module_settings.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <numeric>

namespace kqv::pi {
namespace {

using namespace tovex::test;
using Stereo = ModulePlayer::Stereo;

// Times, levels and frequencies below are in seconds, decibels and hertz, so the same expectation
// has to hold at all four rates; tolerances that depend on the sample grid are divided by the
// rate.
constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

// The tests give the parameter as a local enumerator. Those count on from 0 or from the last value
// written out, so the order of names and the explicit numbers in each enum have to match the
// module's parameter indices.
struct Setting {
    int parameter;
    double value;  // in the parameter's own unit
};

/// A module of an effect type, set up and ready to play.
ModulePlayer playerOf(int type, double sampleRate, std::initializer_list<Setting> settings = {}) {
    // The result is dereferenced at once, so the type must be a number that findModule knows.
    const ModuleRow& row = *findModule(type);
    ModulePlayer player(row.make, sampleRate);
    // Settings are applied in the order listed and before the first sample is played. Parameters
    // that are not listed keep the values a new player starts with, and several expectations below
    // rest on those.
    for (const Setting& setting : settings) Settings(row).set(player, setting.parameter, setting.value);
    return player;
}

// The length is cut to whole samples, 0.4 s at 48000 Hz giving 19200, and must come to at least
// one, because the first sample is written without a check.
std::vector<float> impulse(double seconds, double sampleRate) {
    std::vector<float> sound(static_cast<std::size_t>(seconds * sampleRate));
    sound[0] = 1.0f;
    return sound;
}

/// The sum of a repeat, however far a filter has spread it over neighbouring samples.
double sumAround(const std::vector<float>& sound, double seconds, double sampleRate) {
    // The time is rounded to the nearest sample, so 0.375 s at 44100 Hz, which is 16537.5, becomes
    // 16538. The window takes 20 samples on either side, 41 in all, and has to lie wholly inside
    // the sound.
    const auto middle = sound.begin() + std::lround(seconds * sampleRate);
    return std::accumulate(middle - 20, middle + 21, 0.0);
}

// The impulse enters on one side only, which shows where each repeat comes out. Its 1.3 s leave
// room for the third repeat at 3 · 0.375 = 1.125 s. At the initial feedback the repeats must sum
// to 0.5, 0.25 and 0.125.
TEST(Delay, RepeatsInTimeAndSwapsSides) {
    enum { inputMix, delayMix, timeLeft, feedbackLeft, link = 5, timeRight = 6, pingPong = 9 };
    for (double rate : sampleRates) {
        const std::vector<float> sound = impulse(1.3, rate), silence(sound.size());
        Stereo played = playerOf(62, rate).play(sound, silence);
        // Compared exactly: the dry sound has to pass without gain and without any latency.
        EXPECT_EQ(played[0][0], 1.0f);
        for (int repeat : { 1, 2, 3 })
            EXPECT_NEAR(sumAround(played[0], 0.375 * repeat, rate), std::pow(0.5, repeat), 0.012)
                << repeat << ' ' << rate;

        // The first repeat crosses to the right at 0.375 s and the second returns to the left at
        // 0.75 s with 0.25. The left side must be empty at the time of the first, or the sound
        // would merely have been copied to both.
        played = playerOf(62, rate, { { pingPong, 1.0 } }).play(sound, silence);
        EXPECT_NEAR(sumAround(played[1], 0.375, rate), 0.5, 0.012) << rate;
        EXPECT_NEAR(sumAround(played[0], 0.375, rate), 0.0, 0.001) << rate;
        EXPECT_NEAR(sumAround(played[0], 0.75, rate), 0.25, 0.012) << rate;

        // With the link off, the right side follows its own time. The impulse is therefore on the
        // right now, and its repeat is due at 0.1 s rather than at 0.375 s.
        played = playerOf(62, rate, { { link, 0.0 }, { timeRight, 0.1 } }).play(silence, sound);
        EXPECT_NEAR(sumAround(played[1], 0.1, rate), 0.5, 0.012) << rate;
    }
}

TEST(Feedback, StaysWithinReasonWhereSoundMeetsItself) {
    // A tone that meets its own repeats at feedback 1 would be 40 dB louder after a minute, in a flanger of 2 ms at
    // once.
    const std::vector<float> second = sine(500.0, 48000.0, 48000);
    // Both delays hold whole cycles of 500 Hz, 50 in 0.1 s and one in 2 ms, so the repeats add up
    // in phase. Without a limit, feedback of 0.995 would build up towards 1 / (1 - 0.995) = 200
    // times the tone.
    for (ModulePlayer& player : std::array{ playerOf(62, 48000.0, { { 2, 0.1 }, { 3, 1.0 } }),
                                            playerOf(71, 48000.0, { { 1, 0.0 }, { 2, 0.002 }, { 3, 0.995 } }) }) {
        std::vector<float> played;
        // A second holds 500 whole cycles, so the same buffer can be played again and again
        // without a jump at the seam. Only the last of the 30 seconds is kept and judged.
        for (int i = 0; i < 30; ++i) played = player.play(second);
        EXPECT_LT(*std::max_element(played.begin(), played.end()), 3.0f);
    }
}

// A shift moves 1000 Hz by 300 Hz to 1300 Hz, while its mirror image would stand at 700 Hz. The
// shifted tone must keep the level of the input, 0.5 or -6.02 dB, and the image must stay about 44
// dB below it.
TEST(FrequencyShifter, MovesEveryToneByTheSameHertz) {
    for (double rate : sampleRates)
        for (const auto& [toneHz, shiftHz] : { std::pair(1000.0, 300.0), std::pair(1000.0, -300.0),
                                               std::pair(5000.0, -2000.0), std::pair(2000.0, 2500.0) }) {
            const auto played =
                playerOf(73, rate, { { 0, shiftHz } }).play(sine(toneHz, rate, static_cast<int>(rate), 0.5));
            // The first half second is left out, so that the start of the sound does not count in
            // the levels.
            const std::span settled = std::span(played).subspan(played.size() / 2);
            EXPECT_NEAR(levelDb(settled, toneHz + shiftHz, rate), -6.02, 0.3)
                << toneHz << ' ' << shiftHz << ' ' << rate;
            EXPECT_LT(levelDb(settled, toneHz - shiftHz, rate), -50.0) << toneHz << ' ' << shiftHz << ' ' << rate;
        }
    // What a downward shift would fold through 0 Hz is removed first.
    const auto folded = playerOf(73, 48000.0, { { 0, -2500.0 } }).play(sine(500.0, 48000.0, 48000, 0.5));
    // 500 - 2500 gives -2000 Hz, which would be heard as 2000 Hz. The input has an RMS level of
    // about -9 dB, so at least 21 dB of it must be gone.
    EXPECT_LT(rmsDb(std::span(folded).subspan(24000)), -30.0);
}

TEST(Tremolo, SwingsBetweenTheLevelsOfItsCurve) {
    // At saturation s and swing 1 + a the gain is x (2 - x) / s with x = (1 + a) s / 2.
    enum { speed, amount, waveform, saturation, bias };
    struct Case {
        double amount, saturation, bias, lowest, highest;
    };
    for (double rate : sampleRates) {
        // A constant input of 1 makes the output the gain itself. One second at 5 Hz holds five
        // whole cycles, so both extremes are reached wherever the cycle starts.
        const std::vector<float> ones(static_cast<std::size_t>(rate), 1.0f);
        for (const Case& c : { Case{ 0.25, 0.0, 0.0, 0.75, 1.25 }, Case{ 1.0, 0.75, 0.0, 0.0, 1.25 },
                               Case{ 0.0, 0.75, 0.0, 0.8125, 0.8125 }, Case{ 0.5, 0.0, 1.0, 1.0, 2.0 } }) {
            // In the last case, bias 1 lifts the swing of 0.5 by its own amount, from 0.5 to 1.5
            // up to 1.0 to 2.0.
            const auto gains =
                playerOf(85, rate,
                         { { speed, 5.0 }, { amount, c.amount }, { saturation, c.saturation }, { bias, c.bias } })
                    .play(ones);
            const auto [lowest, highest] = std::minmax_element(gains.begin(), gains.end());
            EXPECT_NEAR(*lowest, c.lowest, 0.005) << c.amount << ' ' << rate;
            EXPECT_NEAR(*highest, c.highest, 0.005) << c.amount << ' ' << rate;
        }
        const auto square =
            playerOf(85, rate, { { speed, 5.0 }, { amount, 0.25 }, { waveform, 1.0 }, { saturation, 0.0 } }).play(ones);
        int changes = 0;
        // The square swings between 0.75 and 1.25, so 1 is its middle and each crossing counts as
        // one change. Five cycles make ten, give or take one for where the second begins and ends.
        for (std::size_t i = 1; i < square.size(); ++i) changes += (square[i] > 1.0f) != (square[i - 1] > 1.0f);
        EXPECT_NEAR(changes, 10, 1) << rate;
    }
}

TEST(HarmonicTremolo, BassAndTrebleSwingAgainstEachOther) {
    enum { speed, amount, bass, treble };
    for (double rate : sampleRates) {
        // Measures 25 ms centred on a quarter of the cycle; the first quarter is read from 0.2375
        // s to 0.2625 s. At 60 Hz that is one and a half cycles, and whole half cycles keep the
        // RMS independent of the phase.
        const auto envelopeAt = [rate](double toneHz, int quarter) {  // of a cycle of one second
            const auto played = playerOf(74, rate, { { speed, 1.0 } }).play(sine(toneHz, rate, static_cast<int>(rate)));
            return rmsDb(std::span(played).subspan(static_cast<std::size_t>(rate * (0.25 * quarter - 0.0125)),
                                                   static_cast<std::size_t>(rate * 0.025)));
        };
        const double bassSwing = envelopeAt(60.0, 1) - envelopeAt(60.0, 3),
                     trebleSwing = envelopeAt(15000.0, 1) - envelopeAt(15000.0, 3);
        EXPECT_GT(std::abs(bassSwing), 15.0) << rate;
        EXPECT_GT(std::abs(trebleSwing), 15.0) << rate;
        // A negative product means opposite signs: one band is loud at the quarter where the other
        // is quiet. The two checks before it make sure that neither swing is close to zero, where
        // its sign would mean little.
        EXPECT_LT(bassSwing * trebleSwing, 0.0) << rate;
    }
    const std::vector<float> tone = sine(900.0, 48000.0, 4800, 0.5);
    // With both swings at 0 the bands have to add up to the input again, sample by sample. A delay
    // or a turn of phase from splitting them would fail here even if the level were right.
    const auto still = playerOf(74, 48000.0, { { bass, 0.0 }, { treble, 0.0 } }).play(tone);
    for (std::size_t i = 0; i < tone.size(); ++i) ASSERT_NEAR(still[i], tone[i], 1e-6);
}

TEST(Room, KeepsItsTailWhenFrozen) {
    enum { wet = 2, dry, mode = 5 };
    for (double rate : sampleRates) {
        // The dry sound is off, so what is measured is the room alone. Otherwise the tone played
        // into the frozen room below would be heard directly and hide whether it enters the tail.
        ModulePlayer player = playerOf(72, rate, { { dry, 0.0 } });
        const auto second = static_cast<std::size_t>(rate);
        const std::vector<float> tone = sine(700.0, rate, static_cast<int>(second)), silence(second);
        player.play(tone);
        Settings(*findModule(72)).set(player, mode, 1.0);
        // The second right after the switch is not measured, so that the reference level is taken
        // from a room that has already been frozen for a while.
        player.play(silence);
        const double frozen = rmsDb(player.play(silence));
        for (int i = 0; i < 20; ++i) player.play(silence);
        EXPECT_NEAR(rmsDb(player.play(silence)), frozen, 2.0) << rate;  // the echoes beat
        EXPECT_GT(frozen, -40.0) << rate;
        EXPECT_NEAR(rmsDb(player.play(tone)), frozen, 2.0) << rate;  // nothing new enters
        Settings(*findModule(72)).set(player, mode, 0.0);
        // Once the freeze is off, the tail must die away again. Ten seconds pass before the level
        // is read, which also shows that the frozen sound is not kept anywhere.
        for (int i = 0; i < 10; ++i) player.play(silence);
        EXPECT_LT(rmsDb(player.play(silence)), -100.0) << rate;
    }
}

TEST(PlateRoom, AnswersAfterItsPreDelayWithTheReflectionsAskedFor) {
    enum { dry, early, diffuse, preDelay, taps, duration, decay, stereo };
    for (double rate : sampleRates) {
        // With dry and diffuse at 0 only the separate early reflections are left, and both sides
        // receive the same impulse. Pre-delay and duration are not set, so the bounds below depend
        // on their initial values.
        const Stereo played = playerOf(88, rate, { { dry, 0.0 }, { early, 1.0 }, { diffuse, 0.0 }, { taps, 16 } })
                                  .play(impulse(0.4, rate), impulse(0.4, rate));
        for (const auto& side : played) {
            int count = 0;
            for (std::size_t i = 0; i < side.size(); ++i)
                if (std::abs(side[i]) > 0.002f) {  // the filter against offsets leaves a faint trace behind each
                    // Each sample above the threshold counts as one reflection. Two that fall
                    // together count once and one spread over two samples counts twice, hence the
                    // tolerance of 2. The bounds are 25 ms and 275 ms with 0.1 ms to spare.
                    ++count;
                    EXPECT_GE(static_cast<double>(i) / rate, 0.0249) << rate;
                    EXPECT_LE(static_cast<double>(i) / rate, 0.2751) << rate;
                }
            EXPECT_NEAR(count, 16, 2) << rate;
        }
        // The input is the same on both sides, so any difference comes from the room's own pattern
        // of reflections.
        EXPECT_NE(played[0], played[1]) << rate;
    }
    // At stereo 0 the same input has to give the same room on both sides.
    const Stereo narrow =
        playerOf(88, 48000.0, { { diffuse, 0.0 }, { stereo, 0.0 } }).play(impulse(0.4, 48000.0), impulse(0.4, 48000.0));
    for (std::size_t i = 0; i < narrow[0].size(); ++i) ASSERT_NEAR(narrow[0][i], narrow[1][i], 1e-6);
}

// The switch that empties the room may have been left on when the preset was saved.
TEST(PlateRoom, FreezesWhatSoundsAfterALoad) {
    enum { dry, early, freeze = 18, flush };
    double levels[2];
    for (const int isLeftOn : { 0, 1 }) {
        ModulePlayer player = playerOf(88, 48000.0, { { dry, 0.0 }, { early, 0.0 }, { flush, 1.0 * isLeftOn } });
        // Comes after the switch has been set, so that the room starts with it already on instead
        // of seeing it turned on during the sound.
        player.clear();
        const std::vector<float> tone = sine(700.0, 48000.0, 48000), silence(48000);
        player.play(tone);
        Settings(*findModule(88)).set(player, freeze, 1.0);
        player.play(silence);
        levels[isLeftOn] = rmsDb(player.play(silence));
    }
    // A switch left on must make no difference: the frozen tail has to be as loud as in the run
    // where it was off.
    EXPECT_NEAR(levels[1], levels[0], 0.1);
}

TEST(Flanger, PlaysItsVoiceAtTheDelaySet) {
    enum { speed, depth, delay, feedback, mix = 8, oversampling = 10 };
    for (double rate : sampleRates)
        for (double isFast : { 0.0, 1.0 }) {
            // Depth 0 holds the delay still and mix 1 leaves only the delayed voice, so the
            // impulse below comes back as the voice's own impulse response.
            ModulePlayer player =
                playerOf(71, rate, { { depth, 0.0 }, { delay, 0.01 }, { mix, 1.0 }, { oversampling, isFast } });
            const auto quarter = static_cast<std::size_t>(rate / 4);
            player.play(std::vector<float>(quarter));  // four times the rate takes over once its line has filled
            const auto played = player.play(impulse(0.05, rate));
            double sum = 0.0, centre = 0.0;
            for (std::size_t i = 0; i < played.size(); ++i) {
                sum += static_cast<double>(played[i]);
                // The centre of gravity gives the delay even when the impulse is spread over
                // several samples: equal halves at samples 480 and 481 give 480.5. The sum it is
                // divided by is the gain for a constant input, which should be 1.
                centre += static_cast<double>(i) * static_cast<double>(played[i]);
            }
            EXPECT_NEAR(sum, 1.0, 0.01) << rate << ' ' << isFast;
            // Half a sample is allowed at the plain rate. With oversampling it is five samples
            // more, as room for the delay of the extra filters.
            EXPECT_NEAR(centre / sum / rate, 0.01, isFast * 5.0 / rate + 0.5 / rate) << rate << ' ' << isFast;
        }
}

TEST(AllPassPhaser, CutsWhereItsStagesTurnTheSoundRound) {
    // Two stages turn their corner frequency by half a turn, so that it cancels the dry sound. Four do so at tan(pi/8)
    // and tan(3 pi/8) of the corner.
    enum { stages = 3, lowest, highest };
    for (double rate : sampleRates)
        for (const auto& [stageCount, notchHz] :
             { std::pair(1.0, 1000.0), std::pair(2.0, 414.2), std::pair(2.0, 2414.2) }) {
            // The tone of 0.01 is at -40 dB, so adding 40 gives the gain relative to the input.
            // The low level also keeps the saturation out of the result. Lowest and highest are
            // equal, which holds the sweep at 1000 Hz and the notches still.
            const auto levelAt = [&](double hz) {
                const auto played =
                    playerOf(80, rate, { { stages, stageCount }, { lowest, 1000.0 }, { highest, 1000.0 } })
                        .play(sine(hz, rate, static_cast<int>(rate), 0.01));
                return levelDb(std::span(played).subspan(played.size() / 2), hz, rate) + 40.0;
            };
            // The parameter counts pairs: 1.0 means two stages with one notch at 1000 Hz, 2.0
            // means four stages with notches at 1000 · 0.4142 and 1000 · 2.4142 Hz. The levels
            // beside the notch and at 20 Hz show that it is a notch and not a general loss.
            EXPECT_LT(levelAt(notchHz), -30.0) << stageCount << ' ' << rate;
            EXPECT_GT(levelAt(notchHz * 1.5), -12.0) << stageCount << ' ' << rate;
            EXPECT_GT(levelAt(20.0), -2.0) << stageCount << ' ' << rate;
        }
}

// Its saturation makes an offset, which the loop must not hold for ever. Nor may it howl.
TEST(AllPassPhaser, FallsSilentAfterTheSound) {
    enum { feedback = 2, stages, source = 6 };
    for (double rate : sampleRates)
        for (const auto& [loop, count, tap] :
             { std::tuple(0.9, 1.0, 2.0), { 0.995, 4.0, 2.0 }, { -0.995, 10.0, 4.0 } }) {
            ModulePlayer player = playerOf(80, rate, { { feedback, loop }, { stages, count }, { source, tap } });
            // Loud enough at 0.9 to drive the saturation, for 0.2 s or twelve cycles.
            player.play(sine(60.0, rate, static_cast<int>(0.2 * rate), 0.9));
            const std::vector<float> silence(static_cast<std::size_t>(rate));
            for (int i = 0; i < 9; ++i) player.play(silence);
            // The RMS includes a constant offset: one of 0.001 would read -60 dB and fail,
            // although nobody could hear it as a tone. Nine seconds of silence have passed by
            // then.
            EXPECT_LT(rmsDb(player.play(silence)), -80.0) << rate << ' ' << loop;
        }
}

TEST(FrequencyPhaser, LeavesNoMirrorImageOfTheBassAtAnyRate) {
    enum { speed, depth, feedback, mix = 4 };
    for (double rate : sampleRates) {
        const auto played =
            playerOf(79, rate, { { speed, 20.0 }, { mix, 1.0 } }).play(sine(250.0, rate, static_cast<int>(rate), 0.02));
        const std::span settled = std::span(played).subspan(played.size() / 2);
        // The speed of 20 Hz puts the voice on one side of 250 Hz and its mirror image on the
        // other. Only the distance between 270 and 230 Hz counts, since the direction is left at
        // its initial value. At 192000 Hz the tone is just 1/768 of the rate.
        EXPECT_GT(std::abs(levelDb(settled, 270.0, rate) - levelDb(settled, 230.0, rate)), 30.0) << rate;
    }
}

TEST(FrequencyPhaser, ShiftsByItsSpeed) {
    enum { speed, depth, mix = 4, direction = 10 };
    for (double rate : sampleRates)
        for (double finest : { 1.0, 3.0 })
            for (double isUp : { 0.0, 1.0 }) {
                const auto played =
                    playerOf(79, rate, { { speed, 20.0 }, { depth, finest }, { mix, 1.0 }, { direction, isUp } })
                        .play(sine(1000.0, rate, static_cast<int>(rate), 0.02));
                const std::span settled = std::span(played).subspan(played.size() / 2);
                const double up = levelDb(settled, 1020.0, rate), down = levelDb(settled, 980.0, rate);
                EXPECT_GT(std::abs(up - down), 35.0) << rate;
                // The input of 0.02 is at -34 dB, so the louder side has to keep the full level of
                // the tone. The check after it ties the direction switch to the side that wins.
                EXPECT_NEAR(std::max(up, down), -34.0, 0.7) << rate;
                EXPECT_EQ(up > down, isUp > 0.5) << rate;
            }
}

TEST(CircuitPhaser, SweepsAndLeavesNothingBehind) {
    enum { speed, width, depth, mix, feedback };
    for (double rate : sampleRates) {
        const int second = static_cast<int>(rate);
        const auto tone = sine(300.0, rate, second, 0.5);
        // With mix at 0 the output must equal the input bit for bit, without any latency.
        EXPECT_EQ(playerOf(82, rate, { { mix, 0.0 } }).play(tone), tone) << rate;
        for (double loop : { -0.995, 0.995 }) {
            ModulePlayer player = playerOf(82, rate, { { feedback, loop }, { width, 1.4 } });
            const auto played = player.play(tone);
            // Feedback close to 1 in either sign must not let the tone of 0.5 grow beyond 2 while
            // it plays.
            EXPECT_LT(*std::max_element(played.begin(), played.end()), 2.0f) << rate;
            for (int i = 0; i < 4; ++i) player.play(std::vector<float>(tone.size()));
            // After four seconds of silence nothing may be left, neither a ringing loop nor an
            // offset, which the RMS would include.
            EXPECT_LT(rmsDb(player.play(std::vector<float>(4800))), -100.0) << rate;
        }
    }
}

TEST(CircuitPhaser, SweepsAlikeAtEveryRate) {
    // How loud a tone is in each tenth of a second of a sweep.
    enum { speed, width, depth, mix };
    const auto sweepAt = [](double rate) {
        const auto played = playerOf(82, rate, { { speed, 1.0 }, { mix, 0.5 }, { width, 1.4 }, { depth, 1.0 } })
                                .play(sine(600.0, rate, 2 * static_cast<int>(rate), 0.1));
        std::vector<double> levels;
        const auto tenth = static_cast<std::size_t>(rate / 10.0);
        // The first half second is skipped, which leaves 15 levels from 0.5 s to 2 s. A tenth of a
        // second holds 60 whole cycles of 600 Hz, so the levels follow the sweep and not the wave.
        for (std::size_t i = 5; i < 20; ++i) levels.push_back(rmsDb(std::span(played).subspan(i * tenth, tenth)));
        return levels;
    };
    const auto expected = sweepAt(48000.0);
    // Makes sure that there is a sweep to compare. If the level stood still, the comparison
    // between the rates would pass without showing anything.
    EXPECT_GT(std::ranges::max(expected) - std::ranges::min(expected), 3.0);
    for (double rate : { 44100.0, 96000.0, 192000.0 }) {
        const auto levels = sweepAt(rate);
        for (std::size_t i = 0; i < levels.size(); ++i) EXPECT_NEAR(levels[i], expected[i], 1.0) << rate << ' ' << i;
    }
}

TEST(Freezes, HoldWhatTheyCaught) {
    // A minute later the chord has its pitch and its level, whatever the input is meanwhile.
    for (int type : { 89, 90 })
        for (double rate : sampleRates) {
            enum { freeze, dryMode = 10 };
            ModulePlayer player = playerOf(type, rate, { { dryMode, type == 90 ? 2.0 : 0.0 } });
            const int second = static_cast<int>(rate);
            const auto chord = sine(440.0, rate, second, 0.3), other = sine(1000.0, rate, second, 0.3);
            // The chord has to sound before the freeze is set, so that there is something to
            // catch, and goes on for another second while the module catches it. Only then does
            // the other tone take its place.
            player.play(chord);
            Settings(*findModule(type)).set(player, freeze, 1.0);
            player.play(chord);
            const auto held = player.play(other);
            for (int i = 0; i < 30; ++i) player.play(other);
            const auto later = player.play(other);
            EXPECT_NEAR(pitchNear(later, 440.0, rate), 440.0, 1.0) << type << ' ' << rate;
            EXPECT_NEAR(rmsDb(later), rmsDb(held), 1.5) << type << ' ' << rate;
            // The held sound is also compared with the input, since the check before it would
            // accept a level that was wrong from the start. Type 89 is given a much wider margin
            // than type 90.
            EXPECT_NEAR(rmsDb(later), rmsDb(chord), type == 90 ? 1.5 : 7.5) << type << ' ' << rate;
            // The other tone enters at 0.3, about -10.5 dB, so it has to be kept out by some 60
            // dB.
            EXPECT_LT(levelDb(later, 1000.0, rate), -70.0) << type << ' ' << rate;
            Settings(*findModule(type)).set(player, freeze, 0.0);
            player.play(std::vector<float>(static_cast<std::size_t>(second)));
            EXPECT_LT(rmsDb(player.play(std::vector<float>(4800))), -120.0) << type << ' ' << rate;
        }
}

TEST(Freezes, CatchAnewAtANewSampleRate) {
    for (int type : { 89, 90 }) {
        ModulePlayer player = playerOf(type, 48000.0, { { 0, 1.0 } });
        player.play(sine(440.0, 48000.0, 48000, 0.3));
        // The freeze stays on through the reset. The sound caught at the old rate is of no use at
        // the new one, so the module has to catch the tone that follows without the switch being
        // moved again.
        player.reset(96000.0);
        player.play(sine(440.0, 96000.0, 96000, 0.3));
        player.play(std::vector<float>(48000));
        // The input is silent here, so only a held sound can reach this level. The tone itself has
        // an RMS level of about -13.5 dB.
        EXPECT_GT(rmsDb(player.play(std::vector<float>(48000))), -25.0) << type;
    }
}

// A control seldom arrives with the very first slice. A grain that was half silence would be quiet, and crackle.
TEST(VelvetFreeze, CatchesAWholeGrainAtTheStartOfASong) {
    for (int earlier : { 0, 64, 640 }) {
        ModulePlayer player = playerOf(90, 48000.0, { { 10, 2.0 } });
        player.clear();
        if (earlier > 0) player.play(sine(440.0, 48000.0, earlier, 0.3));
        Settings(*findModule(90)).set(player, 0, 1.0);
        player.play(sine(440.0, 48000.0, 48000, 0.3));
        // -13.5 dB is the RMS level of a sine of 0.3, which is 0.3 / √2 = 0.212. A grain that was
        // half silence would have half the power, 3 dB less, and fall outside the margin.
        EXPECT_NEAR(rmsDb(player.play(std::vector<float>(48000))), -13.5, 1.5) << earlier;
    }
}

// The bins of a note must turn together, and on both sides alike. Otherwise it fades and returns, alone or in the mono
// sum.
TEST(SpectralFreeze, HoldsEachNoteOfAChordStill) {
    struct Note {
        double hz, left, right, apart;  // apart: turns between the sides
    };
    constexpr Note notes[] = { { 110.0, 0.15, 0.15, 0.0 }, { 165.0, 0.1, 0.2, 0.1 },  { 220.0, 0.1, 0.02, 0.0 },
                               { 277.0, 0.02, 0.1, 0.2 },  { 330.0, 0.1, 0.1, 0.15 }, { 988.0, 0.03, 0.1, 0.0 } };
    for (double rate : sampleRates) {
        const auto second = static_cast<std::size_t>(rate);
        // All the notes are whole numbers of hertz, so one second holds whole cycles of each and
        // the chord can be played twice without a seam.
        Stereo chord{ std::vector<float>(second), std::vector<float>(second) };
        for (const Note& note : notes)
            for (std::size_t i = 0; i < second; ++i) {
                const double turns = note.hz * static_cast<double>(i) / rate;
                const auto wave = [&](double at) { return std::sin(2.0 * std::numbers::pi * at); };
                chord[0][i] += static_cast<float>(note.left * wave(turns));
                // The right side runs ahead by a fraction of a turn; 0.2 turns are 72 degrees.
                chord[1][i] += static_cast<float>(note.right * wave(turns + note.apart));
            }
        ModulePlayer player(89, rate);
        player.play(chord[0], chord[1]);
        player.set(0, 1.0f);
        player.play(chord[0], chord[1]);

        const std::vector<float> silence(second);
        // Each call plays a further second of silence, so measuring also moves time on. The result
        // has 18 levels, three for each note in the order left, right, mono.
        const auto levels = [&] {  // of each note on the left, on the right and in mono
            const Stereo played = player.play(silence, silence);
            std::vector<double> found;
            for (const Note& note : notes) {
                const auto left = toneAt(played[0], note.hz, rate), right = toneAt(played[1], note.hz, rate);
                // The mono level is taken from the complex sum, so the phase between the sides
                // counts. Two sides of 0.1 that are 0.15 turns apart give 0.1 · cos(0.15 π) =
                // 0.089, or -21 dB; if the sides drifted against each other, this level would
                // change while both others stayed the same.
                for (const auto tone : { left, right, 0.5 * (left + right) }) found.push_back(toDb(std::abs(tone)));
            }
            return found;
        };
        const auto caught = levels();
        // Ties the first level to the chord itself, 0.15 or -16.5 dB. The others are only compared
        // with what was first caught.
        EXPECT_NEAR(caught[0], toDb(notes[0].left), 0.5) << rate;
        for (int time = 0; time < 5; ++time) {
            for (int i = 0; i < 4; ++i) player.play(silence, silence);
            const auto later = levels();
            // The index tells what moved: i / 3 is the note and i % 3 is left, right or mono, so
            // 11 is the mono sum of 277 Hz.
            for (std::size_t i = 0; i < later.size(); ++i) EXPECT_NEAR(later[i], caught[i], 0.5) << rate << ' ' << i;
        }
    }
}

}  // namespace
}  // namespace kqv::pi
