/*
 * Shows the curve and turns mouse events into work for the drawing tools or for the zoom. A press
 * is sorted by spotAt(), and what it took stays in held until the release, so drags go to the same
 * receiver wherever the mouse is. Pixels become places on the curve in pointerAt(), the tools
 * change the sheet, and afterEdit() redraws and reports the edit. Whoever changes the zoom, the
 * size or the buttons must call layOut(), since the tools measure with the scale it sets.
 * Everything that fades or glides advances in frame().
 */
#include "gui/shape_editor/drawing/curve_view.h"

#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_looks.h"
#include "gui/window/editor_command.h"
#include "gui/window/on_screen.h"
#include "gui/window/popup_menu.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

/// A pencil that draws at its tip.
juce::MouseCursor makePencil() {
    // Drawn in 24 units on 48 pixels, so the cursor stays sharp on screens with double density.
    constexpr int size = 24, sharpness = 2;
    juce::Image image(juce::Image::ARGB, size * sharpness, size * sharpness, true);
    juce::Graphics g(image);
    g.addTransform(juce::AffineTransform::scale(sharpness));
    juce::Path body;
    body.startNewSubPath(2.0f, 22.0f);
    for (const auto& [x, y] : { std::pair{ 4.0f, 15.0f }, { 17.0f, 2.0f }, { 22.0f, 7.0f }, { 9.0f, 20.0f } })
        body.lineTo(x, y);
    body.closeSubPath();
    g.setColour(juce::Colours::white);
    g.fillPath(body);
    g.setColour(juce::Colours::black);
    g.strokePath(body, juce::PathStrokeType(1.4f));
    g.drawLine(4.0f, 15.0f, 9.0f, 20.0f, 1.0f);
    g.drawLine(14.0f, 5.0f, 19.0f, 10.0f, 1.0f);
    // The hot spot is the first point of the path, the pencil's tip.
    return { juce::ScaledImage(image, sharpness), { 2, 22 } };
}

// The pencil is passed in because it is drawn once, in the constructor, and not for each change of
// cursor.
juce::MouseCursor cursorFor(CurveHover::Cursor cursor, const juce::MouseCursor& pencil) {
    using Wanted = CurveHover::Cursor;
    switch (cursor) {
        case Wanted::cross:
            return juce::MouseCursor::CrosshairCursor;
        case Wanted::pencil:
            return pencil;
        case Wanted::text:
            return juce::MouseCursor::IBeamCursor;
        case Wanted::hand:
            return juce::MouseCursor::PointingHandCursor;
        case Wanted::grip:
            return juce::MouseCursor::DraggingHandCursor;
        case Wanted::leftRight:
            return juce::MouseCursor::LeftRightResizeCursor;
        default:
            return juce::MouseCursor::NormalCursor;
    }
}

/// Small targets also react to the two pixels around them.
bool isOn(const juce::Rectangle<float>& target, juce::Point<float> place) noexcept {
    return target.expanded(2.0f).contains(place);
}

}  // namespace

KELO_SG_EDITOR_CURVE_GL::KELO_SG_EDITOR_CURVE_GL(EditorContext& window) : context(window), pencil(makePencil()) {
    // JUCE then skips whatever lies behind, so painting has to fill the whole area.
    setOpaque(true);
    // In the order of the Glow values, which index glows and lit alike. Where the rise is 0, the
    // glow is set to full by hand and then falls.
    constexpr std::pair<float, float> speeds[glowCount] = {
        // rise and fall per second
        { 0.0f, 1.7f }, { 0.0f, 2.5f }, { 6.3f, 4.9f }, { 4.9f, 4.9f }, { 2.9f, 2.9f }, { 4.9f, 4.9f },
        { 5.5f, 5.5f }, { 0.0f, 4.9f }, { 8.9f, 4.9f }, { 8.9f, 4.9f }, { 6.3f, 4.9f }, { 6.3f, 4.9f },
        { 6.3f, 4.9f }, { 6.3f, 4.9f }, { 6.3f, 4.9f }, { 6.3f, 4.9f }, { 9.9f, 9.9f }, { 7.3f, 7.3f },
    };
    for (std::size_t i = 0; i < glows.size(); ++i) {
        glows[i].rise = speeds[i].first;
        glows[i].fall = speeds[i].second;
    }
    // Gives the view a curve to show and search before the first shape arrives.
    tools.load(KELO_SHAPE_Store::diagonal());
}

