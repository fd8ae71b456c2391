/*
 * Keeps the curve in two forms, the cleaned one that tools change and the one with repeated points
 * for engine and history, and translates between them. beginEdit remembers both, tools then change
 * editedShape, and endEdit compares it with what was remembered: it records one step, does
 * nothing, or puts the old curve back. undo and redo close an open edit first and bring their
 * result in through load, so that the remembered state matches the curve again.
 */
#include "gui/shape_editor/drawing/curve_sheet.h"

#include <algorithm>
#include <cmath>

namespace tovex {

void SnapLines::addGrid(int steps, float through) {
    // 16 steps through 0.3 have a phase of 0.05: the lines run from 0.05 to 0.9875, and the one at
    // 1.05 is dropped.
    const float step = 1.0f / static_cast<float>(steps), phase = std::fmod(through, step);
    constexpr float onGrid = 0.0001f;
    // Rounding can put a place on the grid just below a full step instead of at 0, so both ends
    // are tested.
    const bool isShifted = phase >= onGrid && step - phase >= onGrid;
    for (int i = 0; i <= steps; ++i) {
        const float x = i == steps ? 1.0f : static_cast<float>(i) * step;
        if (!isShifted)
            add(x);
        else if (x + phase < 1.0f)
            add(x + phase);
    }
}

float SnapLines::nearest(float x) const noexcept {
    const auto found = std::min_element(lines.begin(), lines.end(),
                                        [x](float a, float b) { return std::abs(a - x) < std::abs(b - x); });
    return found == lines.end() ? x : *found;
}

// Sorts a copy, because nearest prefers the line added first when two are equally far. A grid
// added twice counts once.
int SnapLines::count() const {
    std::vector<float> sorted = lines;
    std::sort(sorted.begin(), sorted.end());
    return static_cast<int>(std::unique(sorted.begin(), sorted.end()) - sorted.begin());
}

KELO_SHAPE drawableFrom(const KELO_SHAPE_Store& stored) {
    KELO_SHAPE shape;
    stored.update_to_SHAPE(&shape);
    if (shape.segments.empty()) shape.push_segment(KELO_SHAPE_SEGMENT());
    shape.Repare_in_case_lot_of_point_mess(false);
    return shape;
}

KELO_SHAPE cutOut(KELO_SHAPE shape, CurveRange range, fast_Bezier* curves) {
    // The curve is cut at both places first, and the places that Chop_Segment returns are the ones
    // used from then on.
    range.from = shape.Chop_Segment(range.from, curves);
    range.to = shape.Chop_Segment(range.to, curves);
    bool ok = false;
    KELO_SHAPE part = partOf(shape, range.from, range.to, ok);
    if (!ok) part.segments.clear();
    return part;
}

void CurveSheet::load(KELO_SHAPE shape) {
    storedBefore = std::move(shape);
    before = storedBefore;
    before.finishEdit();
    editedShape = before;
}

KELO_SHAPE CurveSheet::stored() const {
    if (isSameCurve(editedShape, before)) return storedBefore;
    KELO_SHAPE shape = editedShape;
    shape.repeatPointsLike(storedBefore);
    // Repeats stay at their places, where FLIP and ROLL put other points. If their number changes although no point has
    // come or gone, a point has left its place, and takes them along.
    const bool hasSamePoints = editedShape.segments.size() == before.segments.size();
    if (hasSamePoints && shape.segments.size() != storedBefore.segments.size()) {
        shape = editedShape;
        shape.repeatPointsLike(storedBefore, before);
    }
    // If the repeated points push the curve over the limit, it is returned without them.
    return shape.segments.size() <= std::max(mostEditedSegments, storedBefore.segments.size()) ? shape : editedShape;
}

void CurveSheet::beginEdit() {
    if (editing) endEdit();
    // Must come before the next line: stored() compares editedShape with before, and would
    // otherwise take every curve for an unchanged one.
    storedBefore = stored();
    before = editedShape;
    blockBefore = block;
    editing = true;
}

void CurveSheet::endEdit() {
    // The flag is cleared in any case, so a second call does nothing.
    if (!std::exchange(editing, false) || isSameCurve(before, editedShape)) return;
    if (editedShape.segments.size() > std::max(mostEditedSegments, before.segments.size())) {
        editedShape = before;
        shapeChanged = wasRefused = true;  // a drag may have shown more already
        return;
    }
    // The history gets the state before the edit, which is what undo has to bring back.
    strokes->AddPrevValue({ place, storedBefore, blockBefore });
    undoPointStored = true;
}

void CurveSheet::undo() {
    step(false);
}

void CurveSheet::redo() {
    step(true);
}

void CurveSheet::step(bool isForward) {
    endEdit();
    DrawnShape drawn{ place, stored(), block };
    if (!(isForward ? strokes->redo(drawn) : strokes->undo(drawn))) {
        wasRefused = true;
        return;
    }
    // Copied before load replaces it, for the comparison outside the block below.
    const KELO_SHAPE last = editedShape;
    load(std::move(drawn.curve));
    if (blockMode() && !drawn.block.isEmpty())
        block = drawn.block;  // moved or stretched together with the curve
    else if (!isSameOutsideBlock(last))
        block = {};
    selectBlock();
    highlight({ 0.0f, 1.0f });
    shapeChanged = true;
}

bool CurveSheet::isSameOutsideBlock(const KELO_SHAPE& other) {
    constexpr int places = 128;
    constexpr float sameLevel = 0.001f;
    for (int i = 0; i < places; ++i) {
        // Samples the middle of 128 equal parts. A block from 0.25 to 0.5 leaves out 32 of them,
        // and the other 96 must agree.
        const float x = (static_cast<float>(i) + 0.5f) / static_cast<float>(places);
        if (x > block.from && x < block.to) continue;
        const auto levelIn = [&](const KELO_SHAPE& shape) { return shape.get_value_at_X_Position(x, &curves); };
        if (std::abs(levelIn(editedShape) - levelIn(other)) > sameLevel) return false;
    }
    return true;
}

void CurveSheet::selectRange(const CurveRange& range, bool withHandles) {
    // A range that reaches the last point includes it, although the right edge of an area is excluded otherwise.
    const float end = range.to >= 1.0f ? 1.0002f : range.to;
    // From -0.01 up to 1.01, so that points exactly on level 0 or 1 are inside.
    editedShape.Selection_Point_Select({ range.from, -0.01f, end - range.from, 1.02f }, withHandles, false);
}

void CurveSheet::selectBlock() {
    if (block.isEmpty()) return editedShape.clearSelection();
    selectRange(block, false);
    // A jump on an edge begins with the end of what lies to its left. Pulling the block must not bend the neighbours.
    const auto isAt = [](float x, float edge) { return std::abs(x - edge) < samePlace; };
    bool isAfterJump = false;
    for (KELO_SHAPE_SEGMENT& s : editedShape.segments) {
        const bool isJump = s.width < samePlace;
        // With a jump from 0.2 to 0.8 on the left edge, the point at 0.2 is released and the one
        // at 0.8 stays. Without a jump the point belongs to the left neighbour, too, and is
        // released, except at the start of the cycle.
        if (isAt(s.x1, block.from) && (isJump || (!isAfterJump && s.x1 > samePlace))) s.selected_p1 = false;
        // On the right edge the start of a jump is the block's own end, which selectRange has left
        // out.
        if (isJump && isAt(s.x1, block.to) && !isAfterJump) s.selected_p1 = true;
        isAfterJump = isJump;
    }
}

void CurveSheet::highlight(const CurveRange& range) noexcept {
    const auto isInside = [&](float x) { return x >= range.from && x <= range.to ? 1.0f : 0.0f; };
    for (KELO_SHAPE_SEGMENT& s : editedShape.segments) {
        s.highlight1 = isInside(s.x1);
        s.highlight2 = isInside(s.x2);
    }
}

SnapLines CurveSheet::selectLines() const {
    SnapLines lines;
    // Starts at 1 because the grid already supplies 0 and 1.
    for (std::size_t i = 1; i < editedShape.segments.size(); ++i) lines.add(editedShape.segments[i].x1);
    lines.addGrid(gridX);
    // Grids through both edges allow a selection that is whole steps away from the block, even if
    // the block is off the grid.
    if (!block.isEmpty())
        for (float edge : { block.from, block.to }) lines.addGrid(gridX, edge);
    return lines;
}

}  // namespace tovex
