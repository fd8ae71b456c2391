/*
 * Turns mouse gestures into changes of a selected stretch of the cycle. A press picks the zone and
 * stores what the gesture starts from: the block, its content and the lines to snap to. Moving,
 * stretching and repeating then rebuild their result from the shape before the edit at every step,
 * so dragging back undoes them, while pulled points and the start marker change the edited shape
 * directly. Release and double-click end the gesture by clearing the zone, and without a zone drag
 * and release do nothing.
 */
#include "gui/shape_editor/drawing/block_editor.h"

#include "engine/dsp/toolbox/numeric.h"
#include "gui/shape_editor/drawing/curve_functions.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

// Up to 3 pixels of movement still count as a click. A selection needs more than 7 pixels sideways
// before it first changes.
constexpr float tremblingPixels = 3.0f, selectingPixels = 7.0f;
// A selection below the first width becomes empty, which also keeps repeatBlock from dividing by a
// width near zero. The second is the least that stretching leaves of a block.
constexpr float narrowestBlock = 0.001f, narrowestStretch = 0.01f;

/// The shape `count` times in a row, squeezed into 0..1.
KELO_SHAPE repeated(const KELO_SHAPE& shape, int count) {
    KELO_SHAPE row;
    // The extra place in each copy is for the vertical piece that joins it to the one before.
    row.segments.reserve((shape.segments.size() + 1) * static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i)
        for (const KELO_SHAPE_SEGMENT& s : shape.segments) {
            // With four copies, x = 0.5 in the second one (i = 1) lands at (1 + 0.5) / 4 = 0.375.
            const auto placed = [&](float x) { return (static_cast<float>(i) + x) / static_cast<float>(count); };
            const float x = placed(s.x1);
            // Neighbours must share their end points, so a vertical piece bridges any difference
            // in level.
            if (!row.segments.empty() && row.segments.back().y2 != s.y1)
                row.push_segment(KELO_SHAPE_SEGMENT({ x, row.segments.back().y2, 0.5f, 0.5f, x, s.y1 }));
            row.push_segment(KELO_SHAPE_SEGMENT({ x, s.y1, s.cx, s.cy, placed(s.x2), s.y2 }));
        }
    return row;
}

}  // namespace

// Here v runs from 0 at the top of the curve to 1 at its bottom, and the start marker sits above
// it at negative v. The edges are tested before the inside, so they win where both would match.
BlockZone BlockEditor::zoneAt(const CurvePointer& at) const noexcept {
    using enum BlockZone;
    const float x = at.x, v = at.v, viewWidth = sheet.scale.viewWidth();
    if (v < 0.0f) {
        const float unit = 0.00918f * viewWidth, start = sheet.editedShape.start;
        // A negative start is shown one cycle later: -0.25 stands at 0.75.
        const float marker = start < 0.0f ? start + 1.0f : start;
        return v >= -0.5f && x >= marker - 2.2f * unit && x < marker + 1.8f * unit ? startMarker : outside;
    }
    if (v > 1.0f || x < 0.0f || x > 1.0f) return outside;
    const CurveRange& block = sheet.block;
    if (block.isEmpty()) return select;

    // The edges can also be grabbed from outside the block, from further out when it is narrow.
    const float corner = 0.04f * viewWidth, edge = 0.03f * viewWidth;
    // In a view of width 1, a block 0.5..0.55 has its edges grabbed around 0.48 and 0.57, each
    // with a reach of 0.03. That leaves 0.51..0.54 for the zones inside. Without the shift the two
    // reaches would overlap and cover the whole block.
    const float shift = block.width() < viewWidth / 14.0f ? 0.02f * viewWidth : 0.0f;
    const auto isNear = [](float a, float b, float reach) { return std::abs(a - b) < reach; };
    // The corner handles are centred beside the block. In a view of width 1 they reach from 0.07
    // outside the edge to 0.01 inside it.
    if (v < 0.1f || v > 0.9f) {
        if (isNear(x, block.from - edge, corner)) return v < 0.1f ? repeatLeft : expandLeft;
        if (isNear(x, block.to + edge, corner)) return v < 0.1f ? repeatRight : expandRight;
    } else {
        if (isNear(x, block.from - shift, edge)) return selectLeft;
        if (isNear(x, block.to + shift, edge)) return selectRight;
    }
    // A block that fills the cycle has nowhere to move, so its inside starts a new selection. Its
    // edges have been tested already and can still be dragged.
    const bool isAll = block == CurveRange{ 0.0f, 1.0f };
    if (isAll || x <= block.from || x >= block.to) return select;
    if (isNear(v, 0.125f, 0.1f)) return copy;
    if (isNear(v, 0.875f, 0.1f)) return move;
    return isNear(v, 0.5f, 0.1f) ? middle : select;
}

