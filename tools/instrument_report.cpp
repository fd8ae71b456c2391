// Measures the instrument for its developer: instrument_report [presets] [FOLDER]
// Plays every knob at five positions, or every factory preset, with the sounds that real_sounds.py has written to
// FOLDER, or by default with a synthetic drum loop, pad, voice and flute. Loudness and peaks are relative to the dry
// sound. An exclamation mark flags a figure beyond its limit, which holds for real sounds; the program then exits with
// 1.

#include "plugin/plugin_processor.h"
#include "resources/embedded.h"
#include "tools/host/measure.h"
#include "tools/host/plugin_file.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <memory>
#include <span>
#include <thread>
#include <vector>

namespace tovex {
namespace {

constexpr double rate = 48000.0;

struct Sound {
    juce::String name;  // begins with the instrument, such as "drums"
    double bpm;
    juce::AudioBuffer<float> dry;
};
using Sounds = std::vector<Sound>;
using Heard = std::vector<juce::AudioBuffer<float>>;  // each sound after the plug-in

Sounds soundsIn(const juce::String& folder) {
    Sounds sounds;
    if (folder.isEmpty()) {
        // The names matter: isMadeFor matches them with presets, and "strings" is what pairs the
        // pad with the Drift and Pad presets.
        for (const auto& [name, sound] : { std::pair("drums", TestSound::drums), std::pair("strings", TestSound::pad),
                                           std::pair("voice", TestSound::voice), std::pair("flute", TestSound::flute) })
            sounds.push_back({ name, 120.0, makeTestSound(sound, 10.0, rate) });
        return sounds;
    }
    const auto place = juce::File::getCurrentWorkingDirectory().getChildFile(folder);
    for (const auto& file : place.findChildFiles(juce::File::findFiles, false, "*.wav")) {
        const auto name = file.getFileNameWithoutExtension();
        // The file name must end in a space and the tempo: "drums 96.wav" gives 96. A name without
        // a number there gives 0 and is skipped, which also protects the division by the tempo in
        // withoutStart.
        const double bpm = name.fromLastOccurrenceOf(" ", false, false).getDoubleValue();
        if (bpm > 0.0) sounds.push_back({ name, bpm, readSound(file, rate) });
    }
    return sounds;
}

/// Leaves out the first bar, in which loops and limiters find their level.
juce::AudioBuffer<float> withoutStart(const juce::AudioBuffer<float>& sound, double bpm) {
    // Four beats last 240 / bpm seconds: at 120 BPM 2 s, or 96000 samples. The sound must be
    // longer than that, or the rest would have a negative length.
    const int start = static_cast<int>(240.0 / bpm * rate);
    juce::AudioBuffer<float> rest(sound.getNumChannels(), sound.getNumSamples() - start);
    for (int channel = 0; channel < rest.getNumChannels(); ++channel)
        rest.copyFrom(channel, 0, sound, channel, start, rest.getNumSamples());
    return rest;
}

// A knob is found by its parameter's name. The empty name that reportKnobs passes for rows without
// a second knob is meant to match none.
struct Turn {
    const char* knob;
    float position;
};

/// Plays all sounds at once, each through its own plug-in. Plug-ins are kept: creating one takes longer than playing.
Heard listen(const Sounds& sounds, std::string_view preset, const std::vector<Turn>& turns = {}) {
    // Kept between calls and shared by them, so listen must not run twice at the same time.
    static std::vector<std::unique_ptr<KELOAudioProcessor>> plugins;
    while (plugins.size() < sounds.size()) plugins.push_back(std::make_unique<KELOAudioProcessor>());
    // Read once, before the threads start. They refer to it, so it must live until they are
    // joined.
    const auto document = readPresetText(juce::String::fromUTF8(preset.data(), static_cast<int>(preset.size())));
    // Sized in advance: a thread writes to its own element and uses its own plug-in, so the
    // results need no lock.
    Heard heard(sounds.size());
    std::vector<std::thread> listeners;
    for (std::size_t i = 0; i < sounds.size(); ++i)
        listeners.emplace_back([&, i] {
            KELOAudioProcessor& plugin = *plugins[i];
            // The plug-in still holds the previous run. The order matters: reset, then the preset,
            // then the turns, which the preset would otherwise overwrite.
            plugin.reset();
            plugin.presets.read(*document.root)->applyTo(plugin.fx_chain);
            plugin.fx_chain.HOST_PARAM_notify_host();
            for (const Turn& turn : turns)
                for (auto* const parameter : plugin.getParameters())
                    if (parameter->getName(64) == turn.knob) parameter->setValue(turn.position);
            RenderSettings settings;
            settings.sampleRate = rate;
            settings.bpm = sounds[i].bpm;
            // The dry sound is cut in the same way before comparisons, so both cover the same
            // bars.
            heard[i] = withoutStart(render(plugin, sounds[i].dry, settings).sound, sounds[i].bpm);
        });
    for (std::thread& listener : listeners) listener.join();
    return heard;
}

// Loudness and peak limits are differences from the dry sound: a preset may be up to 6.5 LU softer
// or 3.5 LU louder.
constexpr double initLimitLu = 1.6, softestLu = -6.5, loudestLu = 3.5, peakLimitDb = 4.0;
constexpr double leastInitMovementDb = 5.0, leastDifferenceDb = 3.5;
// main sets isJudging when a folder is given; without it the limits below flag nothing. Once
// false, holdsLimits stays false and decides the exit code.
bool isJudging = false, holdsLimits = true;

/// Flags a figure that is too low.
char markBelow(double value, double least) {
    // A value equal to the limit passes: with a least of 3.5, 3.5 gives a space and 3.4 an
    // exclamation mark.
    const bool isEnough = !isJudging || value >= least;
    holdsLimits &= isEnough;
    return isEnough ? ' ' : '!';
}

void printLevels(const Sounds& sounds, const Heard& heard, double softest = softestLu, double loudest = loudestLu) {
    std::vector<double> loudness, peaks;
    for (std::size_t i = 0; i < sounds.size(); ++i) {
        const auto dry = withoutStart(sounds[i].dry, sounds[i].bpm);
        loudness.push_back(loudnessOf(heard[i], rate) - loudnessOf(dry, rate));
        peaks.push_back(peakDbOf(heard[i]) - peakDbOf(dry));
    }
    // Sorting puts the softest result first and the loudest last. There must be at least one
    // sound, which main ensures.
    std::sort(loudness.begin(), loudness.end());
    const double peak = *std::max_element(peaks.begin(), peaks.end());
    // Unlike in markBelow, a figure exactly at its limit fails here.
    const bool isWithin = !isJudging || (loudness.front() > softest && loudness.back() < loudest && peak < peakLimitDb);
    holdsLimits &= isWithin;
    // Prints the softest, the middle and the loudest difference. With an even number of sounds the
    // middle is the upper of the two: the third of four.
    std::printf("%c %+5.1f %+5.1f %+5.1f LU  peak %+5.1f", isWithin ? ' ' : '!', loudness.front(),
                loudness[loudness.size() / 2], loudness.back(), peak);
}

// The mean difference over the sounds. Both lists must come from the same sounds in the same
// order, and must not be empty.
double change(const Heard& a, const Heard& b) {
    double sum = 0.0;
    for (std::size_t i = 0; i < a.size(); ++i) sum += differenceDb(a[i], b[i], rate);
    return sum / static_cast<double>(a.size());
}

/// INIT is what players hear first when they add the plug-in and press play.
void printInit(const Sounds& sounds, const Heard& heard) {
    double sum = 0.0, least = 1000.0;
    for (std::size_t i = 0; i < sounds.size(); ++i) {
        const double movement = movementDb(withoutStart(sounds[i].dry, sounds[i].bpm), heard[i], rate);
        sum += movement;
        least = std::min(least, movement);
    }
    std::printf("%-20s", "INIT");
    printLevels(sounds, heard, -initLimitLu, initLimitLu);
    // The mean is printed but the least is judged, so one sound that hardly moves cannot hide
    // behind the others.
    std::printf(" %c moves %4.1f dB, at least %4.1f\n", markBelow(least, leastInitMovementDb),
                sum / static_cast<double>(sounds.size()), least);
}

void reportKnobs(const Sounds& sounds) {
    struct Row {
        // `wake` is a second knob, turned fully up in all five runs of the row: Melody and Chord
        // are measured with Pitch at 1, Note with Ring at 1.
        const char *knob, *wake;
    };
    constexpr Row rows[] = { { "Pulse", "" },       { "Sway", "" },       { "Talk", "" },    { "Vowel", "" },
                             { "Word", "" },        { "Drive", "" },      { "Mix", "" },     { "Rate", "" },
                             { "Melody", "Pitch" }, { "Chord", "Pitch" }, { "Note", "Ring" } };
    const auto init = embedded::factoryPresets().front();
    printInit(sounds, listen(sounds, init));
    for (const Row& row : rows) {
        Heard before;
        for (const float position : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f }) {
            const Heard heard = listen(sounds, init, { { row.wake, 1.0f }, { row.knob, position } });
            std::printf("%-7s%5.2f", row.knob, static_cast<double>(position));
            printLevels(sounds, heard);
            // Compares with the previous position, so the line for 0.5 shows the step from 0.25,
            // and the line for 0 shows none.
            if (!before.empty()) std::printf("  change %4.1f dB", change(before, heard));
            std::printf("\n");
            // Shows the finished line at once, even when the output goes to a file or a pipe.
            std::fflush(stdout);
            before = heard;
        }
    }
}

// A preset's text carries its name after the last ":END".
juce::String nameOf(std::string_view preset) {
    return juce::String::fromUTF8(preset.data(), static_cast<int>(preset.size()))
        .fromLastOccurrenceOf(":END", false, false);
}
juce::String firstWordOf(const juce::String& name) {
    // Stops at the first character that is not a letter, so "drums 96" gives "drums".
    return name.initialSectionContainingOnly("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ");
}

/// A preset's first word says what it is for, and so which sounds it must change.
bool isMadeFor(const juce::String& preset, const juce::String& sound) {
    struct Use {
        const char *word, *sounds;
    };
    constexpr Use uses[] = { { "Bass", "bass" },         { "Beat", "drums" },        { "Drift", "strings choir" },
                             { "Keys", "piano guitar" }, { "Pad", "strings choir" }, { "Play", "mix" },
                             { "Voice", "voice" },       { "Wild", "mix" } };
    // Matches whole words and their case: a preset "Pad ..." fits the sound "choir 90", since
    // "choir" is one of its two words. A preset whose first word is not in the table fits no
    // sound.
    return std::any_of(std::begin(uses), std::end(uses), [&](const Use& use) {
        return firstWordOf(preset) == use.word &&
               juce::StringArray::fromTokens(use.sounds, false).contains(firstWordOf(sound));
    });
}

/// Compares the presets for one use. Each must have a sound of its own, far from dry and from all the others.
void reportUse(const Sounds& sounds, std::span<const std::string_view> presets) {
    Sounds own;
    std::copy_if(sounds.begin(), sounds.end(), std::back_inserter(own),
                 [&](const Sound& sound) { return isMadeFor(nameOf(presets.front()), sound.name); });
    // Without a fitting sound, as for the Bass presets with the synthetic set, all sounds serve
    // for the comparison.
    if (own.empty()) own = sounds;
    Heard dry;
    for (const Sound& sound : own) dry.push_back(withoutStart(sound.dry, sound.bpm));
    std::vector<Heard> neighbours;
    // Rendered once per preset, in the order of `presets`, so that the loop below can compare any
    // two by index.
    for (const auto preset : presets) neighbours.push_back(listen(own, preset));

    juce::AudioBuffer<float> silence(2, static_cast<int>(2.0 * rate));
    silence.clear();
    for (std::size_t i = 0; i < presets.size(); ++i) {
        std::printf("%-20s", nameOf(presets[i]).toRawUTF8());
        // Levels are checked with all sounds, while the distances below use those in `own`.
        printLevels(sounds, listen(sounds, presets[i]));
        const double fromDry = change(dry, neighbours[i]);
        // Pairs compare by distance first, so min keeps the smallest together with its index. A
        // preset alone in its group keeps 1000.0 and its own index, which passes the limit.
        std::pair<double, std::size_t> nearest{ 1000.0, i };
        for (std::size_t k = 0; k < presets.size(); ++k)
            if (k != i) nearest = std::min(nearest, { change(neighbours[i], neighbours[k]), k });
        std::printf("  from dry %c%4.1f dB  from %-20s%c%4.1f dB", markBelow(fromDry, leastDifferenceDb), fromDry,
                    nameOf(presets[nearest.second]).toRawUTF8(), markBelow(nearest.first, leastDifferenceDb),
                    nearest.first);
        // At 240 BPM a bar lasts 1 s, so withoutStart leaves the second of the two seconds of
        // silence.
        const double drone = peakDbOf(listen({ { {}, 240.0, silence } }, presets[i]).front());
        if (drone > -100.0) {
            std::printf("  ! sounds in silence: %.0f dBFS", drone);
            // Counts even when isJudging is false, because the result does not depend on the
            // sounds.
            holdsLimits = false;
        }
        std::printf("\n");
        std::fflush(stdout);
    }
}

void reportPresets(const Sounds& sounds) {
    const auto presets = embedded::factoryPresets();
    printInit(sounds, listen(sounds, presets.front()));
    // Skips INIT, then takes runs of neighbours with the same first word. Presets for one use must
    // stand together in the list, or they would be compared in separate groups. `next` lies beyond
    // `first`, which matches itself, so the loop advances.
    for (auto first = presets.begin() + 1; first != presets.end();) {
        const auto next = std::find_if(first, presets.end(), [&](std::string_view preset) {
            return firstWordOf(nameOf(preset)) != firstWordOf(nameOf(*first));
        });
        reportUse(sounds, { first, next });
        first = next;
    }
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    const bool hasPresets = argc > 1 && juce::String(argv[1]) == "presets";
    // The folder is the second argument after "presets" and otherwise the first.
    const int folder = hasPresets ? 2 : 1;
    const auto sounds = tovex::soundsIn(argc > folder ? juce::String::fromUTF8(argv[folder]) : juce::String());
    tovex::isJudging = argc > folder;
    // An empty list would leave printLevels without a first element to read.
    if (sounds.empty()) {
        std::fputs("There are no sounds in this folder; real_sounds.py makes some.\n", stderr);
        return 1;
    }
    hasPresets ? tovex::reportPresets(sounds) : tovex::reportKnobs(sounds);
    return tovex::holdsLimits ? 0 : 1;
}
