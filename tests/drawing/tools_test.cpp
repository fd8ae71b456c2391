// Each tool against what a player expects of it. Curves here are made of straight lines, so that cutting them is exact.
#include "gui/shape_editor/drawing/curve_tools.h"
#include "gui/shape_editor/drawing/curve_zoom.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>

namespace tovex {
namespace {

using testing::FloatNear;
using testing::Pointwise;

/// A mouse over a curve of 1000 x 500 pixels.
struct Hand {
    Hand() {
        tools.load(ramp());
        tools.sheet.scale = { 1000.0f, 500.0f };
    }
    // Tests rely on the levels of this curve: 0.32 at 0.1, 0.5 at 0.25, the peak of 0.8 at 0.5,
    // and 0.48 at 0.9.
    static KELO_SHAPE_Store ramp() { return through({ { 0.0f, 0.2f }, { 0.5f, 0.8f }, { 1.0f, 0.4f } }); }
    // Each pair of neighbours becomes one segment, with its handle in the middle so that it is
    // straight. Two points at the same x make a jump. The list needs at least one point, since the
    // loop starts behind the first.
    static KELO_SHAPE_Store through(std::initializer_list<ShapePoint> points) {
        KELO_SHAPE_Store shape;
        for (auto to = points.begin() + 1; to != points.end(); ++to)
            shape.push_segment({ to[-1].x, to[-1].y, 0.5f, 0.5f, to->x, to->y });
        return shape;
    }

    // Turns a level, which grows upwards, into v, which grows downwards. Pixels are counted from
    // the last press: from level 0.8 down to 0.1 is 0.7 * 500 = 350 pixels.
    CurvePointer at(float x, float level) const {
        const CurveScale& scale = tools.sheet.scale;
        return { .x = x,
                 .v = 1.0f - level,
                 .pixelsX = (x - pressedX) / scale.pixel(),
                 .pixelsY = (pressedLevel - level) * scale.areaHeight,
                 .shift = shift,
                 .timeMs = timeMs };
    }
    void press(float x, float level) {
        // The place is noted before the pointer is made, so that the press itself has moved by
        // zero pixels.
        pressedX = x;
        pressedLevel = level;
        tools.press(at(x, level));
    }
    void move(float x, float level) {
        // Only moves let time pass. Clicks in a row therefore happen at the same moment, as close
        // together as a double-click can be.
        timeMs += 20.0;
        tools.drag(at(x, level));
    }
    void release(float x, float level) { tools.release(at(x, level)); }
    void click(float x, float level) {
        press(x, level);
        release(x, level);
    }
    // The double-click arrives while the second press is still held, so the tool has by then
    // handled a full click and another press.
    void doubleClick(float x, float level) {
        click(x, level);
        press(x, level);
        tools.doubleClick(at(x, level));
        release(x, level);
    }
    // The last step has a share of exactly 1, so the mouse reaches its target before it is
    // released there.
    void drag(float fromX, float fromLevel, float toX, float toLevel, int steps = 10) {
        press(fromX, fromLevel);
        for (int i = 1; i <= steps; ++i) {
            const float share = static_cast<float>(i) / static_cast<float>(steps);
            move(fromX + share * (toX - fromX), fromLevel + share * (toLevel - fromLevel));
        }
        release(toX, toLevel);
    }
    float value(float x) { return tools.sheet.editedShape.get_value_at_X_Position(x, &tools.sheet.curves); }
    // Keeps 0.004 away from both ends, so that a jump at the edge of a range doesn't blur the
    // comparison.
    std::vector<float> values(float from = 0.0f, float to = 1.0f) {  // at places between the points
        std::vector<float> found;
        for (float x = from + 0.0043f; x < to - 0.004f; x += 0.0171f) found.push_back(value(x));
        return found;
    }
    // Neighbouring segments share a point, so there is one point more than segments.
    std::size_t pointCount() const { return tools.sheet.editedShape.segments.size() + 1; }
    // Shift is held during the drag alone. The block then has exactly the given edges, and later
    // gestures follow the grid again.
    void selectBlock(float from, float to) {
        tools.setMode(PencilMode::block);
        shift = true;  // without the grid
        drag(from, 0.5f, to, 0.5f);
        shift = false;
    }