/// A point on an edge reaches into the handles beside the block. There the handles win, since their icons are visible.
BlockZone BlockEditor::zoneWithPoints(const CurvePointer& at, bool isOnSelected) const noexcept {
    using enum BlockZone;
    const BlockZone found = zoneAt(at);
    const bool isBeside = at.x < sheet.block.from || at.x > sheet.block.to;
    const bool isHandle = found == repeatLeft || found == repeatRight || found == expandLeft || found == expandRight;
    // In a view of width 1, at v = 0.05, a selected point 0.01 left of the block yields to
    // repeatLeft, but one 0.005 inside it wins.
    return !isOnSelected || found == startMarker || (isHandle && isBeside) ? found : BlockZone::selectedPoints;
}

void BlockEditor::hover(const CurvePointer& at, CurveHover& found) const {
    using Cursor = CurveHover::Cursor;
    found.zone = zoneWithPoints(at, found.isOnSelected);
    if (found.zone == BlockZone::selectedPoints) {
        found.cursor = Cursor::hand;
        found.helpZone = HelpZone::globalMove;
        return;
    }
    // The caller has set this from the points alone. It is cleared here because another zone has
    // won.
    found.isOnSelected = false;
    switch (found.zone) {
        case BlockZone::select:
        case BlockZone::middle:
            found.cursor = Cursor::text;
            found.helpZone = HelpZone::selectBlock;
            // Shift turns snapping off, so only without it does the readout show the nearest line.
            if (!at.shift) found.readout.x = sheet.selectLines().nearest(at.x);
            break;
        case BlockZone::move:
        case BlockZone::copy:
            found.cursor = Cursor::grip;
            found.helpZone = found.zone == BlockZone::move ? HelpZone::moveBlock : HelpZone::copyBlock;
            break;
        case BlockZone::startMarker:
            found.cursor = Cursor::hand;
            found.helpZone = HelpZone::setStart;
            break;
        case BlockZone::outside:
            break;
        default:
            found.cursor = Cursor::leftRight;
            // The help text is found by offset, so the zones from selectLeft on must stand in the
            // same order in both enumerations.
            found.helpZone =
                HelpZone::selectLeft + static_cast<int>(found.zone) - static_cast<int>(BlockZone::selectLeft);
    }
}

int BlockEditor::helpWhileDragging() const noexcept {
    const auto pulled = pulledAxis();
    if (!pulled) return HelpZone::none;
    return *pulled == Axis::undecided    ? HelpZone::selectAxis
           : *pulled == Axis::horizontal ? HelpZone::horizontal
                                         : HelpZone::vertical;
}

SnapLines BlockEditor::blockLines() const {
    SnapLines found;
    const float width = pressedBlock.width();
    const auto addInside = [&](float x) {
        if (x > 0.0f && x < 1.0f) found.add(x);
    };
    const auto& segments = sheet.editedShape.segments;
    // The first segment is left out, since it has no inner point at its start.
    for (std::size_t i = 1; i < segments.size(); ++i) {
        found.add(segments[i].x1);
        addInside(segments[i].x1 - width);  // there the block's end lies on the point
    }
    found.addGrid(sheet.gridX);
    // This second grid counts from the block itself, so a block that lies off the grid can still
    // move by whole steps.
    found.addGrid(sheet.gridX, pressedBlock.from);
    // The loops below advance by the width. With a width near zero they would add a huge number of
    // lines or never end.
    if (width < narrowestBlock) return found;
    // Lines at whole block widths let copies be laid end to end. A block 0.5..0.75 gets 0.25 on
    // its left, then 0.5 and 0.75.
    for (float x = pressedBlock.from - width; x > 0.0f; x -= width) found.add(x);
    for (float x = pressedBlock.from; x < 1.0f; x += width) found.add(x);
    return found;
}

