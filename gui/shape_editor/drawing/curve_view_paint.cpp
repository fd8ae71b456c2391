// What is drawn over the curve: the block and its edges, the start, what plays now, captions, and the corner buttons.
#include "gui/shape_editor/drawing/curve_view.h"

#include "engine/dsp/toolbox/notes.h"
#include "engine/dsp/toolbox/numeric.h"
#include "gui/widgets/icons.h"
#include "gui/window/look.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

const juce::Colour moving{ 0xffff5a1f };

// A double-headed arrow drawn in a box 100 units wide, with its heads at 25 and 75 and its shaft
// between 42 and 58. The units don't matter, since paintBlock scales the path to fit its symbols.
juce::Path leftRightArrows() {
    juce::Path arrows;
    arrows.startNewSubPath(0.0f, 50.0f);
    for (const auto& [x, y] : { std::pair{ 25.0f, 25.0f },
                                { 25.0f, 42.0f },
                                { 75.0f, 42.0f },
                                { 75.0f, 25.0f },
                                { 100.0f, 50.0f },
                                { 75.0f, 75.0f },
                                { 75.0f, 58.0f },
                                { 25.0f, 58.0f },
                                { 25.0f, 75.0f } })
        arrows.lineTo(x, y);
    arrows.closeSubPath();
    return arrows;
}

// The clamp keeps the index inside the eight entries, so a theme of 9 gets the last colour and -1
// the first. Its upper bound must change together with the table.
juce::Colour curveFill(int theme) {
    constexpr juce::uint32 fills[] = { 0xffffffff, 0xffb8b8ff, 0xffb8ffb8, 0xffffbaba,
                                       0xffeeceae, 0xffeeaeee, 0xff8bdddd, 0xff555555 };
    return juce::Colour(fills[std::clamp(theme, 0, 7)]);
}

}  // namespace

// Paints from back to front, so the order of the calls decides what covers what: the curve, the
// aids of the tools, the start and play marks, the flashes, the captions, the corner buttons and
// at last the dimming. A view that is not active leaves out the aids of the tools and the buttons.
void KELO_SG_EDITOR_CURVE_GL::paint(juce::Graphics& g) {
    if (shapeKind > SgMode::env) {  // these have no curve
        g.fillAll(juce::Colour(0xff090909));
        return;
    }
    CurveSheet& sheet = tools.sheet;
    const CurveArea shown = area();
    // showsMorph() is true only while morphShape is set, so the pointer can be dereferenced here.
    // It turns false during a gesture, which brings the edited shape back while the mouse changes
    // it.
    const KELO_SHAPE& shape = showsMorph() ? *morphShape : sheet.editedShape;
    // Relies on the order of PencilMode: whatever lies between line and step counts as a pencil,
    // so a new mode placed between them would too. paintBands repeats this test.
    const bool isPencil = sheet.editMode >= PencilMode::line && sheet.editMode <= PencilMode::step;
    // The rows are left out in one case alone: a pencil is chosen, snapping is off and the view is
    // active.
    painter.drawCurve(g, getWidth(), getHeight(),
                      { .shape = shape,
                        .area = shown,
                        .palette = palette,
                        .gridX = sheet.gridX,
                        .gridY = sheet.gridY,
                        .snaps = sheet.snapOn,
                        .hasRows = !isPencil || sheet.snapOn || !viewActive,
                        .rate = rate,
                        .fill = curveFill(context.theme),
                        .blockTint = 0.3f * glows[blockTint].value },
                      sheet.curves);

    if (viewActive) {
        paintBands(g, shown);
        const bool isEnvelope = tools.pencils.isEnvelope();
        CurvePainter::Marks marks;
        // Block mode hides the handles, and so do the pencils, except for the envelope, which gets
        // large ones.
        marks.hasHandles = !sheet.blockMode() && (!isPencil || isEnvelope);
        marks.hasLargeHandles = isEnvelope;
        marks.selectedHover = glows[selectedHover].value;
        // The magnification: 1 for the whole cycle, 10 when a tenth of it fills the view.
        marks.zoom = 1.0f / zoom.viewWidth();
        // Points fade to half strength as the block tint rises, so that the block stands out; with
        // a pencil they are at half strength throughout.
        marks.pointAlpha = isPencil ? 0.5f : 1.0f - 0.5f * glows[blockTint].value;
        if (hovered.hit.kind == ShapeHit::start) marks.point = hovered.hit.index;
        // The end of the curve has no segment of its own, so it takes the index after the last
        // one: with 4 segments, 4.
        if (hovered.hit.kind == ShapeHit::end) marks.point = static_cast<int>(shape.segments.size());
        if (hovered.hit.kind == ShapeHit::control) marks.handle = hovered.hit.index;
        marks.hasHandleLines = !showsMorph();
        // The points of a mixture are drawn only while snapping is on, and without lines to their
        // handles.
        if (!showsMorph() || sheet.snapOn) CurvePainter::drawPoints(g, shape, shown, marks);
        if (sheet.blockMode()) paintBlock(g, shown);
    }
    paintStart(g, shown, shape);
    paintLive(g, shown, shape);

    // The flashes cover the curve but come before the captions, which therefore stay readable on
    // top of the green one, even at its 88 percent.
    for (const auto& [glow, colour, strength] : { std::tuple{ greenFlash, juce::Colour(0xffa9f0a9), 0.88f },
                                                  { violetFlash, juce::Colour(0xffc71585), 0.34f } })
        if (glows[glow].value > 0.0f) g.fillAll(colour.withAlpha(strength * glows[glow].value));
    paintCaption(g, shown);
    if (viewActive) {
        paintStrip(g);
        paintGridButtons(g);
    }
    // Has to stay last: at level 1 it blacks out everything painted before it, the buttons
    // included.
    if (dimLevel > 0.0f) g.fillAll(juce::Colours::black.withAlpha(dimLevel));
}

