/*
 * Turns a mouse stroke into changes of the sheet's shape, one grid column at a time. A press opens
 * the edit, drags and the release pass through PENCIL_Draw to drawColumn, and the release closes
 * the edit again. If an envelope pencil is pressed on a handle, the stroke bends that handle
 * instead and keeps its place in pencilCurveA and pencilCurveB, which later stamps use.
 */
#include "gui/shape_editor/drawing/pencils.h"

#include "engine/dsp/toolbox/numeric.h"

#include <algorithm>
#include <cmath>

namespace tovex {

// The clamp keeps x = 1 in the last column: with gridX 16, x = 0.3 gives column 4, so 0.25 to
// 0.3125, and x = 1 gives column 15 instead of 16.
CurveRange Pencils::columnAt(float x) const noexcept {
    const auto steps = static_cast<float>(sheet.gridX);
    const float column = std::clamp(std::floor(x * steps), 0.0f, steps - 1.0f);
    return { column / steps, (column + 1.0f) / steps };
}

float Pencils::levelAt(float v) const noexcept {
    if (!sheet.snapOn) return clamp01(1.0f - v);
    // Half a step more than the grid has, so that both the top and the bottom are as easy to reach as the lines.
    const auto steps = static_cast<float>(sheet.gridY);
    // With gridY 4, v = 0.1 gives level 1, and v = 0.95 gives floor(4.275) = 4, so level 0. With
    // plain steps the bottom would be reached only at v = 1.
    return 1.0f - std::clamp(std::floor(v * (steps + 0.5f)), 0.0f, steps) / steps;
}

void Pencils::hover(const CurvePointer& at, CurveHover& found) const {
    found.helpZone = HelpZone::draw;
    // Over a handle a press will bend rather than draw, so no column is marked and the cursor
    // stays as the caller has set it.
    if (isEnvelope() && found.hit.kind == ShapeHit::control) return;
    found.cursor = CurveHover::Cursor::pencil;
    found.column = columnAt(at.x);
    found.readout.y = levelAt(at.v);
}

void Pencils::press(const CurvePointer& at) {
    sheet.beginEdit();
    sheet.editedShape.clearSelection();
    last = pressedAt = at;
    pencilDrawing = true;
    hasDrawn = false;
    const ShapeHit hit =
        sheet.editedShape.get_X_Y_From_shape({ at.x, at.v }, sheet.scale.hitView(false), &sheet.curves);
    bendsHandle = isEnvelope() && hit.kind == ShapeHit::control;
    if (bendsHandle)
        sheet.editedShape.Drag_Start_XC(hit.index, sheet.scale.shapeWidth(),
                                        static_cast<int>(sheet.scale.areaHeight + 0.5f),
                                        1.0f / sheet.scale.viewWidth());
}

void Pencils::drag(const CurvePointer& to) {
    if (!pencilDrawing) return;
    if (!hasDrawn && !bendsHandle) PENCIL_Draw(pressedAt);  // a quick mouse has already left that column
    hasDrawn = true;
    if (!bendsHandle) return PENCIL_Draw(to);
    ShapeDrag drag;
    drag.dx = (to.x - pressedAt.x) * static_cast<float>(sheet.scale.shapeWidth());
    drag.dy = (to.v - pressedAt.v) * std::floor(sheet.scale.areaHeight + 0.5f);
    if (sheet.snapOn) {
        drag.grid_x = sheet.gridX;
        drag.grid_y = sheet.gridY;
    }
    // The next envelopes get the form that this one has now.
    const ShapePoint handle = sheet.editedShape.Drag(drag);
    const bool isAttack = sheet.editMode == PencilMode::attack;
    // The two pencils share one form as mirror images: an attack handle at (0.3, 0.8) is kept as
    // (0.7, 0.2), and stampStep turns it back.
    pencilCurveA = isAttack ? 1.0f - handle.x : handle.x;
    pencilCurveB = isAttack ? 1.0f - handle.y : handle.y;
    sheet.shapeChanged = true;
}

void Pencils::release(const CurvePointer& at) {
    if (!pencilDrawing) return;
    if (!hasDrawn && !bendsHandle) PENCIL_Draw(at);  // a click
    pencilDrawing = false;
    if (std::exchange(bendsHandle, false)) sheet.editedShape.Drag_End();
    sheet.shapeChanged = true;
    sheet.endEdit();
}

void Pencils::doubleClick(const CurvePointer& at) {
    if (!isEnvelope()) return;
    // The second press may have opened the edit already; release closes it once in either case.
    if (!sheet.isEditing()) sheet.beginEdit();
    if (std::exchange(bendsHandle, false)) sheet.editedShape.Drag_End();
    pencilCurveA = pencilCurveB = 0.5f;
    last = at;
    pencilDrawing = true;
    hasDrawn = false;
    release(at);
}

void Pencils::PENCIL_Draw(const CurvePointer& to) {
    const auto steps = static_cast<float>(sheet.gridX);
    const float way = to.x - last.x, half = 0.5f / steps;
    // If its peak is at the column's start, an envelope belongs to the line nearest to the mouse.
    const bool standsOnLine = isEnvelope() && stamp.alignPeak;
    // Parts shorter than half a column can't skip one, however fast the mouse is: with gridX 16
    // half is 0.03125, so a way of 0.2 gives 6 + 1 = 7 parts.
    const int parts = std::abs(way) <= half ? 1 : static_cast<int>(std::abs(way) / half) + 1;
    CurveRange drawn{ 1.0f, 0.0f };
    for (int i = 1; i <= parts; ++i) {
        const float share = static_cast<float>(i) / static_cast<float>(parts);
        const float x = last.x + share * way, v = last.v + share * (to.v - last.v);
        int column = static_cast<int>(std::floor(x * steps + (standsOnLine ? 0.5f : 0.0f)));
        // The line at the end of the cycle is the one at its start: with gridX 16, x = 0.98 gives
        // floor(16.18) = 16, which wraps to column 0.
        column = std::clamp(column, 0, standsOnLine ? sheet.gridX : sheet.gridX - 1) % sheet.gridX;
        drawColumn(column, x, levelAt(v));
        drawn = { std::min(drawn.from, static_cast<float>(column) / steps),
                  std::max(drawn.to, static_cast<float>(column + 1) / steps) };
    }
    last = to;
    if (!isEnvelope()) joinEqualSteps(drawn);
    sheet.shapeChanged = true;
}

void Pencils::drawColumn(int column, float mouseX, float level) {
    const auto steps = static_cast<float>(sheet.gridX);
    const float from = static_cast<float>(column) / steps, to = static_cast<float>(column + 1) / steps;
    switch (sheet.editMode) {
        case PencilMode::line:
            sheet.editedShape.draw_step_Lin(from, to, mouseX, level, &sheet.curves);
            break;
        case PencilMode::step:
            sheet.editedShape.draw_step_H(from, to, level, &sheet.curves);
            break;
        case PencilMode::decay:
        case PencilMode::attack:
            stampStep(column, level, sheet.editMode == PencilMode::attack);
            break;
        default:
            break;
    }
}

void Pencils::stampStep(int column, float level, bool isAttack) {
    // The rise or the fall takes up the whole column. The other side's handle offsets stay at -1,
    // which Insert_Step takes as none.
    stamp.attack = isAttack ? 1.0f : 0.0f;
    stamp.decay = 1.0f - stamp.attack;
    SHAPE_DRAW_Data::Step step{ .column = column, .columns = sheet.gridX, .level = level };
    if (isAttack) {
        step.attackX = 1.0f - pencilCurveA;
        step.attackY = 1.0f - pencilCurveB;
    } else {
        step.decayX = pencilCurveA;
        step.decayY = pencilCurveB;
    }
    stamp.Insert_Step(step, sheet.editedShape, &sheet.curves);
}

/// Steps of one level become one line, but only where the pencil has just been: other points may be there on purpose.
void Pencils::joinEqualSteps(const CurveRange& drawn) {
    constexpr float equal = 0.00001f;
    auto& segments = sheet.editedShape.segments;
    const auto isFlat = [](const KELO_SHAPE_SEGMENT& s) { return s.width > samePlace && std::abs(s.height) < equal; };
    for (std::size_t i = 1; i < segments.size();) {
        const KELO_SHAPE_SEGMENT &left = segments[i - 1], &right = segments[i];
        const bool isDrawn = right.x1 >= drawn.from - samePlace && right.x1 <= drawn.to + samePlace;
        if (!isDrawn || !isFlat(left) || !isFlat(right) || std::abs(left.y1 - right.y1) >= equal) {
            ++i;
            continue;
        }
        // The index stays, so the joined segment is compared with its new neighbour next. Don't
        // use left and right after the removal, which changes the vector they refer to.
        sheet.editedShape.remove_point_X1(static_cast<int>(i));
        segments[i - 1].cx = segments[i - 1].cy = 0.5f;
    }
}

}  // namespace tovex
