// The curve under a real mouse: JUCE makes its events and counts its clicks.
#include "gui/shape_editor/drawing/curve_view.h"
#include "tests/support/system_mouse.h"
#include "tests/support/window_rig.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

// The curve of each test, unless it draws another, rises from 0.2 to 0.8 at the middle and falls
// to 0.4. Both lines are straight, so levels between the points can be worked out: at x 0.25 it is
// 0.2 + 0.5 * 0.6 = 0.5.
struct CurveView : testing::Test {
    CurveView() {
        SG generator;
        generator.settings.SG_MODE = SgMode::lfo;
        view.followGenerator(generator);
        view.setActive(true);
        draw({ { 0.0f, 0.2f, 0.5f, 0.5f, 0.5f, 0.8f }, { 0.5f, 0.8f, 0.5f, 0.5f, 1.0f, 0.4f } });
    }
    void draw(std::vector<KELO_SHAPE_SEGMENT_Store> segments) {
        KELO_SHAPE_Store shape;
        shape.segments = std::move(segments);
        view.tools.load(shape);
    }
    // Maps a point of the curve to a pixel for the whole cycle, 0 to 1, so places hold only while
    // the view isn't zoomed.
    juce::Point<float> place(float x, float level) const {
        return CurveArea(view.getWidth(), view.getHeight(), 0.0f, 1.0f).at(x, level);
    }
    // Neighbouring segments share a point, so there is one point more than there are segments.
    std::size_t pointCount() const { return view.tools.sheet.editedShape.segments.size() + 1; }
    // Each segment answers for its first point, and the last one also for the end. Counting both
    // points of each would count the shared ones twice. The shape mustn't be empty, because of
    // back().
    auto selectedCount() const {
        const auto& segments = view.tools.sheet.editedShape.segments;
        return std::ranges::count(segments, true, &KELO_SHAPE_SEGMENT::selected_p1) + segments.back().selected_p2;
    }

    test::WindowRig rig;
    KELO_SG_EDITOR_CURVE_GL view{ rig.context };
    // Refers into the view, so it has to be declared after it.
    CurveSheet& sheet = view.tools.sheet;
    test::SystemMouse mouse{ view, 1000, 500 };
};

TEST_F(CurveView, DoubleClicksDoWhatTheHelpPromises) {
    // At x 0.25 the curve is at 0.5, so 0.95 is far from it. The other place is exactly the point
    // that both segments share.
    const auto nothing = place(0.25f, 0.95f), middle = place(0.5f, 0.8f);
    mouse.click(nothing, 2);
    EXPECT_EQ(selectedCount(), 3) << "all points";
    // The pause keeps the next click from being counted together with the last two.
    mouse.rest();
    mouse.click(middle, 2);
    // All three points are still selected from the first double click. Erasing them spares the
    // ends, which leaves 2.
    EXPECT_EQ(pointCount(), 2u) << "a selected point takes all others along, but for the ends";

    const bool wasLinked = sheet.editedShape.linked;
    mouse.rest();
    mouse.click(place(0.0f, sheet.editedShape.segments.front().y1), 2);
    EXPECT_NE(sheet.editedShape.linked, wasLinked) << "both ends go together";

    draw({ { 0.0f, 0.2f, 0.3f, 0.7f, 1.0f, 0.8f } });
    mouse.rest();
    // The handle sits at the fractions cx and cy of its segment: x is 0.3, and the level is 0.2 +
    // 0.7 * 0.6 = 0.62.
    mouse.click(place(0.3f, 0.62f), 2);
    EXPECT_EQ(sheet.editedShape.segments[0].cx, 0.5f) << "a straight line again";

    view.tools.setMode(PencilMode::block);
    mouse.rest();
    mouse.click(nothing, 2);
    EXPECT_EQ(sheet.block, (CurveRange{ 0.0f, 1.0f }));
    // The start is set by hand, and the double click just above the top of the curve, at 1.02, has
    // to bring it back to 0.
    sheet.editedShape.start = 0.25f;
    mouse.rest();
    mouse.click(place(0.25f, 1.02f), 2);
    EXPECT_EQ(sheet.editedShape.start, 0.0f);

    view.tools.setMode(PencilMode::decay);
    view.tools.pencils.pencilCurveA = 0.2f;
    mouse.rest();
    mouse.click(nothing, 2);
    EXPECT_EQ(view.tools.pencils.pencilCurveA, 0.5f) << "straight sides";

    // Runs the zoom to its end without frames. The strip that the next double click needs is at
    // the lower edge, 8 pixels up.
    view.zoom.arm(0.4f, 0.5f, false);
    while (view.zoom.step(0.1f)) {
    }
    view.resized();
    mouse.rest();
    mouse.click({ 500.0f, static_cast<float>(view.getHeight()) - 8.0f }, 2);
    EXPECT_FALSE(view.zoom.zoomOn);
}