void KELO_SG_EDITOR_CURVE_GL::paintBands(juce::Graphics& g, const CurveArea& shown) const {
    const CurveSheet& sheet = tools.sheet;
    // Skips glows that are out and empty ranges, so callers can pass both without testing them
    // first.
    const auto fillBand = [&](const CurveRange& range, float alpha) {
        if (alpha <= 0.0f || range.isEmpty()) return;
        g.setColour(juce::Colours::white.withAlpha(alpha));
        g.fillRect(shown.band(range));
    };
    // Both glows light the same range, and the stronger one wins instead of adding up. With
    // rangeFlash at 0.5 and lastBlock at 1 the band gets 0.2 * 0.6 = 0.12.
    fillBand(flashedRange, 0.2f * std::max(glows[rangeFlash].value, 0.6f * glows[lastBlock].value));
    for (const RepeatGhost& ghost : tools.blocks.repeatGhosts) fillBand(ghost.range, 0.2f * ghost.alpha);
    if (glows[functionWash].value > 0.0f) {
        g.setColour(juce::Colours::white.withAlpha(0.07f * glows[functionWash].value));
        g.fillRect(shown.all());
    }
    // The column under a pencil is marked faintly while the mouse hovers and almost three times as
    // strongly while it draws.
    if (sheet.editMode >= PencilMode::line && sheet.editMode <= PencilMode::step && spot == Spot::curve &&
        mouseInside) {
        fillBand(hovered.column, tools.pencils.isDrawing() ? 0.17f : 0.06f);
        if (!tools.pencils.isDrawing() && !hovered.column.isEmpty()) {  // where it would begin
            const auto column = shown.band(hovered.column);
            // Half a pixel is taken off so that the line, one pixel high, is centred on the value.
            g.setColour(juce::Colours::white.withAlpha(0.5f));
            g.fillRect(column.withY(shown.down(hovered.readout.y) - 0.5f).withHeight(1.0f));
        }
    }
    // band() gives null when there is no rubber band. The rectangle is built from two opposite
    // corners in either order, so a band pulled up or to the left still has a positive size.
    // Values count upwards, hence the 1 - v.
    if (const RubberBand* band = tools.points.band()) {
        const juce::Rectangle<float> area(shown.at(band->x1, 1.0f - band->v1), shown.at(band->x2, 1.0f - band->v2));
        g.setColour(juce::Colours::white.withAlpha(0.13f));
        g.fillRect(area);
        g.setColour(juce::Colours::white.withAlpha(0.4f));
        g.drawRect(area, 1.0f);
    }
}