void BlockEditor::press(const CurvePointer& at) {
    using enum BlockZone;
    hasMoved = false;
    pressedAt = at;
    pressedBlock = sheet.block;
    axis = Axis::undecided;
    shownTilt = 0.0f;

    const KELO_SHAPE& shape = sheet.editedShape;
    const ShapeHit hit = shape.get_X_Y_From_shape({ at.x, at.v }, sheet.scale.hitView(true), &sheet.curves);
    const bool isOnSelected =
        (hit.kind == ShapeHit::start && shape.segments[static_cast<std::size_t>(hit.index)].selected_p1) ||
        (hit.kind == ShapeHit::end && shape.segments.back().selected_p2);
    zone = zoneWithPoints(at, isOnSelected);
    pullsPoints = *zone == BlockZone::selectedPoints;
    if (pullsPoints) {
        sheet.beginEdit();
        points.grab(hit, at);
        return;
    }
    switch (*zone) {
        case move:
        case copy:
        case repeatLeft:
        case repeatRight:
        case expandLeft:
        case expandRight:
            // The content is cut out once, at the press. The drags paste this copy, so it doesn't
            // degrade from step to step.
            content = cutOut(shape, pressedBlock, &sheet.curves);
            // With nothing to paste, the gesture becomes a plain selection, and no edit is begun.
            if (content.segments.empty()) {
                zone = select;
                lines = sheet.selectLines();
                return;
            }
            sheet.beginEdit();
            lines = blockLines();
            // Repeating compares each new edge with this one, so a drag that hasn't left the
            // block's edge changes nothing.
            lastEdge = *zone == repeatLeft ? pressedBlock.from : pressedBlock.to;
            return;
        case startMarker:
            sheet.beginEdit();
            startAtPress = shape.start;
            lines = sheet.selectLines();
            return;
        default:
            lines = sheet.selectLines();
            // Whole steps count from the start of the block, since that is the line under the mouse.
            if (*zone != selectLeft && *zone != selectRight) lines.addGrid(sheet.gridX, clamp01(snapped(at.x, at)));
    }
}

void BlockEditor::drag(const CurvePointer& to) {
    using enum BlockZone;
    // Once the threshold has been passed, hasMoved stays set. The mouse can then return to where
    // it was pressed, and the gesture still follows it.
    if (!zone || (!hasMoved && std::hypot(to.pixelsX, to.pixelsY) <= tremblingPixels)) return;
    hasMoved = true;
    if (pullsPoints) return pullPoints(to);
    switch (*zone) {
        case move:
        case copy:
            return moveBlock(to);
        case expandLeft:
        case expandRight:
            return expandBlock(to);
        case repeatLeft:
        case repeatRight:
            return repeatBlock(to);
        case startMarker:
            return moveStart(to);
        default:
            return dragSelection(to);
    }
}

bool BlockEditor::take(KELO_SHAPE&& shape, const CurveRange& block) {
    // A shape that was already above the limit may still be edited as long as it doesn't grow. On
    // refusal the sheet keeps the last accepted step.
    if (shape.segments.size() > std::max(mostEditedSegments, sheet.beforeEdit().segments.size())) {
        sheet.wasRefused = true;
        return false;
    }
    sheet.editedShape = std::move(shape);
    sheet.block = block;
    sheet.selectBlock();
    sheet.shapeChanged = true;
    return true;
}

void BlockEditor::moveBlock(const CurvePointer& to) {
    const float width = pressedBlock.width();
    // A block 0.2..0.5 dragged by 0.6 would start at 0.8. It is held at 0.7, so that its end stays
    // at 1.
    const float from = std::clamp(snapped(pressedBlock.from + to.x - pressedAt.x, to), 0.0f, 1.0f - width);
    KELO_SHAPE shape = sheet.beforeEdit();
    // An unmoved block takes its old end as it was. Adding the width again could round
    // differently, and the comparison below would see a change.
    const CurveRange block{ from, from == pressedBlock.from ? pressedBlock.to : std::min(1.0f, from + width) };
    if (block != pressedBlock) {
        // The old place is cleared before the content is pasted. In the other order, an
        // overlapping block would lose part of what was just pasted.
        if (*zone == BlockZone::move) shape.draw_step_H(pressedBlock.from, pressedBlock.to, 0.0f, &sheet.curves);
        shape.replaceRange(content, block.from, block.to, &sheet.curves);
    }
    take(std::move(shape), block);
}

