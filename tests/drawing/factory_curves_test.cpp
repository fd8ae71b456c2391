// A newcomer's first strokes on the curves that the presets bring along. They reach no further than the mouse did, and
// UNDO takes all of it back. One step changes the morphs into the neighbours only where it was drawn, too.
#include "engine/shapes/morph_optimizer.h"
#include "gui/shape_editor/drawing/curve_tools.h"
#include "resources/factory_presets.h"
#include "tests/support/random_hand.h"

#include <gtest/gtest.h>

#include <random>

namespace tovex {
namespace {

struct Curve {
    std::string name;
    std::vector<KELO_SHAPE_Store> shapes;
};

// Collected on the first call and kept for the rest of the run, so references into the list stay
// valid. A name joins preset and key, and a test below picks curves by its ending.
const std::vector<Curve>& factoryCurves() {
    static const std::vector<Curve> curves = [] {
        std::vector<Curve> found;
        for (const auto& preset : instrument::factoryPresets())
            for (const auto& [key, shapes] : preset.curves)
                found.push_back({ preset.name + ' ' + std::string(key), shapes });
        return found;
    }();
    return curves;
}

/// One shape of a curve in the editor, and the knob that morphs it into its neighbours.
class Drawing {
public:
    // The generator holds the whole curve, the tools just the shape being drawn; levels() brings
    // the two together. The sheet needs a size because drags are also given in pixels.
    Drawing(const Curve& curve, std::size_t shape) : drawn(shape) {
        generator.settings.SG_SHAPE_MORPH_MODE = MorphMode::linear;
        generator.SG_LFO_SHAPE = curve.shapes;
        tools.load(curve.shapes[shape]);
        tools.sheet.scale = { 922.0f, 467.0f };
    }
    /// Levels half-way to the previous shape, on the drawn one, and half-way to the next. No place is on a grid line.
    std::vector<float> levels() {
        // The drawing goes back among its neighbours first, then Update_Morph() works on the
        // changed shapes. Only after both do the levels describe the latest stroke.
        const KELO_SHAPE stored = tools.sheet.stored();
        generator.SG_LFO_SHAPE[drawn] = KELO_SHAPE_Store(&stored);
        generator.Update_Morph();
        std::vector<float> found;
        // The knob spans 0 to 1 over all shapes: with three of them and the middle one drawn, the
        // positions are 0.25, 0.5 and 0.75.
        const auto last = static_cast<float>(generator.SG_LFO_SHAPE.size() - 1);
        for (const float way : { -0.5f, 0.0f, 0.5f }) {
            generator.set_morph_position((static_cast<float>(drawn) + way) / last);
            const auto mixture = generator.get_Current_Morph_Mix();
            for (int i = 0; i < places; ++i)
                found.push_back(mixture->get_value_at_X_Position(placeOf(i), &tools.sheet.curves));
        }
        return found;
    }
    // levels() returns three runs of this length: 0 to 511 towards the previous shape, 512 to 1023
    // on the drawn one, 1024 to 1535 towards the next.
    static constexpr int places = 512;
    // Takes an index into any run and gives the middle of a 512th: 224 and 736 both give 224.5 /
    // 512 = 0.4385, just right of the line at 0.4375.
    static float placeOf(int i) { return (static_cast<float>(i % places) + 0.5f) / places; }
    static bool isDrawnShape(int i) { return i / places == 1; }

    CurveTools tools;

private:
    SG generator;
    std::size_t drawn;
};

// Makes random gestures that a seed repeats exactly: the C++ standard fixes the sequence of
// mt19937, and remainders are used instead of the library's distributions, whose results may
// differ between platforms. The tools are kept by reference and must outlive the hand.
class RandomHand {
public:
    RandomHand(CurveTools& drawnWith, unsigned seed) : tools(drawnWith), random(seed) {}