// Draws the frame of block mode first, then the hints that need no block, and only then the block
// with its handles. Frame and block fade with blockTitle; the handles and symbols follow their own
// glows.
void KELO_SG_EDITOR_CURVE_GL::paintBlock(juce::Graphics& g, const CurveArea& shown) const {
    const CurveSheet& sheet = tools.sheet;
    const CurveRange& block = sheet.block;
    const float unit = shown.unit(), fade = glows[blockTitle].value;
    g.setColour(palette.block.withAlpha(0.5f * fade));
    // drawRect puts its line inside the rectangle. Growing that by the thickness of the line
    // therefore places the frame just around the curve and not over it.
    g.drawRect(shown.all().expanded(3.0f * unit), 3.0f * unit);

    if (hovered.zone == BlockZone::select && mouseInside && !tools.isInGesture()) {  // where a new one would begin
        const float x = shown.across(hovered.readout.x);
        g.setColour(palette.marker.withAlpha(0.5f));
        if (x >= shown.left - 1.0f && x <= shown.right() + 1.0f) g.fillRect(x - 0.5f, shown.top, 1.0f, shown.height);
    }
    // While points are pulled along an axis, this line shows its direction through their anchor.
    if (const auto axis = tools.blocks.pulledAxis()) {
        const ShapePoint middle = tools.points.anchor();
        juce::Path line;
        const float length = 2.0f * static_cast<float>(getHeight());
        line.addLineSegment({ 0.0f, -length, 0.0f, length }, 2.0f * unit);
        // The line starts upright, so a quarter turn lays it flat. Otherwise it leans by the tilt:
        // 0 leaves it upright, 2 gives atan(1), which is 45 degrees. An undecided axis is drawn
        // this way as well, only fainter.
        const float angle = *axis == BlockEditor::Axis::horizontal ? juce::MathConstants<float>::halfPi
                                                                   : std::atan(tools.blocks.tilt() * 0.5f);
        // Restores the clip region at the end of this scope; without it, all that is painted later
        // would be cut to the curve's area.
        const juce::Graphics::ScopedSaveState inside(g);
        g.reduceClipRegion(shown.all().getSmallestIntegerContainer());
        g.setColour(palette.marker.withAlpha(*axis == BlockEditor::Axis::undecided ? 0.3f : 0.7f));
        // Rotation comes before translation, so the line turns about its own middle, which then
        // lands on the anchor.
        g.fillPath(line, juce::AffineTransform::rotation(angle).translated(shown.at(middle.x, middle.y)));
    }
    if (block.isEmpty()) return;

    const juce::Rectangle<float> band = shown.band(block);
    const float hover = glows[selectedHover].value;
    g.setColour(juce::Colours::white.withAlpha(0.14f * fade));
    g.fillRect(band);
    // The outline goes from 0.9 down to 0.5 while the mouse is over the block.
    g.setColour(palette.block.withAlpha((0.9f - 0.4f * hover) * fade));
    g.drawRect(band, std::max(1.5f, 3.7f * unit));

    // Edges: three bars repeat, a corner stretches, the line moves the edge alone.
    const float bar = std::max(1.0f, shown.height / 100.0f), high = std::max(1.0f, shown.height / 20.0f);
    const float gap = std::max(1.0f, shown.height / 150.0f);
    // Draws one edge with its two handles. `side` is -1 for the left edge and 1 for the right one,
    // and the handles always lie outside the block.
    const auto drawEdge = [&](float x, float side, Glow edge, Glow repeat, Glow expand, bool hasRoom) {
        // The glow of the edge lends each handle 0.3, and its own glow adds up to 0.7. Approaching
        // an edge thus hints at both handles before either is lit fully.
        const auto alphaOf = [&](Glow glow) { return 0.3f * glows[edge].value + 0.7f * glows[glow].value; };
        // Returns the left side of a bar that begins `away` pixels from the edge. With the edge at
        // 100, away 8 and width 6, the bar covers 86 to 92 on the left and 108 to 114 on the
        // right.
        const auto outside = [&](float away, float width) { return side < 0.0f ? x - away - width : x + away; };
        g.setColour(juce::Colours::white.withAlpha(alphaOf(repeat)));
        // A block that touches the end of the cycle has no room for a repeat on that side, so the
        // three bars are missing there. The corner stays. At a height of 600 the bars begin 8, 18
        // and 28 pixels from the edge.
        if (hasRoom)
            for (int i = 0; i < 3; ++i)
                g.fillRect(outside(2.0f * gap + static_cast<float>(i) * (bar + gap), bar), shown.top + high / 3.0f, bar,
                           high);
        g.setColour(juce::Colours::white.withAlpha(alphaOf(expand)));
        // Leaves a third of `high` free below the corner, as much as there is above the repeat
        // bars at the top.
        const float y = shown.bottom() - 4.0f * high / 3.0f;
        g.fillRect(outside(2.0f * gap, bar), y, bar, high);
        g.fillRect(outside(2.0f * gap + bar, high * 0.5f), y, high * 0.5f, bar);
        g.setColour(juce::Colours::white.withAlpha(glows[edge].value));
        g.fillRect(x - 2.5f * unit, shown.top, 5.0f * unit, shown.height);
    };
    // An edge that zooming has pushed out past its own side of the view gets neither line nor
    // handles.
    if (block.from >= zoom.viewStart) drawEdge(band.getX(), -1.0f, leftEdge, repeatLeft, expandLeft, block.from > 0.0f);
    if (block.to <= zoom.viewEnd) drawEdge(band.getRight(), 1.0f, rightEdge, repeatRight, expandRight, block.to < 1.0f);

    // The whole cycle has nowhere to be moved or copied to, so it gets no symbols for that.
    if (block == CurveRange{ 0.0f, 1.0f }) return;
    static const juce::Path arrows = leftRightArrows();
    // Draws the symbol for copying near the top or for moving near the bottom. It rests at a
    // quarter of its strength, and its own glow brings it to full strength and makes it a quarter
    // larger: at a height of 680, from 40 to 50 pixels. Everything fades out as selectedHover
    // rises.
    const auto drawAction = [&](float share, Glow glow, bool isCopy) {
        const float strength = glows[glow].value, alpha = (1.0f - hover) * (0.25f + 0.75f * strength);
        const juce::Point<float> middle(band.getCentreX(), shown.top + share * shown.height);
        const float size = shown.height / 17.0f * (1.0f + 0.25f * strength);
        const auto box = juce::Rectangle<float>(size, size).withCentre(middle);
        if (isCopy) drawIcon(g, icon::plus, box, juce::Colours::white.withAlpha(alpha), 9.0f);
        g.setColour(juce::Colours::white.withAlpha(alpha));
        if (!isCopy) g.fillRect(box.withSizeKeepingCentre(0.7f * size, size));
        // The extra factor hides the arrows at rest; they appear only with the glow of this
        // symbol.
        g.setColour(juce::Colours::white.withAlpha(alpha * strength));
        for (const float side : { -1.0f, 1.0f })
            g.fillPath(arrows,
                       arrows.getTransformToScaleToFit(
                           box.withCentre(middle.translated(side * 1.1f * size, 0.0f)).reduced(0.2f * size), true));
    };
    drawAction(0.125f, copyIcon, true);
    drawAction(0.875f, moveIcon, false);
}