void BlockEditor::expandBlock(const CurvePointer& to) {
    CurveRange block = pressedBlock;
    const float way = to.x - pressedAt.x;
    if (*zone == BlockZone::expandLeft)
        block.from = std::clamp(snapped(block.from + way, to), 0.0f, std::max(0.0f, block.to - narrowestStretch));
    else
        block.to = std::clamp(snapped(block.to + way, to), std::min(1.0f, block.from + narrowestStretch), 1.0f);
    KELO_SHAPE shape = sheet.beforeEdit();
    if (block != pressedBlock) {
        // A shrunken block no longer covers its old place, so that is cleared first. A grown one
        // overwrites all of it.
        if (block.width() < pressedBlock.width())
            shape.draw_step_H(pressedBlock.from, pressedBlock.to, 0.0f, &sheet.curves);
        shape.replaceRange(content, block.from, block.to, &sheet.curves);
    }
    take(std::move(shape), block);
}

void BlockEditor::repeatBlock(const CurvePointer& to) {
    const bool isLeft = *zone == BlockZone::repeatLeft;
    const float way = to.x - pressedAt.x, width = pressedBlock.width();
    // The edge only moves outward from the block. Dragged back to the block's own edge, the length
    // is 0 and the shape from before the edit returns.
    const float edge = isLeft ? std::clamp(snapped(pressedBlock.from + way, to), 0.0f, pressedBlock.from)
                              : std::clamp(snapped(pressedBlock.to + way, to), pressedBlock.to, 1.0f);
    if (edge == lastEdge) return;

    KELO_SHAPE shape = sheet.beforeEdit();
    const CurveRange block = isLeft ? CurveRange{ edge, pressedBlock.to } : CurveRange{ pressedBlock.from, edge };
    const float length = block.width() - width;
    if (length > 0.0f) {
        // A block 0.2..0.3 dragged right to 0.55 has 0.25 to fill, which takes three copies, and
        // the share kept is 0.25 / 0.3, about 0.83. The small subtraction stops a rounding error
        // from adding a copy when the length is a whole number of widths.
        const int count = std::max(1, static_cast<int>(std::ceil(length / width - 0.0001f)));
        // Checked before the row is built, so that a narrow block dragged far can't create a huge
        // one. The stricter limit in take then applies to the finished shape.
        if (static_cast<std::size_t>(count) * content.segments.size() > 2 * mostEditedSegments) {
            sheet.wasRefused = true;
            return;
        }
        // The last repetition is cut off at the edge that is being dragged.
        const float share = std::min(1.0f, length / (width * static_cast<float>(count)));
        const KELO_SHAPE row = repeated(content, count);
        // To the left the end of the row is kept, to the right its beginning, so that a whole copy
        // always adjoins the block unless there is room for less than one.
        const KELO_SHAPE filling = share > 0.9999f ? row
                                   : isLeft        ? cutOut(row, { 1.0f - share, 1.0f }, &sheet.curves)
                                                   : cutOut(row, { 0.0f, share }, &sheet.curves);
        shape.replaceRange(filling, isLeft ? edge : pressedBlock.to, isLeft ? pressedBlock.from : edge, &sheet.curves);
    }
    // The ghost also updates lastEdge, so a refused step leaves the last accepted edge in place.
    if (take(std::move(shape), block)) leaveGhost(edge);
}