// --- From the editor's window

void KELO_SG_EDITOR_CURVE_GL::followGenerator(const SG& generator) {
    // Takes over what the view needs to know of the generator. The kind of shape and the recall
    // level must be set before layOut(), which decides by them which grid buttons exist.
    const SG_Settings& settings = generator.settings;
    const juce::String label = juce::String::fromUTF8(generator.looks->SG_FINAL_LABEL);
    palette = paletteOf(generator);
    shapeKind = settings.SG_MODE;
    isUnison = label.containsIgnoreCase(":ISUNISON:");
    isDyna = label.containsIgnoreCase(":ISDYNA:");
    rate = settings.SGC_GUI_CURRENT_IN[InputSlot::rate];
    constexpr int finest = 64;
    CurveSheet& sheet = tools.sheet;
    const int columns = std::clamp(settings.SG_GRID_X, 1, finest);
    // Zero means that no grid has been seen yet, so the first one brings no caption. With lit off
    // and the value at 1 the caption appears at once and then fades.
    if (lastGridX != 0 && lastGridX != columns) {  // the new number shows for a moment
        captionKind = newGrid;
        lit[caption] = false;
        glows[caption].value = 1.0f;
    }
    lastGridX = sheet.gridX = columns;
    sheet.gridY = std::clamp(settings.SG_GRID_Y, 1, finest);
    sheet.snapOn = settings.SG_GRID_SNAP == 1 || context.keys.isShiftDown();
    const int index = generator.currentShape();
    // A negative index becomes a huge one by the cast and fails the same test as one past the end.
    const bool hasShape = static_cast<std::size_t>(index) < generator.SG_LFO_SHAPE.size();
    const GridMarks marks = hasShape ? generator.SG_LFO_SHAPE[static_cast<std::size_t>(index)].grid : GridMarks();
    // A shape has something to recall if its level is above the style or its first code holds a
    // pattern; otherwise -1 tells hasRecall() that there is nothing.
    recallLevel = marks.level > grid::style || grid::patternOf(marks.codes[0]) != 0 ? marks.level : -1;
    layOut();
    curveChanged();
}

bool KELO_SG_EDITOR_CURVE_GL::hasRecall() const noexcept {
    return recallLevel >= 0;
}

// The gesture is ended while zoom and block are still those it was drawn with; resetView() then
// discards both.
void KELO_SG_EDITOR_CURVE_GL::setActive(bool on) {
    if (viewActive == on) return;
    tools.endGesture();
    held = Held::nothing;
    viewActive = on;
    resetView();
}

// What was hovered is forgotten too, because another part of the curve may lie under the mouse
// afterwards.
void KELO_SG_EDITOR_CURVE_GL::resetView() {
    zoom.reset();
    tools.forgetBlock();
    hovered = {};
    spot = Spot::curve;
    layOut();
    curveChanged();
}

// Null ends the display of a mixture. During a gesture no redraw is asked for here, as the next
// drag or the release does it through afterEdit().
void KELO_SG_EDITOR_CURVE_GL::showMorph(std::unique_ptr<KELO_SHAPE_Store> shape) {
    if (shape == nullptr && morphShape == nullptr) return;
    morphShape.reset();
    if (shape != nullptr) {
        morphShape = std::make_unique<KELO_SHAPE>();
        shape->update_to_SHAPE(morphShape.get());
        morphShape->Repare_in_case_lot_of_point_mess(false);
    }
    if (!tools.isInGesture()) curveChanged();
}

void KELO_SG_EDITOR_CURVE_GL::shapeHasChanged() {
    curveChanged();
}

