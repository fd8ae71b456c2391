// The whole instrument: what a block costs besides its effects, and how long an edit keeps the engine.
#include "engine/chain/engine_fx_chain.h"
#include "engine/effects/engine_fx.h"
#include "resources/embedded.h"

#include <benchmark/benchmark.h>
#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex {
namespace {

struct LoadedInstrument {
    LoadedInstrument() {
        chain.usePool(&pool);
        chain.prepareToPlay(48000.0, 512);
        chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.HOST_PARAM_update_from_host(true, true);
    }
    void play() {
        std::fill_n(triggers, 67, 0);
        SliceAudio audio;
        audio.left = left, audio.right = right, audio.dry_left = dry, audio.dry_right = dry;
        audio.grid_trigger_record = triggers, audio.info = &transport, audio.n = 64;
        audio.transport_sync = &transportSync, audio.sync_offset = &syncOffset, audio.trails = &trails,
        audio.midi = &midi;
        chain.process(audio, false, 0.0f);
        transport.samples += 64;
        transport.seconds += 64 / 48000.0;
        transport.ppq += 64 / 48000.0 * 2.0;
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
    for (auto _ : state) instrument.play();
}
BENCHMARK(sliceOfTheInstrument);

void presetTakesOver(benchmark::State& state) {
    LoadedInstrument instrument;
    for (auto _ : state) {
        instrument.chain.HOST_PARAM_init_all_values_before_preset_Load({});
        instrument.chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr);
        instrument.chain.HOST_PARAM_update_from_host(false, true);
        std::vector<CommandRecord> reports;
        instrument.chain.COMMAND_get_ENGINE_POST_To_GUI(reports);
    }
}
BENCHMARK(presetTakesOver);

void rebuildAfterAnEdit(benchmark::State& state) {
    LoadedInstrument instrument;
    for (auto _ : state) instrument.chain.Rebuild_FX_and_send_to_GUI(false);
}
BENCHMARK(rebuildAfterAnEdit);

}  // namespace
}  // namespace tovex
