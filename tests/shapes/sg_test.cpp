/*
 * Checks how SG plays a row of shapes as one curve that a morph position moves through. Shapes go
 * into SG_LFO_SHAPE, Update_Morph derives the start and end curves of the slices between
 * neighbours, set_morph_position picks a place, and Update_SG_LFO_SHAPE_MORPHED returns the curve
 * to read. The tests cover the blend, the pairing of points in shapes of different sizes, and the
 * hand-over of redrawn shapes. Several of them also demand that playing or taking over a shape
 * allocates no memory.
 */
#include "engine/shapes/sg.h"
#include "tests/support/allocations.h"

#include <gtest/gtest.h>

#include <random>

namespace tovex {
namespace {

// Joins n points with n - 1 segments that share one control; the default 0.5 gives straight lines.
// The list must not be empty, because the loop starts at begin() + 1. A single point gives a shape
// without segments.
KELO_SHAPE_Store throughPoints(std::initializer_list<ShapePoint> points, float control = 0.5f) {
    KELO_SHAPE_Store shape;
    for (auto to = points.begin() + 1; to != points.end(); ++to)
        shape.push_segment({ to[-1].x, to[-1].y, control, 1.0f - control, to->x, to->y });
    return shape;
}

// Assigning SG_LFO_SHAPE does not touch the slices derived from it, so Update_Morph has to follow
// before a value is read.
void setShapes(SG& sg, std::initializer_list<KELO_SHAPE_Store> shapes) {
    sg.SG_LFO_SHAPE = shapes;
    sg.Update_Morph();
}

// The position must be set before the update, which returns the curve for it. One fast_Bezier
// serves all calls, and `changed` is ignored.
float valueAt(SG& sg, float morph, float x) {
    static fast_Bezier curves;
    bool changed = false;
    sg.set_morph_position(morph);
    return sg.Update_SG_LFO_SHAPE_MORPHED(&changed, false)->get_value_at_X_Position(x, &curves);
}

TEST(ShapeGenerator, WalksThroughItsShapes) {
    SG sg;
    // A flat shape has the same value at any x, so the probe at 0.3 below shows nothing but the
    // blend of the levels.
    const auto flat = [](float y) { return throughPoints({ { 0, y }, { 1, y } }); };
    setShapes(sg, { flat(0), flat(1), flat(0.5f) });
    struct Case {
        int mode;
        float morph, level;
    };
    // Three shapes make two slices, each half of the range wide. Nearest at 0.26 is 0.52 slices
    // along and rounds to shape 1. Linear at 0.9 is 1.8 slices along, so 0.8 of the way from 1 to
    // 0.5, which is 0.6. Positions outside 0 to 1 are held at the ends: -1 plays the first shape,
    // 9 the last.
    const Case cases[] = {
        { MorphMode::nearest, 0.24f, 0 },   { MorphMode::nearest, 0.26f, 1 },    { MorphMode::nearest, 0.75f, 0.5f },
        { MorphMode::linear, 0.15f, 0.3f }, { MorphMode::linear, 0.5f, 1 },      { MorphMode::linear, 0.9f, 0.6f },
        { MorphMode::eased, 0.25f, 0.5f },  { MorphMode::eased, 0.05f, 0.014f },  // linear: 0.1
        { MorphMode::linear, -1, 0 },       { MorphMode::eased, 9, 0.5f },
    };
    for (const Case& c : cases) {
        sg.settings.SG_SHAPE_MORPH_MODE = c.mode;
        // The mode is written straight into the settings, so the mix has to be marked as out of
        // date by hand.
        sg.morph_dirty = true;
        EXPECT_NEAR(valueAt(sg, c.morph, 0.3f), c.level, 1e-3f) << "mode " << c.mode << " at " << c.morph;
    }
}

// Both shapes have a point at 0.5, 1, but it is the second in one and the third in the other.
// Paired by index it would wander during the morph; paired by place it stays, and the value is
// compared exactly.
TEST(ShapeGenerator, KeepsSharedPointsStillWhileItMorphs) {
    SG sg;
    const auto few = throughPoints({ { 0, 0 }, { 0.5f, 1 }, { 1, 0 } });
    const auto many =
        throughPoints({ { 0, 0 }, { 0.2f, 0.3f }, { 0.5f, 1 }, { 0.7f, 0.2f }, { 0.9f, 0.9f }, { 1, 0 } });
    setShapes(sg, { few, many });
    for (const float morph : { 0.1f, 0.5f, 0.8f }) EXPECT_EQ(valueAt(sg, morph, 0.5f), 1.0f) << morph;
}

// With equal counts, points are paired by index: 0.2, 1 and 0.8, 0 meet at 0.5, 0.5. With one
// point fewer, the shorter shape gets a second point on its first one: 0, 0 and 0.5, 1 meet at
// 0.25, 0.5.
TEST(ShapeGenerator, MorphsPointByPoint) {
    const struct {
        const char* what;
        KELO_SHAPE_Store from, to;
        std::vector<ShapePoint> halfWay;
    } cases[] = {
        { "equally many points, wherever they lie",
          throughPoints({ { 0, 0 }, { 0.2f, 1 }, { 1, 0 } }),
          throughPoints({ { 0, 1 }, { 0.8f, 0 }, { 1, 1 } }),
          { { 0, 0.5f }, { 0.5f, 0.5f }, { 1, 0.5f } } },
        { "a point more",
          throughPoints({ { 0, 0 }, { 1, 1 } }),
          throughPoints({ { 0, 0 }, { 0.5f, 1 }, { 1, 0 } }),
          { { 0, 0 }, { 0.25f, 0.5f }, { 1, 0.5f } } },
    };
    for (const auto& c : cases) {
        SG sg;
        sg.settings.SG_SHAPE_MORPH_MODE = MorphMode::linear;
        setShapes(sg, { c.from, c.to });
        sg.set_morph_position(0.5f);
        const std::vector<ShapePoint> points = sg.get_Current_Morph_Mix()->get_points_vector();
        // Stops the test on a wrong count, since the loop indexes halfWay by the size of points.
        ASSERT_EQ(points.size(), c.halfWay.size()) << c.what;
        for (std::size_t i = 0; i < points.size(); ++i) {
            EXPECT_NEAR(points[i].x, c.halfWay[i].x, 1e-6f) << c.what << ", point " << i;
            EXPECT_NEAR(points[i].y, c.halfWay[i].y, 1e-6f) << c.what << ", point " << i;
        }
    }
}

TEST(ShapeGenerator, StartsAMorphWithTheShapeAsDrawn) {
    // Shapes of any two sizes, some with common points: the smaller one is cut further, and must still draw the same.
    std::minstd_rand random(7);
    const auto number = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    fast_Bezier curves;
    for (int round = 0; round < 200; ++round) {
        SG sg;
        // A new SG already holds a shape, which would otherwise stay in front of the two drawn
        // here.
        sg.SG_LFO_SHAPE.clear();
        for (int shape = 0; shape < 2; ++shape) {
            KELO_SHAPE_Store drawn;
            const int count = 1 + number(40);
            ShapePoint from{ 0, static_cast<float>(number(5)) / 4 };
            for (int i = 1; i <= count; ++i) {
                // Steps are 0 to 7 sixty-fourths, so a step of 0 gives a jump or a repeated point.
                // The last point is forced to 1; if the curve gets there sooner, the remaining
                // segments have no width.
                const float x = i == count ? 1.0f : std::min(1.0f, from.x + static_cast<float>(number(8)) / 64);
                const ShapePoint to{ x, static_cast<float>(number(5)) / 4 };
                drawn.push_segment({ from.x, from.y, 0.3f, 0.6f, to.x, to.y });
                from = to;
            }
            sg.SG_LFO_SHAPE.push_back(drawn);
        }
        sg.Update_Morph();
        // The two curves of a slice are blended segment by segment, which needs equal counts.
        ASSERT_EQ(sg.SG_LFO_MORPH_START[0].segments.size(), sg.SG_LFO_MORPH_END[0].segments.size());
        for (int k = 0; k <= 64; ++k) {
            // Joints lie on multiples of 1/64, and no probe does, so none falls on a jump, where
            // two values would compete.
            const float x = (static_cast<float>(k) + 0.3f) / 65;
            EXPECT_EQ(sg.SG_LFO_MORPH_START[0].get_value_at_X_Position(x, &curves),
                      sg.SG_LFO_SHAPE[0].get_value_at_X_Position(x, &curves))
                << "round " << round << " at " << x;
            EXPECT_EQ(sg.SG_LFO_MORPH_END[0].get_value_at_X_Position(x, &curves),
                      sg.SG_LFO_SHAPE[1].get_value_at_X_Position(x, &curves))
                << "round " << round << " at " << x;
        }
    }
}

TEST(ShapeGenerator, MorphsWithoutTakingMemory) {
    SG sg;
    KELO_SHAPE_Store fine;
    // 500 segments between two tiny shapes: the sweep enters and leaves the big one. Its first
    // update is measured too, so all room must have been reserved beforehand.
    for (int i = 0; i < 500; ++i) fine.push_segment({});
    setShapes(sg, { KELO_SHAPE_Store::diagonal(), fine, throughPoints({ { 0, 0 }, { 0.5f, 1 }, { 1, 0 } }) });
    bool changed = false;
    EXPECT_EQ(allocationsIn([&] {
                  for (int i = 0; i <= 100; ++i) {
                      sg.set_morph_position(static_cast<float>(i) / 100);
                      sg.Update_SG_LFO_SHAPE_MORPHED(&changed, false);
                  }
              }),
              0);
}

TEST(ShapeGenerator, RedrawnShapesSoundAtOnce) {
    SG sg;
    EXPECT_EQ(valueAt(sg, 0, 0.25f), 0.25f);
    // This class belongs to the rising line. If it outlived the swap below, the falling shape
    // could be played as that line.
    sg.settings.fast_case = 1;  // classified as a plain line
    SG falling;
    setShapes(falling, { throughPoints({ { 0, 1 }, { 1, 0 } }) });

    SG copy(falling);
    EXPECT_EQ(valueAt(copy, 0, 0.25f), 0.75f);
    copy.SG_LFO_SHAPE[0].segments[0].y1 = 0;
    EXPECT_EQ(falling.SG_LFO_SHAPE[0].segments[0].y1, 1.0f) << "copies share nothing";

    // The swap also has to carry over what was derived from the shapes, since no Update_Morph
    // follows before both are read.
    EXPECT_EQ(allocationsIn([&] { sg.swapShapes(falling); }), 0);
    EXPECT_EQ(sg.settings.fast_case, -1);
    EXPECT_EQ(valueAt(sg, 0, 0.25f), 0.75f);
    EXPECT_EQ(valueAt(falling, 0, 0.25f), 0.25f);
}

TEST(ShapeGenerator, TakesOneDrawnShapeBetweenTwoSlices) {
    // The engine must play the same as if all of its morphs had been rebuilt, whichever shape was drawn.
    for (const int drawn : { 0, 1, 2 }) {
        // Shape 0 only starts a slice, shape 2 only ends one, and shape 1 does both, so the three
        // runs cover each way in which a drawn shape touches the slices.
        SG engine;
        setShapes(engine, { throughPoints({ { 0, 0 }, { 0.5f, 1 }, { 1, 0 } }), KELO_SHAPE_Store::diagonal(),
                            throughPoints({ { 0, 1 }, { 0.3f, 0.2f }, { 0.6f, 0.9f }, { 1, 0 } }, 0.2f) });
        // Marks the engine's grid, so that the end of the test can tell whether replaceShape
        // overwrote it.
        engine.SG_LFO_SHAPE[static_cast<std::size_t>(drawn)].grid.codes[0] = 7;
        // Plays once, so that the engine holds a mix of the old shapes which the replacement must
        // not leave in use.
        valueAt(engine, 0.4f, 0.5f);

        SG editor(engine);
        KELO_SHAPE_Store& shape = editor.SG_LFO_SHAPE[static_cast<std::size_t>(drawn)];
        shape = throughPoints({ { 0, 0.2f }, { 0.1f, 1 }, { 0.2f, 0 }, { 0.3f, 1 }, { 0.4f, 0 }, { 1, 0.5f } }, 0.3f);
        ShapeStroke stroke(editor, drawn);
        // Gives the editor fully rebuilt slices, the reference for the engine, which gets just the
        // stroke.
        editor.Update_Morph();
        bool changed = false, isTaken = false;
        EXPECT_EQ(allocationsIn([&] {
                      isTaken = engine.replaceShape(drawn, stroke);
                      engine.Update_SG_LFO_SHAPE_MORPHED(&changed, false);
                  }),
                  0);
        EXPECT_TRUE(isTaken);
        for (const float morph : { 0.0f, 0.2f, 0.5f, 0.8f, 1.0f })
            for (const float x : { 0.0f, 0.07f, 0.25f, 0.35f, 0.9f })
                EXPECT_EQ(valueAt(engine, morph, x), valueAt(editor, morph, x)) << drawn << ' ' << morph << ' ' << x;
        EXPECT_EQ(engine.SG_LFO_SHAPE[static_cast<std::size_t>(drawn)].grid.codes[0], 7)
            << "the grid editor's codes stay";

        // The editor still has three shapes and the engine now two, so a stroke taken from the
        // editor no longer fits and must be refused.
        engine.SG_LFO_SHAPE.pop_back();
        engine.Update_Morph();
        ShapeStroke late(editor, 0);
        EXPECT_FALSE(engine.replaceShape(0, late)) << "its neighbours are others now";
    }
}

}  // namespace
}  // namespace tovex