TEST_F(CurveView, ASecondClickLeavesWhatTheFirstHasMade) {
    // The line is hit exactly: 0.2 + 0.3 * 0.6 = 0.38. The first click adds a point there, and the
    // second must not erase it again, so 3 points become 4.
    const auto line = place(0.15f, 0.38f), middle = place(0.5f, 0.8f);
    mouse.click(line, 2);
    EXPECT_EQ(pointCount(), 4u);
    mouse.rest();
    mouse.click(line);
    EXPECT_EQ(pointCount(), 3u);

    // A level curve: once the middle point is erased, the line still runs under the mouse. The
    // second click would find it there and add a point again.
    draw({ { 0.0f, 0.8f, 0.5f, 0.5f, 0.5f, 0.8f }, { 0.5f, 0.8f, 0.5f, 0.5f, 1.0f, 0.8f } });
    mouse.rest();
    mouse.click(middle, 2);
    EXPECT_EQ(pointCount(), 2u) << "erased, and not added again";
    mouse.rest();
    mouse.click(middle);
    EXPECT_EQ(pointCount(), 3u) << "but later it is";
}

TEST_F(CurveView, LeavesThePointsThatItHasntTouched) {
    // The middle segment climbs from 0.5 to 0.6 within 0.003 of the cycle. The press at 0.68 is
    // right above it in x, but 0.08 over its upper point.
    draw({ { 0.0f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f },
           { 0.5f, 0.5f, 0.5f, 0.5f, 0.503f, 0.6f },
           { 0.503f, 0.6f, 0.5f, 0.5f, 1.0f, 0.6f } });
    const KELO_SHAPE before = sheet.editedShape;
    mouse.drag({ place(0.5015f, 0.68f), place(0.6f, 0.8f), place(0.7f, 0.9f) });
    EXPECT_TRUE(isSameCurve(before, sheet.editedShape)) << "above a steep line there is nothing to catch";

    // A square whose last segment is a jump at x 1, so a corner and the end share that x.
    draw({ { 0.0f, 0.0f, 0.5f, 0.5f, 0.5f, 0.0f },
           { 0.5f, 0.0f, 0.5f, 0.5f, 0.5f, 1.0f },
           { 0.5f, 1.0f, 0.5f, 0.5f, 1.0f, 1.0f },
           { 1.0f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } });
    mouse.rest();
    // Takes the end from 0 up to the corner at 1, so that the next click meets both at one place.
    mouse.drag({ place(1.0f, 0.0f), place(1.0f, 0.5f), place(1.0f, 1.0f) });
    mouse.rest();
    mouse.click(place(1.0f, 1.0f));
    EXPECT_EQ(sheet.editedShape.get_value_at_X_Position(0.51f, &sheet.curves), 1.0f) << "the end can't be erased";
    mouse.rest();
    // The mouse goes left to 0.8 as well, but just its level may count for the end.
    mouse.drag({ place(1.0f, 1.0f), place(0.9f, 0.7f), place(0.8f, 0.4f) });
    EXPECT_NEAR(sheet.editedShape.segments.back().y2, 0.4f, 0.01f) << "but it moves up and down";
    EXPECT_EQ(sheet.editedShape.segments[2].y1, 1.0f) << "by itself";

    // A needle at 0.5: its two feet are separate points at the same place, 0. Dragging there must
    // move one of them and leave the other.
    draw({ { 0.0f, 0.5f, 0.5f, 0.5f, 0.5f, 0.0f },
           { 0.5f, 0.0f, 0.5f, 0.5f, 0.5f, 1.0f },
           { 0.5f, 1.0f, 0.5f, 0.5f, 0.5f, 0.0f },
           { 0.5f, 0.0f, 0.5f, 0.5f, 1.0f, 0.5f } });
    mouse.rest();
    mouse.drag({ place(0.5f, 0.0f), place(0.4f, 0.2f), place(0.3f, 0.25f) });
    EXPECT_EQ(sheet.editedShape.segments[3].y1, 0.0f) << "the other foot of a peak";
}

