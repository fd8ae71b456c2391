// What the shape editor does to a curve: moving points, drawing into ranges, and the functions on whole curves.
#include "engine/shapes/editable_shape.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

namespace tovex {
namespace {

// The seed is fixed, so each Dice repeats the same sequence and a failing run number can be
// reproduced.
class Dice {
public:
    // Steps of 0.00001 from 0 to 1 with both ends included, so the limits themselves get tested.
    float next() { return static_cast<float>(random() % 100001) / 100000.0f; }
    // Gives 0 to count - 1; count must be above 0, because it is the divisor.
    int below(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

private:
    std::minstd_rand random{ 7 };
};

/// A curve with up to `most` segments, some of them jumps.
KELO_SHAPE randomShape(Dice& dice, int most = 12) {
    std::vector<float> places{ 0.0f, 1.0f };
    // Adds up to most - 1 places between the two ends. One in five repeats the place before it,
    // and two points at the same x make a jump.
    for (int i = dice.below(most); i > 0; --i) places.push_back(dice.below(5) == 0 ? places.back() : dice.next());
    // Points must run from left to right; sorting also brings repeated places side by side.
    std::sort(places.begin(), places.end());
    std::vector<ShapePoint> points, bends;
    for (const float x : places) {
        points.push_back({ x, dice.next() });
        // A third of the controls are 0.5, 0.5, so straight segments are mixed with bent ones.
        // There is one bend for each point, one more than there are segments.
        bends.push_back(dice.below(3) == 0 ? ShapePoint{ 0.5f, 0.5f } : ShapePoint{ dice.next(), dice.next() });
    }
    KELO_SHAPE shape;
    shape.set_points_vector_with_XY_AND_PC(points, bends);
    return shape;
}

// Without bends the segments are straight, so expected values can be worked out by hand.
KELO_SHAPE through(std::vector<ShapePoint> points) {
    KELO_SHAPE shape;
    shape.set_points_vector_with_XY_AND_PC(points, {});
    return shape;
}

// Each joint is stored twice, as the end of one segment and the start of the next, and both copies
// must be exactly equal. Segments without width are allowed. The ASSERTs end this helper but not
// the test that called it.
void expectUnbroken(const KELO_SHAPE& shape, const std::string& what) {
    ASSERT_FALSE(shape.segments.empty()) << what;
    EXPECT_EQ(shape.segments.front().x1, 0.0f) << what;
    EXPECT_EQ(shape.segments.back().x2, 1.0f) << what;
    for (std::size_t i = 0; i < shape.segments.size(); ++i) {
        const KELO_SHAPE_SEGMENT& s = shape.segments[i];
        // Written so that a NaN fails too, since any comparison with it is false.
        for (const float value : { s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 })
            ASSERT_TRUE(value >= 0.0f && value <= 1.0f) << what << ", segment " << i;
        ASSERT_LE(s.x1, s.x2) << what << ", segment " << i;
        if (i > 0) {
            ASSERT_EQ(s.x1, shape.segments[i - 1].x2) << what << ", joint " << i;
            ASSERT_EQ(s.y1, shape.segments[i - 1].y2) << what << ", joint " << i;
        }
    }
}

/// The mean distance between the curve and what it should be, over places inside a range and away from jumps.
float meanError(const KELO_SHAPE& shape, const std::function<float(float)>& expected, float from = 0.0f,
                float to = 1.0f) {
    fast_Bezier curves;
    float sum = 0.0f;
    int count = 0;
    for (int i = 0; i < 1000; ++i) {
        const float x = (static_cast<float>(i) + 0.5f) / 1000.0f;
        // Next to a jump a tiny shift in x changes the value by the whole height of the jump,
        // which would drown the error looked for. Places within 0.003 of a segment narrower than
        // 0.002 are therefore left out.
        const bool isBesideJump = std::any_of(shape.segments.begin(), shape.segments.end(), [x](const auto& s) {
            return s.width < 0.002f && std::abs(s.x1 - x) < 0.003f;
        });
        if (x < from || x > to || isBesideJump) continue;
        sum += std::abs(shape.get_value_at_X_Position(x, &curves) - expected(x));
        ++count;
    }
    // A range without any usable place counts as no error, so callers may pass empty ranges such
    // as 0 to 0.
    return count == 0 ? 0.0f : sum / static_cast<float>(count);
}

// At 975 pixels the points are about 10 pixels apart, and their heights differ by 2 of 520.
// Several may lie within reach of the mouse, and the nearest has to win, not the first one found.
TEST(EditableShape, CatchesTheNearestOfManyPoints) {
    std::vector<ShapePoint> points;
    for (int i = 0; i <= 96; ++i) points.push_back({ static_cast<float>(i) / 96.0f, i % 2 == 0 ? 0.5f : 0.504f });
    const KELO_SHAPE shape = through(points);
    fast_Bezier curves;
    // Stops before the last point, which ends a segment and starts none.
    for (int i = 0; i < 96; ++i) {
        const ShapePoint at = points[static_cast<std::size_t>(i)];
        // The view counts y from the top, the shape from the bottom.
        const ShapeHit hit = shape.get_X_Y_From_shape({ at.x, 1.0f - at.y }, { 975, 520 }, &curves);
        EXPECT_EQ(hit.kind, ShapeHit::start);
        EXPECT_EQ(hit.index, i);
    }
}

TEST(Dragging, MovesPointsWithinTheirNeighbours) {
    const std::vector<ShapePoint> start{ { 0, 0.5f }, { 0.25f, 0.5f }, { 0.5f, 0.5f }, { 0.75f, 0.5f }, { 1, 0.5f } };
    // An empty selection means that the point is dragged by itself. Pixels count downwards, so a
    // drag of -20 raises a point by 0.2.
    struct Case {
        const char* what;
        std::vector<int> selected;
        int point;
        ShapeDrag drag;  // in a view of 100 x 100 pixels
        std::vector<ShapePoint> points;
    };
    // On the grid, 0.25 + 0.09 is 0.34, nearest to 3/8, and 0.7 is nearest to 3/4. In a block each
    // point stops at its own limit: moved by 0.45, point 1 reaches 0.7 while point 2 is held at
    // 0.75. Stretching scales distances to the ends: point 2 goes from 0.5 to 0.6, so point 1 goes
    // from 0.25 to 0.3 and point 3 from 0.75 to 0.8.
    const Case cases[] = {
        { "one point", {}, 1, { 10, -20 }, { start[0], { 0.35f, 0.7f }, start[2], start[3], start[4] } },
        { "stops at its neighbour", {}, 1, { 60, 0 }, { start[0], start[2], start[2], start[3], start[4] } },
        { "the first point stays at 0", {}, 0, { 30, 90 }, { { 0, 0 }, start[1], start[2], start[3], start[4] } },
        { "the last point stays at 1", {}, 4, { -30, -90 }, { start[0], start[1], start[2], start[3], { 1, 1 } } },
        { "an unselected point moves alone",
          { 2, 3 },
          1,
          { 5, 0 },
          { start[0], { 0.3f, 0.5f }, start[2], start[3], start[4] } },
        { "a block moves as one",
          { 1, 2 },
          2,
          { 15, 0 },
          { start[0], { 0.4f, 0.5f }, { 0.65f, 0.5f }, start[3], start[4] } },
        { "and beyond the place of its own points",
          { 1, 2 },
          1,
          { 45, 0 },
          { start[0], { 0.7f, 0.5f }, start[3], start[3], start[4] } },
        { "scattered points stay between their own neighbours",
          { 1, 3 },
          3,
          { 40, 0 },
          { start[0], start[2], start[2], start[4], start[4] } },
        { "on the grid", {}, 1, { 9, -20, 8, 4 }, { start[0], { 0.375f, 0.75f }, start[2], start[3], start[4] } },
        { "a grid line outside the limits doesn't count",
          {},
          1,
          { 20, 0, 3, 0 },
          { start[0], { 1 / 3.0f, 0.5f }, start[2], start[3], start[4] } },
        { "stretched",
          { 1, 2, 3 },
          2,
          { 10, -25, 0, 0, false },
          { start[0], { 0.3f, 0.75f }, { 0.6f, 0.75f }, { 0.8f, 0.75f }, start[4] } },
    };
    for (const Case& c : cases) {
        KELO_SHAPE shape = through(start);
        // The selection has to stand before the drag starts, as it decides which points move
        // along.
        for (const int i : c.selected) shape.segments[static_cast<std::size_t>(i)].selected_p1 = true;
        // The last point is the end of segment 3 and starts none of its own, so it has a call for
        // itself.
        if (c.point == 4)
            shape.Drag_Start_X2(100, 100);
        else
            shape.Drag_Start_X1(c.point, 100, 100);
        shape.Drag(c.drag);
        // Grid and stretch results are rounded floats, so points are compared by distance and not
        // for equality.
        EXPECT_THAT(shape.get_points_vector(), testing::Pointwise(testing::Truly([](const auto& pair) {
                                                                      const auto& [a, b] = pair;
                                                                      return std::hypot(a.x - b.x, a.y - b.y) < 1e-5f;
                                                                  }),
                                                                  c.points))
            << c.what;
    }
}

TEST(Dragging, SettlesInOneMoveAndFindsItsWayBack) {
    Dice dice;
    for (int run = 0; run < 2000; ++run) {
        KELO_SHAPE shape = randomShape(dice);
        shape.linked = dice.below(4) == 0;
        // A linked shape begins and ends at the same height. The random one does not, so it is put
        // right before the drag, which then has to keep it so.
        if (shape.linked) shape.segments.front().y1 = shape.segments.back().y2;
        const int count = static_cast<int>(shape.segments.size());
        for (KELO_SHAPE_SEGMENT& s : shape.segments) s.selected_p1 = s.selected_control = dice.below(2) == 0;
        shape.segments.back().selected_p2 = dice.below(2) == 0;
        const KELO_SHAPE before = shape;
        // point runs up to count, which stands for the end of the last segment. Kind 0 drags a
        // control, kind 1 moves points, and kind 2 stretches.
        const int point = dice.below(count + 1), kind = dice.below(3);
        if (kind == 0)
            shape.Drag_Start_XC(point, 100, 100, 1.0f);
        else if (point == count)
            shape.Drag_Start_X2(100, 100);
        else
            shape.Drag_Start_X1(point, 100, 100);
        ShapeDrag drag;
        drag.translate = kind == 1;
        std::vector<ShapePoint> first;
        // The second round repeats the drag of the first. As a drag is measured from its start and
        // not from the previous move, the points must not change again.
        for (const bool again : { false, true }) {
            // Moves of up to the whole view in either direction, with grids of 0 to 8 lines, where
            // 0 means no grid.
            if (!again)
                drag = { dice.next() * 200 - 100, dice.next() * 200 - 100, dice.below(9), dice.below(9),
                         drag.translate };
            shape.Drag(drag);
            expectUnbroken(shape, "run " + std::to_string(run));
            EXPECT_TRUE(!again || shape.get_points_vector() == first) << run;
            first = shape.get_points_vector();
            EXPECT_TRUE(!shape.linked || shape.segments.front().y1 == shape.segments.back().y2) << run;
        }
        // A drag of no distance and without a grid must restore points and controls exactly, even
        // those that were pushed against a limit on the way.
        ShapeDrag back;
        back.translate = drag.translate;
        shape.Drag(back);
        EXPECT_EQ(shape.get_points_vector(), before.get_points_vector()) << run;
        EXPECT_EQ(shape.get_points_vector_XYC(), before.get_points_vector_XYC()) << run;
    }
}

TEST(Selection, TakesWhatLiesInTheArea) {
    KELO_SHAPE shape = through({ { 0, 0 }, { 0.25f, 0.5f }, { 0.5f, 1 }, { 1, 0.5f } });
    // One mark for the start of each segment and one for the end of the last, so four points give
    // four marks.
    const auto selected = [&] {
        std::string points;
        for (const KELO_SHAPE_SEGMENT& s : shape.segments) points += s.selected_p1 ? 'x' : '-';
        return points + (shape.segments.back().selected_p2 ? 'x' : '-');
    };
    // The area is given as left, top, width and height. The last argument adds to the selection;
    // without it the old selection is replaced.
    shape.Selection_Point_Select({ 0.25f, 0.2f, 0.25f, 0.6f }, false, false);
    EXPECT_EQ(selected(), "-x--") << "left edge in, right edge out";
    shape.Selection_Point_Select({ 0.9f, 0, 0.2f, 1 }, false, true);
    EXPECT_EQ(selected(), "-x-x") << "added";
    // The first point lies right on this area, yet with the left edge in and the right edge out
    // nothing is left between them.
    shape.Selection_Point_Select({ 0, 0, 0, 1 }, false, false);
    EXPECT_EQ(selected(), "----") << "an area without a width selects nothing";
}

TEST(Cutting, KeepsTheCurve) {
    Dice dice;
    fast_Bezier curves;
    float sum = 0.0f, worst = 0.0f;
    constexpr int runs = 1000;
    for (int run = 0; run < runs; ++run) {
        // At most four segments, so that they are long and a cut that bends one wrongly weighs
        // more in the mean.
        const KELO_SHAPE before = randomShape(dice, 4);
        KELO_SHAPE shape = before;
        const float x = dice.next(), place = shape.Chop_Segment(x, &curves);
        expectUnbroken(shape, "cut at " + std::to_string(x));
        EXPECT_NEAR(place, x, samePlace);
        // A cut at an existing point must reuse it and return the very same place, or repeated
        // edits would pile up points.
        EXPECT_EQ(shape.Chop_Segment(x, &curves), place) << "the second cut finds the first";
        const float error = meanError(shape, [&](float at) { return before.get_value_at_X_Position(at, &curves); });
        sum += error;
        worst = std::max(worst, error);
    }
    // Cutting a bent segment may change it slightly. The mean over all runs is held tight, while a
    // single unlucky curve is allowed much more.
    EXPECT_LT(sum / runs, 0.01f);
    EXPECT_LT(worst, 0.16f);
}

TEST(Cutting, ReplacesARangeAndNothingElse) {
    Dice dice;
    fast_Bezier curves;
    for (int run = 0; run < 500; ++run) {
        const KELO_SHAPE before = randomShape(dice), content = randomShape(dice);
        // Sixteenths make edges meet, fall on 0 or 1, and come in reverse order often enough.
        const float from = static_cast<float>(dice.below(17)) / 16.0f, to = static_cast<float>(dice.below(17)) / 16.0f;
        const auto [low, high] = std::minmax(from, to);
        // The outside is compared with a copy that was cut at the same edges, since a cut alone
        // may already change a bent segment a little.
        KELO_SHAPE cut = before;
        cut.Chop_Segment(low, &curves);
        cut.Chop_Segment(high, &curves);
        KELO_SHAPE shape = before;
        shape.replaceRange(content, from, to, &curves);
        expectUnbroken(shape, "run " + std::to_string(run));
        const auto wasThere = [&](float x) { return cut.get_value_at_X_Position(x, &curves); };
        EXPECT_LT(meanError(shape, wasThere, 0.0f, low), 1e-3f) << run;
        EXPECT_LT(meanError(shape, wasThere, high, 1.0f), 1e-3f) << run;
        // An empty range has no content to check and would divide by zero below. What lies outside
        // was checked before.
        if (from == to) continue;
        // A reversed range draws the content mirrored: from 0.75 to 0.25, x = 0.25 reads the
        // content at 1 and x = 0.75 reads it at 0.
        EXPECT_LT(
            meanError(
                shape, [&](float x) { return content.get_value_at_X_Position((x - from) / (to - from), &curves); }, low,
                high),
            2e-3f)
            << run;
    }
}

TEST(Cutting, LeavesNoPointsOnEachOther) {
    // A block that is moved back and forth lands on the cuts that it has left behind.
    fast_Bezier curves;
    Dice dice;
    KELO_SHAPE shape = through({ { 0, 0 }, { 1, 1 } });
    for (int move = 0; move < 100; ++move) {
        // At most 11/16 + 4/16, so the block stays inside the shape wherever it is taken from or
        // put.
        const float from = static_cast<float>(dice.below(12)) / 16.0f,
                    width = static_cast<float>(1 + dice.below(4)) / 16.0f;
        // The block is lifted from a copy that is cut at both of its edges, so taking it leaves no
        // points in the shape itself.
        KELO_SHAPE cut = shape;
        cut.Chop_Segment(from, &curves);
        cut.Chop_Segment(from + width, &curves);
        bool ok = false;
        const KELO_SHAPE block = partOf(cut, from, from + width, ok);
        ASSERT_TRUE(ok);
        const float to = static_cast<float>(dice.below(12)) / 16.0f;
        shape.replaceRange(block, to, to + width, &curves);
    }
    // A jump has no width but a height, so it passes. Just a segment short in both directions
    // means two points on each other.
    for (const KELO_SHAPE_SEGMENT& s : shape.segments) EXPECT_GE(std::hypot(s.width, s.height), 0.001f) << s.x1;
}

TEST(Pencils, DrawStepsAndRamps) {
    fast_Bezier curves;
    KELO_SHAPE shape = through({ { 0, 0 }, { 1, 1 } });
    // 1.3 is limited to 1. The old curve is kept up to 0.25 and from 0.5 on, so there is a jump at
    // either edge.
    shape.draw_step_H(0.25f, 0.5f, 1.3f, &curves);
    const std::vector<ShapePoint> step{
        { 0, 0 }, { 0.25f, 0.25f }, { 0.25f, 1 }, { 0.5f, 1 }, { 0.5f, 0.5f }, { 1, 1 }
    };
    EXPECT_EQ(shape.get_points_vector(), step);

    // Both ramps start from the same stepped curve, hence the copies.
    KELO_SHAPE left = shape, right = shape;
    // The pencil at 0.55 is nearer to the left edge, so its height 0 applies there and the ramp
    // climbs to the curve's 0.75 at the right edge.
    left.draw_step_Lin(0.5f, 0.75f, 0.55f, 0, &curves);
    EXPECT_NEAR(left.get_value_at_X_Position(0.5f, &curves), 0.0f, 1e-3f) << "starts at the pencil";
    EXPECT_NEAR(left.get_value_at_X_Position(0.7499f, &curves), 0.75f, 1e-3f) << "and ends on the curve";
    // At 0.7 it is nearer to the right edge. The ramp then starts at the height just before 0.5,
    // which is the step's 1 and not the 0.5 after it.
    right.draw_step_Lin(0.5f, 0.75f, 0.7f, 0, &curves);
    EXPECT_NEAR(right.get_value_at_X_Position(0.5f, &curves), 1.0f, 1e-3f) << "starts on the curve before the range";
    EXPECT_NEAR(right.get_value_at_X_Position(0.7499f, &curves), 0.0f, 1e-3f) << "and ends at the pencil";
}

TEST(ShapeFunctions, DrawTheCurveElsewhere) {
    Dice dice;
    fast_Bezier curves;
    for (int run = 0; run < 300; ++run) {
        KELO_SHAPE before = randomShape(dice);
        // Tidied before the reference is read, so what the repair itself changes is not blamed on
        // the functions below.
        before.Repare_in_case_lot_of_point_mess(true);
        const auto old = [&](float x) { return before.get_value_at_X_Position(x, &curves); };
        struct Case {
            const char* what;
            void (*apply)(KELO_SHAPE&);
            std::function<float(float)> expected;
        };
        // The expected value is the old curve read elsewhere. At x = 0.25 both "double" and
        // "mirror" read 0.5; at 0.875 "double" reads 0.75, and "mirror" reads 0.25, running
        // backwards.
        const Case cases[] = {
            { "double", [](KELO_SHAPE& s) { s.function_DIV(); },
              [&](float x) { return old(x < 0.5f ? 2 * x : 2 * x - 1); } },
            { "mirror", [](KELO_SHAPE& s) { s.function_Mirror(); },
              [&](float x) { return old(x < 0.5f ? 2 * x : 2 - 2 * x); } },
            { "left to right", [](KELO_SHAPE& s) { s.function_FLIP_H(); }, [&](float x) { return old(1 - x); } },
            { "upside down", [](KELO_SHAPE& s) { s.function_FLIP_V(); }, [&](float x) { return 1 - old(x); } },
        };
        for (const Case& c : cases) {
            // Each function gets its own copy, because it changes the shape in place and `old`
            // keeps reading the original.
            KELO_SHAPE shape = before;
            c.apply(shape);
            expectUnbroken(shape, c.what);
            EXPECT_LT(meanError(shape, c.expected), 5e-3f) << c.what << ", run " << run;
        }
        KELO_SHAPE rolled = before;
        for (const bool right : { true, false }) {
            // One point at a time. Rolled back as often, the curve is the old one.
            for (std::size_t i = 0; i < 20; ++i) rolled.do_Shift(right);
            expectUnbroken(rolled, "rolled");
        }
        EXPECT_LT(meanError(rolled, old), 5e-3f) << "rolled and back, run " << run;
    }
    KELO_SHAPE ramp = through({ { 0, 0 }, { 0.25f, 0.25f }, { 0.5f, 0.5f }, { 1, 1 } });
    // Shifting to the right moves the last segment, 0.5 wide, to the front. The old start
    // therefore lands at 0.5, where the curve jumps from 1 to 0, and the point at 0.25 moves to
    // 0.75.
    ramp.do_Shift(true);
    EXPECT_EQ(ramp.get_points_vector(),
              (std::vector<ShapePoint>{ { 0, 0.5f }, { 0.5f, 1 }, { 0.5f, 0 }, { 0.75f, 0.25f }, { 1, 0.5f } }));
}

TEST(ShapeFunctions, SimplifyStraightRunsOnly) {
    struct Case {
        const char* what;
        std::vector<ShapePoint> points;
        int left;
        float from = 0, to = 1;
    };
    // In the last case the range starts at 0.3, so the point at 0.5 goes, while the one at 0.2
    // stays although it lies on the same line.
    const Case cases[] = {
        { "a rising line", { { 0, 0 }, { 0.2f, 0.2f }, { 0.5f, 0.5f }, { 1, 1 } }, 2 },
        { "a flat run", { { 0, 0.5f }, { 0.5f, 0.505f }, { 1, 0.51f } }, 2 },
        { "a peak", { { 0, 0 }, { 0.5f, 1 }, { 1, 0 } }, 3 },
        { "a corner", { { 0, 0 }, { 0.5f, 0.1f }, { 1, 1 } }, 3 },
        { "outside the range", { { 0, 0 }, { 0.2f, 0.2f }, { 0.5f, 0.5f }, { 1, 1 } }, 3, 0.3f, 1 },
    };
    for (const Case& c : cases) {
        KELO_SHAPE shape = through(c.points);
        shape.SIMPLIFY(c.from, c.to, 0, false);
        EXPECT_EQ(shape.get_points_vector().size(), static_cast<std::size_t>(c.left)) << c.what;
        // Equal cx and cy show that merging has not given the straight segments a bend.
        for (const KELO_SHAPE_SEGMENT& s : shape.segments) EXPECT_NEAR(s.cx, s.cy, 1e-6f) << c.what;
    }
}

TEST(ShapeFunctions, SmoothRoundsCornersAndKeepsTheRange) {
    fast_Bezier curves;
    KELO_SHAPE shape = through({ { 0, 0.2f }, { 0.3f, 0.9f }, { 0.6f, 0.1f }, { 1, 0.2f } });
    // The second difference over steps of 0.01 is near 0 on straight parts and largest at a
    // corner. At 0.3 the slope changes from 2.33 to -2.67, which gives about 0.05.
    const auto sharpestTurn = [&] {
        float most = 0.0f;
        for (float x = 0.01f; x < 0.99f; x += 0.002f) {
            const auto at = [&](float place) { return shape.get_value_at_X_Position(place, &curves); };
            most = std::max(most, std::abs(at(x - 0.01f) - 2 * at(x) + at(x + 0.01f)));
        }
        return most;
    };
    // Has to be measured before smoothing, as the lambda reads the shape as it is at that moment.
    const float corner = sharpestTurn();
    for (int level = 0; level < 16; ++level) shape.smooth(level, &curves);
    expectUnbroken(shape, "smoothed");
    EXPECT_LT(sharpestTurn(), 0.5f * corner);
    // Rounding the corners must not flatten the curve: the lowest and highest points stay at 0.1
    // and 0.9.
    float lowest = 1.0f, highest = 0.0f;
    for (const ShapePoint& point : shape.get_points_vector()) {
        lowest = std::min(lowest, point.y);
        highest = std::max(highest, point.y);
    }
    EXPECT_NEAR(lowest, 0.1f, 1e-5f);
    EXPECT_NEAR(highest, 0.9f, 1e-5f);
}

TEST(StoredShape, IsCutOnAGrid) {
    fast_Bezier curves;
    // Three segments with a jump from 0.3 to 0.8 at x = 0.5; the first one is bent.
    KELO_SHAPE_Store jump;
    for (const auto& s : { KELO_SHAPE_SEGMENT_Store{ 0, 0.2f, 0.1f, 0.8f, 0.5f, 0.3f },
                           KELO_SHAPE_SEGMENT_Store{ 0.5f, 0.3f, 0.5f, 0.5f, 0.5f, 0.8f },
                           KELO_SHAPE_SEGMENT_Store{ 0.5f, 0.8f, 0.5f, 0.5f, 1, 0.8f } })
        jump.push_segment(s);
    KELO_SHAPE_Store kept = jump, drawnAnew = jump;
    // Two cells put the one inner line at 0.5, where the jump already is, so there is nothing to
    // cut and all three segments stay.
    kept.chop_on_grid_keep_vertical(2, &curves);
    // With 41 cells the jump falls in the middle of one, between 20/41 and 21/41, about 0.488 and
    // 0.512. The probes below stay clear of that cell, where the redrawn curve may differ.
    drawnAnew.chop_on_grid(41, &curves);
    ASSERT_EQ(kept.segments.size(), 3u);
    EXPECT_EQ(kept.segments[0].cy, 0.8f) << "a segment on the grid keeps its bend";
    EXPECT_EQ(drawnAnew.segments.back().x2, 1.0f);
    for (const float x : { 0.1f, 0.3f, 0.45f, 0.6f, 0.99f })
        EXPECT_NEAR(drawnAnew.get_value_at_X_Position(x, &curves), jump.get_value_at_X_Position(x, &curves), 0.02f)
            << x;
}

}  // namespace
}  // namespace tovex