// For a new curve or a new scale. Glows and marks that merely lie over the curve need just
// repaint().
void KELO_SG_EDITOR_CURVE_GL::curveChanged() {
    painter.invalidate();
    repaint();
}

void KELO_SG_EDITOR_CURVE_GL::setFade(float level) {
    if (std::exchange(dimLevel, clamp01(level)) != dimLevel) repaint();
}

// Sets the value without lighting the glow, so it starts at full and frame() lets it fall.
void KELO_SG_EDITOR_CURVE_GL::flash(ViewFlash kind) {
    glows[kind == ViewFlash::begun ? greenFlash : violetFlash].value = 1.0f;
    repaint();
}

void KELO_SG_EDITOR_CURVE_GL::flashRange(const CurveRange& range) {
    flashedRange = range;
    glows[rangeFlash].value = 1.0f;
    repaint();
}

void KELO_SG_EDITOR_CURVE_GL::flashFunctions() {
    glows[functionWash].value = 1.0f;
    repaint();
}

// Has an effect for points and blocks, not for the pencils. No repaint is needed, as frame() asks
// for one once the glow moves.
void KELO_SG_EDITOR_CURVE_GL::previewFunctions(bool on) {
    lit[functionWash] = on && (tools.sheet.editMode == PencilMode::point || tools.sheet.blockMode());
}

void KELO_SG_EDITOR_CURVE_GL::showCaption(const CurveCaption& text) {
    lit[caption] = text.plain.isNotEmpty();
    if (!lit[caption]) return;  // the old one is still visible while it fades out
    captionKind = ofButton;
    buttonCaption = text;
    repaint();
}

// --- Time

void KELO_SG_EDITOR_CURVE_GL::frame(float seconds) {
    // JUCE doesn't report a second button while the first one is down.
    if (held != Held::nothing && (context.keys.isRightButtonDown() || context.keys.isMiddleButtonDown())) endGesture();
    // A hidden view lets its fades and glides stand still. The check for a second button comes
    // before this, so a gesture ends even then.
    if (!isOnScreen(*this)) return;
    CurveSheet& sheet = tools.sheet;
    bool mustRepaint = false, mustRedraw = false;
    // While the curve is held the zoom isn't stepped at all, because a moving scale would shift
    // the drawn place under a resting mouse.
    if (held != Held::curve && zoom.step(seconds)) {  // what the mouse holds stays under it
        layOut();
        mustRedraw = true;
        if (mouseInside && held == Held::nothing) look(lookedAt, context.keys);  // other things lie there now
    }

    // During a block gesture its own zone counts, wherever the mouse has got to since the press.
    const auto gesture = tools.blocks.gesture();
    const BlockZone zone = gesture ? *gesture : hovered.zone;
    // False outside the block editor, so the edges and icons go out when the mode changes.
    const auto isAt = [&](auto... zones) { return sheet.blockMode() && ((zone == zones) || ...); };
    using enum BlockZone;
    lit[blockTint] = lit[blockTitle] = sheet.blockMode();
    lit[leftEdge] = isAt(selectLeft, BlockZone::repeatLeft, BlockZone::expandLeft);
    lit[rightEdge] = isAt(selectRight, BlockZone::repeatRight, BlockZone::expandRight);
    lit[moveIcon] = isAt(move);
    lit[copyIcon] = isAt(copy);
    // These four names exist as glows and as zones, so each is written with its enum.
    lit[Glow::repeatLeft] = isAt(BlockZone::repeatLeft);
    lit[Glow::expandLeft] = isAt(BlockZone::expandLeft);
    lit[Glow::repeatRight] = isAt(BlockZone::repeatRight);
    lit[Glow::expandRight] = isAt(BlockZone::expandRight);
    lit[stripHover] = spot == Spot::strip || spot == Spot::thumb || held == Held::thumb || held == Held::strip;
    for (std::size_t i = 0; i < glows.size(); ++i) {
        if (!glows[i].step(lit[i], seconds)) continue;
        mustRepaint = true;
        // Of all glows, the block's tint alone also makes the curve itself be drawn anew.
        mustRedraw |= i == blockTint;
    }
    for (RepeatGhost& ghost : tools.blocks.repeatGhosts)
        if (ghost.alpha > 0.0f) {
            // A full ghost is gone after about a third of a second. The stop at zero keeps it from
            // being stepped again.
            ghost.alpha = std::max(0.0f, ghost.alpha - 2.9f * seconds);
            mustRepaint = true;
        }

    // The segments hold their glows as plain numbers, so a Fade is built around each for one step
    // and its value written back.
    const auto follow = [&](float& level, bool isOn, float rise, float fall) {
        Fade fade{ level, rise, fall };
        mustRepaint |= fade.step(isOn, seconds);
        level = fade.value;
    };
    for (KELO_SHAPE_SEGMENT& s : sheet.editedShape.segments) {
        follow(s.highlight1, false, 0.0f, 3.9f);
        follow(s.highlight2, false, 0.0f, 3.9f);
        follow(s.glow_p1, s.selected_p1, 8.0f, 4.0f);
        follow(s.glow_ctrl, s.selected_control, 8.0f, 4.0f);
        follow(s.glow_p2, s.selected_p2, 8.0f, 4.0f);
    }

    constexpr float longestRest = 0.25f;  // seconds: reports arrive more slowly than frames
    // The time counts only while a line is shown, and showLive() sets it back whenever the line
    // moves. At 60 frames a second a resting line disappears after about 16 frames.
    if (playX >= 0.0f && (restingSeconds += seconds) > longestRest) {
        playX = -1.0f;
        mustRepaint = true;
    }
    constexpr float repeatSeconds = 1.3f;
    // Repeats of a function count as one series if they follow within 1.3 seconds;
    // editedByCommand() starts the time again.
    if (tools.functions.functionRepeatLevel >= 0 && (sinceFunction += seconds) > repeatSeconds)
        tools.functions.functionRepeatLevel = -1;

    if (mustRedraw)
        curveChanged();
    else if (mustRepaint)
        repaint();
}

