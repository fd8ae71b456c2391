// What a curve costs on the audio thread: a value, and a new curve at each step of a moving morph position. At 48 kHz a
// slice of 64 samples lasts 1333 microseconds, and an instrument has some hundred generators.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <vector>

#include "engine/shapes/grid_composer.h"
#include "engine/shapes/sg.h"

namespace tovex {
namespace {

/// `count` curved segments that climb and fall in turns.
KELO_SHAPE_Store wave(int count) {
    KELO_SHAPE_Store shape;
    for (int i = 0; i < count; ++i) {
        const float width = 1.0f / static_cast<float>(count), x = static_cast<float>(i) * width;
        const float low = 0.1f, high = 0.9f, bend = 0.05f + 0.9f * x;
        shape.push_segment({ x, i % 2 ? high : low, bend, 1.0f - bend, x + width, i % 2 ? low : high });
    }
    return shape;
}

/// One generator after the other, as in a slice: nothing is cached from the last value.
void aValueOfEachOfManyCurves(benchmark::State& state) {
    std::vector<KELO_SHAPE_Store> shapes;
    for (int i = 0; i < 100; ++i) shapes.push_back(wave(8 + i % 5));
    fast_Bezier curves;
    float x = 0.0f;
    for (auto _ : state) {
        x += 0.0137f;
        if (x >= 1.0f) x -= 1.0f;
        for (KELO_SHAPE_Store& shape : shapes) benchmark::DoNotOptimize(shape.get_value_at_X_Position(x, &curves));
    }
    state.SetItemsProcessed(state.iterations() * static_cast<int>(shapes.size()));
}
BENCHMARK(aValueOfEachOfManyCurves);

/// A transfer curve reads every sample; an LFO moves on a little with each.
void valuesOfOneCurve(benchmark::State& state) {
    KELO_SHAPE_Store shape = wave(static_cast<int>(state.range(0)));
    fast_Bezier curves;
    const float step = state.range(1) ? 0.37f : 0.0001f;
    float x = 0.0f;
    for (auto _ : state) {
        x += step;
        if (x >= 1.0f) x -= 1.0f;
        benchmark::DoNotOptimize(shape.get_value_at_X_Position(x, &curves));
    }
}
BENCHMARK(valuesOfOneCurve)->ArgNames({ "segments", "jumping" })->ArgsProduct({ { 8, 1024 }, { 0, 1 } });

void aStepOfTheMorph(benchmark::State& state) {
    SG sg;
    sg.SG_LFO_SHAPE = { wave(static_cast<int>(state.range(0))), wave(static_cast<int>(state.range(0)) / 2), wave(4) };
    sg.Update_Morph();
    float position = 0.0f;
    bool changed = false;
    for (auto _ : state) {
        position += 0.00137f;
        if (position >= 1.0f) position -= 1.0f;
        sg.set_morph_position(position);
        benchmark::DoNotOptimize(sg.Update_SG_LFO_SHAPE_MORPHED(&changed, false));
    }
}
BENCHMARK(aStepOfTheMorph)->ArgName("segments")->Arg(16)->Arg(128)->Arg(512);

/// On average over many codes; the slowest one of them in a counter, which a busy machine raises.
void composingACurve(benchmark::State& state) {
    fast_Bezier curves;
    GridRequest request;
    request.level = grid::morph;
    int number = 0;
    double slowest = 0.0;
    for (auto _ : state) {
        for (int& code : request.codes) code = grid::normalised(std::int64_t{ ++number } * 1103515245);
        request.variant = number % grid::variantCount + 1;
        const auto begin = std::clock();
        benchmark::DoNotOptimize(composeGridShape(request, &curves));
        slowest = std::max(slowest, static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC);
    }
    state.counters["slowest"] = slowest;
}
BENCHMARK(composingACurve)->Unit(benchmark::kMillisecond)->Iterations(5000);

}  // namespace
}  // namespace tovex
