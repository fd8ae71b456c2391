// What an open window costs the sound, and how long its edits take to become audible. Played in real time, since
// reports are paced by the clock.

#include "engine/chain/messages/shape_messages.h"
#include "plugin/plugin_processor.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <vector>

namespace tovex {
namespace {

constexpr double rate = 48000.0, seconds = 4.0;
// This generator must exist in the plugin's initial chain, since shapeCommand dereferences the
// result of looking it up.
constexpr SG_ID gate{ 0, 2, 0, 0 };

RenderSettings realTime() {
    RenderSettings settings;
    settings.sampleRate = rate;
    settings.blockSizes = { 64 };
    settings.isOffline = false;
    settings.inRealTime = true;
    // 400 steps of 10 ms for four knobs make 1600 points, in order of time. Each value stays
    // between 0 and 1, and a higher knob swings faster.
    for (int i = 0; i < static_cast<int>(seconds * 100.0); ++i)
        for (int knob = 0; knob < 4; ++knob)
            settings.automation.push_back(
                { i / 100.0, knob, 0.5f + 0.5f * static_cast<float>(std::sin(0.07 * i * (knob + 1))) });
    return settings;
}

// Stands in for the window: it lends memory, then empties the ring and drops the records.
void readReports(KELOAudioProcessor& plugin) {
    plugin.lendMemory();
    for (CommandRecord record; plugin.ring_engine_to_gui.pop(record);) {
    }
}

// The result of the push is ignored, so a command that the ring refuses is lost.
void send(KELOAudioProcessor& plugin, COMMAND_POST command) {
    CommandRecord record = makeRecord(std::move(command));
    (void)plugin.ring_gui_to_engine.push(record);
}

/// Four knobs move.
void blockWithWindow(benchmark::State& state) {
    constexpr const char* windows[] = { "no window", "a window", "its shape editor is open" };
    state.SetLabel(windows[state.range(0)]);
    // Declared before the plugin, so that JUCE is still running when the plugin is destroyed.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    plugin.editor_alive = state.range(0) > 0;
    if (state.range(0) > 1) send(plugin, command::OpenShapeEditor{ gate });
    auto settings = realTime();
    settings.beforeBlock = [&, next = 0.0](double now) mutable {
        if (now < next) return;
        // Adding to the due time, not to `now`, keeps the average at 60 reads a second, about one
        // in 12.5 blocks. All three cases read, even the one without a window.
        next += 1.0 / 60.0;
        readReports(plugin);
    };
    const auto input = makeTestSound(TestSound::drums, seconds, rate);
    double load = 0.0;
    for (auto _ : state) load += render(plugin, input, settings).load(rate);
    // Turns the mean load into time: a load of 0.1 is 133 us of a block's 1333. The 64 must match
    // the block size in realTime.
    state.counters["us_a_block"] = load / static_cast<double>(state.iterations()) * 64.0 / rate * 1e6;
}
BENCHMARK(blockWithWindow)->Arg(0)->Arg(1)->Arg(2)->Iterations(3)->Unit(benchmark::kMillisecond);

/// From the click to the sound, in steps of a block.
void shapeCommand(benchmark::State& state) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    plugin.editor_alive = true;
    send(plugin, command::OpenShapeEditor{ gate });
    using Clock = std::chrono::steady_clock;
    std::vector<double> waits;
    auto settings = realTime();
    // An empty `sentAt` means that nothing has been sent yet. After that, a new command goes out
    // only once the counter has changed, so one at most is under way and each wait belongs to its
    // own command. Looking once a block limits the resolution to 1.33 ms.
    settings.beforeBlock = [&, sentAt = Clock::time_point(), changes = std::uint32_t{ 0 }](double) mutable {
        readReports(plugin);
        const std::uint32_t now = plugin.fx_chain.get_SG(gate)->shapeChanges;
        if (sentAt != Clock::time_point() && now == changes) return;
        if (sentAt != Clock::time_point())
            waits.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sentAt).count());
        changes = now;
        sentAt = Clock::now();
        send(plugin, command::ReverseShapes{ gate });
    };
    const auto input = makeTestSound(TestSound::drums, seconds, rate);
    for (auto _ : state) render(plugin, input, settings);
    std::sort(waits.begin(), waits.end());
    // At least one command must have been answered by now, as an empty list has neither a middle
    // nor a last element.
    state.counters["median_ms"] = waits[waits.size() / 2];
    state.counters["worst_ms"] = waits.back();
    state.counters["commands"] = static_cast<double>(waits.size());
}
BENCHMARK(shapeCommand)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tovex