// Takes the newest report and repaints as little as it can. The first report counts as a move
// whatever it holds, since there is nothing valid to compare it with.
void KELO_SG_EDITOR_CURVE_GL::showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE& record) {
    const auto isSameMark = [](const ShapeMark& a, const ShapeMark& b) {
        return a.x == b.x && a.y == b.y && a.steps == b.steps && a.baseHz == b.baseHz;
    };
    const bool hasNewLevel = live.edited_follow != record.edited_follow || live.playing != record.playing;
    const bool hasMoved = hasNewLevel || !std::exchange(isLive, true) || live.edited_in != record.edited_in ||
                          live.edited_out != record.edited_out ||
                          !std::ranges::equal(live.extra_list, record.extra_list, isSameMark);
    // Stored after the comparison, which needs the old report, and even if nothing has moved.
    live = record;
    if (!hasMoved) return;
    const CurveArea shown = area();
    if (shapeKind != SgMode::lfo) return repaint();

    // Only the strips that change: the line moves sixty times a second while everything else is still.
    const float position = clamp01(record.edited_in);
    // A place of -1 stands for no line; repaintLine() and frame() both skip it.
    const float x = record.playing ? shown.across(position) : -1.0f;
    // Three pixels to each side of the line: for a line at 100 the strip goes from 97 to 103.
    const auto repaintLine = [&](float at) {
        if (at >= 0.0f)
            repaint(juce::Rectangle<float>(at - 3.0f, 0.0f, 6.0f, static_cast<float>(getHeight()))
                        .getSmallestIntegerContainer());
    };
    // The old place has to be repainted as well, or the line would stay there.
    if (x != playX) {
        repaintLine(playX);
        repaintLine(x);
        restingSeconds = 0.0f;
        playX = x;
    }
    if (hasNewLevel)
        repaint(juce::Rectangle<float>(shown.right(), 0.0f, static_cast<float>(getWidth()) - shown.right(),
                                       static_cast<float>(getHeight()))
                    .getSmallestIntegerContainer());
}

// --- Place

