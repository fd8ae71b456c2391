// What ten tiles cost the thread that also draws the host.
#include "gui/shape_editor/library/shape_strip.h"
#include "tests/support/window_rig.h"

#include <benchmark/benchmark.h>

namespace tovex {
namespace {

SG tenShapes(int segments) {
    SG generator;
    KELO_SHAPE_Store shape;
    for (int i = 0; i < segments; ++i) {
        const float width = 1.0f / static_cast<float>(segments), x = static_cast<float>(i) * width;
        shape.push_segment({ x, i % 2 ? 0.9f : 0.1f, 0.3f, 0.6f, x + width, i % 2 ? 0.1f : 0.9f });
    }
    generator.SG_LFO_SHAPE.assign(10, shape);
    generator.Update_Morph();
    return generator;
}

/// One tile, 100 pixels wide.
void paintTile(benchmark::State& state) {
    test::WindowRig rig;
    const SG generator = tenShapes(static_cast<int>(state.range(0)));
    ShapeStrip tiles;
    tiles.strip.setSize(100, 670);
    tiles.setGenerator(&generator);
    juce::Image screen(juce::Image::RGB, 100, 67, true);
    for (auto _ : state) {
        juce::Graphics g(screen);
        tiles.tile(3)->paintEntireComponent(g, true);
    }
}
BENCHMARK(paintTile)->ArgName("segments")->Arg(8)->Arg(64)->Unit(benchmark::kMicrosecond);

/// A new copy of the generator in which every shape has changed. Painting isn't counted.
void takeGenerator(benchmark::State& state) {
    test::WindowRig rig;
    const SG generators[] = { tenShapes(64), tenShapes(63) };
    ShapeStrip tiles;
    tiles.strip.setSize(100, 670);
    int i = 0;
    for (auto _ : state) tiles.setGenerator(&generators[++i % 2]);
}
BENCHMARK(takeGenerator)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tovex
