/*
 * Edits the points and handles of the sheet's shape with the mouse. A press either finds something
 * and hands it to grab, which starts the shape's own drag, or finds nothing and arms the rubber
 * band; drag and release then follow the path that dragging and bandArmed select. An edit that
 * press begins is ended by release, or by doubleClick, which clears both flags so that the release
 * after it does nothing more. hasErased carries over from one click to the next.
 */
#include "gui/shape_editor/drawing/point_editor.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr float tremblingPixels = 3.0f;  // a press that moves less is a click
constexpr float bandPixels = 7.0f, stickyPixels = 8.0f;

// Both distances are turned into pixels first, so the limit is a circle on the screen at whatever
// zoom.
bool isClose(const CurvePointer& a, const CurvePointer& b, const CurveScale& scale) noexcept {
    return std::hypot((a.x - b.x) / scale.pixel(), (a.v - b.v) * scale.areaHeight) <= tremblingPixels;
}

}  // namespace

// The clock starts at the press and the positions start at 0, so move expects x to be counted from
// the press.
void ShakeDetector::begin(double timeMs) noexcept {
    *this = {};
    reversalMs = timeMs;
}

bool ShakeDetector::move(float x, double timeMs) noexcept {
    constexpr double quickestTwiceMs = 2000.0, longestWayMs = 139.0;
    constexpr float leastSpeed = 0.5f;  // pixels per millisecond
    const float step = x - std::exchange(lastX, x);
    // A step of 0 must not reach lastStep, or a turn after a purely vertical move would go
    // unnoticed.
    if (step == 0.0f) return false;
    bool hasToggled = false;
    if (step * lastStep < 0.0f) {
        const double way = std::max(1.0, timeMs - reversalMs);
        // Measured from the last turn to here: 60 pixels in 100 ms are 0.6 per ms and count, 60 in
        // 130 ms are 0.46 and don't.
        const bool isQuick = way <= longestWayMs && std::abs(x - reversalX) / static_cast<float>(way) > leastSpeed;
        // One shake can have several turns; the pause of two seconds keeps the next ones from
        // undoing the first.
        if (isQuick && (toggledMs == 0.0 || timeMs - toggledMs > quickestTwiceMs)) {
            sticky = !sticky;
            toggledMs = timeMs;
            hasToggled = true;
        }
        reversalMs = timeMs;
        reversalX = x;
    }
    lastStep = step;
    return hasToggled;
}

void PointEditor::press(const CurvePointer& at) {
    // Must be worked out before the lines below overwrite hasErased and lastPress.
    const bool belongsToErase = hasErased && at.isSecondClick && isClose(at, lastPress, sheet.scale);
    hasErased = belongsToErase;
    lastPress = at;
    hasMoved = hasInserted = dragging = bandArmed = bandVisible = false;
    pressed = {};
    if (belongsToErase) return;  // the second click of a double-click would put the point back

    KELO_SHAPE& shape = sheet.editedShape;
    pressed = shape.get_X_Y_From_shape({ at.x, at.v }, sheet.scale.hitView(false), &sheet.curves);
    if (pressed.kind == ShapeHit::nothing) {
        bandArmed = true;
        selectedBefore = shape.segments;
        return;
    }
    sheet.beginEdit();
    if (pressed.kind == ShapeHit::curve) {
        shape.insert_point_in_segment(pressed.index, pressed.point.x, pressed.point.y, true);
        // The new point starts the segment after the one that was split, hence index + 1. From
        // here on it is dragged like an old one, and hasInserted keeps release from erasing it as
        // a click.
        pressed = { ShapeHit::start, pressed.index + 1, pressed.point };
        hasInserted = sheet.shapeChanged = true;
    }
    grab(pressed, at);
}

// Whoever calls this must have begun the edit, since release ends it. hasInserted isn't touched,
// because press may have just set it.
void PointEditor::grab(const ShapeHit& hit, const CurvePointer& at) {
    pressed = hit;
    lastPress = at;
    hasMoved = hasErased = false;
    dragging = true;
    shake.begin(at.timeMs);
    const int width = sheet.scale.shapeWidth(), height = static_cast<int>(sheet.scale.areaHeight + 0.5f);
    if (hit.kind == ShapeHit::start) sheet.editedShape.Drag_Start_X1(hit.index, width, height);
    if (hit.kind == ShapeHit::end) sheet.editedShape.Drag_Start_X2(width, height);
    if (hit.kind == ShapeHit::control)
        sheet.editedShape.Drag_Start_XC(hit.index, width, height, 1.0f / sheet.scale.viewWidth());
}

void PointEditor::drag(const CurvePointer& to) {
    // Once the limit has been passed, hasMoved stays set, so the point can also be brought back
    // close to its start.
    if (!hasMoved && std::hypot(to.pixelsX, to.pixelsY) <= tremblingPixels) return;
    hasMoved = true;
    if (!dragging) {
        if (bandArmed) selectInBand(to);
        return;
    }
    KELO_SHAPE& shape = sheet.editedShape;
    if (shake.move(to.pixelsX, to.timeMs))
        for (KELO_SHAPE_SEGMENT& s : shape.segments) s.highlight1 = s.highlight2 = 3.0f;  // lasts three times as long

    ShapeDrag drag;
    drag.dx = (to.x - lastPress.x) * static_cast<float>(sheet.scale.shapeWidth());
    drag.dy = (to.v - lastPress.v) * std::floor(sheet.scale.areaHeight + 0.5f);
    if (pressed.kind != ShapeHit::control && shake.isSticky()) {
        const auto selected = std::ranges::count(shape.segments, true, &KELO_SHAPE_SEGMENT::selected_p1) +
                              (shape.segments.back().selected_p2 ? 1 : 0);
        // While sticky, 5 pixels sideways and 20 up change only the level. With several points
        // selected, small vertical moves are held too, so that a group can slide sideways without
        // changing its levels.
        if (std::abs(to.pixelsX) < stickyPixels) drag.dx = 0.0f;
        if (std::abs(to.pixelsY) < stickyPixels && selected > 1) drag.dy = 0.0f;
    }
    const bool isBackAtStart = to.pixelsX == 0.0f && to.pixelsY == 0.0f;  // then the old curve is wanted, not the grid
    if (sheet.snapOn && !isBackAtStart) {
        drag.grid_x = sheet.gridX;
        drag.grid_y = sheet.gridY;
    }
    shape.Drag(drag);
    sheet.shapeChanged = true;
}