    /// One gesture with a point, a handle or a pencil. Returns the part of the curve that it may change.
    CurveRange draw() {
        constexpr int modes[] = { PencilMode::point, PencilMode::point, PencilMode::line,
                                  PencilMode::step,  PencilMode::decay, PencilMode::attack };
        tools.setMode(modes[below(6)]);
        tools.sheet.snapOn = below(4) == 0;
        tools.sheet.editedShape.clearSelection();
        CurvePointer at{ .x = fraction(), .v = fraction() };
        if (tools.sheet.editMode == PencilMode::point) {
            const auto& segments = tools.sheet.editedShape.segments;
            const KELO_SHAPE_SEGMENT& s = segments[random() % segments.size()];
            const float way = below(3) == 0 ? 0.3f : 0.0f;  // to the next point
            // The pointer's v runs against the shape's y: a point at y 0.2 is pressed at v 0.8.
            at = { .x = s.x1 + way * s.width, .v = 1.0f - s.y1 - way * s.height };
        }
        const CurvePointer pressed = at;
        CurveRange reach = reachOf(at);
        // A pencil may change each column it passes, so its reach grows during the drag. A point
        // or a bent handle must stay between its neighbours, however far the mouse goes.
        const bool isPencil = reach == tools.pencils.columnAt(at.x) && tools.sheet.editMode != PencilMode::point;
        tools.press(at);
        for (int i = below(4); i > 0; --i) {
            at.x = std::clamp(pressed.x + (fraction() - 0.5f) * 0.3f, 0.0f, 1.0f);
            at.v = fraction();
            // Pixels count from the press, not from the previous drag. A change of 0.1 in v is
            // 46.7 pixels on a sheet 467 high.
            at.pixelsX = (at.x - pressed.x) / tools.sheet.scale.pixel();
            at.pixelsY = (at.v - pressed.v) * tools.sheet.scale.areaHeight;
            tools.drag(at);
            if (isPencil) reach = hull(reach, tools.pencils.columnAt(at.x));
        }
        tools.release(at);
        return reach;
    }
    // The gap between the ranges is included, so columns that a fast drag jumps over count as
    // well.
    static CurveRange hull(const CurveRange& a, const CurveRange& b) {
        return { std::min(a.from, b.from), std::max(a.to, b.to) };
    }

private:
    int below(int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); }
    float fraction() { return static_cast<float>(below(10001)) / 10000.0f; }

    /// A column of the grid, or what lies between the neighbours of a point.
    CurveRange reachOf(const CurvePointer& at) {
        const ShapeHit hit = tools.hover(at).hit;
        // In the envelope modes, a press on a handle bends a segment instead of drawing a column,
        // so it is measured like a point.
        const bool bendsHandle = tools.pencils.isEnvelope() && hit.kind == ShapeHit::control;
        if (tools.sheet.editMode != PencilMode::point && !bendsHandle) return tools.pencils.columnAt(at.x);
        CurveRange reach{ 0.0f, 1.0f };
        for (const KELO_SHAPE_SEGMENT& s : tools.sheet.editedShape.segments) {
            // Segments run from left to right, so the last start before the point is the nearest.
            // With points at 0, 0.25, 0.5 and 1, a hit at 0.25 reaches from 0 to 0.5. The margin
            // keeps the other end of a vertical jump from passing as a neighbour.
            if (s.x1 < hit.point.x - samePlace) reach.from = s.x1;
            if (s.x2 > hit.point.x + samePlace) reach.to = std::min(reach.to, s.x2);
        }
        return reach;
    }

