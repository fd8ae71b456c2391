// Ten minutes in a restless host. A steady tone plays while something happens again and again; `click_dB` is the
// sharpest corner in the output, to be compared with the same figure of the undisturbed tone.

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/paths.h"
#include "plugin/plugin_processor.h"
#include "tests/support/temporary_home.h"
#include "tools/host/render.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>
#include <thread>
#include <vector>

namespace tovex {
namespace {

// Renders a quiet 220 Hz tone through a fresh processor for each pair of disturbance and channel
// count, and looks for the sharpest corner in what comes out. A row of `disturbances` either fills
// lists in the settings ahead of time or hangs a callback on `beforeBlock`. `endure` needs the
// processor first, because some rows read its parameters or its state; then the row changes the
// settings, and only then is the tone rendered and measured. One more benchmark plays against the
// clock while a second thread saves the state, and compares the result with a quiet run.
constexpr double rate = 48000.0, seconds = 40.0;

juce::AudioBuffer<float> steadyTone(int channels) {
    juce::AudioBuffer<float> tone(channels, static_cast<int>(seconds * rate));
    for (int i = 0; i < tone.getNumSamples(); ++i)
        for (int channel = 0; channel < channels; ++channel)
            tone.setSample(channel, i, 0.25f * static_cast<float>(std::sin(2.0 * std::numbers::pi * 220.0 * i / rate)));
    return tone;
}

// Size is linear, not in dB, and stays 0 at sample 0 when the sound is silent throughout.
struct Corner {
    float size = 0.0f;
    int sample = 0;
};

/// The third difference almost removes the tone (-93 dB) and keeps the full height of a step. The first second, in
/// which a new plug-in fades in, doesn't count.
Corner sharpestCorner(const juce::AudioBuffer<float>& sound) {
    Corner sharpest;
    for (int channel = 0; channel < sound.getNumChannels(); ++channel) {
        const float* const x = sound.getReadPointer(channel);
        // Starting a second in also keeps x[i - 3] inside the buffer. A single sample that sticks
        // out by h gives h, -3h, 3h and -h in turn, so the division by 3 makes it read as h.
        for (int i = static_cast<int>(rate); i < sound.getNumSamples(); ++i) {
            const float corner = std::abs(x[i] - 3.0f * x[i - 1] + 3.0f * x[i - 2] - x[i - 3]) / 3.0f;
            if (!(corner <= sharpest.size)) sharpest = { corner, i };  // also when it isn't a number
        }
    }
    return sharpest;
}

void choosePreset(KELOAudioProcessor& plugin, const juce::File& file) {
    // Loading is only requested here: the command waits in the ring until the engine takes it. The
    // result of push is dropped, so the run goes on whether or not the command found room.
    CommandRecord record = makeRecord({ command::LoadPreset{}, CommandText(file.getFullPathName().toStdString()) });
    (void)plugin.ring_gui_to_engine.push(record);
}

/// Runs `act` at regular intervals.
template <typename Act>
auto every(double interval, Act act) {
    // The first act comes at 1.0 s, where sharpestCorner begins to listen. `next` grows by the
    // interval and not from `now`, so late blocks cause no drift: 0.5 gives 1.0, 1.5, 2.0. One
    // call acts at most once; if a block is longer than the interval, the acts that are due follow
    // one per block. The closure holds `next` and `count`, hence mutable.
    return [interval, act, next = 1.0, count = 0](double now) mutable {
        if (now < next) return;
        next += interval;
        act(count++);
    };
}

struct Disturbance {
    const char* name;
    void (*arrange)(KELOAudioProcessor& plugin, RenderSettings& settings);
};

template <TransportMove::What what>
void moveTransport(RenderSettings& settings, double interval, double (*value)(int)) {
    // Times are i * interval rather than a running sum, so rounding errors don't pile up. With
    // 0.41 the last of 98 moves falls at 39.77 s. `value` is a plain function pointer, so the
    // lambdas passed in can't capture anything.
    for (int i = 0; i * interval < seconds; ++i) settings.transport.push_back({ i * interval, what, value(i) });
}

constexpr Disturbance disturbances[] = {
    { "nothing", [](KELOAudioProcessor&, RenderSettings&) {} },
    { "blocks_1_to_8192",
      [](KELOAudioProcessor&, RenderSettings& s) {
          s.blockSizes.clear();
          // Steps of one up to 8, then of about an eighth: 8, 10, 12, 14, 16, 19, 22. Small sizes
          // are all covered, and large ones don't make the list long.
          for (int size = 1; size <= 8192; size += 1 + size / 8) s.blockSizes.push_back(size);
      } },
    { "transport_start_stop",
      [](KELOAudioProcessor&, RenderSettings& s) {
          // Plays for 0.37 s, then rests for 0.40 s. Both moves are pushed in one pass, which
          // keeps the list in order of time.
          for (double t = 0.0; t < seconds; t += 0.77) {
              s.transport.push_back({ t, TransportMove::play });
              s.transport.push_back({ t + 0.37, TransportMove::stop });
          }
      } },
    { "jumps",
      [](KELOAudioProcessor&, RenderSettings& s) {
          // 37 and 64 have no common factor, so all 64 targets occur before one repeats, and they
          // leap to and fro: 0, 25.9, 7.0, 32.9.
          moveTransport<TransportMove::jump>(s, 0.41, [](int i) { return i * 37 % 64 * 0.7; });
      } },
    { "loop",
      [](KELOAudioProcessor&, RenderSettings& s) {
          s.transport = { { 0.0, TransportMove::loop, 0.0, 1.37 } };
      } },
    { "tempo_ramp",
      [](KELOAudioProcessor&, RenderSettings& s) {
          // Swings between 60 and 180 in steps of at most 0.6, a hundred times a second; one swing
          // takes 628 moves, about 6.3 s.
          moveTransport<TransportMove::tempo>(s, 0.01, [](int i) { return 120.0 + 60.0 * std::sin(0.01 * i); });
      } },
    { "bypass",
      [](KELOAudioProcessor&, RenderSettings& s) {
          // Even moves send 0 and odd ones 1, so the run begins with 0 and the value flips every
          // 0.31 s.
          moveTransport<TransportMove::bypass>(s, 0.31, [](int i) { return i % 2 * 1.0; });
      } },
    { "automation",
      [](KELOAudioProcessor& plugin, RenderSettings& s) {
          const juce::StringArray bright{ "Drive", "Ring" }, recording{ "Catch" };  // brighter than any click
          // 2000 points in time, 50 per second. Time is the outer loop, so the events come out in
          // order. The index modulo 7 gives neighbouring parameters different speeds, from one
          // swing in 12.6 s to one in 1.8 s, and the values stay between 0 and 1.
          for (int i = 0; i < static_cast<int>(seconds * 50.0); ++i)
              for (const auto* const parameter : plugin.getParameters())
                  if (const auto name = parameter->getName(64); !bright.contains(name) && !recording.contains(name))
                      s.automation.push_back(
                          { i / 50.0, parameter->getParameterIndex(),
                            0.5f + 0.5f * static_cast<float>(
                                              std::sin(0.01 * i * (parameter->getParameterIndex() % 7 + 1))) });
      } },
    { "preset_changes",
      [](KELOAudioProcessor& plugin, RenderSettings& s) {
          // The closure holds a reference to the plug-in, which therefore has to outlive the
          // settings. Even counts load the first preset, odd ones the second, so each load really
          // changes the preset.
          s.beforeBlock = every(0.5, [&plugin](int i) {
              const char* const calm[] = { "INIT.txt", "Drift Breath.txt" };
              choosePreset(plugin, Paths::get(Folder::presets).getChildFile(calm[i % 2]));
          });
      } },
    { "state_restores",
      [](KELOAudioProcessor& plugin, RenderSettings& s) {
          // Taken once, before the first block, and copied into the closure. Each restore thus
          // returns to the same starting state, not to the one reached while playing.
          juce::MemoryBlock state;
          plugin.getStateInformation(state);
          s.beforeBlock = every(0.33, [&plugin, state](int) {
              plugin.setStateInformation(state.getData(), static_cast<int>(state.getSize()));
          });
      } },
    { "new_preparations",
      [](KELOAudioProcessor& plugin, RenderSettings& s) {
          // Prepares again with the same rate and 512 samples while the tone is under way, first
          // at 1.0 s.
          s.beforeBlock = every(1.0, [&plugin](int) { plugin.prepareToPlay(rate, 512); });
      } },
};

void endure(benchmark::State& state, const Disturbance& disturbance, int channels) {
    // Has to be constructed before the plug-in and destroyed after it, as JUCE's message manager
    // must exist for as long as the plug-in does.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    // The layout is set before the row is applied and before anything is rendered. Stereo needs no
    // call here, so it relies on the layout that the plug-in starts with.
    if (channels == 1) {
        juce::AudioProcessor::BusesLayout mono;
        mono.inputBuses.add(juce::AudioChannelSet::mono());
        mono.outputBuses.add(juce::AudioChannelSet::mono());
        plugin.setBusesLayout(mono);
    }
    RenderSettings settings;
    disturbance.arrange(plugin, settings);
    const auto input = steadyTone(channels);
    for (auto _ : state) {
        const auto played = render(plugin, input, settings);
        const Corner corner = sharpestCorner(played.sound);
        // The small addend keeps the logarithm finite: total silence reads -180 dB. A corner of
        // 0.001 reads -60 dB.
        state.counters["click_dB"] = 20.0 * std::log10(static_cast<double>(corner.size) + 1e-9);
        state.counters["at_s"] = corner.sample / rate;
        state.counters["load_%"] = 100.0 * played.load(rate);
        state.counters["worst_block_%"] = 100.0 * played.worstLoad(rate);
    }
}

/// A host that saves its project ten times a second, in real time. Every block that was
/// missed differs from an undisturbed run.
void saveWhilePlaying(benchmark::State& state) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    auto input = steadyTone(2);
    // The last argument keeps the samples that are there; without it the tone would be lost. Half
    // the length is 20 s, which is also how long the real-time run takes.
    input.setSize(2, input.getNumSamples() / 2, true);
    RenderSettings settings;
    // The comparison below steps through the sound in 64s, so the block size has to be the same
    // number.
    settings.blockSizes = { 64 };
    KELOAudioProcessor undisturbed;
    // A processor of its own, so that the second one starts as fresh as this one did.
    const auto expected = render(undisturbed, input, settings).sound;