CurveArea KELO_SG_EDITOR_CURVE_GL::area() const noexcept {
    return { getWidth(), getHeight(), zoom.viewStart, zoom.viewEnd };
}

// JUCE repaints a component after a change of size by itself, so invalidating the painter is
// enough.
void KELO_SG_EDITOR_CURVE_GL::resized() {
    layOut();
    painter.invalidate();
}

// Derives the scale of the tools and the places of all buttons from size and zoom. Without this
// call the tools would go on searching at the old scale.
void KELO_SG_EDITOR_CURVE_GL::layOut() {
    const CurveArea shown = area();
    tools.sheet.scale = { shown.width, shown.height, shown.viewStart, shown.viewEnd };
    const auto w = static_cast<float>(getWidth()), h = static_cast<float>(getHeight());
    constexpr float smallest = 12.0f;  // pixels: still easy to hit
    // At 1000 pixels of width a button is 19.8 wide; below about 606 pixels the minimum of 12
    // takes over.
    const float side = std::max(smallest, 0.0198f * w), gap = std::max(1.0f, 0.0037f * h);
    const float x = w - side - std::max(1.0f, 0.0022f * w), y = h - side - gap, height = side;
    // Grows out of the magnifier to the left while its right end stays. With x = 978 and a side of
    // 19.8, an amount of 0 gives just the button, 0.5 a strip from 489 that is 508.8 wide, and 1
    // the full width.
    overviewStrip = { x * (1.0f - zoom.zoomAmount), y, x * zoom.zoomAmount + side, height };
    magnifierButton = { x, y, side, height };
    const bool hasGridEditor = shapeKind == SgMode::lfo;
    // An empty rectangle means that the button doesn't exist; spotAt() relies on this.
    gridCreateButton = hasGridEditor ? juce::Rectangle<float>(x, gap, side, side) : juce::Rectangle<float>();
    gridRecallButton = hasGridEditor && hasRecall() ? juce::Rectangle<float>(x - 1.45f * side, gap, 1.41f * side, side)
                                                    : juce::Rectangle<float>();
}

// The pixel way is measured from pressedAt, so a press must store its place before it asks for a
// pointer.
CurvePointer KELO_SG_EDITOR_CURVE_GL::pointerAt(juce::Point<float> place, juce::ModifierKeys keys) const noexcept {
    const CurveArea shown = area();
    return { .x = shown.shapeX(place.x),
             .v = shown.fromTop(place.y),
             .pixelsX = place.x - pressedAt.x,
             .pixelsY = place.y - pressedAt.y,
             .shift = keys.isShiftDown() };
}

CurvePointer KELO_SG_EDITOR_CURVE_GL::pointerAt(const juce::MouseEvent& event) const noexcept {
    CurvePointer at = pointerAt(event.position, event.mods);
    at.isSecondClick = isSecondClick;
    at.timeMs = static_cast<double>(event.eventTime.toMilliseconds());
    return at;
}

KELO_SG_EDITOR_CURVE_GL::Spot KELO_SG_EDITOR_CURVE_GL::spotAt(juce::Point<float> place) const noexcept {
    // The test for empty is needed: isOn() adds two pixels on each side, so even an empty
    // rectangle would catch the mouse in the top left corner.
    if (!gridCreateButton.isEmpty() && isOn(gridCreateButton, place)) return Spot::gridCreate;
    if (!gridRecallButton.isEmpty() && isOn(gridRecallButton, place)) return Spot::gridRecall;
    // Comes before the strip, whose right end covers the same place.
    if (isOn(magnifierButton, place)) return Spot::magnifier;
    if (!isOn(overviewStrip, place) || !zoom.isZoomed()) return Spot::curve;
    const auto& strip = overviewStrip;
    // On a strip 800 wide, a view that starts at 0.25 and shows half of the cycle has its thumb
    // 200 pixels from the left, 400 wide.
    const juce::Rectangle<float> thumb(strip.getX() + zoom.viewStart * strip.getWidth(), strip.getY(),
                                       zoom.viewWidth() * strip.getWidth(), strip.getHeight());
    return isOn(thumb, place) ? Spot::thumb : Spot::strip;
}