    CurveTools& tools;
    std::mt19937 random;
};

TEST(FactoryCurves, ChangeOnlyWhereTheyAreDrawn) {
    constexpr int strokes = 6;
    const auto [first, end] = test::seedsFor(strokes, 500);
    for (unsigned seed = first; seed != end && !HasFailure(); ++seed) {
        // The factor scatters consecutive seeds over the list; an overflow just wraps, as the
        // numbers are unsigned.
        const Curve& curve = factoryCurves()[seed * 7919u % factoryCurves().size()];
        Drawing drawing(curve, seed % curve.shapes.size());
        CurveTools& tools = drawing.tools;
        RandomHand hand(tools, seed);
        for (int stroke = 0; stroke < strokes; ++stroke) {
            const std::string where =
                curve.name + ", seed " + std::to_string(seed) + ", stroke " + std::to_string(stroke);
            const KELO_SHAPE old = tools.sheet.editedShape;
            const std::vector<float> before = drawing.levels();

            CurveRange reach = hand.draw();
            // A bend that is cut follows its old form only roughly.
            for (const KELO_SHAPE_SEGMENT& s : old.segments)
                if (s.cx != s.cy && s.x2 >= reach.from && s.x1 <= reach.to) reach = hand.hull(reach, { s.x1, s.x2 });
            const std::vector<float> after = drawing.levels();
            for (int i = 0; i < static_cast<int>(after.size()); ++i) {
                const float x = Drawing::placeOf(i);
                // The morphs into the neighbours are left out here; the tests below compare them.
                if (!Drawing::isDrawnShape(i) || (x > reach.from && x < reach.to)) continue;
                ASSERT_NEAR(after[static_cast<std::size_t>(i)], before[static_cast<std::size_t>(i)], 0.002f)
                    << where << ": drawn from " << reach.from << " to " << reach.to << ", heard at " << x;
            }
            for (const KELO_SHAPE_SEGMENT& s : old.segments) {
                // Unlike the levels, points have no tolerance: outside the reach, each must be
                // found again with exactly the same coordinates.
                const auto isStill = [&s](const auto& t) { return t.x1 == s.x1 && t.y1 == s.y1; };
                const bool isUntouched = s.x1 < reach.from - samePlace || s.x1 > reach.to + samePlace;
                ASSERT_TRUE(!isUntouched || std::ranges::any_of(tools.sheet.editedShape.segments, isStill))
                    << where << " has lost the point at " << s.x1;
            }

            // Reading the flag also clears it, so it tells about this stroke alone. A stroke that
            // stored no undo point must have changed nothing.
            if (!std::exchange(tools.sheet.undoPointStored, false)) {
                ASSERT_TRUE(isSameCurve(tools.sheet.editedShape, old)) << where << " can't be undone";
                continue;
            }
            const KELO_SHAPE now = tools.sheet.editedShape;
            tools.undo();
            ASSERT_TRUE(isSameCurve(tools.sheet.editedShape, old)) << where;
            // Exact equality, because undo has to restore the curve itself. The redo that follows
            // leaves the stroke in place, so the next one builds on it.
            ASSERT_EQ(drawing.levels(), before) << where;
            tools.redo();
            ASSERT_TRUE(isSameCurve(tools.sheet.editedShape, now)) << where;
        }
    }
}

/// The first shape jumps at both ends of the cycle, on both sides of a column, and twice at one place.
Curve optimizedCurve() {
    // Joins the points by straight segments. Two points at the same x make a segment without
    // width, which is a jump.
    const auto through = [](std::initializer_list<ShapePoint> points) {
        KELO_SHAPE_Store shape;
        for (auto to = points.begin() + 1; to != points.end(); ++to)
            shape.push_segment({ to[-1].x, to[-1].y, 0.5f, 0.5f, to->x, to->y });
        return shape;
    };
    std::vector<KELO_SHAPE_Store> shapes{
        through({ { 0, 1 },
                  { 0, 0 },
                  { 0.4375f, 0 },
                  { 0.4375f, 1 },
                  { 0.5f, 1 },
                  { 0.5f, 0.2f },
                  { 0.75f, 0.2f },
                  { 0.75f, 0.9f },
                  { 0.75f, 0.4f },
                  { 1, 0.4f },
                  { 1, 0 } }),
        through({ { 0, 0.4f }, { 1, 0.4f } }),
        through({ { 0, 0 }, { 1, 1 } }),
    };
    fast_Bezier curves;
    optimizeMorphs(shapes, true, &curves);
    return { "optimized", shapes };
}

TEST(FactoryCurves, MorphOnTheBeatAfterOneStep) {
    // The pressed place, 0.47, lies in the eighth of sixteen columns, from 7 / 16 = 0.4375 to 8 /
    // 16 = 0.5.
    constexpr CurveRange column{ 0.4375f, 0.5f };
    std::vector<Curve> rhythms{ optimizedCurve() };
    for (const Curve& curve : factoryCurves())
        if (curve.name.ends_with("GATE")) rhythms.push_back(curve);
    for (const Curve& curve : rhythms)
        for (const int pencil : { PencilMode::step, PencilMode::line }) {
            Drawing drawing(curve, 1);
            const std::vector<float> before = drawing.levels();
            drawing.tools.setMode(pencil);
            drawing.tools.press({ .x = 0.47f, .v = 0.37f });
            drawing.tools.release({ .x = 0.47f, .v = 0.37f });
            const std::vector<float> after = drawing.levels();
            // All three runs are compared, so the morphs into both neighbours may change within
            // the column and nowhere else.
            for (std::size_t i = 0; i < after.size(); ++i) {
                const float x = Drawing::placeOf(static_cast<int>(i));
                if (x > column.from && x < column.to) continue;
                ASSERT_NEAR(after[i], before[i], 0.002f) << curve.name << " at " << x << ", pencil " << pencil;
            }
        }
}

TEST(FactoryCurves, MorphOnTheBeatAfterPointsHaveMoved) {
    for (const Curve& curve : factoryCurves()) {
        Drawing drawing(curve, 1);
        const std::vector<float> before = drawing.levels();
        std::vector<CurveRange> reaches;
        for (const float start : { 0.3f, 0.6f }) {
            // A copy, because the drag changes the editor's segments while moved still points into
            // this list.
            const std::vector<KELO_SHAPE_SEGMENT> old = drawing.tools.sheet.editedShape.segments;
            const auto moved =
                std::ranges::find_if(old, [=](const auto& s) { return s.x1 > start && s.width > 0.04f; });
            if (moved == old.end()) continue;
            // The point moves less than half-way to the next, so their order stays: with x1 at 0.5
            // and a width of 0.25, it goes to 0.6.
            const float way = 0.4f * moved->width;
            CurvePointer at{ .x = moved->x1, .v = 1.0f - moved->y1 };
            drawing.tools.press(at);
            at.x += way;
            at.pixelsX = way / drawing.tools.sheet.scale.pixel();
            drawing.tools.drag(at);
            drawing.tools.release(at);
            // The reach begins at the point before. If a jump leads to the moved point, the
            // previous segment has no width and starts at the same x, so the one before it is
            // taken.
            reaches.push_back(
                { std::prev(moved)->width > 0.0f ? std::prev(moved)->x1 : std::prev(moved, 2)->x1, moved->x2 });
        }
        const std::vector<float> after = drawing.levels();
        for (std::size_t i = 0; i < after.size(); ++i) {
            const float x = Drawing::placeOf(static_cast<int>(i));
            if (std::ranges::any_of(reaches, [x](const CurveRange& r) { return x > r.from && x < r.to; })) continue;
            ASSERT_NEAR(after[i], before[i], 0.002f) << curve.name << " at " << x;
        }
    }
}

TEST(FactoryCurves, MorphOnTheBeatAfterStepsHaveChangedPlaces) {
    const auto stairs = [](std::initializer_list<float> levels) {
        KELO_SHAPE_Store shape;
        for (const float level : levels) {
            // The number of steps so far gives the position: four levels start at 0, 0.25, 0.5 and
            // 0.75.
            const float x = static_cast<float>(shape.segments.size()) / static_cast<float>(levels.size());
            shape.push_segment({ x, level, 0.5f, 0.5f, x + 1.0f / static_cast<float>(levels.size()), level });
        }
        return shape;
    };
    Curve curve{ "stairs", { stairs({ 0, 1, 0, 1 }), stairs({ 0, 1, 1, 0.5f }), stairs({ 1, 0, 0, 1 }) } };
    fast_Bezier curves;
    optimizeMorphs(curve.shapes, true, &curves);
    for (const ShapeFunction function : { ShapeFunction::flipHorizontal, ShapeFunction::rollLeft }) {
        Drawing drawing(curve, 1);
        const std::vector<float> before = drawing.levels();
        drawing.tools.apply(function, {});
        const std::vector<float> after = drawing.levels();
        for (std::size_t i = 0; i < after.size(); ++i) {
            // The same place in the middle run: 100, 612 and 1124 all lead to 612.
            const std::size_t drawn = Drawing::places + i % Drawing::places;
            // Half-way to a neighbour that stays as it is, a linear morph passes on half of the
            // change: where flipping moves the first step by 0.5, the mixtures move by 0.25.
            const float share = i == drawn ? 1.0f : 0.5f;  // of the drawn shape in the mixture
            ASSERT_NEAR(after[i] - before[i], share * (after[drawn] - before[drawn]), 0.002f)
                << static_cast<int>(function) << " at " << Drawing::placeOf(static_cast<int>(i));
        }
    }
}

}  // namespace
}  // namespace tovex
