// What the face costs to draw: without a window, in the size that it has on a screen of 1920 x 1080.
#include "gui/face/playing.h"
#include "tests/face/face_rig.h"

#include <benchmark/benchmark.h>

namespace tovex {
namespace {

// Times three kinds of drawing on a face of 1056 x 387 units, at one or two pixels per unit. The
// first redraws the standing picture after single elements, or the whole ground, were marked as
// changed in the model; the second gives that picture a new size; the third paints a whole frame
// of the view with moving values. `Drawn` holds the model and picture for the first two and
// refreshes once in its constructor, so that the first drawing stays out of the measured time.
struct Drawn {
    explicit Drawn(float density) {
        model.adopt(rig.elements());
        picture.setSize({ 1056, 387 }, density);
        picture.refresh(model, look);
    }
    void touch(const char* caption) { model.changes.standing.set(static_cast<std::size_t>(rig.find(caption))); }

    test::FaceRig rig;
    face::Model model;
    face::StandingPicture picture;
    face::Look look;
};

// An empty list of captions stands for the whole ground. The marks are set anew before each
// refresh, so that each iteration asks for the same work.
void standing(benchmark::State& state, std::initializer_list<const char*> captions) {
    Drawn face(static_cast<float>(state.range(0)));
    for (auto _ : state) {
        for (const char* caption : captions) face.touch(caption);
        if (captions.size() == 0) face.model.changes.ground = true;
        benchmark::DoNotOptimize(face.picture.refresh(face.model, face.look));
    }
}
// The argument `scale` arrives as state.range(0) and becomes the density of the picture.
BENCHMARK_CAPTURE(standing, aKnob, { "PULSE" })->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(standing, aShape, { "GATE" })->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(standing, all, {})->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

void newSize(benchmark::State& state) {
    Drawn face(1.0f);
    for (int width = 1056; auto _ : state) {
        face.picture.setSize({ width, test::FaceRig::heightOf(width) }, static_cast<float>(state.range(0)));
        benchmark::DoNotOptimize(face.picture.refresh(face.model, face.look));
        // A glow is made for the new height in pixels, so its cost is part of the figure.
        benchmark::DoNotOptimize(face::Glow(face.picture.image().getHeight()));
        // Going to and fro by one pixel means that, from the second iteration on, setSize gets a
        // width other than the present one.
        width = width == 1056 ? 1057 : 1056;
    }
}
BENCHMARK(newSize)->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

/// All shapes and rings have moved since the last frame.
void frameWhilePlaying(benchmark::State& state) {
    test::FaceRig rig;
    auto& view = *rig.view;
    view.setTransport(true, true);
    const float density = static_cast<float>(state.range(0));
    juce::Image screen(juce::Image::RGB, static_cast<int>(1056 * density), static_cast<int>(387 * density), false);
    float phase = 0.0f;
    for (auto _ : state) {
        // Moves on by a hundredth per frame and falls back to 0 near 1, so no two frames in a row
        // show the same values.
        phase = phase < 0.99f ? phase + 0.01f : 0.0f;
        juce::RectangleList<int> region;
        for (const char* caption :
             { "PITCH_LINE", "VOICE", "GATE", "SPACE", "MELODY", "WORD", "PULSE", "SWAY", "PITCH" }) {
            const FFX_Element& e = rig.element(caption);
            const bool isCurve = face::isCurve(e);
            std::unique_ptr<KELO_SHAPE_Store> shape;
            if (isCurve) {
                shape = std::make_unique<KELO_SHAPE_Store>();
                // 1/16 is exact in a float, so the loop makes exactly 16 segments. `to` alternates
                // between `phase` and 0, which gives a zigzag: at phase 0.3 the heights are 0,
                // 0.3, 0, 0.3. Each segment starts where the last one ended.
                for (float x = 0.0f, from = 0.0f; x < 1.0f; x += 1 / 16.0f) {
                    const float to = phase - from;
                    shape->push_segment({ x, from, 0.5f, 0.5f, x + 1 / 16.0f, to });
                    from = to;
                }
            }
            // The string_view makes this a comparison of text; two plain pointers would be
            // compared by address.
            const float value = caption == std::string_view("PITCH") ? 1.0f : phase;
            view.set_FFX_UPDATE_OPENGL({ .element = rig.find(caption),
                                         .gridX = e.gridDivisionsX,
                                         .gridY = e.gridDivisionsY,
                                         .value = value,
                                         .output = value,
                                         .shown = value,
                                         .hasTrail = true,
                                         .trail = { phase, phase, 0.5f, 0.5f, 0.9f, 0.9f } },
                                       std::move(shape));
            // Rounded outwards to whole units, so that no edge of an element is cut off.
            region.add(face::placeOf(e, { 1056.0f, 387.0f }).getSmallestIntegerContainer());
        }
        juce::Graphics g(screen);
        // The scale has to come before the clip, because the region is in units of the face. The
        // other way round, at scale 2 the clip would cover only a quarter of the area, at the
        // wrong place.
        g.addTransform(juce::AffineTransform::scale(density));
        g.reduceClipRegion(region);
        view.paintEntireComponent(g, true);
    }
}
BENCHMARK(frameWhilePlaying)->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tovex
