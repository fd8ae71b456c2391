// The whole plug-in with its instrument: the load on a musician's machine. 100 % is one core. On a virtual machine one
// block in a hundred thousand looks far worse than it is: there, fixed arithmetic shows the same peaks of half a
// millisecond.

#include "engine/effects/engine_fx.h"
#include "plugin/plugin_processor.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

namespace tovex {
namespace {

constexpr double rate = 48000.0, seconds = 4.0;
constexpr int rounds = 150;  // ten minutes of sound

void play(benchmark::State& state, bool everythingMoves) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    RenderSettings settings;
    settings.sampleRate = rate;
    settings.blockSizes = { static_cast<int>(state.range(0)) };
    const auto input = makeTestSound(TestSound::drums, seconds, rate);
    if (everythingMoves) {
        for (auto* const parameter : plugin.getParameters())
            if (const auto name = parameter->getName(64); name == "Ring" || name == "Pitch") parameter->setValue(1.0f);
        for (int i = 0; i < static_cast<int>(seconds * 100.0); ++i)
            for (int knob = 0; knob < 11; ++knob)
                settings.automation.push_back(
                    { i / 100.0, knob, 0.5f + 0.5f * static_cast<float>(std::sin(0.07 * i * (knob + 1))) });
    }
    double load = 0.0, worst = 0.0;
    for (auto _ : state) {
        const auto result = render(plugin, input, settings);
        load = result.load(rate);
        worst = std::max(worst, result.worstLoad(rate));
    }
    state.counters["load_%"] = 100.0 * load;
    state.counters["worst_block_%"] = 100.0 * worst;
}
void playInit(benchmark::State& state) {
    play(state, false);
}
void playWithEverythingMoving(benchmark::State& state) {
    play(state, true);
}
BENCHMARK(playInit)->ArgName("block")->Arg(64)->Arg(65)->Arg(512)->Iterations(rounds)->Unit(benchmark::kMillisecond);
BENCHMARK(playWithEverythingMoving)
    ->ArgName("block")
    ->Arg(64)
    ->Arg(512)
    ->Iterations(rounds)
    ->Unit(benchmark::kMillisecond);

/// A project with many instances: each plays its block in turn, after the others have filled the caches.
void playInstances(benchmark::State& state) {
    constexpr int block = 64, blocksOfStart = 750;  // a second: a new instance fades in
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    std::vector<std::unique_ptr<KELOAudioProcessor>> instances;
    for (int i = 0; i < state.range(0); ++i) {
        instances.push_back(std::make_unique<KELOAudioProcessor>());
        instances.back()->setNonRealtime(true);
        instances.back()->prepareToPlay(rate, block);
    }
    const auto input = makeTestSound(TestSound::drums, seconds, rate);
    juce::AudioBuffer<float> buffer(2, block);
    juce::MidiBuffer midi;
    int start = 0;
    const auto playBlock = [&] {
        for (const auto& plugin : instances) {
            for (int side : { 0, 1 }) buffer.copyFrom(side, 0, input, side, start, block);
            plugin->processBlock(buffer, midi);
        }
        start = (start + block) % (input.getNumSamples() - block);
    };
    for (int i = 0; i < blocksOfStart; ++i) playBlock();
    for (auto _ : state) playBlock();
    state.counters["s_per_sample"] =
        benchmark::Counter(static_cast<double>(block * state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(playInstances)->ArgName("instances")->Arg(1)->Arg(128)->Arg(256)->Unit(benchmark::kMicrosecond);

/// What the host's blocks cost without any sound: a slice of 64 samples through an instrument without slots and shapes.
void frameAroundTheChain(benchmark::State& state) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    plugin.fx_chain.FX_CHAIN.clear();
    plugin.fx_chain.tree.reset();
    plugin.prepareToPlay(rate, 64);
    juce::AudioBuffer<float> buffer(2, 64);
    buffer.clear();
    juce::MidiBuffer midi;
    for (auto _ : state) plugin.processBlock(buffer, midi);
}
BENCHMARK(frameAroundTheChain)->Unit(benchmark::kMicrosecond);

double residentMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmRSS:")) return std::stod(line.substr(6)) / 1024.0;
    return 0.0;
}

/// A project with fifty instances opens.
void makeInstances(benchmark::State& state) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    std::vector<std::unique_ptr<KELOAudioProcessor>> instances;
    const double before = residentMegabytes();
    for (auto _ : state) {
        instances.push_back(std::make_unique<KELOAudioProcessor>());
        instances.back()->prepareToPlay(rate, 512);
    }
    state.counters["MB_each"] = (residentMegabytes() - before) / static_cast<double>(instances.size());
}
BENCHMARK(makeInstances)->Iterations(50)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace tovex
