// The whole instrument: what a block costs besides its effects, and how long an edit occupies the engine.
#include "engine/chain/engine_fx_chain.h"
#include "engine/effects/engine_fx.h"
#include "resources/embedded.h"

#include <benchmark/benchmark.h>
#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <chrono>
#include <vector>

namespace tovex {
namespace {

// Curves and the pool are declared before the chain because the chain holds or receives their
// addresses: members are built in order and destroyed in reverse, so the chain goes first. Each
// benchmark builds one instrument ahead of its loop, which keeps loading out of the measured time.
struct LoadedInstrument {
    LoadedInstrument() {
        chain.usePool(&pool);
        chain.prepareToPlay(48000.0, 512);
        chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.HOST_PARAM_update_from_host(true, true);
    }
    // Plays one slice and moves the transport on. The buffers hold 64 samples, so `samples` may
    // not exceed 64. Both dry channels point to one array.
    void play(int samples = 64) {
        std::fill_n(triggers, 67, 0);
        SliceAudio audio;
        audio.left = left, audio.right = right, audio.dry_left = dry, audio.dry_right = dry;
        audio.grid_trigger_record = triggers, audio.info = &transport, audio.n = samples;
        audio.transport_sync = &transportSync, audio.sync_offset = &syncOffset, audio.trails = &trails,
        audio.midi = &midi;
        chain.process(audio, false, 0.0f);
        transport.samples += samples;
        transport.seconds += samples / 48000.0;
        // Two quarter notes a second, so 120 bpm: a slice of 64 samples adds 64 / 48000 * 2 =
        // 0.00267. The rate must match the one given to prepareToPlay.
        transport.ppq += samples / 48000.0 * 2.0;
    }

    fast_Bezier curves;
    CommandPool pool{ 2000 };
    Engine_FX_Chain chain{ &curves };
    TransportInfo transport{ .isPlaying = true };
    juce::MidiBuffer midi;
    std::vector<WTS_Structure*> trails;
    bool transportSync = false;
    float syncOffset = 0.5f, left[64] = {}, right[64] = {}, dry[64] = {};
    int triggers[67] = {};
};

void hostParametersAtRest(benchmark::State& state) {
    LoadedInstrument instrument;
    for (auto _ : state) instrument.chain.HOST_PARAM_update_from_host(false, true);
}
BENCHMARK(hostParametersAtRest);

void sliceOfTheInstrument(benchmark::State& state) {
    LoadedInstrument instrument;
    // The two lengths separate the fixed cost from the cost of a sample. If 64 samples took 70 us
    // and one took 7 us, a sample would cost 63 / 63 = 1 us and the slice itself 6 us.
    for (auto _ : state) instrument.play(static_cast<int>(state.range(0)));
}
BENCHMARK(sliceOfTheInstrument)->ArgName("samples")->Arg(64)->Arg(1);  // 1: what a slice costs whatever its length

void presetTakesOver(benchmark::State& state) {
    LoadedInstrument instrument;
    for (auto _ : state) {
        instrument.chain.HOST_PARAM_init_all_values_before_preset_Load({});
        instrument.chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr);
        instrument.chain.HOST_PARAM_update_from_host(false, true);
        // A new vector in each pass, so its allocation and release are measured too.
        std::vector<CommandRecord> reports;
        instrument.chain.COMMAND_get_ENGINE_POST_To_GUI(reports);
    }
}
BENCHMARK(presetTakesOver);

/// Curves with a knob at two of their inputs, for every effect parameter that nothing moves yet.
void growTo(Engine_FX_Chain& chain, std::size_t generators) {
    // New levels count on from the last generator, so the chain may not be empty here, and the new
    // IDs are unique only while no earlier generator has a higher level.
    int level = chain.SGCHAIN.back()->settings.ID_LV;
    for (const auto& slot : chain.FX_CHAIN)
        for (const auto& parameter : slot->params) {
            // The limit is checked before three generators are added at once, so 399 can grow to
            // 402; the counter therefore reports the real size. A limit of 0 adds nothing and
            // leaves only the rebuild.
            if (chain.SGCHAIN.size() >= generators || parameter->settings.CONNECTED_TO_PARENT_SG != -1) continue;
            ++level;
            for (int index = 0; index < 3; ++index) {
                SG& added = *chain.SGCHAIN.emplace_back(std::make_unique<SG>());
                // Assigns only the ID part of the settings; the other fields keep their defaults.
                static_cast<SG_ID&>(added.settings) = { 0, level, 0, index };
                added.settings.SG_MODE = index == 0 ? SgMode::lfo : SgMode::follow;
                // Only the LFO gets inputs. The values 1 and 2 below are the indices of the two
                // followers that this loop adds next on the same level.
                if (index > 0) continue;
                added.settings.SGC_P[InputSlot::morph] = 1;
                added.settings.SGC_P[InputSlot::rate] = 2;
            }
            parameter->settings.CONNECTED_TO_PARENT_LV = level;
            parameter->settings.CONNECTED_TO_PARENT_SG = 0;
        }
    chain.Rebuild_FX_and_send_to_GUI(false);
}

/// `longest_stop_us` is the longest time that a block would have to wait.
void rebuildAfterAnEdit(benchmark::State& state) {
    LoadedInstrument instrument;
    growTo(instrument.chain, static_cast<std::size_t>(state.range(0)));
    std::vector<double> stops;
    for (auto _ : state) {
        double longest = 0.0;
        // The rebuild hands over its work in pieces, and the callback has to run each one. The
        // longest is kept, not the sum: pieces of 3, 8 and 2 us count as 8.
        instrument.chain.Rebuild_FX_and_send_to_GUI(state.range(1) == 1, [&](const std::function<void()>& work) {
            const auto start = std::chrono::steady_clock::now();
            work();
            longest = std::max(
                longest, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
        });
        stops.push_back(longest);
        std::vector<CommandRecord> reports;
        instrument.chain.COMMAND_get_ENGINE_POST_To_GUI(reports);
    }
    // Puts just the median in its place. With an even count it is the upper of the two middle
    // values, for example the sixth smallest of ten.
    std::ranges::nth_element(stops, stops.begin() + static_cast<std::ptrdiff_t>(stops.size() / 2));
    state.counters["generators"] = static_cast<double>(instrument.chain.SGCHAIN.size());
    state.counters["longest_stop_us"] = stops[stops.size() / 2];
}
BENCHMARK(rebuildAfterAnEdit)
    ->ArgNames({ "generators", "sendsView" })
    ->Args({ 0, 0 })
    ->Args({ 0, 1 })
    ->Args({ 400, 0 })
    ->Args({ 400, 1 });

}  // namespace
}  // namespace tovex