void KELO_SG_EDITOR_CURVE_GL::paintStart(juce::Graphics& g, const CurveArea& shown, const KELO_SHAPE& shape) const {
    const bool isBlock = tools.sheet.blockMode() && viewActive;
    // A start at 0 needs no mark on a plain picture. In block mode it is drawn even there, because
    // the flag is what the mouse takes hold of.
    if (shape.start == 0.0f && !isBlock) return;
    // A negative start is shown from the end of the cycle, -0.25 at 0.75, and its colour tells it
    // from a positive 0.75.
    const float x = shown.across(shape.start < 0.0f ? shape.start + 1.0f : shape.start);
    if (x < shown.left - 1.0f || x > shown.right() + 1.0f) return;
    const float width = std::max(1.5f, 2.5f * shown.unit());
    const juce::Colour colour = shape.start < 0.0f ? juce::Colours::cadetblue : juce::Colours::orange;
    const bool isHovered = hovered.zone == BlockZone::startMarker || tools.blocks.gesture() == BlockZone::startMarker;
    g.setColour(colour.withAlpha(!isBlock ? 0.37f : isHovered ? 1.0f : 0.61f));
    g.fillRect(x - 0.5f * width, shown.top, width, shown.height);
    if (!isBlock) return;
    juce::Path flag;  // above the curve, where the mouse can grab it
    // The space above the curve sets the size of the flag: with 30 pixels it spans 3 to 24 and
    // points 18 pixels to the right. Its pole runs down to the curve and joins the start line.
    const float margin = shown.top;
    flag.addTriangle(x, 0.8f * margin, x, 0.1f * margin, x + 0.6f * margin, 0.45f * margin);
    g.fillPath(flag);
    g.fillRect(x - 0.5f * width, 0.1f * margin, width, 0.9f * margin);
}