/// The part of the block that the last step has added or removed.
void BlockEditor::leaveGhost(float edge) {
    const bool isLeft = *zone == BlockZone::repeatLeft;
    const float width = pressedBlock.width();
    // Moves x back by whole widths until it lies in the block. For a block 0.2..0.3 repeated to
    // the right, 0.55 is 2.5 widths out, so three are taken off and it becomes 0.25.
    const auto insideBlock = [&](float x) {
        const float way = isLeft ? pressedBlock.from - x : x - pressedBlock.to;
        const float shift = std::ceil(way / width) * width;
        return isLeft ? x + shift : x - shift;
    };
    const float a = insideBlock(std::exchange(lastEdge, edge)), b = insideBlock(edge);
    repeatGhosts[nextGhost] = { { std::min(a, b), std::max(a, b) }, 1.0f };
    // The ghosts form a ring, in which a new one replaces the oldest.
    nextGhost = (nextGhost + 1) % repeatGhosts.size();
}

void BlockEditor::dragSelection(const CurvePointer& to) {
    // Once the block differs from the pressed one the threshold no longer applies, so the
    // selection can be narrowed again smoothly.
    if (std::abs(to.pixelsX) <= selectingPixels && sheet.block == pressedBlock) return;
    const auto placed = [&](float x) {
        constexpr int fewLines = 5;  // a coarse grid on a shape of a few points
        const auto steps = static_cast<float>(sheet.gridX);
        // With 8 steps, 0.3 becomes floor(2.4 + 0.5) / 8 = 0.25.
        return clamp01(lines.count() < fewLines ? std::floor(x * steps + 0.5f) / steps : snapped(x, to));
    };
    const float moving = placed(to.x);
    CurveRange block;
    if (*zone == BlockZone::selectLeft) {
        // An edge dragged past the opposite one is ignored, and the last valid selection stays.
        if (moving >= pressedBlock.to) return;
        block = { moving, pressedBlock.to };
    } else if (*zone == BlockZone::selectRight) {
        if (moving <= pressedBlock.from) return;
        block = { pressedBlock.from, moving };
    } else {
        const float fixed = placed(pressedAt.x);
        block = { std::min(fixed, moving), std::max(fixed, moving) };
    }
    sheet.block = block.width() < narrowestBlock ? CurveRange{} : block;
    sheet.selectBlock();
}

void BlockEditor::moveStart(const CurvePointer& to) {
    const float start = startAtPress + to.x - pressedAt.x;
    // The lines lie in 0..1, so a negative start is snapped one cycle later and moved back: -0.1
    // is looked up as 0.9, and with the nearest line at 0.875 becomes -0.125.
    const float placed = start >= 0.0f ? snapped(start, to) : snapped(start + 1.0f, to) - 1.0f;
    // Without this, a start that lay between the lines could not be put back exactly.
    const bool isBackAtStart = to.pixelsX == 0.0f;
    sheet.editedShape.start = isBackAtStart ? startAtPress : std::clamp(placed, -1.0f, 1.0f);
    sheet.shapeChanged = true;
}

void BlockEditor::pullPoints(const CurvePointer& to) {
    const float px = std::abs(to.pixelsX), py = std::abs(to.pixelsY);
    const bool isHorizontal = axis == Axis::undecided ? py < px : axis == Axis::horizontal;
    constexpr float decidedPixels = 4.0f;
    // Until one direction leads by more than 4 pixels, each drag follows the larger one. At 6
    // across and 1 down the axis is fixed as horizontal until the next press.
    if (axis == Axis::undecided && std::abs(px - py) > decidedPixels)
        axis = isHorizontal ? Axis::horizontal : Axis::vertical;

    KELO_SHAPE& shape = sheet.editedShape;
    ShapeDrag pull;
    pull.translate = false;
    pull.range_min = pressedBlock.from;
    pull.range_max = pressedBlock.to;
    const auto nearestStep = [](float value, int steps, float fromPress) {
        SnapLines grid;
        grid.addGrid(steps);
        // The value at the press is a line too, so a point that lies off the grid can return to
        // it.
        grid.add(fromPress);
        return grid.nearest(value);
    };
    const auto width = static_cast<float>(sheet.scale.shapeWidth()), height = std::floor(sheet.scale.areaHeight + 0.5f);
    shownTilt = 0.0f;
    if (isHorizontal) {
        float x = shape.anchor_x + to.x - pressedAt.x;
        if (sheet.snapOn) x = nearestStep(x, sheet.gridX, shape.anchor_x);
        // The way is measured from the press, not from the last drag, and so is the vertical one
        // below.
        pull.dx = (x - shape.anchor_x) * width;
    } else {
        float y = shape.anchor_y - (to.v - pressedAt.v);
        if (sheet.snapOn) y = nearestStep(y, sheet.gridY, shape.anchor_y);
        pull.dy = (shape.anchor_y - y) * height;
        // Dragging far to the side tilts the points around the one under the mouse, slowly at first.
        constexpr float gain = 13.0f, dead = 230.5f;
        // Tilting begins beyond 230.5 / 13, about 18 pixels. At 50 pixels q is 650, and 419.5 of
        // it counts. In an area 839 wide the slope is -0.5, and squaring it with its sign kept
        // gives a tilt of -0.25 at view width 1.
        const float q = gain * to.pixelsX, beyond = std::max(0.0f, std::abs(q) - dead);
        const float slope = -std::copysign(beyond, q) / sheet.scale.areaWidth;
        pull.tilt = slope * std::abs(slope) / sheet.scale.viewWidth();
        // The shown tilt fades to 0 as the real one approaches 0.2 either way.
        shownTilt = -71.0f * to.pixelsX / sheet.scale.areaWidth * clamp01(1.0f - std::abs(5.0f * pull.tilt));
    }
    shape.Drag(pull);
    sheet.shapeChanged = true;
}