// --- The mouse

void KELO_SG_EDITOR_CURVE_GL::setHelp(int zone) {
    // The parent hears of a zone only when it differs from the last one, so this can be called
    // with every move.
    if (std::exchange(shownHelp, zone) != zone) tellParent(*this, EditorCommand::helpZoneChanged);
}

// While no block is being moved, this is the grid place where a new one would begin: 0.25 on 16
// columns gives 4.
float KELO_SG_EDITOR_CURVE_GL::stepsToShow() const noexcept {
    const float way = tools.blocks.wayInSteps();
    const bool wouldBegin = way == 0.0f && tools.sheet.blockMode() && hovered.zone == BlockZone::select;
    return wouldBegin ? hovered.readout.x * static_cast<float>(tools.sheet.gridX) : way;
}

// Finds out what lies under the mouse and sets help, caption and glow to match. It is also called
// without a move, after a zoom, a release or a change of tool, when something else may lie at the
// same place.
void KELO_SG_EDITOR_CURVE_GL::look(juce::Point<float> place, juce::ModifierKeys keys) {
    if (!viewActive) return;
    const bool hasMoved = std::exchange(lookedAt, place) != place;
    const Spot before = std::exchange(spot, spotAt(place));
    const CurveHover old = hovered;
    hovered = {};
    const bool isOnButton = spot == Spot::gridCreate || spot == Spot::gridRecall;
    const bool isPencil = tools.sheet.editMode != PencilMode::point && !tools.sheet.blockMode();
    if (spot == Spot::curve && (isPencil || !showsMorph())) {  // points and blocks of a mixture can't be caught
        hovered = tools.hover(pointerAt(place, keys));
        setHelp(hovered.helpZone);
    } else if (spot != Spot::curve) {
        setHelp(spot == Spot::gridCreate   ? HelpZone::createGrid
                : spot == Spot::gridRecall ? HelpZone::recallGrid
                                           : HelpZone::wheelZoom);
    }
    // The caption is touched only when the spot changes, so one that showCaption() has set
    // survives moves over the curve. The kind stays when the light goes off, because the old text
    // is still fading.
    if (before != spot) {
        lit[caption] = isOnButton || spot == Spot::magnifier;
        if (lit[caption])
            captionKind = spot == Spot::gridCreate   ? overGridCreate
                          : spot == Spot::gridRecall ? overGridRecall
                                                     : overMagnifier;
    }
    lit[selectedHover] = hovered.isOnSelected;
    // Compares with what was hovered before, so that moves which change nothing visible cost no
    // repaint. On the strip each real move counts.
    if (before != spot || (spot == Spot::strip && hasMoved) || hovered.hit.kind != old.hit.kind ||
        hovered.hit.index != old.hit.index || hovered.column != old.column || hovered.zone != old.zone ||
        hovered.readout != old.readout)
        repaint();
}

juce::MouseCursor KELO_SG_EDITOR_CURVE_GL::getMouseCursor() {
    using Cursor = CurveHover::Cursor;
    // With points the cursor tells whether a selection is being dragged out. For the other tools
    // it stays as it was at the press, since look() isn't called during drags.
    if (held == Held::curve && tools.sheet.editMode == PencilMode::point)
        return cursorFor(tools.points.band() != nullptr ? Cursor::cross : Cursor::arrow, pencil);
    return cursorFor(hovered.cursor, pencil);
}

void KELO_SG_EDITOR_CURVE_GL::mouseEnter(const juce::MouseEvent& event) {
    mouseInside = true;
    shownHelp = -1;  // another part of the editor may have shown its own line since
    look(event.position, event.mods);
}

void KELO_SG_EDITOR_CURVE_GL::mouseMove(const juce::MouseEvent& event) {
    look(event.position, event.mods);
}

void KELO_SG_EDITOR_CURVE_GL::mouseExit(const juce::MouseEvent&) {
    mouseInside = false;
    hovered = {};
    spot = Spot::curve;
    lit[selectedHover] = false;
    // A button's caption belongs to a control outside this view and is ended by that one.
    if (captionKind != ofButton) lit[caption] = false;
    repaint();
}

