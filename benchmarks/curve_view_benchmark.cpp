// What drawing costs the thread that also draws the host. A frame lasts 16.7 ms.
#include "gui/shape_editor/shape_editor.h"
#include "tests/support/window_rig.h"

#include <benchmark/benchmark.h>

namespace tovex {
namespace {

using test::mouseAt;

/// The curve view of a usual window, 975 x 520, with `segments` curved segments.
struct OpenEditor {
    explicit OpenEditor(int segments) : editor(rig.context) {
        KELO_SHAPE_Store shape;
        for (int i = 0; i < segments; ++i) {
            const float width = 1.0f / static_cast<float>(segments), x = static_cast<float>(i) * width;
            shape.push_segment({ x, i % 2 ? 0.9f : 0.1f, 0.3f, 0.6f, x + width, i % 2 ? 0.1f : 0.9f });
        }
        generator.settings.SG_MODE = SgMode::lfo;
        generator.SG_LFO_SHAPE.assign(4, shape);
        generator.Update_Morph();
        editor.setSize(1300, 520);
        editor.update_SG_Current(&generator);
        view.setVisible(true);
    }
    void paint(juce::Rectangle<int> part) {
        juce::Graphics g(screen);
        g.reduceClipRegion(part);
        view.paintEntireComponent(g, true);
    }

    test::WindowRig rig;
    SG generator;
    KELO_SG_EDITOR_COMMON editor;
    KELO_SG_EDITOR_CURVE_GL& view = *editor.CURVE_GL;
    juce::Image screen{ juce::Image::RGB, view.getWidth(), view.getHeight(), true };
};

void frameAfterAnEdit(benchmark::State& state) {
    OpenEditor open(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        open.view.shapeHasChanged();
        open.paint(open.view.getLocalBounds());
    }
}
BENCHMARK(frameAfterAnEdit)->ArgName("segments")->Arg(8)->Arg(256)->Unit(benchmark::kMillisecond);

void movingPlayLine(benchmark::State& state) {
    OpenEditor open(static_cast<int>(state.range(0)));
    open.paint(open.view.getLocalBounds());
    int x = 100;
    for (auto _ : state) {
        x = x < 800 ? x + 1 : 100;
        open.paint({ x, 0, 8, open.view.getHeight() });
    }
}
BENCHMARK(movingPlayLine)->ArgName("segments")->Arg(8)->Arg(256)->Unit(benchmark::kMicrosecond);

/// The engine sends a new copy of the generator after each edit, and up to 12 a second from the grid editor. Here every
/// one of ten shapes has changed. Painting isn't counted. 0: the tool panel, 1: the whole window of the editor.
void takeCopy(benchmark::State& state) {
    OpenEditor open(64);
    open.generator.SG_LFO_SHAPE.resize(SG::maxShapes, open.generator.SG_LFO_SHAPE.front());
    SG copies[] = { open.generator, open.generator };
    for (KELO_SHAPE_Store& shape : copies[1].SG_LFO_SHAPE) shape.segments.front().y1 = 0.5f;
    for (int i = 0; auto _ : state) {
        SG& copy = copies[++i % 2];
        if (state.range(0) == 0)
            open.editor.PROPS->update_SG_Current(&copy);
        else
            open.editor.update_SG_Current(&copy);
    }
    open.editor.update_SG_Current(&open.generator);
}
BENCHMARK(takeCopy)->ArgName("window")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

/// From a mouse event to the command that carries the new curve.
void strokeToTheEngine(benchmark::State& state) {
    OpenEditor open(static_cast<int>(state.range(0)));
    const juce::Point<float> pressed(300.0f, 260.0f);
    open.view.tools.setMode(PencilMode::step);
    open.view.mouseDown(mouseAt(open.view, pressed));
    std::vector<CommandRecord> sent;
    float y = 100.0f;
    for (auto _ : state) {
        y = y < 400.0f ? y + 1.0f : 100.0f;
        open.view.mouseDrag(mouseAt(open.view, { 305.0f, y }, pressed));
        open.editor.sendEdit();
        sent.clear();
        open.editor.fill_all_posts(sent);
    }
    open.view.mouseUp(mouseAt(open.view, { 305.0f, y }, pressed));
}
BENCHMARK(strokeToTheEngine)->ArgName("segments")->Arg(8)->Arg(256)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tovex
