// What the instrument promises its listeners, measured through the whole plug-in.

#include "engine/dsp/toolbox/numeric.h"
#include "resources/embedded.h"
#include "tests/plugin/plugin_rig.h"
#include "tests/support/tone.h"
#include "tools/host/measure.h"

#include <juce_dsp/juce_dsp.h>

#include <atomic>
#include <map>
#include <thread>

namespace tovex {
namespace {

// The tests work out their positions in samples at this rate. play() doesn't hand it to
// RenderSettings, so it has to agree with the rate that render() takes when none is set.
constexpr double rate = 48000.0;

struct Turn {
    const char* knob;
    float position;
    double seconds = 0.0;  // 0 = before the sound starts
};

// Each call of play() makes a plug-in of its own, so two sounds made from the same input differ by
// their turns and callbacks, and by nothing left over from an earlier render.
class Listening : public PluginTest {
protected:
    using BeforeBlock = std::function<void(KELOAudioProcessor&, double seconds)>;

    static juce::AudioBuffer<float> play(const juce::AudioBuffer<float>& input, const std::vector<Turn>& turns,
                                         const BeforeBlock& beforeBlock = {}) {
        KELOAudioProcessor plugin;
        RenderSettings settings;
        settings.blockSizes = { 64 };
        for (const Turn& turn : turns) {
            auto& parameter = control(plugin, turn.knob);
            // The comparison with 0.0 is exact because the default of Turn::seconds is that very
            // value. Such a turn is set before the first block, a later one travels as automation.
            // Among turns at zero that name the same knob, the later one in the list wins.
            if (turn.seconds == 0.0)
                parameter.setValue(turn.position);
            else
                settings.automation.push_back({ turn.seconds, parameter.getParameterIndex(), turn.position });
        }
        // The callback of a test wants the plug-in, which exists in here and nowhere else, so it
        // is added on the way. An empty function is left out, since calling one throws. The
        // captured references stay valid, because render() returns before this function ends.
        if (beforeBlock) settings.beforeBlock = [&](double seconds) { beforeBlock(plugin, seconds); };
        return render(plugin, input, settings).sound;
    }
    /// Without the first half second, in which the plug-in fades in.
    static juce::AudioBuffer<float> settled(const juce::AudioBuffer<float>& sound) {
        // 24000 samples. The sound has to be longer than that, or the buffer below would get a
        // negative length. Of 2.5 s, 96000 samples remain.
        const int start = static_cast<int>(0.5 * rate);
        juce::AudioBuffer<float> rest(sound.getNumChannels(), sound.getNumSamples() - start);
        for (int c = 0; c < rest.getNumChannels(); ++c) rest.copyFrom(c, 0, sound, c, start, rest.getNumSamples());
        return rest;
    }
};

// From the initial sound, one knob to either end, or with its switch on.
TEST_F(Listening, EveryKnobIsHeardByItselfAndNeverHurts) {
    struct Source {
        TestSound sound;
        double quietestLu, loudestLu;
    };
    // Relative to the dry sound. Voices are strong at the same frequencies as the vowels. RING at 8 Hz can miss the
    // beat for a bar.
    constexpr Source sources[] = { { TestSound::drums, -8.0, 3.0 },
                                   { TestSound::pad, -7.0, 3.0 },
                                   { TestSound::voice, -7.0, 6.0 },
                                   { TestSound::flute, -7.0, 3.0 } };
    // Some knobs shape an effect that has to be turned up first, which is what wake does. The
    // sound they are compared with is played with the same wake, so the change that is measured
    // belongs to the knob alone.
    struct Group {
        std::vector<Turn> wake;
        std::vector<const char*> knobs;
    };
    const Group groups[] = {
        { {}, { "Pulse", "Sway", "Talk", "Vowel", "Word", "Drive", "Mix", "Rate" } },
        { { { "Pitch", 1.0f } }, { "Melody", "Chord" } },
        { { { "Ring", 1.0f } }, { "Note" } },
    };
    // Holds the largest change that a knob made with any source at either end, starting from the
    // zero that operator[] creates. A knob may be faint on one sound if it is clear on another, so
    // it is judged after the last source.
    std::map<std::string, double> changes;
    for (const Source& source : sources) {
        const auto input = makeTestSound(source.sound, 2.5, rate);
        const double dryLoudness = loudnessOf(settled(input), rate);
        for (const Group& group : groups) {
            const auto initial = settled(play(input, group.wake));
            for (const char* knob : group.knobs)
                for (const float end : { 0.0f, 1.0f }) {
                    auto turns = group.wake;
                    turns.push_back({ knob, end });
                    const auto turned = settled(play(input, turns));
                    const double loudness = loudnessOf(turned, rate) - dryLoudness;
                    EXPECT_TRUE(loudness > source.quietestLu && loudness < source.loudestLu)
                        << knob << " at " << end << ": " << loudness << " LU";
                    // Vowels lift a pure tone as a whole, by 10 dB without the limiter.
                    EXPECT_LT(peakDbOf(turned), -1.5) << knob << " at " << end;
                    changes[knob] = std::max(changes[knob], differenceDb(initial, turned, rate));
                }
        }
    }
    for (const auto& [knob, change] : changes) EXPECT_GT(change, 1.5) << knob;
}

// A player who adds the plug-in and presses play hears movement from the first bar on, whatever the track.
TEST_F(Listening, TheFirstSoundMovesEverything) {
    for (const TestSound source : { TestSound::drums, TestSound::pad, TestSound::voice, TestSound::flute }) {
        const auto input = makeTestSound(source, 2.5, rate);
        EXPECT_GT(movementDb(settled(input), settled(play(input, {})), rate), 5.0) << static_cast<int>(source);
    }
}

// At full TALK listeners recognise the vowel: its first two formants are those of a mouth, and they rise as far above
// the valleys as in speech.
TEST_F(Listening, TheMouthSaysVowels) {
    constexpr int order = 13, size = 1 << order;
    juce::AudioBuffer<float> noise(2, 6 * static_cast<int>(rate));
    juce::Random random(1);
    for (int i = 0; i < noise.getNumSamples(); ++i) {
        const float x = 0.2f * (random.nextFloat() - 0.5f);
        for (int c = 0; c < 2; ++c) noise.setSample(c, i, x);
    }
    // Adds up the power of half-overlapping Hann windows from the left channel, after a first
    // second in which the plug-in settles. Six seconds hold 57 windows, and their sum smooths the
    // random spectrum of the noise. It isn't divided by their number, because gainAt() sets two
    // sums of equally long sounds against each other.
    const auto spectrumOf = [&](const juce::AudioBuffer<float>& sound) {
        juce::dsp::FFT fft(order);
        juce::dsp::WindowingFunction<float> window(size, juce::dsp::WindowingFunction<float>::hann, false);
        std::vector<double> power(size / 2);
        for (int start = static_cast<int>(rate); start + size <= sound.getNumSamples(); start += size / 2) {
            // JUCE's transform works in place and wants twice as many floats as its size. The
            // second half starts as zeros.
            std::vector<float> part(2 * size);
            std::copy_n(sound.getReadPointer(0, start), size, part.begin());
            window.multiplyWithWindowingTable(part.data(), size);
            fft.performFrequencyOnlyForwardTransform(part.data());
            for (std::size_t i = 0; i < power.size(); ++i) power[i] += static_cast<double>(part[i]) * part[i];
        }
        return power;
    };
    const auto dry = spectrumOf(noise);

    struct Case {
        const char* vowel;
        double firstHz, secondHz;
    };
    constexpr Case cases[] = { { "oo", 311, 804 }, { "oh", 634, 1180 }, { "ah", 788, 1503 }, { "ee", 306, 2456 } };
    for (int i = 0; i < 4; ++i) {
        const float place = static_cast<float>(i) / 3.0f;
        // Acts before the first block and leaves the others alone. It replaces the shape of the
        // voice by one segment that has the same value at both ends, so the mouth holds one vowel
        // for the whole measurement instead of smearing several over the sum. Update_Morph() comes
        // last, once the new shape is in place.
        const auto holdVowel = [&](KELOAudioProcessor& plugin, double seconds) {
            if (seconds > 0.0) return;
            KELO_SHAPE_Store flat;
            flat.push_segment({ 0.0f, place, 0.5f, 0.5f, 1.0f, place });
            SG& voice = *plugin.fx_chain.Get_SG_containing("VOICE:");
            voice.SG_LFO_SHAPE.assign(1, flat);
            voice.Update_Morph();
        };
        const auto wet =
            spectrumOf(play(noise, { { "Pulse", 0.0f }, { "Talk", 1.0f }, { "Vowel", place } }, holdVowel));
        // Example: 804 Hz falls into bin 137, so bins 133 to 141 are added up, nine of them or 53
        // Hz. The ratio of wet to dry takes out the shape of the noise and the factor of the
        // window.
        const auto gainAt = [&](double hz) {  // over a band of 50 Hz, since the spectrum of noise is uneven
            const auto middle = static_cast<std::size_t>(hz * size / rate);
            double out = 0.0, in = 0.0;
            for (std::size_t bin = middle - 4; bin <= middle + 4; ++bin) out += wet[bin], in += dry[bin];
            return 10.0 * std::log10(out / in);
        };
        double highest = -100.0, lowest = 100.0;
        const auto& [vowel, firstHz, secondHz] = cases[i];
        for (const double expectedHz : { firstHz, secondHz }) {
            double peakHz = 0.0, peak = -100.0;
            // The search goes further than the tolerance does. For 311 Hz it covers 233 to 404 Hz,
            // while 280 to 342 Hz pass. A formant in a wrong place, or a mere slope that is
            // highest at the edge, is found where it is and fails.
            for (double hz = 0.75 * expectedHz; hz < 1.3 * expectedHz; hz += 6.0)
                if (const double gain = gainAt(hz); gain > peak) peak = gain, peakHz = hz;
            EXPECT_NEAR(peakHz, expectedHz, 0.1 * expectedHz) << vowel;
            highest = std::max(highest, peak);
        }
        // The valleys are looked for from the first formant up to 2700 Hz, beyond the highest
        // second one of 2456 Hz. What lies below the first formant doesn't count.
        for (double hz = firstHz; hz < 2700.0; hz += 6.0) lowest = std::min(lowest, gainAt(hz));
        EXPECT_GT(highest - lowest, 15.0) << vowel;
    }
}

TEST_F(Listening, VowelIsPlayedWhereverTalkIs) {
    const auto pad = makeTestSound(TestSound::pad, 2.5, rate);
    for (const float talk : { 0.3f, 0.55f, 0.8f, 1.0f }) {
        const auto low = settled(play(pad, { { "Talk", talk }, { "Vowel", 0.0f } })),
                   high = settled(play(pad, { { "Talk", talk }, { "Vowel", 1.0f } }));
        EXPECT_GT(differenceDb(low, high, rate), 1.0) << "TALK " << talk;
    }
}

// Renders the factory presets on as many threads as the machine offers. Each thread keeps one
// plug-in and loads preset after preset into it. A preset has to stay below the peak limit, be
// silent when nothing comes in and, unless it is an INIT( one, differ from the initial sound.
TEST_F(Listening, EveryFactoryPresetIsASoundOfItsOwn) {
    const auto input = makeTestSound(TestSound::drums, 2.5, rate);
    const auto initial = settled(play(input, {}));
    juce::AudioBuffer<float> silence(2, 36000);
    silence.clear();
    const auto listen = [&](KELOAudioProcessor& plugin, std::string_view text) {
        const auto file = juce::String::fromUTF8(text.data(), static_cast<int>(text.size()));
        const auto name = file.fromLastOccurrenceOf(":END", false, false);
        const auto document = readPresetText(file);
        // In a lambda, a failed ASSERT returns from the lambda alone, so the other presets are
        // still heard.
        ASSERT_NE(document.root, nullptr) << name;
        plugin.presets.read(*document.root)->applyTo(plugin.fx_chain);
        const auto sound = settled(render(plugin, input, {}).sound);
        EXPECT_LT(peakDbOf(sound), -1.0) << name;
        EXPECT_LT(peakDbOf(settled(render(plugin, silence, {}).sound)), -100.0) << name << " sounds by itself";
        if (!name.startsWith("INIT(")) {
            EXPECT_GT(differenceDb(initial, sound, rate), 1.5) << name;
        }
    };
    const auto presets = embedded::factoryPresets();
    std::vector<std::unique_ptr<KELOAudioProcessor>> plugins(std::max(1u, std::thread::hardware_concurrency()));
    for (auto& plugin : plugins) plugin = std::make_unique<KELOAudioProcessor>();
    std::atomic<std::size_t> next{ 0 };
    std::vector<std::thread> listeners;
    for (auto& plugin : plugins)
        listeners.emplace_back([&] {
            // next++ hands each index to exactly one thread. A thread ends with the first index
            // past the list, so next finishes above the size by the number of threads.
            for (std::size_t i = next++; i < presets.size(); i = next++) listen(*plugin, presets[i]);
        });
    // The threads hold references to the presets, the plug-ins and next, so they have to end
    // before this scope does.
    for (auto& listener : listeners) listener.join();
}

// "Drift" stands for slow and wide, also where the track is mono. At this tempo the slowest shapes last 2 seconds.
TEST_F(Listening, DriftsMoveAMonoSoundToBothSides) {
    // 480 beats a minute make a bar of four half a second long. Of the 2.5 s that are rendered,
    // settled() leaves 2 s, which is one whole round of the slowest shape.
    RenderSettings settings;
    settings.bpm = 480.0;
    for (const std::string_view text : embedded::factoryPresets()) {
        const auto file = juce::String::fromUTF8(text.data(), static_cast<int>(text.size()));
        const auto name = file.fromLastOccurrenceOf(":END", false, false);
        if (!name.startsWith("Drift ")) continue;
        KELOAudioProcessor plugin;
        plugin.presets.read(*readPresetText(file).root)->applyTo(plugin.fx_chain);
        const auto sound = settled(render(plugin, steadyTone(2.5), settings).sound);
        float leftmost = 1.0f, rightmost = 1.0f;
        for (int start = 0, length = 2400; start + length <= sound.getNumSamples(); start += length) {
            // Left over right in slices of 50 ms: 0.2 against 0.1 gives 2, or 6 dB to the left.
            // Both extremes start at 1, the middle, so a sound that leans to one side alone fails
            // one of the two checks.
            const float balance = sound.getRMSLevel(0, start, length) / sound.getRMSLevel(1, start, length);
            leftmost = std::max(leftmost, balance);
            rightmost = std::min(rightmost, balance);
        }
        EXPECT_GT(test::toDb(leftmost), 3.0) << name;
        EXPECT_LT(test::toDb(rightmost), -3.0) << name;
    }
}

// A woken melody joins the bar where it is. At 120 bpm one bar has 16 steps of an eighth of a second.
TEST_F(Listening, TheMelodyIsInTuneAndInTime) {
    // Waking at 2.6 s falls into step 20, which runs from 2.5 to 2.625 s. The check starts with
    // step 22, at 2.75 s, and ends with step 45, which makes three rounds of the eight steps.
    constexpr double stepSeconds = 0.125, toneHz = 440.0, wakesAt = 2.6;
    constexpr int climb[] = { 0, 0, 5, 5, 7, 7, 12, 12 };
    const auto tone = test::sine(toneHz, rate, static_cast<int>(6.0 * rate), 0.25);
    juce::AudioBuffer<float> input(2, static_cast<int>(tone.size()));
    for (int c = 0; c < 2; ++c) input.copyFrom(c, 0, tone.data(), static_cast<int>(tone.size()));
    const auto sound = play(input, { { "Pulse", 0.0f }, { "Talk", 0.0f }, { "Pitch", 1.0f, wakesAt } });
    for (int step = 22; step < 46; ++step) {
        // All of a step but its first 12 ms.
        const int start = static_cast<int>((step + 0.1) * stepSeconds * rate),
                  length = static_cast<int>(0.9 * stepSeconds * rate);
        const std::span part(sound.getReadPointer(0, start), static_cast<std::size_t>(length));
        const auto levelOf = [&](int semitones) {
            return std::abs(test::toneAt(part, toneHz * std::exp2(semitones / 12.0), rate));
        };
        // Counted from the start of the song: step 22 has to play climb[6], twelve semitones up. A
        // melody that began anew when it woke would be at another note.
        const int note = climb[step % 8];
        for (const int other : { -12, -7, -5, 0, 5, 7, 12 })
            if (other != note) {
                EXPECT_GT(levelOf(note), levelOf(other)) << "step " << step << " sounds like " << other;
            }
    }
}

// The fourth difference suppresses a low tone (-120 dB) and shows a step in it at three times its height.
TEST_F(Listening, NoSwitchAndNoJumpClicks) {
    struct Case {
        std::vector<Turn> before;
        Turn move;
        double limitDb;
    };
    const auto ringModes = [](int from, int to) {  // one fades out before the other fades in, in 1.3 ms each
        return Case{ { { "Ring", 1.0f }, { "Ring Mode", positionOfStep(from, 7) } },
                     { "Ring Mode", positionOfStep(to, 7) },
                     -36.5 };
    };
    std::vector<Case> cases{
        { {}, { "Ring", 1.0f }, -56.0 },
        { {}, { "Pitch", 1.0f }, -45.0 },
        { {}, { "Drive", 0.02f }, -60.0 },
        { {}, { "Mix", 0.0f }, -60.0 },
        { {}, { "Talk", 1.0f }, -60.0 },
        { { { "Talk", 1.0f } }, { "Talk", 0.0f }, -60.0 },
        { { { "Pulse", 1.0f } }, { "Pulse", 0.0f }, -50.0 },
        { {}, { "With Host", 1.0f }, -100.0 },
        { {}, { "Theme", 1.0f }, -100.0 },
        { {}, { "Stay", 1.0f }, -100.0 },
    };
    for (int mode = 0; mode < 6; ++mode) {
        cases.push_back(ringModes(mode, mode + 1));
        cases.push_back(ringModes(mode + 1, mode));
    }
    for (Case& c : cases) {
        constexpr double moment = 1.2;
        // c.before comes after the common turns, so a case can raise PULSE or TALK again: the
        // later turn wins.
        std::vector<Turn> turns{ { "Pulse", 0.0f }, { "Talk", 0.0f } };
        turns.insert(turns.end(), c.before.begin(), c.before.end());
        c.move.seconds = moment;
        turns.push_back(c.move);
        const auto sound = play(steadyTone(1.5), turns);
        const float* const y = sound.getReadPointer(0);
        double click = 0.0;
        for (int i = static_cast<int>(moment * rate); i < static_cast<int>((moment + 0.15) * rate); ++i)
            click = std::max(click, std::abs(static_cast<double>(y[i]) - 4.0 * y[i - 1] + 6.0 * y[i - 2] -
                                             4.0 * y[i - 3] + y[i - 4]));
        // A limit of -60 dB is 0.001 in the fourth difference, and so a step of about 0.0003 in
        // the sound.
        EXPECT_LT(test::toDb(click), c.limitDb) << c.move.knob << " to " << c.move.position;
        EXPECT_LT(peakDbOf(sound), -7.0) << c.move.knob << " to " << c.move.position;
    }
}

// Automation often moves a knob in one step, while the effect that it belongs to is still off.
TEST_F(Listening, AValueThatLeapsSoundsAsIfItHadAlwaysBeenThere) {
    const auto input = makeTestSound(TestSound::pad, 4.0, rate);
    // Keeps the second half, from 2 s on. The last leap is at 1.2 s, so the sound has 0.8 s to
    // arrive.
    const auto end = [](const juce::AudioBuffer<float>& sound) {
        const int start = sound.getNumSamples() / 2;
        juce::AudioBuffer<float> rest(2, start);
        for (int c = 0; c < 2; ++c) rest.copyFrom(c, 0, sound, c, start, start);
        return rest;
    };
    const std::vector<Turn> cases[] = { { { "Drive", 1.0f, 1.0 } },
                                        { { "Chord", 1.0f, 1.0 }, { "Pitch", 1.0f, 1.2 } } };
    for (const auto& leaps : cases) {
        auto always = leaps;
        for (Turn& turn : always) turn.seconds = 0.0;
        EXPECT_LT(differenceDb(end(play(input, always)), end(play(input, leaps)), rate), 0.5) << leaps[0].knob;
    }
}

// The melody has to take over from the dry tone at once: for 100 ms after it wakes there may be
// neither a jump in the wave nor a slice of 5 ms in which it nearly falls silent.
TEST_F(Listening, TheMelodyWakesWithoutAHole) {
    const auto tone = steadyTone(3.0);
    for (const double moment : { 1.8, 2.389 }) {
        const auto sound = play(tone, { { "Pulse", 0.0f }, { "Talk", 0.0f }, { "Pitch", 1.0f, moment } });
        const int start = static_cast<int>(moment * rate), window = static_cast<int>(0.005 * rate);
        EXPECT_LT(largestStep(sound, start, start + 20 * window), 0.03f) << moment;
        for (int i = 0; i < 20; ++i)
            EXPECT_GT(sound.getMagnitude(0, start + i * window, window), 0.05f)
                << moment << ", " << 5 * i << " ms later";
    }
}

// While a curve is open in the editor its inputs come from stored values, which must be those of the knobs.
TEST_F(Listening, LookingAtACurveDoesNotChangeIt) {
    const auto input = makeTestSound(TestSound::pad, 3.0, rate);
    const std::vector<Turn> turns{ { "Pitch", 1.0f }, { "Sway", 0.5f } };
    const auto reference = play(input, turns);
    for (int curve = 0; curve < 4; ++curve) {
        const SG_ID address{ 0, 2, 0, curve };
        // The curve opens after 1 s and shuts after 2 s, so the change to the stored values and
        // the one back both lie within the compared sound.
        const auto looked = play(input, turns, [&](KELOAudioProcessor& plugin, double seconds) {
            const bool isOpen = seconds > 1.0 && seconds < 2.0;
            if (isOpen != plugin.fx_chain.editor.SG_EDITOR_ON)
                plugin.fx_chain.Enable_SG_EDITOR_SGC_Prop(isOpen, address);
        });
        EXPECT_LT(largestDifference(reference, looked), 1e-4f) << "curve " << curve;
    }
}

}  // namespace
}  // namespace tovex