// Decides what the drags until the release will move. The grid buttons and the magnifier hold
// nothing, so drags that follow them have no effect.
void KELO_SG_EDITOR_CURVE_GL::mouseDown(const juce::MouseEvent& event) {
    isPressOver = false;
    clicks.press();
    isSecondClick = event.getNumberOfClicks() >= 2 && clicks.isMeant();
    // The right button holds nothing either; its menu opens in mouseUp().
    if (!viewActive || event.mods.isPopupMenu()) return;
    pressedAt = event.position;
    spot = spotAt(event.position);
    held = Held::nothing;
    if (spot != Spot::curve) zoom.forgetWheel();
    switch (spot) {
        case Spot::gridCreate:
            return tellParent(*this, EditorCommand::gridAdd);
        case Spot::gridRecall:
            return tellParent(*this, EditorCommand::gridRecall);
        case Spot::magnifier:
            if (zoom.zoomOn) return zoomOut();
            // Without zoom the magnifier aims at the middle of the cycle, 0.45 to 0.55, as the
            // mouse gives no place on the curve here.
            return zoom.arm(0.45f, 0.55f, false);
        case Spot::thumb:
            held = Held::thumb;
            return zoom.grabThumb();
        case Spot::strip:
            held = Held::strip;
            return zoom.grabPlace(area().shapeX(event.position.x));
        case Spot::curve:
            break;
    }
    if (showsMorph()) onMorphPressed();
    held = Held::curve;
    tools.press(pointerAt(event));
    afterEdit();
}

// Ends whatever is held before the button comes up. isPressOver makes the later mouseUp() do no
// more than look; otherwise the release of a right button that was pressed meanwhile would open a
// menu.
void KELO_SG_EDITOR_CURVE_GL::endGesture() {
    const Held wasHeld = std::exchange(held, Held::nothing);
    isPressOver |= wasHeld != Held::nothing;
    // Thumb and strip stop here, as they have changed no curve.
    if (!tools.isInGesture()) return;
    tools.endGesture();
    hovered = {};  // until the mouse moves again: points may have been removed
    afterEdit();
}

void KELO_SG_EDITOR_CURVE_GL::mouseDrag(const juce::MouseEvent& event) {
    clicks.drag(event);
    const CurveArea shown = area();
    const juce::Point<float> way = event.position - pressedAt;
    switch (held) {
        case Held::nothing:
            return;
        case Held::thumb:
            // The way counts as a share of the strip, from the press onwards; the minimum of 1
            // avoids a division by zero.
            zoom.dragThumb(way.x / std::max(1.0f, overviewStrip.getWidth()));
            break;
        case Held::strip:
            // Upward is positive here though pixels count downward: 50 pixels up at a height of
            // 500 give 0.1.
            zoom.dragPlace((event.position.x - shown.left) / shown.width, -way.y / shown.height);
            break;
        case Held::curve:
            tools.drag(pointerAt(event));
            // Drags don't pass through look(), so the column under the pencil has to be kept up to
            // date here.
            if (tools.pencils.isDrawing()) hovered.column = tools.pencils.columnAt(pointerAt(event).x);
            if (const int zone = tools.helpWhileDragging(); zone >= 0) setHelp(zone);
            return afterEdit();
    }
    layOut();
    curveChanged();
}