    CurveTools tools;
    float pressedX = 0.0f, pressedLevel = 0.0f;
    bool shift = false;
    double timeMs = 1.0;
};

TEST(PointTool, AddsAndErasesWithOneClick) {
    Hand hand;
    // The ramp is at 0.32 here, so the new point lies on the line and doesn't bend it.
    hand.click(0.1f, 0.32f);
    EXPECT_EQ(hand.pointCount(), 4u);
    EXPECT_NEAR(hand.value(0.1f), 0.32f, 1e-5f);
    hand.press(0.1f, 0.32f);
    // This is 2 pixels to the side and 1.5 up, which must still count as a click and not as a
    // drag.
    hand.move(0.102f, 0.323f);  // a shaky hand
    hand.release(0.102f, 0.323f);
    EXPECT_EQ(hand.pointCount(), 3u);
    hand.click(0.5f, 0.8f);
    EXPECT_EQ(hand.pointCount(), 2u);
    hand.click(0.0f, 0.2f);
    EXPECT_EQ(hand.pointCount(), 2u) << "the ends stay";

    Hand twice;
    // The first click erases the point. The second finds an empty line, where a single click would
    // add one.
    twice.doubleClick(0.5f, 0.8f);
    EXPECT_EQ(twice.pointCount(), 2u) << "the second click doesn't put the point back";
}

TEST(PointTool, MovesWhatIsUnderTheMouse) {
    Hand hand;
    // Sideways this is 4 pixels, so the point stays at 0.5 and follows the level alone. The next
    // drag goes 200 pixels and takes it along.
    hand.drag(0.5f, 0.8f, 0.504f, 0.1f);
    EXPECT_NEAR(hand.value(0.5f), 0.1f, 1e-5f) << "sideways it needs more than a few pixels";
    hand.drag(0.5f, 0.1f, 0.7f, 0.3f);
    EXPECT_NEAR(hand.value(0.7f), 0.3f, 1e-4f);

    hand.tools.sheet.snapOn = true;
    hand.tools.sheet.gridX = 8;
    hand.tools.sheet.gridY = 4;
    // With 8 columns 0.61 * 8 = 4.88 goes to 5, which is 0.625. With 4 rows 0.55 * 4 = 2.2 goes to
    // 2, which is 0.5. Both are exact as floats, so they can be compared without a tolerance.
    hand.drag(0.7f, 0.3f, 0.61f, 0.55f);
    EXPECT_EQ(hand.tools.sheet.editedShape.segments[1].x1, 0.625f);
    EXPECT_EQ(hand.tools.sheet.editedShape.segments[1].y1, 0.5f);
    hand.drag(0.625f, 0.5f, 1.4f, 2.0f);
    EXPECT_LE(hand.tools.sheet.editedShape.segments[1].x1, 1.0f) << "no point passes its neighbour";
}

TEST(PointTool, MovesAllPointsThatLieOnEachOther) {
    Hand hand;  // as in every curve of the presets
    // The doubled points at 0.5 and 1.0 are joined by segments without width. If a drag took just
    // one of the two, a jump would open between them.
    hand.tools.load(Hand::through({ { 0.0f, 0.2f }, { 0.5f, 0.8f }, { 0.5f, 0.8f }, { 1.0f, 0.4f }, { 1.0f, 0.4f } }));
    hand.drag(0.5f, 0.8f, 0.6f, 0.3f);
    hand.drag(1.0f, 0.4f, 1.0f, 0.9f);
    // Halfway from 0.2 at the start to 0.3 at 0.6 is 0.25. Halfway from there to 0.9 at the end is
    // 0.6.
    EXPECT_NEAR(hand.value(0.3f), 0.25f, 0.001f);
    EXPECT_NEAR(hand.value(0.8f), 0.6f, 0.001f);
    // One click takes away both points at 0.6, and the doubled end doesn't count twice either.
    hand.click(0.6f, 0.3f);
    EXPECT_EQ(hand.pointCount(), 2u);
}

/// Whatever is dragged away and back again must leave the curve as it was.
TEST(EveryTool, ComesBackToTheOldCurve) {
    // Inside a block the level of the press decides: near the bottom it moves the block, near the
    // top it copies it. Just beside the edge, at 0.63, low stretches and high repeats. A press on
    // a point takes the point instead.
    const struct {
        const char* what;
        std::function<void(Hand&)> prepare;
        float x, level;
    } cases[] = {
        { "a point", [](Hand&) {}, 0.5f, 0.8f },
        { "a point on a grid that it doesn't stand on", [](Hand& h) { h.tools.sheet.snapOn = true; }, 0.5f, 0.8f },
        { "an end", [](Hand&) {}, 1.0f, 0.4f },
        { "a handle", [](Hand&) {}, 0.25f, 0.5f },
        { "a block", [](Hand& h) { h.selectBlock(0.3f, 0.6f); }, 0.45f, 0.125f },
        { "a copy", [](Hand& h) { h.selectBlock(0.3f, 0.6f); }, 0.45f, 0.875f },
        { "a stretched block", [](Hand& h) { h.selectBlock(0.3f, 0.6f); }, 0.63f, 0.05f },
        { "a repeated block", [](Hand& h) { h.selectBlock(0.3f, 0.6f); }, 0.63f, 0.95f },
        { "points of a block", [](Hand& h) { h.selectBlock(0.3f, 0.6f); }, 0.5f, 0.8f },
        { "the start", [](Hand& h) { h.tools.setMode(PencilMode::block); }, 0.0f, 1.02f },
    };
    for (const auto& c : cases) {
        Hand hand;
        c.prepare(hand);
        const KELO_SHAPE old = hand.tools.sheet.editedShape;
        // Preparing may store steps of its own, so the count is taken after it.
        const std::size_t steps = hand.tools.sheet.strokes->undoCount();
        hand.press(c.x, c.level);
        // The mouse goes to both sides and up and down, so the tool must work from the curve at
        // the press and not add up its moves.
        for (const float way : { -0.13f, 0.1f, 0.2f }) hand.move(c.x + way, c.level - way);
        // Without this check a press that grabs nothing would pass, as its curve stays the same
        // too.
        EXPECT_FALSE(isSameCurve(old, hand.tools.sheet.editedShape)) << c.what << " didn't move at all";
        hand.move(c.x, c.level);
        hand.release(c.x, c.level);
        EXPECT_TRUE(isSameCurve(old, hand.tools.sheet.editedShape)) << c.what;
        EXPECT_EQ(hand.tools.sheet.strokes->undoCount(), steps) << c.what << ": there is nothing to undo";
    }
}

TEST(BlockTool, SelectsFromLineToLine) {
    struct Case {
        int gridX;
        float from, to;
        CurveRange block;
    };
    // With 16 columns 0.252 and 0.748 go to the nearest lines, 4/16 and 12/16. With 5 columns a
    // step is 0.2 wide, and the second block keeps that width although 0.5 lies halfway between
    // two lines. The third is drawn to the left, and still `from` is the smaller edge.
    constexpr Case cases[] = {
        { 16, 0.252f, 0.748f, { 0.25f, 0.75f } },
        { 5, 0.49f, 0.69f, { 0.5f, 0.7f } },  // one step, from beside a grid line
        { 5, 0.69f, 0.39f, { 0.4f, 0.6f } },
    };
    for (const Case& c : cases) {
        Hand hand;
        hand.tools.setMode(PencilMode::block);
        hand.tools.sheet.gridX = c.gridX;
        hand.drag(c.from, 0.5f, c.to, 0.5f);
        EXPECT_NEAR(hand.tools.sheet.block.from, c.block.from, 1e-5f) << c.from;
        EXPECT_NEAR(hand.tools.sheet.block.to, c.block.to, 1e-5f) << c.from;
    }
}

TEST(BlockTool, PullsNothingBesideTheBlock) {
    Hand hand;
    // The curve jumps from 0.2 to 0.8 at both edges of the block, so each edge has one point that
    // belongs to the block and one that doesn't.
    hand.tools.load(Hand::through(
        { { 0.0f, 0.8f }, { 0.25f, 0.2f }, { 0.25f, 0.8f }, { 0.5f, 0.2f }, { 0.5f, 0.8f }, { 1.0f, 0.2f } }));
    hand.selectBlock(0.25f, 0.5f);
    // Taken before the drag, as the measure for what may not change.
    const auto left = hand.values(0.0f, 0.25f), right = hand.values(0.5f, 1.0f);
    hand.drag(0.25f, 0.8f, 0.25f, 0.4f);
    EXPECT_NEAR(hand.value(0.2501f), 0.4f, 0.001f);
    // The pull scales the ramp: 0.8 becomes 0.4, and by the same half 0.2 becomes 0.1.
    EXPECT_NEAR(hand.value(0.4999f), 0.1f, 0.001f) << "the end of the same ramp moves with it";
    EXPECT_THAT(hand.values(0.0f, 0.25f), Pointwise(FloatNear(1e-5f), left));
    EXPECT_THAT(hand.values(0.5f, 1.0f), Pointwise(FloatNear(1e-5f), right));

    hand.tools.load(
        Hand::through({ { 0.0f, 0.3f }, { 0.25f, 0.3f }, { 0.375f, 0.6f }, { 0.5f, 0.3f }, { 1.0f, 0.3f } }));
    hand.drag(0.375f, 0.6f, 0.375f, 0.9f);
    EXPECT_NEAR(hand.value(0.375f), 0.9f, 0.001f);
    // Without a jump the block shares its edge points with the rest, so pulling them would bend
    // the lines outside. Both places must stay at exactly 0.3.
    EXPECT_EQ(std::pair(hand.value(0.2f), hand.value(0.55f)), std::pair(0.3f, 0.3f)) << "also where nothing jumps";
}

TEST(BlockTool, KeepsItsBlockWhileAKeyShowsAPencil) {
    Hand hand;
    hand.selectBlock(0.25f, 0.625f);
    const CurveRange block = hand.tools.sheet.block;
    // Passes through two pencils without drawing and returns to the block tool.
    for (const int mode : { PencilMode::line, PencilMode::step, PencilMode::block }) hand.tools.setMode(mode);
    EXPECT_EQ(hand.tools.sheet.block, block);
    hand.tools.setMode(PencilMode::step);
    // This stroke changes the curve, so the old block no longer fits what lies under it.
    hand.drag(0.1f, 0.5f, 0.9f, 0.5f);
    hand.tools.setMode(PencilMode::block);
    EXPECT_TRUE(hand.tools.sheet.block.isEmpty()) << "another curve, another block";
}

TEST(BlockTool, LeavesTheRestAlone) {
    // A gesture with the block [0.3, 0.6]. Between `from` and `to` it leaves what is `expected` of the old curve.
    const struct {
        const char* what;
        float x, level, way;  // of the mouse: from where, and how far to the right
        float from, to;       // outside, the curve stays as it was
        // Gives the level that must be found at x, taken from the untouched curve. Stretching
        // doubles the width from 0.3 to 0.6, so x = 0.9 shows the old level at 0.3 + 0.6 * 0.5 =
        // 0.6. Repeating by 0.35 fits one whole copy up to 0.9 and 0.05 of the next, hence x - 0.6
        // there.
        std::function<float(Hand&, float)> expected;
    } cases[] = {
        { "moved", 0.45f, 0.125f, 0.3f, 0.3f, 0.9f,
          [](Hand& old, float x) { return x < 0.6f ? 0.0f : old.value(x - 0.3f); } },
        { "copied", 0.45f, 0.875f, 0.3f, 0.6f, 0.9f, [](Hand& old, float x) { return old.value(x - 0.3f); } },
        { "stretched", 0.63f, 0.05f, 0.3f, 0.3f, 0.9f,
          [](Hand& old, float x) { return old.value(0.3f + (x - 0.3f) * 0.5f); } },
        { "repeated, the last time cut off", 0.63f, 0.95f, 0.35f, 0.6f, 0.95f,
          [](Hand& old, float x) { return old.value(x < 0.9f ? x - 0.3f : x - 0.6f); } },
        { "repeated to the left", 0.27f, 0.95f, -0.2f, 0.1f, 0.3f,
          [](Hand& old, float x) { return old.value(x + 0.3f); } },
    };
    for (const auto& c : cases) {
        Hand old, hand;
        hand.selectBlock(0.3f, 0.6f);
        // Without the grid the block moves by exactly the given way, on which the expected levels
        // rely.
        hand.shift = true;
        hand.drag(c.x, c.level, c.x + c.way, c.level);
        for (float x = 0.0043f; x < 1.0f; x += 0.0171f) {
            const bool isInside = x > c.from && x < c.to;
            EXPECT_NEAR(hand.value(x), isInside ? c.expected(old, x) : old.value(x), 1e-4f) << c.what << " at " << x;
        }
        hand.tools.undo();
        // A tolerance of zero: undo has to bring back the very same levels.
        EXPECT_THAT(hand.values(), Pointwise(FloatNear(0.0f), old.values())) << c.what;
        EXPECT_EQ(hand.tools.sheet.block, (CurveRange{ 0.3f, 0.6f })) << c.what << ": the next try begins where it did";
    }
}

TEST(BlockTool, DoesWhatItSaysWhereAPointLiesOnAHandle) {
    constexpr struct {
        float x;
        int help;
    } cases[] = { { 0.29f, HelpZone::selectLeft + 1 }, { 0.305f, HelpZone::globalMove } };
    for (const auto& c : cases) {
        Hand hand;
        // The jump at 0.3 ends in a point at 0.95, right on the left edge of the block and at the
        // height where the handle for repeating begins. At 0.29 the handle must win, at 0.305 the
        // point.
        hand.tools.load(Hand::through({ { 0.0f, 0.2f }, { 0.3f, 0.2f }, { 0.3f, 0.95f }, { 1.0f, 0.4f } }));
        hand.selectBlock(0.3f, 0.6f);
        // What hovering announces is compared with what the drag then does from the same place.
        const CurveHover found = hand.tools.hover(hand.at(c.x, 0.95f));
        EXPECT_EQ(found.helpZone, c.help) << c.x;
        const bool repeats = c.help != HelpZone::globalMove;
        EXPECT_EQ(found.zone == BlockZone::repeatLeft, repeats) << "the icon lights up";
        hand.drag(c.x, 0.95f, c.x - 0.2f, 0.95f);
        // Repeating 0.2 to the left widens the block from 0.3 to about 0.5. Moving the point
        // leaves it at 0.3, so 0.4 tells the two apart.
        EXPECT_EQ(hand.tools.sheet.block.width() > 0.4f, repeats) << c.x;
    }
}

TEST(BlockTool, ErasesItsPointsWithADoubleClick) {
    Hand hand;
    hand.click(0.1f, 0.32f);
    hand.click(0.1f, 0.32f);  // erases what the first has added, which must not count as half of the double-click
    // Of the three points only the middle one lies in this block, so two remain.
    hand.selectBlock(0.4f, 0.6f);
    hand.doubleClick(0.5f, 0.8f);
    EXPECT_EQ(hand.pointCount(), 2u);
}

TEST(Pencils, DrawEveryColumnInBothDirections) {
    const struct {
        int mode;
        std::function<float(float)> valueInColumn;  // by the position in it, 0..1; the mouse moves at level 0.75
    } cases[] = {
        { PencilMode::step, [](float) { return 0.75f; } },
        { PencilMode::decay, [](float way) { return 0.75f * (1.0f - way); } },
        { PencilMode::attack, [](float way) { return 0.75f * way; } },
    };
    for (const auto& c : cases)
        for (const bool isBackwards : { false, true }) {
            Hand hand;
            hand.tools.setMode(c.mode);
            // Columns are 0.125 wide. The stroke goes from the column at 0.25 to the one that ends
            // at 0.75, and its two moves skip columns between them, which have to be filled in all
            // the same.
            hand.tools.sheet.gridX = 8;
            // A fast stroke, which has left its first column with the first move.
            hand.drag(isBackwards ? 0.63f : 0.37f, 0.75f, isBackwards ? 0.3f : 0.7f, 0.75f, 2);
            // x * 8 counts columns, and the rest after the whole number is the position in the
            // column: 0.3125 * 8 = 2.5 is its middle.
            for (float x = 0.2543f; x < 0.745f; x += 0.0171f)
                EXPECT_NEAR(hand.value(x), c.valueInColumn(std::fmod(x * 8.0f, 1.0f)), 0.001f)
                    << c.mode << (isBackwards ? " backwards at " : " at ") << x;
            EXPECT_NEAR(hand.value(0.1f), 0.32f, 1e-4f) << "before the stroke";
            EXPECT_NEAR(hand.value(0.9f), 0.48f, 1e-4f) << "behind it";
        }

    Hand line;
    line.tools.setMode(PencilMode::line);
    // The mouse is at 0.3, in the column from 0.25 to 0.5 and nearer to its left side. That side
    // gets the level 0.1, and the right one joins the old peak of 0.8.
    line.tools.sheet.gridX = 4;
    line.drag(0.3f, 0.1f, 0.31f, 0.1f, 1);
    EXPECT_NEAR(line.value(0.251f), 0.1f, 0.01f) << "the level is drawn on the side of the mouse";
    EXPECT_NEAR(line.value(0.499f), 0.8f, 0.01f) << "and meets the curve at the other";

    Hand steps;
    steps.tools.setMode(PencilMode::step);
    steps.tools.sheet.snapOn = true;
    steps.tools.sheet.gridX = 8;
    steps.tools.sheet.gridY = 4;
    // The rows are 0.25 high, so 0.99 goes to exactly 1. All eight columns get that level, and no
    // points may be left between them.
    steps.drag(0.01f, 0.99f, 0.99f, 0.99f);
    EXPECT_EQ(steps.pointCount(), 2u) << "equal steps are one line";
    EXPECT_EQ(steps.value(0.5f), 1.0f);
    steps.drag(0.01f, 0.01f, 0.99f, 0.01f);
    EXPECT_EQ(steps.value(0.5f), 0.0f);
}

TEST(StepStamp, PutsItsPeakOnTheBeat) {
    Hand hand;
    // The column is 0.25 wide and its peak stands at its start, at 0. Attack and decay take half a
    // column each, so the fall ends at 0.125 and the rise begins at 0.875, before the end of the
    // cycle. Halfway, at 0.0625 and 0.9375, each is at 0.9 / 2 = 0.45.
    SHAPE_DRAW_Data stamp;
    stamp.alignPeak = true;
    stamp.attack = 0.5f;
    stamp.decay = 0.5f;
    KELO_SHAPE& shape = hand.tools.sheet.editedShape;
    // Turned upside down, the peak of 0.8 at 0.5 becomes a dip at 0.2, which lies outside the
    // stamp and must survive it.
    shape.function_FLIP_V();
    stamp.Insert_Step({ .column = 0, .columns = 4, .level = 0.9f }, shape, &hand.tools.sheet.curves);
    EXPECT_NEAR(hand.value(0.001f), 0.9f, 0.02f) << "the fall";
    EXPECT_NEAR(hand.value(0.0625f), 0.45f, 0.01f);
    EXPECT_NEAR(hand.value(0.9375f), 0.45f, 0.01f) << "the rise leads to it over the end of the cycle";
    EXPECT_NEAR(hand.value(0.5f), 0.2f, 0.001f) << "and nothing between them is lost";
}

TEST(ShapeFunctions, WorkOnTheBlockAlone) {
    // Goes through every number up to `simplify`, so a function placed behind that one would not
    // be tested here.
    for (int function = 0; function <= static_cast<int>(ShapeFunction::simplify); ++function) {
        Hand old, hand;
        hand.selectBlock(0.25f, 0.5f);
        hand.tools.apply(static_cast<ShapeFunction>(function), {});
        constexpr float lowestJump = 0.001f;  // where the block meets the rest, which takes in any lower one
        EXPECT_THAT(hand.values(0.0f, 0.25f), Pointwise(FloatNear(lowestJump), old.values(0.0f, 0.25f))) << function;
        EXPECT_THAT(hand.values(0.5f, 1.0f), Pointwise(FloatNear(lowestJump), old.values(0.5f, 1.0f))) << function;
    }
}

TEST(ShapeFunctions, RollTheGridWithoutWearingTheCurve) {
    for (const ShapeFunction direction : { ShapeFunction::rollLeft, ShapeFunction::rollRight }) {
        Hand old, hand;
        hand.tools.sheet.gridX = 16;
        // Rolling left brings to x what was one column to its right, so the old place is x + 1/16
        // for each roll.
        const float way = direction == ShapeFunction::rollLeft ? 1.0f / 16.0f : -1.0f / 16.0f;
        // Sixteen rolls by a sixteenth are one full turn, after which the curve must be back where
        // it started.
        for (int i = 1; i <= 16; ++i) {
            hand.tools.apply(direction, { .shift = true });
            // The ramp has 3 points, and the place where the cycle is cut needs some more. If each
            // roll left its cut behind, the count would keep growing.
            EXPECT_LE(hand.pointCount(), 6u) << "points add up";
            for (float x = 0.0043f; x < 1.0f; x += 0.0171f) {
                const float place = x + way * static_cast<float>(i);
                // Taking off the floor wraps the place into the cycle, also below zero: -0.05
                // becomes 0.95.
                EXPECT_NEAR(hand.value(x), old.value(place - std::floor(place)), 0.002f) << i << " at " << x;
            }
        }
    }
}

TEST(ShapeFunctions, ShuffleStepsWithoutBendingThem) {
    Hand hand;
    KELO_SHAPE_Store steps;
    // Builds six flat steps with levels from 0.1 to 0.85, each joined to the one before by a
    // segment without width. If shuffling lost such a jump, a step would become a slope.
    for (int i = 0; i < 6; ++i) {
        const float x = static_cast<float>(i) / 6.0f, y = 0.1f + 0.15f * static_cast<float>(i);
        if (i > 0) steps.push_segment({ x, y - 0.15f, 0.5f, 0.5f, x, y });
        steps.push_segment({ x, y, 0.5f, 0.5f, static_cast<float>(i + 1) / 6.0f, y });
    }
    hand.tools.load(steps);
    hand.tools.apply(ShapeFunction::randomOrder, {});
    std::vector<float> levels;
    for (int i = 0; i < 6; ++i) {
        const float x = static_cast<float>(i) / 6.0f;
        // Both places lie in the same step, which is about 0.167 wide, so a difference means that
        // it was bent.
        EXPECT_NEAR(hand.value(x + 0.01f), hand.value(x + 0.15f), 1e-5f) << "step " << i;
        levels.push_back(hand.value(x + 0.08f));
    }
    // Any order will do, but each level must be found exactly once.
    EXPECT_THAT(levels,
                testing::UnorderedPointwise(FloatNear(1e-5f), std::vector{ 0.1f, 0.25f, 0.4f, 0.55f, 0.7f, 0.85f }));
}

TEST(History, KeepsOnlyWhatHasChanged) {
    Hand hand;
    CurveSheet& sheet = hand.tools.sheet;
    hand.drag(0.5f, 0.8f, 0.5f, 0.3f);
    // Leaves one step to redo. The three edits that follow change nothing, so they may not store a
    // step, which would throw the redo away.
    hand.tools.undo();
    hand.click(0.8f, 0.1f);                         // nothing there
    hand.click(0.0f, 0.2f);                         // can't be erased
    hand.tools.apply(ShapeFunction::simplify, {});  // nothing to simplify
    hand.tools.redo();
    EXPECT_NEAR(hand.value(0.5f), 0.3f, 1e-4f) << "REDO is still there";

    hand.tools.setMode(PencilMode::block);
    KELO_SHAPE_Store crowded;
    // A zigzag of 1500 segments between 0 and 1, in which no neighbours could be merged into one
    // line. Pasted into half of the cycle, it would come on top of the roughly 750 segments
    // outside the block.
    for (int i = 0; i < 1500; ++i)
        crowded.push_segment({ static_cast<float>(i) / 1500.0f, static_cast<float>(i % 2), 0.5f, 0.5f,
                               static_cast<float>(i + 1) / 1500.0f, static_cast<float>((i + 1) % 2) });
    hand.tools.load(crowded);
    const KELO_SHAPE old = sheet.editedShape;
    hand.selectBlock(0.0f, 0.5f);
    hand.tools.paste(crowded);
    EXPECT_TRUE(sheet.wasRefused) << "a file could not hold it";
    // A refused paste must leave the curve whole, not half replaced.
    EXPECT_TRUE(isSameCurve(old, sheet.editedShape));
}

TEST(Zoom, StaysInsideTheCycle) {
    CurveZoom zoom;
    // Turning the wheel starts a glide. This runs it in steps of 16 ms until `step` reports that
    // nothing moves any more, and only then can the view be checked.
    const auto settle = [&] {
        while (zoom.step(0.016f)) {
        }
    };
    zoom.turn({ .notch = 1, .x = 0.99f });
    settle();
    EXPECT_FALSE(zoom.isZoomed()) << "up zooms out";
    // The view shrinks to a width of 0.1. Around 0.99 it would reach past the end of the cycle, so
    // it is pushed back to 0.9 to 1.
    zoom.turn({ .notch = -1, .x = 0.99f });
    settle();
    EXPECT_NEAR(zoom.viewStart, 0.9f, 1e-5f);
    EXPECT_EQ(zoom.viewEnd, 1.0f);

    zoom.grabThumb();
    zoom.dragThumb(0.5f);
    EXPECT_EQ(zoom.viewEnd, 1.0f) << "at the right end already";
    // Far more than there is room for: the view stops at 0 and keeps its width of 0.1.
    zoom.dragThumb(-2.0f);
    EXPECT_EQ(zoom.viewStart, 0.0f);
    EXPECT_NEAR(zoom.viewEnd, 0.1f, 1e-5f);

    // The place is the middle of the view from 0 to 0.1, so it has to stay the middle while the
    // width changes.
    zoom.grabPlace(0.05f);
    // Such a long drag runs into the limit, here a width of 0.01. The opposite way stops at 0.75,
    // short of the whole cycle.
    zoom.dragPlace(0.5f, 10.0f);
    EXPECT_NEAR(zoom.viewWidth(), 0.01f, 1e-5f);
    EXPECT_NEAR((zoom.viewStart + zoom.viewEnd) * 0.5f, 0.05f, 1e-4f) << "the place stays under the mouse";
    zoom.dragPlace(0.5f, -10.0f);
    EXPECT_NEAR(zoom.viewWidth(), 0.75f, 1e-5f);
    // Leaving glides back to the whole cycle, so it too has to settle first.
    zoom.leave(false);
    settle();
    EXPECT_FALSE(zoom.isZoomed());
}

}  // namespace
}  // namespace tovex