TEST_F(CurveView, DoesntZoomWhileAPointIsHeld) {
    view.zoom.arm(0.45f, 0.55f, false);
    mouse.moveTo(place(0.5f, 0.8f));
    mouse.press();
    // The zoom is armed already, and a frame would carry it on if no button were down. The second
    // frame, after the release, shows that it was merely waiting.
    view.frame(0.05f);
    EXPECT_EQ(view.zoom.viewWidth(), 1.0f) << "it would slip away from the mouse";
    mouse.release();
    view.frame(0.05f);
    EXPECT_LT(view.zoom.viewWidth(), 1.0f);
}

TEST_F(CurveView, ADragIsNoHalfOfADoubleClick) {
    view.tools.setMode(PencilMode::block);
    const auto from = place(0.25f, 0.3f);
    mouse.drag({ from, place(0.4f, 0.3f), place(0.5f, 0.3f) });
    ASSERT_EQ(sheet.block, (CurveRange{ 0.25f, 0.5f }));
    // No pause before this click, on purpose: it comes right after the drag and at the place where
    // that began, which is what a double click looks like.
    mouse.click(from);
    EXPECT_TRUE(sheet.block.isEmpty()) << "one click gives the block up, two take the whole cycle";
}

TEST_F(CurveView, TheMouseTellsSelectingFromMoving) {
    const auto cursorOfDrag = [&](juce::Point<float> from, juce::Point<float> to) {
        mouse.moveTo(from);
        mouse.press();
        mouse.dragTo(to);
        // Asked before the release, while the drag still decides the cursor.
        const juce::MouseCursor cursor = view.getMouseCursor();
        mouse.release();
        return cursor;
    };
    EXPECT_TRUE(cursorOfDrag(place(0.25f, 0.95f), place(0.4f, 0.7f)) == juce::MouseCursor::CrosshairCursor);
    // This press is on the line, which is at 0.5 here, while the one before was in empty space
    // above it.
    EXPECT_TRUE(cursorOfDrag(place(0.25f, 0.5f), place(0.3f, 0.4f)) == juce::MouseCursor::NormalCursor)
        << "the press has put a point on the curve, and holds it";
}

TEST_F(CurveView, TellsAtWhichStepABlockWouldBegin) {
    view.tools.setMode(PencilMode::block);
    // The numbers fit 16 columns: 0.255 is at column 4.08, so a block would begin at 4. The drag
    // ends at 0.62, or column 9.92, and from 4 to 10 it is 6 long.
    mouse.moveTo(place(0.255f, 0.3f));
    EXPECT_EQ(view.stepsToShow(), 4.0f);
    mouse.press();
    EXPECT_EQ(view.stepsToShow(), 4.0f) << "until there is a length to show";
    mouse.dragTo(place(0.62f, 0.3f));
    EXPECT_EQ(view.stepsToShow(), 6.0f);
    mouse.release();
}