// Shows what the engine does now. The kind of generator selects the marks: a play line, a cross
// for the control's place, or one small cross per unison mark. The level bar beside the curve
// comes last and has conditions of its own.
void KELO_SG_EDITOR_CURVE_GL::paintLive(juce::Graphics& g, const CurveArea& shown, const KELO_SHAPE& shape) const {
    const float unit = shown.unit();
    // playX is in pixels and starts at -1; whenever it lies outside the curve's area, no line is
    // drawn.
    if (shapeKind == SgMode::lfo && playX >= shown.left && playX <= shown.right()) {
        g.setColour(palette.marker.withAlpha(0.8f));
        g.fillRect(playX - 0.7f, shown.top, std::max(1.4f, 1.4f * unit), shown.height);
    }
    if (shapeKind == SgMode::follow && isLive && !isDyna && !isUnison) {  // the control's place on its curve
        float x = clamp01(live.edited_in);
        // Applies rate and start as a phase. The 2 keeps the sum positive for a negative start,
        // since fmod keeps the sign: start -0.25, speed 2 and x 0.5 give 2.75, hence 0.75. With
        // neutral settings the step is skipped, or an input of 1 would wrap to 0 and jump to the
        // left end.
        if (shape.speed != 1.0f || shape.start != 0.0f)
            x = clamp01(std::fmod(shape.start + 2.0f + shape.speed * x, 1.0f));
        g.setColour(juce::Colours::white.withAlpha(0.78f));
        const float px = shown.across(x), py = shown.down(clamp01(live.edited_out));
        // The level line spans the area whatever the zoom, while the upright one is left out when
        // its place is not in view.
        g.fillRect(shown.left, py - 0.5f, shown.width, std::max(1.0f, 1.4f * unit));
        if (px >= shown.left && px <= shown.right())
            g.fillRect(px - 0.5f, shown.top, std::max(1.0f, 1.4f * unit), shown.height);
    }
    if (isUnison && live.extra_list.size() >= 2) {
        const juce::Colour colour = shape.start >= 0.0f ? juce::Colours::orange : juce::Colours::lightblue;
        g.setColour(colour.withAlpha(0.8f));
        g.setFont(editorFont(FontRole::text, 0.023f * static_cast<float>(getHeight())));
        const float arm = 0.037f * shown.height;
        for (const ShapeMark& mark : live.extra_list) {
            // Marks come as fractions of the area counted from its top left, so y grows downwards
            // here, unlike the values that go through down().
            const juce::Point<float> at(shown.left + mark.x * shown.width, shown.top + mark.y * shown.height);
            g.drawLine(at.x - arm, at.y, at.x + arm, at.y, 1.7f);
            g.drawLine(at.x, at.y - arm, at.x, at.y + arm, 1.7f);
            // 65536 steps make an octave: a base of 440 with 32768 steps gives about 622 Hz.
            const double hertz = mark.baseHz * std::exp2(mark.steps / 65536.0);
            // Counts semitones with 69 at 440 Hz. 450 Hz gives about 69.39, shown as note 9 of
            // octave 4 with 39 cents above it. A frequency of 0 has no logarithm, so it gets pitch
            // 0 and the name NA.
            const double pitch = hertz > 0.0 ? std::log2(hertz / 440.0) * 12.0 + 69.0 : 0.0;
            const int note = static_cast<int>(std::lround(pitch));
            // The second modulo keeps the index between 0 and 11 for negative notes too: -1
            // becomes 11.
            const juce::String name = hertz > 0.0
                                          ? juce::String(noteNames[static_cast<std::size_t>((note % 12 + 12) % 12)]) +
                                                juce::String(note / 12 - 1)
                                          : juce::String("NA");
            const juce::Rectangle<float> box(at.x + 0.25f * arm, at.y - 0.85f * arm, 1.7f * arm, 1.7f * arm);
            g.drawText(name, box, juce::Justification::topLeft);
            g.drawText(juce::String(std::round((pitch - note) * 100.0), 0), box, juce::Justification::bottomLeft);
        }
    }
    if (!viewActive || isDyna || isUnison || !live.playing || live.edited_follow <= 0.0f) return;
    const float y = shown.down(clamp01(live.edited_follow)), gap = 7.7f * unit;
    g.setColour(palette.levelBar.withAlpha(0.3f));
    // The bar stands right of the curve but takes its width from the left margin, less a gap on
    // both sides; a margin narrower than the gaps gives width 0. It reaches from the level down to
    // the bottom of the curve.
    g.fillRoundedRectangle(shown.right() + gap, y, std::max(0.0f, shown.left - 2.0f * gap), shown.bottom() - y,
                           2.5f * unit);
}