    KELOAudioProcessor plugin;
    settings.inRealTime = true;
    settings.isOffline = false;
    // `saves` is no atomic: only the saver thread writes it, and it is read after the join.
    int saves = 0, differing = 0;
    for (auto _ : state) {
        std::atomic<bool> isPlaying{ true };
        std::thread saver([&] {
            for (juce::MemoryBlock project; isPlaying; ++saves) {
                plugin.getStateInformation(project);
                juce::Thread::sleep(100);
            }
        });
        const auto played = render(plugin, input, settings).sound;
        // Has to come before the join, or the saver would never leave its loop. It may still sleep
        // for up to 100 ms.
        isPlaying = false;
        saver.join();
        // Looks at the last sample of each block, 63, 127, 191 and so on, in the first channel
        // only. A difference up to 1e-4, or -80 dB, counts as equal.
        for (int i = 63; i < played.getNumSamples(); i += 64)
            differing += std::abs(played.getSample(0, i) - expected.getSample(0, i)) > 1e-4f;
    }
    state.counters["saves"] = saves;
    state.counters["blocks"] = input.getNumSamples() / 64;
    state.counters["differing"] = differing;
}
BENCHMARK(saveWhilePlaying)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();

// Initialising this constant registers the benchmarks before main runs, 22 in all, with names such
// as endure/loop/mono. One iteration each, since a single one already renders 40 s of sound.
const bool areRegistered = [] {
    for (const Disturbance& disturbance : disturbances)
        for (const int channels : { 2, 1 })
            benchmark::RegisterBenchmark(
                (std::string("endure/") + disturbance.name + (channels == 1 ? "/mono" : "/stereo")).c_str(), endure,
                disturbance, channels)
                ->Iterations(1)
                ->Unit(benchmark::kSecond);
    return true;
}();

}  // namespace
}  // namespace tovex