void KELO_SG_EDITOR_CURVE_GL::mouseUp(const juce::MouseEvent& event) {
    if (!viewActive) return;
    if (std::exchange(isPressOver, false)) return look(event.position, event.mods);
    if (event.mods.isPopupMenu() && held == Held::nothing) {
        // The start marker has a menu of its own in the block editor; everywhere else the parent
        // answers the right click.
        const bool isOnStart =
            tools.sheet.blockMode() && tools.blocks.zoneAt(pointerAt(event)) == BlockZone::startMarker;
        if (isOnStart) return startMenu();
        return tellParent(*this, EditorCommand::rightClick);
    }
    // JUCE reports a double-click only after this, when nothing is held any more.
    const bool isDoubleClick = isSecondClick && event.getNumberOfClicks() >= 2;
    const Held wasHeld = std::exchange(held, Held::nothing);
    if (wasHeld == Held::curve) {
        // Must come before release(), because the tools drop a double-click once the press is
        // over.
        if (isDoubleClick) tools.doubleClick(pointerAt(event));
        tools.release(pointerAt(event));
        afterEdit();
    } else if (wasHeld != Held::nothing && isDoubleClick && zoom.zoomOn) {
        zoomOut();
    }
    look(event.position, event.mods);
    juce::Desktop::getInstance().getMainMouseSource().triggerFakeMove();  // shows the new cursor
}

void KELO_SG_EDITOR_CURVE_GL::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) {
    if (!viewActive || held != Held::nothing) return;
    // Takes back the reversal by the system's scroll setting, so that the view's own preference
    // alone decides the direction.
    const float direction = wheel.isReversed ? -1.0f : 1.0f;
    const auto answer = zoom.turn({ .across = wheel.deltaX * direction,
                                    .up = wheel.deltaY * direction,
                                    .notch = notches.turn(wheel),
                                    .scrolls = event.mods.isAnyModifierKeyDown(),
                                    .isReversed = context.preferences[Preference::invertZoom],
                                    .x = area().shapeX(event.position.x) });
    if (answer == CurveZoom::Answer::zoomsOut) return zoomOut();
    if (answer == CurveZoom::Answer::nothing) return;
    layOut();
    curveChanged();
}

// Leaving the zoom can mean closing the editor, if the preference is set and leave() agrees. No
// layout is needed here, since frame() does it as the view moves.
void KELO_SG_EDITOR_CURVE_GL::zoomOut() {
    if (zoom.leave(context.preferences[Preference::wheelOpensEditor])) tellParent(*this, EditorCommand::close);
}

// Every edit ends here, by mouse or by command. The refusal and the last block are cleared as they
// are read, so each flashes once.
void KELO_SG_EDITOR_CURVE_GL::afterEdit() {
    if (std::exchange(tools.sheet.wasRefused, false)) flash(ViewFlash::refused);
    if (!tools.blocks.lastBlock.isEmpty()) {
        flashedRange = std::exchange(tools.blocks.lastBlock, {});
        glows[lastBlock].value = 1.0f;
    }
    curveChanged();
    onEdit();
}

// Restarts the time in which another call still counts as a repeat.
void KELO_SG_EDITOR_CURVE_GL::editedByCommand() {
    sinceFunction = 0.0f;
    afterEdit();
}

void KELO_SG_EDITOR_CURVE_GL::toolHasChanged() {
    // What was hovered came from the old tool, so the resting mouse is asked again; a held one
    // gets this with its release.
    if (mouseInside && held == Held::nothing) {
        look(lookedAt, context.keys);
        juce::Desktop::getInstance().getMainMouseSource().triggerFakeMove();  // shows the new cursor
    }
    repaint();
}

void KELO_SG_EDITOR_CURVE_GL::startMenu() {
    // Starts at 1 because 0 reports a menu closed without a choice.
    enum { withoutCurve = 1, withCurve };
    const float start = tools.sheet.editedShape.start;
    CustomPopupMenu menu;
    menu.addItem(withCurve, juce::translate("Reset Start With Curve"), start != 0.0f);
    menu.addSeparator();
    menu.addItem(withoutCurve, juce::translate("Reset Start (Without Curve Shifting)"), start != 0.0f);
    menu.openAtPointer(*this);
    context.prompts.showMenu(*this, menu, [this, start](int chosen) {
        // The answer comes later, when another shape may be loaded. A start that differs from the
        // remembered one shows this, and the choice is then dropped.
        if (chosen == 0 || tools.sheet.editedShape.start != start) return;  // or another shape is here now
        tools.endGesture();
        tools.blocks.resetStart(chosen == withCurve);
        afterEdit();
    });
}

}  // namespace tovex