// The shift key is read anew at each painting, so a caption that is already showing can change its
// words with it.
juce::String KELO_SG_EDITOR_CURVE_GL::captionText() const {
    const bool shift = context.keys.isShiftDown();
    if (captionKind == newGrid) return juce::String(tools.sheet.gridX);
    if (captionKind == overMagnifier)
        return juce::translate(zoom.isZoomed() ? "UNZOOM - MOUSEWHEEL" : "ZOOM - MOUSEWHEEL");
    if (captionKind == overGridCreate) return juce::translate(shift ? "ADD WAVLOOM" : "START NEW WAVLOOM");
    if (captionKind == overGridRecall) return juce::translate(shift ? "RECALL ADD WAVLOOM" : "RECALL NEW WAVLOOM");
    // For the envelope pencil its own text comes before the shift text. An empty variant falls
    // back to the plain one.
    const auto& [plain, withShift, withPencil] = buttonCaption;
    if (tools.pencils.isEnvelope() && withPencil.isNotEmpty()) return withPencil;
    return shift && withShift.isNotEmpty() ? withShift : plain;
}

void KELO_SG_EDITOR_CURVE_GL::paintCaption(juce::Graphics& g, const CurveArea& shown) const {
    const auto w = static_cast<float>(getWidth()), h = static_cast<float>(getHeight());
    // A glow above 1 is drawn at full strength, so a caption stays solid until its value has
    // dropped below 1, and only then fades.
    if (const float fade = std::min(1.0f, glows[caption].value); fade > 0.0f) {
        juce::Rectangle<float> box = getLocalBounds().toFloat().reduced(20.0f);
        float size = 0.2f + 0.03f * fade;
        constexpr float widthThatCounts = 0.001f;
        const CurveRange& block = tools.sheet.block;
        const bool isOfGrid = captionKind == overGridCreate || captionKind == overGridRecall;
        // With a block, the caption moves over it into a box half as wide as the view. Clamping
        // the middle to 0.25 .. 0.75 of the width keeps that box inside. The text shrinks with the
        // block, but not below a tenth of the height: 0.23 becomes 0.184 for a width of 0.8, and
        // 0.1 for a width of 0.25.
        if (block.width() > widthThatCounts && !isOfGrid) {  // the caption's subject
            const float middle = std::clamp(shown.band(block).getCentreX(), 0.25f * w, 0.75f * w);
            box = box.withWidth(0.5f * w).withCentre({ middle, box.getCentreY() });
            size = std::max(0.1f, size * block.width());
        }
        const juce::Colour colour = juce::Colours::white.interpolatedWith(juce::Colours::orange, 0.17f);
        g.setColour(colour.withAlpha(fade));
        g.setFont(editorFont(FontRole::large, size * h));
        g.drawFittedText(captionText(), box.toNearestInt(), juce::Justification::centred, 2, 0.5f);
    }
    if (!viewActive) return;
    if (const float fade = glows[blockTitle].value; fade > 0.0f) {
        g.setColour(palette.block.withAlpha(0.5f * fade));
        g.setFont(editorFont(FontRole::text, 0.027f * h));
        g.drawText(juce::translate("SELECT & RATE MODE"), juce::Rectangle<float>(0.0f, shown.top + 2.0f, w, 0.04f * h),
                   juce::Justification::centred);
    }
    // The rate belongs to the shape on show, which may be the mixture. 1 is neutral and stays
    // unmentioned; 1.5 reads x1.50.
    const float speed = showsMorph() ? morphShape->speed : tools.sheet.editedShape.speed;
    if (speed != 1.0f) {
        g.setColour(juce::Colours::orange.interpolatedWith(juce::Colours::yellow, 0.5f).withAlpha(0.75f));
        g.setFont(editorFont(FontRole::caption, 0.035f * h));
        g.drawText(juce::translate("RATE: x") + juce::String(speed, 2),
                   juce::Rectangle<float>(shown.left + 5.0f, shown.top + 2.0f, w, 0.05f * h),
                   juce::Justification::topLeft);
    }
}

