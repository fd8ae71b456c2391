// Effect modules on stereo slices of 64 samples, at rest and with every parameter moving. At 48 kHz a slice lasts 1333
// microseconds.
#include "engine/dsp/numeric.h"
#include "engine/effects/module_effect.h"
#include "engine/modules/color_me.h"
#include "engine/modules/dist_apf.h"
#include "engine/modules/pitch_shift1.h"
#include "tests/support/module_player.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace kqv::pi {
namespace {

using tovex::test::ModulePlayer;

/// `settings` are normalised values, from the first parameter on; the rest keeps its initial value.
template <class Module>
void play(benchmark::State& state, std::initializer_list<float> settings, int movingCount) {
    const tovex::FlushToZero flush;
    ModulePlayer player(ModulePlayer::make<Module>, 48000.0);
    int index = 0;
    for (float value : settings) player.set(index++, value);

    float in[64], out[2][64];
    for (int i = 0; i < 64; ++i) in[i] = 0.5f * std::sin(0.1f * static_cast<float>(i));
    const float* const inputs[] = { in, in };
    float* const outputs[] = { out[0], out[1] };
    float position = 0.0f;
    for (auto _ : state) {
        position = position < 1.0f ? position + 0.001f : 0.0f;
        for (int i = 0; i < movingCount; ++i) player.set(i, position);
        player.playSlice(inputs, outputs, 64);
        benchmark::DoNotOptimize(out);
    }
}

void vowelFilter(benchmark::State& state) {
    play<colorme::ColorMe>(state, {}, static_cast<int>(state.range(0)));
}
BENCHMARK(vowelFilter)->ArgName("moving")->Arg(0)->Arg(14);

void allPassDistortion(benchmark::State& state) {
    play<distapf::DistApf>(state, { 0.3f, 0.5f, static_cast<float>(state.range(0)) }, static_cast<int>(state.range(1)));
}
BENCHMARK(allPassDistortion)->ArgNames({ "oversampling", "moving" })->Args({ 0, 0 })->Args({ 1, 0 })->Args({ 1, 2 });

void pitchShifter(benchmark::State& state) {
    play<psh1::PitchShift1>(state, { static_cast<float>(state.range(0)) / 12.0f }, static_cast<int>(state.range(1)));
}
BENCHMARK(pitchShifter)->ArgNames({ "pitch", "moving" })->Args({ 6, 0 })->Args({ 9, 0 })->Args({ 9, 2 });
/// What a slot adds to its module: events, Dry/Wet and the On fade. The module itself only copies.
class Copier final : public piapi::PluginInterface {
public:
    explicit Copier(piapi::HostInterface&) {}

private:
    int do_get_state() const noexcept override { return ready; }
    double do_get_param_val(piapi::ParamCateg, int, int) const noexcept override { return 0.0; }
    int do_reset(double, int, int&) override { return 0; }
    void do_process_block(piapi::ProcInfo& block) noexcept override {
        for (int c = 0; c < block.nbr_chn_out; ++c) std::copy_n(block.in_arr[c], block.nbr_spl, block.out_arr[c]);
    }
};

void slotFrame(benchmark::State& state) {
    tovex::ModuleEffect effect(ModulePlayer::make<Copier>, 48000.0);
    const bool isOn = state.range(0) != 0, isMixMoving = state.range(1) != 0;
    float left[64] = {}, right[64] = {}, control = 0.5f, on = isOn ? 1.0f : 0.0f, mix[65];
    std::fill_n(mix, 65, isMixMoving ? 0.5f : 1.0f);
    std::array<tovex::ParamPair, 16> pairs;
    pairs.fill({ &control, 0 });
    pairs[14] = { mix, isMixMoving ? 1 : 0 };
    pairs[15] = { &on, 0 };
    tovex::SliceAudio audio;
    audio.left = left;
    audio.right = right;
    audio.n = 64;
    for (auto _ : state) {
        effect.process(audio, tovex::SlotInputs(pairs.data(), nullptr, 16));
        benchmark::DoNotOptimize(left);
    }
}
BENCHMARK(slotFrame)->ArgNames({ "on", "mixMoving" })->Args({ 0, 0 })->Args({ 1, 0 })->Args({ 1, 1 });

}  // namespace
}  // namespace kqv::pi
