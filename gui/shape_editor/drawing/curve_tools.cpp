/*
 * Passes the mouse's gestures to the tool of the present mode and does what concerns the shape as
 * a whole: loading, undo, copy, paste and replacing. Much depends on whether a press is open:
 * drags, double-clicks and releases without one are dropped, and a mode chosen meanwhile waits
 * until release() has closed the edit. Whatever changes the shape by another way than the mouse
 * ends the gesture first, since the tool would otherwise go on with points that have been
 * replaced.
 */
#include "gui/shape_editor/drawing/curve_tools.h"

#include "engine/dsp/toolbox/numeric.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <iterator>

namespace tovex {
namespace {

// Indexed by HelpZone, so both lists must keep the same order: setStart = 20 has to find Set START
// as the 21st entry.
constexpr struct {
    const char *title, *hint;
} helpTexts[] = {
    { "DRAG Point(s)", "(click to erase)" },
    { "DRAG Selection", "(dbl.click to erase)" },
    { "SHIFT for GRID SNAP", "(Shake to un-SNAP)" },
    { "DRAG to DRAW", "(click and drag)" },
    { "ADD Point", "(click to add point)" },
    { "SELECT Points", "(click and drag)" },
    { "DRAG Cage Point", "(dbl.click to reset)" },
    { "SELECT Block", "(dbl.click to Select all)" },
    { "GLOBAL MOVE", "(click and drag)" },
    { "Drag to select MODE", "" },
    { "VERTICAL MODE", "(Left/Right for ANGLE)" },
    { "HORIZONTAL MOVE", "(click and drag)" },
    { "MOVE block", "(SHIFT=UNSNAP)" },
    { "COPY block", "(SHIFT=UNSNAP)" },
    { "RESELECT Left", "(SHIFT=UNSNAP)" },
    { "REPEAT Left", "(SHIFT=UNSNAP)" },
    { "EXPAND Left", "(SHIFT=UNSNAP)" },
    { "RESELECT Right", "(SHIFT=UNSNAP)" },
    { "REPEAT Right", "(SHIFT=UNSNAP)" },
    { "EXPAND Right", "(SHIFT=UNSNAP)" },
    { "Set START", "(dbl.click=Reset, RIGHTCLICK=Menu)" },
    { "CREATE WAVLOOM", "Start new WAVLOOM shape" },
    { "RECALL WAVLOOM", "Recall last WAVLOOM" },
    { "MOUSEWHEEL ZOOM", "Mousewheel to Zoom" },
};

}  // namespace

juce::String helpOfZone(int zone) {
    // HelpZone::none is -1 and has to end here, before it can index the table.
    if (zone < 0 || zone >= static_cast<int>(std::size(helpTexts))) return {};
    return juce::translate(helpTexts[zone].title) + "\n" + juce::translate(helpTexts[zone].hint);
}

void CurveTools::load(const KELO_SHAPE_Store& shape) {
    // Must come first: the release still belongs to the old shape.
    endGesture();
    sheet.load(drawableFrom(shape));
    // The selection is stored in the segments, so a new shape needs the block selected again.
    if (sheet.blockMode()) sheet.selectBlock();
}

// The curve is searched here, before the tool is asked, so a tool finds hit, readout and
// isOnSelected already filled in.
CurveHover CurveTools::hover(const CurvePointer& at) {
    CurveHover found;
    found.readout = { clamp01(at.x), clamp01(at.level()) };
    const auto& segments = sheet.editedShape.segments;
    found.hit =
        sheet.editedShape.get_X_Y_From_shape({ at.x, at.v }, sheet.scale.hitView(sheet.blockMode()), &sheet.curves);
    const bool isPoint = found.hit.kind == ShapeHit::start || found.hit.kind == ShapeHit::end;
    if (isPoint) found.readout = found.hit.point;
    // The index names the segment that a point starts. The last point starts none, so it is looked
    // up as the second point of the last segment.
    found.isOnSelected =
        isPoint && (found.hit.kind == ShapeHit::end ? segments.back().selected_p2
                                                    : segments[static_cast<std::size_t>(found.hit.index)].selected_p1);
    tool->hover(at, found);
    return found;
}

// A press that is still open is finished first. Drawing may move what the remembered block was
// chosen for, so that block is dropped.
void CurveTools::press(const CurvePointer& at) {
    endGesture();
    last = at;
    pressed = true;
    leftBlock = {};
    tool->press(at);
}

void CurveTools::drag(const CurvePointer& to) {
    if (!pressed) return;
    // Kept for endGesture(), which has no place of its own to release at.
    last = to;
    tool->drag(to);
}

void CurveTools::release(const CurvePointer& at) {
    if (!std::exchange(pressed, false)) return;
    tool->release(at);
    sheet.endEdit();
    functions.functionRepeatLevel = -1;  // SMOOTH starts again after the curve has been edited
    // Comes after endEdit(): the tool that took the press also gets the release, and its edit is
    // closed before another tool takes over.
    if (const auto choice = std::exchange(chosen, {})) takeMode(choice->mode, choice->selectsAll);
}

void CurveTools::doubleClick(const CurvePointer& at) {
    if (!pressed) return;
    tool->doubleClick(at);
}

void CurveTools::endGesture() {
    if (pressed) release(last);
}

void CurveTools::setMode(int mode, bool selectsAll) {
    if (pressed)
        chosen = { mode, selectsAll };
    else
        takeMode(mode, selectsAll);
}

void CurveTools::takeMode(int mode, bool selectsAll) {
    if (mode == sheet.editMode || mode < PencilMode::point || mode > PencilMode::block) return;
    KELO_SHAPE& shape = sheet.editedShape;
    if (sheet.blockMode()) leftBlock = sheet.block;
    sheet.block = {};
    if (mode == PencilMode::block) {
        // Starts reversed so that the first selected point sets both ends. Points at 0.25 and 0.6
        // give 0.25 to 0.6; a single point gives equal ends and none leaves 1 to 0, and neither of
        // these counts as a block.
        CurveRange selected{ 1.0f, 0.0f };
        const auto include = [&](bool isSelected, float x) {
            if (isSelected) selected = { std::min(selected.from, x), std::max(selected.to, x) };
        };
        for (const KELO_SHAPE_SEGMENT& s : shape.segments) {
            include(s.selected_p1, s.x1);
            include(s.selected_p2, s.x2);
        }
        // The block from the last visit comes first, then the span of the selected points, then
        // the whole cycle if the caller wants it.
        if (!leftBlock.isEmpty())
            sheet.block = leftBlock;
        else if (selected.from < selected.to)
            sheet.block = selected;
        else if (selectsAll)
            sheet.block = { 0.0f, 1.0f };
    }
    sheet.editMode = mode;
    tool = &toolOf(mode);
    // The point editor keeps the selection it finds; the pencils begin without one.
    if (sheet.blockMode())
        sheet.selectBlock();
    else if (mode != PencilMode::point)
        shape.clearSelection();
}

CurveTool& CurveTools::toolOf(int mode) noexcept {
    if (mode == PencilMode::point) return points;
    if (mode == PencilMode::block) return blocks;
    return pencils;
}

void CurveTools::apply(ShapeFunction function, const ShapeFunctions::Context& context) {
    endGesture();
    functions.apply(function, context);
}

void CurveTools::undo() {
    endGesture();
    sheet.undo();
}

void CurveTools::redo() {
    endGesture();
    sheet.redo();
}

CurveRange CurveTools::copyRange() const noexcept {
    return sheet.blockMode() && !sheet.block.isEmpty() ? sheet.block : CurveRange{ 0.0f, 1.0f };
}

KELO_SHAPE_Store CurveTools::copy() {
    const KELO_SHAPE part = cutOut(sheet.editedShape, copyRange(), &sheet.curves);
    return KELO_SHAPE_Store(&part);
}

void CurveTools::paste(const KELO_SHAPE_Store& shape) {
    KELO_SHAPE pasted;
    shape.update_to_SHAPE(&pasted);
    if (pasted.segments.empty()) return;
    // Before beginEdit(), because the release calls endEdit() and would close this edit too early.
    // It may also change the mode, and with it the range that copyRange() gives below.
    endGesture();
    sheet.beginEdit();
    const CurveRange range = copyRange();
    sheet.editedShape.replaceRange(pasted, range.from, range.to, &sheet.curves);
    if (sheet.blockMode()) sheet.selectBlock();
    sheet.highlight(range);
    sheet.shapeChanged = true;
    sheet.endEdit();
}

void CurveTools::replace(const KELO_SHAPE_Store& shape) {
    endGesture();
    const KELO_SHAPE shown = sheet.editedShape;
    // Place, shape and block are taken before load() overwrites them. They enter the history only
    // if the curve really differs.
    DrawnShape old{ sheet.place, sheet.stored(), sheet.block };
    load(shape);
    if (!isSameCurve(shown, sheet.editedShape)) sheet.strokes->AddPrevValue(std::move(old));
    sheet.highlight({ 0.0f, 1.0f });
}

}  // namespace tovex
