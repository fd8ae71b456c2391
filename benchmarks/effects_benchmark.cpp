// What each effect costs in its slot: one slice of 64 samples, which at 48 kHz lasts 1333 us.
#include "engine/effects/effect_parameters.h"
#include "tests/support/slot_player.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <string>

namespace tovex {
namespace {

enum class Controls { off, atRest, moving, modulated };

/// A curve like those that players draw, for Distortion, which shapes the sound with the curve that feeds it.
void draw(SG& generator) {
    const auto height = [](int i) { return 0.5f + 0.5f * std::sin(0.4f * static_cast<float>(i)); };
    auto& segments = generator.SG_LFO_SHAPE_MORPHED.segments;
    segments.clear();
    for (int i = 0; i < 12; ++i)
        segments.push_back(
            { static_cast<float>(i) / 12.0f, height(i), 0.3f, 0.6f, static_cast<float>(i + 1) / 12.0f, height(i + 1) });
}

constexpr int distortion = 2, drawnCurve = 3, fineSwitch = 10, curveSwitch = 12;

void playSlice(benchmark::State& state, int type, Controls controls, bool isFine) {
    const FlushToZero flushToZero;
    test::SlotPlayer player(type);
    const int onSwitch = player.find(Role::on), dryWet = player.find(Role::dryWet);
    const auto parameters = findEffectType(type)->parameters;
    for (int i = 0; i < player.size(); ++i)  // a control at 0 may switch half of the effect off
        if (const auto& row = parameters[static_cast<std::size_t>(i)];
            row.initial == 0.0f && row.look == effect_parameters::knob)
            player.set(i, 0.5f);
    if (onSwitch >= 0) player.set(onSwitch, controls == Controls::off ? 0.0f : 1.0f);
    if (dryWet >= 0) player.set(dryWet, 0.7f);  // so that both the effect and the mix have work
    SG curve;
    draw(curve);
    fast_Bezier curves;
    SG_Processor source(&curve, &curves);
    if (type == distortion) {
        player.slot.processors[drawnCurve]->upstream = &source;
        player.set(fineSwitch, isFine ? 1.0f : 0.0f);
        player.set(curveSwitch, 1.0f);
    }
    constexpr int ringMod = 7, modulation = 5;
    if (type == ringMod) player.set(modulation, 1.0f / 6.0f);  // its initial mode has no oscillator
    constexpr int filter = 1, filterType = 2;
    if (type == filter) player.set(filterType, 0.0f);  // the ladder has its own row

    std::minstd_rand random(1);
    std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
    float input[64];
    for (float& x : input) x = noise(random);

    float position = 0.0f;
    for (auto _ : state) {
        position = position < 1.0f ? position + 0.001f : 0.0f;
        for (int i = 0; i < player.size() && controls >= Controls::moving; ++i) {
            if (i == onSwitch || (type == filter && i == filterType)) continue;
            if (controls == Controls::modulated)
                player.glide(i, position, 64);
            else if (i == 0)
                player.set(i, position);  // one knob, under the mouse
        }
        float left[64], right[64];
        std::copy_n(input, 64, left);
        std::copy_n(input, 64, right);
        player.process(left, right, 64);
        benchmark::DoNotOptimize(left);
        benchmark::DoNotOptimize(right);
    }
}

[[maybe_unused]] const bool registered = [] {
    constexpr std::pair<const char*, Controls> cases[] = { { "off", Controls::off },
                                                           { "at rest", Controls::atRest },
                                                           { "moving", Controls::moving },
                                                           { "modulated", Controls::modulated } };
    for (const EffectType& row : effectTypes())
        if (row.hasEffect())
            for (const auto& [name, controls] : cases)
                benchmark::RegisterBenchmark((std::string("Effect/") + row.name + "/" + name).c_str(), playSlice,
                                             row.type, controls, false);
    benchmark::RegisterBenchmark("Effect/Distortion/x4", playSlice, distortion, Controls::atRest, true);
    return true;
}();

}  // namespace
}  // namespace tovex