TEST_F(CurveView, APencilWritesTheStepUnderAClick) {
    // The attack comes last, because the check after the loop works on what it has drawn.
    for (const int pencil : { PencilMode::line, PencilMode::step, PencilMode::decay, PencilMode::attack }) {
        // Starts from a flat zero line each time, so the highest level can come from nothing but
        // this pencil.
        draw({ { 0.0f, 0.0f, 0.5f, 0.5f, 1.0f, 0.0f } });
        view.tools.setMode(pencil);
        mouse.rest();
        mouse.click(place(0.51f, 0.7f));
        float highest = 0.0f;
        for (const auto& s : sheet.editedShape.segments) highest = std::max({ highest, s.y1, s.y2 });
        EXPECT_NEAR(highest, 0.7f, 0.01f) << pencil;
    }
    const auto& drawn = sheet.editedShape.segments;  // the attack: up to a jump
    // Skips jumps, which have next to no width, and flat parts, which have no height. What remains
    // is a sloping side.
    const auto side = std::ranges::find_if(drawn, [](const auto& s) { return s.width > 0.01f && s.height != 0.0f; });
    ASSERT_NE(side, drawn.end());
    const KELO_SHAPE before = sheet.editedShape;
    mouse.rest();
    // Half the width and half the height is where the handle of a straight side sits.
    mouse.click(place(side->x1 + 0.5f * side->width, side->y1 + 0.5f * side->height));
    EXPECT_TRUE(isSameCurve(before, sheet.editedShape)) << "on a handle it writes nothing";
}

TEST_F(CurveView, UndoAndRedoSelectTheBlockInWhichSomethingHasChanged) {
    constexpr CurveRange block{ 0.25f, 0.5f };
    view.tools.setMode(PencilMode::block);
    mouse.drag({ place(0.25f, 0.3f), place(0.4f, 0.3f), place(0.5f, 0.3f) });
    // Without a change inside the block there would be nothing for undo to take back.
    view.tools.apply(ShapeFunction::flipVertical, {});
    view.tools.undo();
    EXPECT_EQ(sheet.block, block);
    mouse.rest();
    // The press is inside the block and the mouse goes 0.25 to the right, so 0.25 to 0.5 becomes
    // 0.5 to 0.75. Undo has to bring back the block of before the move, and redo the one after it.
    mouse.drag({ place(0.375f, 0.12f), place(0.5f, 0.12f), place(0.625f, 0.12f) });
    ASSERT_EQ(sheet.block, (CurveRange{ 0.5f, 0.75f })) << "it is moved";
    view.tools.undo();
    EXPECT_EQ(sheet.block, block);
    view.tools.redo();
    EXPECT_EQ(sheet.block, (CurveRange{ 0.5f, 0.75f }));
}

TEST_F(CurveView, TheLineOfTheZoomStripGoesWithTheStrip) {
    const juce::Point<float> strip(700.0f, static_cast<float>(view.getHeight()) - 8.0f);
    const auto hasLine = [&] {  // above the curve, where nothing else is yellow
        // Looks at a pixel in the column of the mouse, x 700, but near the top, far from the strip
        // itself.
        return view.createComponentSnapshot(view.getLocalBounds()).getPixelAt(700, 5).getBrightness() > 0.5f;
    };
    view.zoom.arm(0.4f, 0.5f, false);
    view.frame(1.0f);
    mouse.moveTo(strip);
    EXPECT_TRUE(hasLine());
    // The double click zooms out again. The strip goes during the frame that follows, and no mouse
    // event comes to tell the line.
    mouse.click(strip, 2);
    view.frame(1.0f);
    EXPECT_FALSE(hasLine()) << "though the mouse hasn't moved";
}

TEST_F(CurveView, TheFirstNotchZooms) {
    mouse.moveTo(place(0.5f, 0.5f));
    // One event has to be enough, with no frame after it to help.
    mouse.wheel(-0.195f);
    EXPECT_TRUE(view.zoom.zoomOn);
}

}  // namespace
}  // namespace tovex