void PointEditor::selectInBand(const CurvePointer& to) {
    if (!bandVisible && std::abs(to.pixelsX) <= bandPixels) return;
    bandVisible = true;
    rubberBand = { std::min(to.x, lastPress.x), std::min(to.v, lastPress.v), std::max(to.x, lastPress.x),
                   std::max(to.v, lastPress.v) };
    auto& segments = sheet.editedShape.segments;
    // The selection is built anew at each move, so points that the band has left again are
    // dropped.
    sheet.editedShape.clearSelection();
    if (to.shift)
        for (std::size_t i = 0; i < std::min(segments.size(), selectedBefore.size()); ++i) {
            segments[i].selected_p1 = selectedBefore[i].selected_p1;
            segments[i].selected_control = selectedBefore[i].selected_control;
            segments[i].selected_p2 = selectedBefore[i].selected_p2;
        }
    const auto& [x1, v1, x2, v2] = rubberBand;
    sheet.editedShape.Selection_Point_Select({ x1, v1, x2 - x1, v2 - v1 }, true, true);
}

void PointEditor::release(const CurvePointer&) {
    KELO_SHAPE& shape = sheet.editedShape;
    if (std::exchange(dragging, false)) {
        const auto index = static_cast<std::size_t>(std::max(0, pressed.index));
        const bool isClick = !hasMoved && pressed.kind == ShapeHit::start && !hasInserted;
        // Index 0 is spared, as the curve needs its start, and so is a selected point.
        if (isClick && index > 0 && index < shape.segments.size() && !shape.segments[index].selected_p1) {
            shape.remove_point_X1(pressed.index);
            hasErased = true;
        }
        shape.Drag_End();
        sheet.shapeChanged = true;
        sheet.endEdit();
    } else if (bandArmed && !hasMoved) {
        shape.clearSelection();
    }
    bandArmed = bandVisible = false;
}

void PointEditor::doubleClick(const CurvePointer& at) {
    if (std::exchange(hasErased, false)) return;  // the first click has erased a point, and that was all
    KELO_SHAPE& shape = sheet.editedShape;
    if (!sheet.isEditing()) sheet.beginEdit();
    const ShapeHit hit = shape.get_X_Y_From_shape({ at.x, at.v }, sheet.scale.hitView(false), &sheet.curves);
    const auto index = static_cast<std::size_t>(std::max(0, hit.index));
    if (hit.kind == ShapeHit::nothing) {
        // Slightly larger than the whole area, so that points exactly at 1 lie inside.
        shape.Selection_Point_Select({ 0.0f, 0.0f, 1.0002f, 1.0002f }, true, false);
    } else if (hit.kind == ShapeHit::start) {
        shape.link_unlink(hit.index, true);
        if (index > 0 && shape.segments[index].selected_p1) {
            // Backwards, because a removal shifts the indices behind it; those still to be checked
            // stay valid.
            for (int i = static_cast<int>(shape.segments.size()) - 1; i > 0; --i)
                if (shape.segments[static_cast<std::size_t>(i)].selected_p1) shape.remove_point_X1(i);
            shape.clearSelection();
        }
    } else if (hit.kind == ShapeHit::end) {
        shape.link_unlink(hit.index, false);
    } else if (hit.kind == ShapeHit::control) {
        for (KELO_SHAPE_SEGMENT& s : shape.segments)
            if (&s == &shape.segments[index] || s.selected_control) s.cx = s.cy = 0.5f;
    }
    // The release that follows belongs to the double-click: it must not erase what the first click has created.
    dragging = bandArmed = false;
    shape.Drag_End();
    sheet.shapeChanged = true;
    sheet.endEdit();
}

void PointEditor::hover(const CurvePointer&, CurveHover& found) const {
    const auto kind = found.hit.kind;
    found.cursor = kind == ShapeHit::curve ? CurveHover::Cursor::cross : CurveHover::Cursor::arrow;
    found.helpZone = kind == ShapeHit::nothing   ? HelpZone::selectPoints
                     : kind == ShapeHit::curve   ? HelpZone::addPoint
                     : kind == ShapeHit::control ? HelpZone::dragHandle
                     : found.isOnSelected        ? HelpZone::dragSelection
                                                 : HelpZone::dragPoints;
}

// For a handle this is the start of its segment. The index is clamped because the shape may have
// fewer segments now than at the press.
ShapePoint PointEditor::anchor() const noexcept {
    const auto& segments = sheet.editedShape.segments;
    if (segments.empty()) return {};
    if (pressed.kind == ShapeHit::end) return { segments.back().x2, segments.back().y2 };
    const auto index = static_cast<std::size_t>(std::clamp(pressed.index, 0, static_cast<int>(segments.size()) - 1));
    return { segments[index].x1, segments[index].y1 };
}

}  // namespace tovex