void BlockEditor::release(const CurvePointer& at) {
    if (!zone) return;
    const bool isClick = !hasMoved;
    if (pullsPoints) points.release(at);
    // Selecting begins no edit, yet it ends here as well, so endEdit has to accept that.
    sheet.endEdit();
    if (isClick && !pullsPoints && *zone != BlockZone::startMarker) {
        // A click deselects the block, but keeps it in lastBlock, from which a double-click can
        // tell what was selected.
        lastBlock = std::exchange(sheet.block, {});
    }
    sheet.selectBlock();
    zone.reset();
    pullsPoints = false;
}

void BlockEditor::doubleClick(const CurvePointer& at) {
    // With the zone still set, that release would count as a click and take away the selection
    // made below.
    const std::optional<BlockZone> pressedZone = std::exchange(zone, {});  // the release belongs to the double-click
    if (pressedZone == BlockZone::startMarker) return resetStart(false);
    if (std::exchange(pullsPoints, false)) {
        points.doubleClick(at);
        sheet.selectBlock();
        return;
    }
    sheet.endEdit();
    constexpr CurveRange all{ 0.0f, 1.0f };
    sheet.block = lastBlock == all ? CurveRange{} : all;  // the first click has deselected the old block
    lastBlock = {};
    sheet.selectBlock();
}

void BlockEditor::resetStart(bool withCurve) {
    KELO_SHAPE& shape = sheet.editedShape;
    // A double-click on the marker arrives with the edit from its press still open, while other
    // callers may have none.
    if (!sheet.isEditing()) sheet.beginEdit();
    // The curve has to roll before the start is cleared, since the start says how far. A start of
    // 0.25 rolls it left by a quarter, which brings the point under the marker to 0.
    if (withCurve) rollShape(shape, -shape.start, &sheet.curves);
    shape.start = 0.0f;
    sheet.shapeChanged = true;
    sheet.endEdit();
    sheet.selectBlock();
}

std::optional<BlockZone> BlockEditor::gesture() const noexcept {
    return hasMoved && !pullsPoints ? zone : std::nullopt;
}

std::optional<BlockEditor::Axis> BlockEditor::pulledAxis() const noexcept {
    return pullsPoints && hasMoved ? std::optional(axis) : std::nullopt;
}

float BlockEditor::wayInSteps() const noexcept {
    if (!gesture() || *zone == BlockZone::startMarker) return 0.0f;
    const bool isMoved = *zone == BlockZone::move || *zone == BlockZone::copy;
    // For a moved block the sign gives the direction: from 0.5 to 0.25 with 8 steps is -2. In the
    // other gestures this is the width of the block as it now stands.
    const float way = isMoved ? sheet.block.from - pressedBlock.from : sheet.block.width();
    return way * static_cast<float>(sheet.gridX);
}

}  // namespace tovex
