/*
 * Checks what a shape is worth at each position and what editing does to it. The lowest layer is
 * fast_Bezier, which reads one curved segment through a cache and is compared here with an exact
 * cubic. KELO_SHAPE_Store looks up the segment for an x and asks such a reader for the value;
 * foldInto and blendInto turn a stored shape into a transfer curve without allocating. KELO_SHAPE
 * adds what the editor needs: repair, hit tests, cutting, reversing and linking. The undo history
 * is tested on plain integers.
 */
#include "engine/shapes/editable_shape.h"
#include "tests/support/allocations.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

namespace tovex {

// gtest finds this through the namespace of the argument. Inside the unnamed namespace below it
// would be missed, and failures would show raw bytes.
void PrintTo(const KELO_SHAPE_SEGMENT_Store& s, std::ostream* out) {
    *out << '(' << s.x1 << ", " << s.y1 << ")-(" << s.x2 << ", " << s.y2 << ") bent to " << s.cx << ", " << s.cy;
}

namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;
constexpr float nan = std::numeric_limits<float>::quiet_NaN();

// Appends the segments as they are, without repair, so that tests can build gaps, jumps and
// damaged shapes. emplace_back lets the same list fill an editable shape, whose segments are of
// another type.
template <typename Shape = KELO_SHAPE_Store>
Shape shapeOf(std::initializer_list<Segment> segments) {
    Shape shape;
    for (const Segment& segment : segments) shape.segments.emplace_back(segment);
    return shape;
}

// Compares all six values with a tolerance of 1e-6. A NaN on either side doesn't match, because
// the comparison with it is false.
MATCHER_P(DrawsLike, expected, "") {
    const auto near = [](float a, float b) { return std::abs(a - b) < 1e-6f; };
    return near(arg.x1, expected.x1) && near(arg.y1, expected.y1) && near(arg.cx, expected.cx) &&
           near(arg.cy, expected.cy) && near(arg.x2, expected.x2) && near(arg.y2, expected.y2);
}

/// The exact cubic, which finds the t that belongs to x by bisection.
double cubicAt(double x, double cx, double cy) {
    // A cubic from 0 to 1 whose two inner control points share one value c: 3t(1-t)²c + 3t²(1-t)c
    // + t³ shortens to 3t(1-t)c + t³.
    const auto along = [](double t, double control) { return 3 * t * (1 - t) * control + t * t * t; };
    double low = 0, high = 1;
    // The condition picks which end of the interval moves to its middle. This needs x to rise with
    // t, which holds for controls from 0 to 1. After 50 halvings the interval is narrower than
    // 1e-15.
    for (int i = 0; i < 50; ++i) (along((low + high) / 2, cx) < x ? low : high) = (low + high) / 2;
    return along(low, cy);
}

TEST(Curve, FollowsTheCubic) {
    // Control values on the table's own grid of 1/15, so that the only error left is the width of a column.
    fast_Bezier curves;
    for (const int i : { 0, 3, 8, 15 })
        for (const int j : { 0, 5, 8, 12, 15 })
            for (int k = 0; k <= 50; ++k) {
                const float cx = static_cast<float>(i) / 15.0f, cy = static_cast<float>(j) / 15.0f;
                const float x = static_cast<float>(k) / 50.0f;
                // The segment is shifted, narrowed and falling, so the way into and out of the
                // unit square is tested too. For k = 25 it is read at x = 0.4, and where cx equals
                // cy the cubic is the line y = x, which gives 0.9 - 0.8 * 0.5 = 0.5.
                const float y = curves.get_Y_01_from_X_01_DATA(0.2f + 0.4f * x, { 0.2f, 0.9f, cx, cy, 0.6f, 0.1f });
                EXPECT_NEAR(y, 0.9 - 0.8 * cubicAt(x, cx, cy), 2e-3) << cx << ", " << cy << " at " << x;
            }
}

TEST(Curve, ReadersDontDisturbEachOther) {
    // Two curves are read in turns through one cache, and compared with a fresh reader.
    fast_Bezier shared;
    const Segment a{ 0.0f, 0.0f, 0.1f, 0.9f, 1.0f, 1.0f }, b{ 0.0f, 1.0f, 0.8f, 0.3f, 1.0f, 0.0f };
    for (int k = 0; k <= 400; ++k) {
        const float x = static_cast<float>(k) / 400.0f;
        // The second read of a finds the cache filled with a, the read of b has to replace that,
        // and the next round has to replace it again. The results must be equal to the last bit,
        // so no tolerance is given.
        for (const Segment& segment : { a, a, b })
            EXPECT_EQ(shared.get_Y_01_from_X_01_DATA(x, segment), fast_Bezier().get_Y_01_from_X_01_DATA(x, segment));
    }
}

// Where no sound segment covers x, the value is 0.5, and an x outside the range reads the nearest
// end. At a jump in the middle the later value counts, as 0.8 at x = 0.5, but x = 0 itself gives
// the very first point, 0.3, and only the places behind it give 0.1.
TEST(StoredShape, HasAValueEverywhere) {
    const auto stairs = shapeOf({ { 0, 0.3f, 0.5f, 0.5f, 0, 0.1f },
                                  { 0, 0.1f, 0.5f, 0.5f, 0.5f, 0.2f },
                                  { 0.5f, 0.2f, 0.5f, 0.5f, 0.5f, 0.8f },
                                  { 0.5f, 0.8f, 0.5f, 0.5f, 1, 0.9f } });
    const auto gap = shapeOf({ { 0, 0, 0.5f, 0.5f, 0.25f, 1 }, { 0.5f, 0, 0.5f, 0.5f, 0.75f, 1 } });
    const auto backwards = shapeOf({ { 0.9f, 0, 0.5f, 0.5f, 0.1f, 1 }, { nan, nan, nan, nan, nan, nan } });
    struct Case {
        const char* where;
        const KELO_SHAPE_Store& shape;
        float x, y;
    };
    // The first case binds its reference to a temporary shape. Initialising with braces keeps that
    // alive as long as the array.
    const Case cases[] = {
        { "nothing drawn", {}, 0.3f, 0.5f },
        { "the start of a jump at 0", stairs, 0, 0.3f },
        { "just behind it", stairs, 1e-7f, 0.1f },
        { "a jump takes its upper end", stairs, 0.5f, 0.8f },
        { "just before it", stairs, 0.49999997f, 0.2f },
        { "the end", stairs, 1, 0.9f },
        { "below the range", stairs, -3, 0.3f },
        { "above it", stairs, 7, 0.9f },
        { "not a number", stairs, nan, 0.5f },
        { "a gap", gap, 0.4f, 0.5f },
        { "behind the last segment", gap, 0.8f, 0.5f },
        { "a damaged shape", backwards, 0.5f, 0.5f },
    };
    fast_Bezier curves;
    for (const Case& c : cases) {
        // Many cases share one shape. Each reads its own copy, so that the place where one lookup
        // ended can't help or hurt the next.
        KELO_SHAPE_Store shape = c.shape;
        EXPECT_NEAR(shape.get_value_at_X_Position(c.x, &curves), c.y, 1e-6f) << c.where;
    }
}

TEST(StoredShape, FindsTheSameValueWhereverItLookedBefore) {
    KELO_SHAPE_Store shape;
    for (int i = 0; i < 100; ++i) {
        const auto at = [](int k) { return static_cast<float>(k) / 100.0f; };
        // No segment starts at the height where the one before it ends: i * 59 and (i + 1) * 37
        // differ by an odd number plus an even one, so they can't agree modulo 100. A lookup that
        // lands in the neighbour therefore shows in the value.
        shape.push_segment({ at(i), at(i * 37 % 100), 0.2f, 0.7f, at(i + 1), at(i * 59 % 100) });
    }
    fast_Bezier curves;
    std::minstd_rand random(1);
    for (int i = 0; i < 2000; ++i) {
        const float x = static_cast<float>(random() % 10000) / 10000.0f;
        KELO_SHAPE_Store fresh = shape;
        // The copy took over the hint from the lookup before. Back at 0 it searches from the
        // start, while shape goes on from wherever the last random x left it.
        fresh.lookup_hint = 0;
        EXPECT_EQ(shape.get_value_at_X_Position(x, &curves), fresh.get_value_at_X_Position(x, &curves)) << x;
    }
}

TEST(StoredShape, MirrorsItsCurveExactly) {
    const auto drawn = shapeOf({ { 0, 0.2f, 0.2f, 0.8f, 0.3f, 1 }, { 0.3f, 0.6f, 0.9f, 0.4f, 1, 0.1f } });
    KELO_SHAPE_Store mirrored = drawn;
    mirrored.function_FLIP_H();
    // Mirroring reverses the order of the segments and swaps their ends. The last one, from (0.3,
    // 0.6) to (1, 0.1), becomes the first, from (0, 0.1) to (0.7, 0.6), and its control point
    // turns from (0.9, 0.4) into (0.1, 0.6), as both of its values count from the segment's start.
    EXPECT_THAT(mirrored.segments, testing::ElementsAre(DrawsLike(Segment{ 0, 0.1f, 0.1f, 0.6f, 0.7f, 0.6f }),
                                                        DrawsLike(Segment{ 0.7f, 1, 0.8f, 0.2f, 1, 0.2f })));
    mirrored.function_FLIP_H();
    EXPECT_THAT(mirrored.segments, testing::Pointwise(testing::Truly([](const auto& pair) {
                                                          return testing::Value(std::get<0>(pair),
                                                                                DrawsLike(std::get<1>(pair)));
                                                      }),
                                                      drawn.segments));
}

TEST(TransferCurve, FoldsTheShapeBackAndForthAroundTheMiddle) {
    fast_Bezier curves;
    KELO_SHAPE_Store drawn = shapeOf({ { 0, 0, 0.2f, 0.6f, 0.4f, 0.8f }, { 0.4f, 0.8f, 0.5f, 0.5f, 1, 1 } });
    KELO_SHAPE_Store curve;
    // foldInto writes into this memory. Without the reservation the first call would have to
    // allocate, and the count below wouldn't be 0.
    curve.segments.reserve(maxFoldedSegments);
    for (const float folds : { 1.0f, 1.5f, 3.0f, 12.7f, 64.0f }) {
        drawn.speed = folds;
        EXPECT_EQ(allocationsIn([&] { foldInto(curve, drawn, 1.0f); }), 0) << "on the audio thread";
        for (int k = 0; k <= 200; ++k) {
            const float x = static_cast<float>(k) / 200.0f;
            // Each half runs through the shape forwards, backwards, then both once more with the sign changed.
            const float run = std::abs(x - 0.5f) * 2.0f * folds, place = std::fmod(run, 1.0f);
            const int turn = static_cast<int>(run) % 4;
            // With 3 folds, x = 0.9 gives run = 0.4 * 2 * 3 = 2.4, so turn is 2 and place 0.4. The
            // shape is read forwards there, y = 0.8, and the changed sign makes the expected value
            // 0.5 - 0.5 * 0.8 = 0.1.
            const float y = drawn.get_value_at_X_Position(turn % 2 == 0 ? place : 1.0f - place, &curves);
            const float expected = 0.5f + (x < 0.5f ? -0.5f : 0.5f) * (turn < 2 ? y : -y);
            if (run > std::floor(folds)) continue;  // the edge cuts the last run, which keeps its bend
            EXPECT_NEAR(curve.get_value_at_X_Position(x, &curves), expected, 0.004f) << folds << " folds at " << x;
        }
    }

    EXPECT_EQ(allocationsIn([&] { blendInto(curve, drawn, 0.5f); }), 0) << "on the audio thread";
    // The speed is still 64, but blendInto doesn't fold. Each value moves half way to the straight
    // line: the end from 0.8 to (0.8 + 0.4) / 2 = 0.6, the control point from (0.2, 0.6) half way
    // to (0.5, 0.5).
    EXPECT_THAT(curve.segments[0], DrawsLike(Segment{ 0, 0, 0.35f, 0.55f, 0.4f, 0.6f })) << "half way to y = x";
    drawn.speed = 1;
    for (const Segment& s : folded(drawn, 0.0f).segments) EXPECT_NEAR(s.y2, s.x2, 1e-6f) << "no blend is the diagonal";

    KELO_SHAPE_Store fine;
    // The curve has room reserved for maxFoldedSegments. As long as nothing is allocated, the
    // result has stayed within the room it has.
    for (int i = 0; i < 5000; ++i) fine.push_segment({});
    for (const float speed : { 0.001f, 1.0f, 64.0f }) {
        fine.speed = speed;
        EXPECT_EQ(allocationsIn([&] { foldInto(curve, fine, 1.0f); }), 0) << "too much detail becomes a line";
    }
}

// The repaired curve runs from x = 0 to x = 1 with heights between 0 and 1. Across a gap the later
// segment's start wins, so the end at 0.5 moves to 0.55. A point that lies behind its predecessor
// is moved up to it, from 0.3 to 0.6. Jumps at one x are joined when they change direction, as 0
// to 1 to 0.2 becomes 0 to 0.2, but stay apart when they go the same way.
TEST(EditableShape, RepairMakesOneUnbrokenCurve) {
    struct Case {
        const char* what;
        KELO_SHAPE shape;
        std::vector<ShapePoint> points;
    };
    const auto straight = [](float x1, float y1, float x2, float y2) { return Segment{ x1, y1, 0.5f, 0.5f, x2, y2 }; };
    Case cases[] = {
        { "one segment", shapeOf<KELO_SHAPE>({ straight(0.3f, -0.2f, 0.6f, 1.4f) }), { { 0, 0 }, { 1, 1 } } },
        { "a gap",
          shapeOf<KELO_SHAPE>({ straight(0.1f, 0.2f, 0.5f, 0.3f), straight(0.55f, 0.6f, 0.9f, 0.7f) }),
          { { 0, 0.2f }, { 0.55f, 0.6f }, { 1, 0.7f } } },
        { "a point behind the next one",
          shapeOf<KELO_SHAPE>(
              { straight(0, 0, 0.6f, 0.1f), straight(0.6f, 0.1f, 0.8f, 0.2f), straight(0.3f, 0.5f, 1, 1) }),
          { { 0, 0 }, { 0.6f, 0.1f }, { 0.6f, 0.5f }, { 1, 1 } } },
        { "up and down at one place",
          shapeOf<KELO_SHAPE>({ straight(0, 0, 0.5f, 0), straight(0.5f, 0, 0.5f, 1), straight(0.5f, 1, 0.5f, 0.2f),
                                straight(0.5f, 0.2f, 1, 0.2f) }),
          { { 0, 0 }, { 0.5f, 0 }, { 0.5f, 0.2f }, { 1, 0.2f } } },
        { "up twice stays",
          shapeOf<KELO_SHAPE>({ straight(0, 0, 0.5f, 0), straight(0.5f, 0, 0.5f, 0.4f), straight(0.5f, 0.4f, 0.5f, 1),
                                straight(0.5f, 1, 1, 1) }),
          { { 0, 0 }, { 0.5f, 0 }, { 0.5f, 0.4f }, { 0.5f, 1 }, { 1, 1 } } },
    };
    for (Case& c : cases) {
        c.shape.Repare_in_case_lot_of_point_mess(true);
        EXPECT_EQ(c.shape.get_points_vector(), c.points) << c.what;
        for (const KELO_SHAPE_SEGMENT& s : c.shape.segments) {
            // Width and height are stored beside the points, so whatever moves a point has to
            // renew them. They are compared exactly.
            EXPECT_EQ(s.width, s.x2 - s.x1) << c.what;
            EXPECT_EQ(s.height, s.y2 - s.y1) << c.what;
        }
    }
}

TEST(EditableShape, KnowsWhatTheMousePointsAt) {
    // A falling arc and a rising line. The mouse counts y from the top.
    KELO_SHAPE shape = shapeOf<KELO_SHAPE>({ { 0, 0.8f, 0.1f, 0.9f, 0.5f, 0.4f }, { 0.5f, 0.4f, 0.5f, 0.5f, 1, 1 } });
    shape.segments[1].selected_p1 = true;
    fast_Bezier curves;
    const float arcY = shape.get_value_at_X_Position(0.2f, &curves),
                lineY = shape.get_value_at_X_Position(0.7f, &curves);
    struct Case {
        const char* what;
        ShapePoint mouse;
        ShapeHit::Kind kind;
        int index;
    };
    // On an area of 400 by 400 pixels, 0.01 is 4 pixels. The selected point lies at 0.6 from the
    // top and is still caught at 0.633, 13 pixels away, while 16 pixels beside the line is too
    // far. The handle of the arc is at x = 0.1 * 0.5 = 0.05 and y = 0.8 - 0.9 * 0.4 = 0.44, which
    // is 0.56 from the top. Even a miss reports the segment under the mouse.
    const Case cases[] = {
        { "first point", { 0.01f, 0.2f }, ShapeHit::start, 0 },
        { "a selected point is caught from farther away", { 0.5f, 0.633f }, ShapeHit::start, 1 },
        { "last point", { 0.99f, 0 }, ShapeHit::end, 1 },
        { "handle", { 0.05f, 0.56f }, ShapeHit::control, 0 },
        { "on the falling arc", { 0.2f, 1 - arcY }, ShapeHit::curve, 0 },
        { "just above the falling arc", { 0.2f, 1 - arcY - 0.01f }, ShapeHit::curve, 0 },
        { "on the line", { 0.7f, 1 - lineY }, ShapeHit::curve, 1 },
        { "beside the line", { 0.7f, 1 - lineY - 0.04f }, ShapeHit::nothing, 1 },
    };
    for (const Case& c : cases) {
        const ShapeHit hit = shape.get_X_Y_From_shape(c.mouse, { 400, 400 }, &curves);
        EXPECT_EQ(hit.kind, c.kind) << c.what;
        EXPECT_EQ(hit.index, c.index) << c.what;
    }
    const auto falling = shapeOf<KELO_SHAPE>({ { 0, 0.5f, 0.5f, 0.5f, 1, 0.3f } });
    EXPECT_EQ(falling.get_X_Y_From_shape({ 1, 0.3f }, { 400, 400 }, &curves).kind, ShapeHit::nothing)
        << "at the right edge, far above the end";
}

TEST(EditableShape, TakesPartsAndTurns) {
    KELO_SHAPE shape;
    shape.set_points_vector_with_XY_AND_PC({ { 0, 0 }, { 0.25f, 1 }, { 0.25f, 0.5f }, { 0.75f, 0.2f }, { 1, 1 } }, {});
    bool ok = false;
    EXPECT_EQ(partOf(shape, 0.25f, 0.75f, ok).get_points_vector(),
              (std::vector<ShapePoint>{ { 0, 0.5f }, { 1, 0.2f } }))
        << "without the jump at its edge";
    EXPECT_TRUE(ok);
    // An empty range is refused through ok, and the result still has all four segments.
    EXPECT_EQ(partOf(shape, 0.3f, 0.3f, ok).segments.size(), 4u);
    EXPECT_FALSE(ok);

    // With true the shape is turned upside down as well as back to front: (0.75, 0.2) becomes
    // (0.25, 0.8).
    EXPECT_EQ(reversed(shape, true).get_points_vector(),
              (std::vector<ShapePoint>{ { 0, 0 }, { 0.25f, 0.8f }, { 0.75f, 0.5f }, { 0.75f, 0 }, { 1, 1 } }));
    EXPECT_EQ(reversed(reversed(shape, false), false).get_points_vector(), shape.get_points_vector());

    shape.link_unlink(1, true);
    EXPECT_FALSE(shape.linked) << "an inner point can't be linked";
    // Segment 3 is the last one, and false means its end, which is the end of the whole shape.
    shape.link_unlink(3, false);
    EXPECT_TRUE(shape.linked);
    EXPECT_EQ(shape.segments[0].y1, 1.0f) << "the start joins the end";
}

TEST(Undo, StepsBackAndForwardOver169Changes) {
    ChangesManager<int> changes;
    int value = 0;
    for (int next = 1; next <= 200; ++next) {
        // Takes the value from before the change, so it has to be called first. The values 0 to
        // 199 go in, the newest 169 of them stay, and undoing therefore stops at 31.
        changes.AddPrevValue(value);
        value = next;
    }
    while (changes.undo(value)) {
    }
    EXPECT_EQ(value, 200 - 169);
    // The value 200 was not handed to AddPrevValue, so undo itself has to keep the current value
    // for this way back.
    while (changes.redo(value)) {
    }
    EXPECT_EQ(value, 200);
    changes.undo(value);
    changes.AddPrevValue(value);
    EXPECT_FALSE(changes.redo(value)) << "a new change ends what could be done again";
}

}  // namespace
}  // namespace tovex