void KELO_SG_EDITOR_CURVE_GL::paintStrip(juce::Graphics& g) const {
    const juce::Rectangle<float>& strip = overviewStrip;
    const float h = strip.getHeight(), amount = zoom.zoomAmount;
    const juce::Colour colour = panelColour::hint;
    // Hovering over the magnifier lights the whole strip, as both belong to the zoom.
    g.setColour(
        colour.withAlpha(0.7f + 0.3f * std::max(glows[stripHover].value, spot == Spot::magnifier ? 1.0f : 0.0f)));
    g.fillRoundedRectangle(strip, 0.17f * h);
    // The words wait until the zoom is more than half open, and change once the strip is held.
    if (amount > 0.5f) {
        const char* const text = held == Held::strip   ? "UP=ZOOM IN"
                                 : spot == Spot::strip ? "ADJUST ZOOM"
                                                       : "MOUSEWHEEL ZOOM";
        g.setColour(juce::Colours::black.withAlpha(spot == Spot::strip ? 0.73f : 0.55f));
        g.setFont(editorFont(FontRole::textBold, 0.7f * h));
        g.drawText(juce::translate(text), strip.withTrimmedLeft(0.35f * h), juce::Justification::centredLeft);
    }
    if (amount > 0.0f) {
        // The thumb covers the visible share of the strip, less 1.6 pixels at each end. A view
        // from 0.25 to 0.35 on a strip of 400 starts at 101.6 and is 36.8 wide. At least 2 pixels
        // remain, however deep the zoom.
        const float width = std::max(2.0f, zoom.viewWidth() * strip.getWidth() - 3.2f);
        const float strength = spot == Spot::thumb || held == Held::thumb ? 1.0f : 0.45f;
        g.setColour(juce::Colours::black.withAlpha(strength * amount * amount));
        g.fillRoundedRectangle(strip.getX() + zoom.viewStart * strip.getWidth() + 1.6f, strip.getY() + 1.6f, width,
                               0.44f * h, 0.07f * h);
    }
    if (spot == Spot::strip && mouseInside) {  // what is under the mouse stays there while the strip is dragged
        const CurveArea shown = area();
        // The grabbed place is converted at each painting, because dragging the strip changes the
        // view beneath it.
        const float x = std::clamp(held == Held::strip ? shown.across(zoom.grabbedPlace()) : lookedAt.x, shown.left,
                                   shown.right()),
                    side = 0.055f * static_cast<float>(getHeight());
        g.setColour(colour);
        g.fillRect(x - 1.0f, 0.0f, 2.0f, strip.getY());
        drawIcon(g, icon::magnifier, juce::Rectangle<float>(x, strip.getY() - side, side, side).reduced(0.17f * side),
                 colour, 7.0f);
    }
    drawIcon(g, icon::magnifier, magnifierButton.reduced(0.1f * magnifierButton.getWidth()),
             juce::Colours::black.withAlpha(spot == Spot::magnifier ? 1.0f : 0.75f), 7.0f);
}

void KELO_SG_EDITOR_CURVE_GL::paintGridButtons(juce::Graphics& g) const {
    // A button with an empty rectangle is not on offer and draws nothing.
    const auto draw = [&](const juce::Rectangle<float>& button, const char* picture, bool isHovered) {
        if (button.isEmpty()) return;
        g.setColour(panelColour::hint.withAlpha(isHovered ? 1.0f : 0.7f));
        g.fillRoundedRectangle(button, 0.17f * button.getHeight());
        const float side = 0.8f * button.getHeight();
        drawIcon(g, picture, juce::Rectangle<float>(side, side).withCentre(button.getCentre()),
                 juce::Colours::black.withAlpha(isHovered ? 1.0f : 0.75f), 7.0f);
    };
    draw(gridCreateButton, icon::plus, spot == Spot::gridCreate);
    draw(gridRecallButton, icon::hexagon, spot == Spot::gridRecall);
}

}  // namespace tovex
