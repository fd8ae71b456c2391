// Listens to the instrument for its maker: every knob turned from INIT to both ends, and every factory preset, on a
// drum loop, a pad and a voice. Prints loudness against the dry sound in LU, the change of the sound in dB, and peaks.

#include "plugin/plugin_processor.h"
#include "resources/embedded.h"
#include "tools/host/measure.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <cstdio>
#include <cstring>
#include <optional>

namespace tovex {
namespace {

constexpr double rate = 48000.0, seconds = 8.0;
constexpr TestSound sounds[] = { TestSound::drums, TestSound::pad, TestSound::voice };

/// A second of run-in, which isn't measured: the plug-in fades in when it is made.
juce::AudioBuffer<float> withoutStart(const juce::AudioBuffer<float>& sound) {
    const int start = static_cast<int>(rate);
    juce::AudioBuffer<float> rest(sound.getNumChannels(), sound.getNumSamples() - start);
    for (int channel = 0; channel < rest.getNumChannels(); ++channel)
        rest.copyFrom(channel, 0, sound, channel, start, rest.getNumSamples());
    return rest;
}

struct Turn {
    const char* knob;
    float position;
};

juce::AudioBuffer<float> listen(TestSound sound, std::initializer_list<Turn> turns,
                                const juce::XmlElement* preset = nullptr) {
    KELOAudioProcessor plugin;
    RenderSettings settings;
    settings.sampleRate = rate;
    if (preset != nullptr) plugin.readPreset(*preset)->applyTo(plugin.fx_chain);
    plugin.fx_chain.HOST_PARAM_notify_host();
    for (const Turn& turn : turns)
        for (auto* const parameter : plugin.getParameters())
            if (parameter->getName(64) == turn.knob) parameter->setValue(turn.position);
    return withoutStart(render(plugin, makeTestSound(sound, seconds + 1.0, rate), settings).sound);
}

void reportKnobs() {
    struct Row {
        const char* knob;
        std::optional<Turn> wake;
    };
    constexpr Row rows[] = { { "Pulse", {} },
                             { "Sway", {} },
                             { "Talk", {} },
                             { "Vowel", {} },
                             { "Word", {} },
                             { "Drive", {} },
                             { "Mix", {} },
                             { "Rate", {} },
                             { "Melody", Turn{ "Pitch", 1.0f } },
                             { "Chord", Turn{ "Pitch", 1.0f } },
                             { "Note", Turn{ "Ring", 1.0f } } };
    std::printf("%-8s%30s%30s%30s\n", "", "drums", "pad", "voice");
    std::printf("%-8s", "INIT");
    for (const TestSound sound : sounds) {
        const auto dry = withoutStart(makeTestSound(sound, seconds + 1.0, rate));
        const auto init = listen(sound, {});
        std::printf("  %+5.1f LU           peak %5.1f", loudnessOf(init, rate) - loudnessOf(dry, rate), peakDbOf(init));
    }
    std::printf("\n");
    for (const Row& row : rows) {
        std::printf("%-8s", row.knob);
        for (const TestSound sound : sounds) {
            const auto dry = withoutStart(makeTestSound(sound, seconds + 1.0, rate));
            const Turn wake = row.wake.value_or(Turn{ "", 0.0f });
            const auto init = listen(sound, { wake });
            const auto low = listen(sound, { wake, { row.knob, 0.0f } }),
                       high = listen(sound, { wake, { row.knob, 1.0f } });
            std::printf("  %+5.1f %+5.1f: %4.1f dB  %5.1f", loudnessOf(low, rate) - loudnessOf(dry, rate),
                        loudnessOf(high, rate) - loudnessOf(dry, rate),
                        std::max(differenceDb(init, low, rate), differenceDb(init, high, rate)),
                        std::max(peakDbOf(low), peakDbOf(high)));
            std::fflush(stdout);
        }
        std::printf("\n");
    }
}

void reportPresets() {
    const juce::AudioBuffer<float> init[] = { listen(TestSound::drums, {}), listen(TestSound::pad, {}) };
    std::printf("%-24s %s\n", "", "drums: LU, peak, change; pad: the same");
    for (const auto text : embedded::factoryPresets()) {
        const auto file = juce::String::fromUTF8(text.data(), static_cast<int>(text.size()));
        const auto document = readPresetText(file);
        std::printf("%-24s", file.fromLastOccurrenceOf(":END", false, false).toRawUTF8());
        for (int i = 0; i < 2; ++i) {
            const auto dry = withoutStart(makeTestSound(sounds[i], seconds + 1.0, rate));
            const auto sound = listen(sounds[i], {}, document.root.get());
            std::printf("  %+5.1f %5.1f %4.1f", loudnessOf(sound, rate) - loudnessOf(dry, rate), peakDbOf(sound),
                        differenceDb(init[i], sound, rate));
        }
        std::printf("\n");
        std::fflush(stdout);
    }
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    if (argc > 1 && std::strcmp(argv[1], "presets") == 0)
        tovex::reportPresets();
    else
        tovex::reportKnobs();
    return 0;
}
