// Effect modules on stereo slices of 64 samples, at their initial values, turned up, and with every parameter moving.
// At 48 kHz a slice lasts 1333 microseconds.
#include "engine/dsp/toolbox/numeric.h"
#include "engine/effects/module_effect.h"
#include "engine/modules/module_list.h"
#include "tests/support/module_player.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace kqv::pi {
namespace {

using tovex::test::ModulePlayer;

// Every case builds the player the same way. initial then leaves the parameters alone, open sets
// each of them once to 0.7 before timing starts, and moving does that too but sets them all again
// before each slice.
enum class Controls { initial, open, moving };

void play(benchmark::State& state, const ModuleRow& module, Controls controls) {
    const tovex::FlushToZero flush;
    ModulePlayer player(module.make, 48000.0);
    const int parameterCount = module.describe()->get_nbr_param();
    const auto setAll = [&](float position) {
        for (int i = 0; i < parameterCount; ++i) player.set(i, position);
    };
    if (controls != Controls::initial) setAll(0.7f);  // choices are near their end, and so is oversampling

    float in[64], out[2][64];
    // A step of 0.1 radians gives a period of about 62.8 samples, some 764 Hz at 48 kHz. The last
    // sample is 0.5 * sin(6.3), about 0.008, so the same slice can be repeated in every pass with
    // hardly a jump at the seam.
    for (int i = 0; i < 64; ++i) in[i] = 0.5f * std::sin(0.1f * static_cast<float>(i));
    const float* const inputs[] = { in, in };
    float* const outputs[] = { out[0], out[1] };
    float position = 0.0f;
    for (auto _ : state) {
        // Climbs from 0 to 1 in about a thousand passes, then falls back at once. It advances in
        // all three cases, so the loops differ only in the call of setAll, whose cost is part of
        // the time for moving.
        position = position < 1.0f ? position + 0.001f : 0.0f;
        if (controls == Controls::moving) setAll(position);
        player.playSlice(inputs, outputs, 64);
        benchmark::DoNotOptimize(out);
    }
}

// The lambda runs while static objects are built, so that the benchmarks are known before main
// filters and runs them. The modules come from a list at run time, hence the registration by call
// instead of by macro. Each module gets three entries, such as Module/ID/open.
[[maybe_unused]] const bool registered = [] {
    constexpr std::pair<const char*, Controls> cases[] = { { "initial", Controls::initial },
                                                           { "open", Controls::open },
                                                           { "moving", Controls::moving } };
    for (const ModuleRow& module : moduleList())
        for (const auto& [name, controls] : cases)
            benchmark::RegisterBenchmark(("Module/" + module.describe()->get_info().unique_id + '/' + name).c_str(),
                                         play, module, controls);
    return true;
}();

/// What a slot adds to its module: events, Dry/Wet and the On fade. The module itself only copies.
class Copier final : public piapi::PluginInterface {
public:
    explicit Copier(piapi::HostInterface&) {}

private:
    int do_get_state() const noexcept override { return ready; }
    double do_get_param_val(piapi::ParamCateg, int, int) const noexcept override { return 0.0; }
    int do_reset(double, int, int&) override { return 0; }
    // Output channel c is read from input channel c, so a block needs at least as many inputs as
    // outputs.
    void do_process_block(piapi::ProcInfo& block) noexcept override {
        for (int c = 0; c < block.nbr_chn_out; ++c) std::copy_n(block.in_arr[c], block.nbr_spl, block.out_arr[c]);
    }
};

void slotFrame(benchmark::State& state) {
    // Joins the description of module 60 to the copier's factory: the slot handles a real list of
    // parameters while the sound is merely copied. Both lookups are dereferenced at once, so type
    // 60 must exist in both lists.
    const ModuleRow copier{ 0, ModulePlayer::make<Copier>, findModule(60)->describe };
    tovex::ModuleEffect effect(copier, tovex::findEffectType(60)->parameters, 48000.0);
    const bool isOn = state.range(0) != 0, isMixMoving = state.range(1) != 0;
    float left[64] = {}, right[64] = {}, control = 0.5f, on = isOn ? 1.0f : 0.0f, mix[65];
    std::fill_n(mix, 65, isMixMoving ? 0.5f : 1.0f);
    std::array<tovex::ParamPair, 16> pairs;
    // Inputs 0 to 13 share one constant. Input 14 is the mix and 15 the switch; the number beside
    // the pointer is 1 only where the mix is passed as an array to be read along the slice.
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
