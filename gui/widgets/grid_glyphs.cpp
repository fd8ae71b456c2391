/*
 * Builds vector outlines, each in coordinates of its own, and places them in a box. The builders
 * return plain paths without colour or final size; fitted scales one to its box, while dots works
 * directly in the coordinates of the box. drawMouse is the one function here that paints: it keeps
 * one set of mouse parts and places them all by the outline of the body.
 */
#include "gui/widgets/grid_glyphs.h"

#include "gui/window/look.h"

#include <initializer_list>
#include <span>

namespace tovex::gridGlyph {
namespace {

using Point = juce::Point<float>;

// Needs at least one corner, since the first is read without a check. The last side, back to the
// first corner, is added by closing the path.
juce::Path polygon(std::initializer_list<Point> corners) {
    juce::Path path;
    path.startNewSubPath(*corners.begin());
    for (const Point corner : std::span(corners).subspan(1)) path.lineTo(corner);
    path.closeSubPath();
    return path;
}

const juce::Colour dark{ 0xff1f1f1f };

}  // namespace

juce::Path cell() {
    juce::Path path;
    // The first corner is at the top, 40 units from the centre, so the hexagon is 80 high but only
    // about 69.3 wide.
    path.addPolygon({ 40.0f, 40.0f }, 6, 40.0f);
    return path;
}

juce::Path recall() {
    juce::Path path = cell();
    // The hands go out and back along the same lines and enclose no area. They show when the path
    // is stroked, but a fill leaves them out.
    path.addPath(polygon({ { 40.0f, 13.2f }, { 40.0f, 40.0f }, { 63.2f, 40.0f }, { 40.0f, 40.0f } }));
    return path;
}

juce::Path preview() {
    juce::Path path;
    const Point source{ 10.0f, 50.0f };
    path.addEllipse(juce::Rectangle<float>(5.0f, 5.0f).withCentre(source));
    // Radians clockwise from the top, about 45.5 to 134.5 degrees, so the middle of each arc
    // points exactly right. The last argument of each arc is the inner edge as a part of the
    // outer: 0.55 of a radius of 8.5 leaves a band from about 4.7 to 8.5.
    constexpr float from = 0.79379636f, to = 2.3477964f;  // to the right
    path.addPieSegment(juce::Rectangle<float>(17.0f, 17.0f).withCentre(source), from, to, 0.55f);
    path.addPieSegment(juce::Rectangle<float>(28.0f, 28.0f).withCentre(source), from, to, 0.77f);
    return path;
}

juce::Path plus() {
    return polygon({ { 40, 0 },
                     { 80, 0 },
                     { 80, 40 },
                     { 120, 40 },
                     { 120, 80 },
                     { 80, 80 },
                     { 80, 120 },
                     { 40, 120 },
                     { 40, 80 },
                     { 0, 80 },
                     { 0, 40 },
                     { 40, 40 } });
}

juce::Path triangle() {
    // All sides are equal, and the centre is at (40, 40) with the corners 40 units away, the same
    // circle as that of the hexagon in cell.
    return polygon({ { 40.0f, 80.0f }, { 74.641f, 20.0f }, { 5.359f, 20.0f } });
}

juce::Path trace() {
    juce::Path path;
    for (const Point toe : { Point{ 226, 306 }, Point{ 166, 334 }, Point{ 286, 334 } })
        path.addEllipse(juce::Rectangle<float>(52.0f, 52.0f).withCentre(toe));
    path.startNewSubPath(226, 344);
    path.cubicTo(254, 344, 276, 366, 276, 394);
    path.cubicTo(276, 422, 256, 464, 224, 464);
    path.cubicTo(192, 464, 176, 422, 176, 394);
    path.cubicTo(176, 366, 198, 344, 226, 344);
    path.closeSubPath();
    return path;
}

juce::Path equals() {
    juce::Path path;
    path.addRectangle(640, 392, 184, 40);
    path.addRectangle(640, 464, 184, 40);
    return path;
}

juce::Path arrows() {
    // The outline goes clockwise from the upper tip around the centre (460, 564). Each tip is 56
    // units from it, and the shafts are 16 units thick.
    return polygon({ { 460, 508 }, { 484, 532 }, { 468, 532 }, { 468, 556 }, { 492, 556 }, { 492, 540 },
                     { 516, 564 }, { 492, 588 }, { 492, 572 }, { 468, 572 }, { 468, 596 }, { 484, 596 },
                     { 460, 620 }, { 436, 596 }, { 452, 596 }, { 452, 572 }, { 428, 572 }, { 428, 588 },
                     { 404, 564 }, { 428, 540 }, { 428, 556 }, { 452, 556 }, { 452, 532 }, { 436, 532 } });
}

juce::Path die() {
    juce::Path path;
    path.addRoundedRectangle(672, 88, 244, 244, 34);
    return path;
}

juce::Path wordmark() {
    juce::GlyphArrangement letters;
    // The baseline is at y = 0, so the letters stand at negative heights until the path is moved,
    // as fitted does.
    letters.addLineOfText(editorFont(FontRole::textBold, 100.0f), "WAVLOOM", 0.0f, 0.0f);
    juce::Path path;
    letters.createPath(path);
    return path;
}

Mouse mouse() {
    // The four parts share one coordinate system and must be placed by the same transform. The
    // wheel, from 440 to 480, lies in the gap between the inner edges of the buttons at 432 and
    // 488.
    Mouse mouse;
    mouse.body.startNewSubPath(312, 528);
    mouse.body.cubicTo(312, 744, 600, 744, 600, 528);
    mouse.body.lineTo(600, 360);
    mouse.body.cubicTo(600, 192, 312, 192, 312, 360);
    mouse.body.closeSubPath();
    mouse.left.startNewSubPath(328, 392);
    mouse.left.quadraticTo(320, 256, 456, 248);
    mouse.left.lineTo(456, 328);
    mouse.left.cubicTo(432, 328, 432, 344, 432, 392);
    mouse.left.closeSubPath();
    mouse.wheel.startNewSubPath(440, 352);
    mouse.wheel.cubicTo(440, 328, 480, 328, 480, 352);
    mouse.wheel.lineTo(480, 448);
    mouse.wheel.cubicTo(480, 472, 440, 472, 440, 448);
    mouse.wheel.closeSubPath();
    mouse.right.startNewSubPath(584, 392);
    mouse.right.quadraticTo(592, 256, 464, 248);
    mouse.right.lineTo(464, 328);
    mouse.right.cubicTo(488, 328, 488, 344, 488, 392);
    mouse.right.closeSubPath();
    return mouse;
}

juce::Path fitted(const juce::Path& glyph, juce::Rectangle<float> box) {
    juce::Path path = glyph;
    // A glyph or box without width or height gives no usable scale, so the glyph then comes back
    // unchanged. Otherwise its proportions are kept: a glyph of 120 by 120 in a box of 60 by 30
    // becomes 30 by 30, with 15 free on either side.
    if (!box.isEmpty() && !glyph.getBounds().isEmpty())
        path.applyTransform(glyph.getTransformToScaleToFit(box, true, juce::Justification::centred));
    return path;
}

juce::Path dots(juce::Rectangle<float> box, float diameter, float distance) {
    juce::Path path;
    // Both sizes are fractions of the height of the box; its width only moves the centre. At a
    // height of 50, a diameter of 0.2 and a distance of 0.25 give dots 10 wide, the outer ones
    // 12.5 from the centre in x and in y.
    const float size = box.getHeight(), away = distance * size;
    for (const Point place :
         { Point{}, Point{ -away, -away }, Point{ away, -away }, Point{ -away, away }, Point{ away, away } })
        path.addEllipse(juce::Rectangle<float>(diameter * size, diameter * size).withCentre(box.getCentre() + place));
    return path;
}

void drawMouse(juce::Graphics& g, juce::Rectangle<float> box, MouseButton button, float alpha) {
    static const Mouse parts = mouse();
    if (alpha <= 0.0f || box.isEmpty()) return;
    const auto place = parts.body.getTransformToScaleToFit(box, true, juce::Justification::centred);
    const float height = box.getHeight();
    g.setColour(juce::Colours::white.withAlpha(alpha));
    g.fillPath(parts.body, place);
    g.setColour(juce::Colours::black.withAlpha(alpha));
    // The stroke is made after the transform, so its thickness is in units of the target and has
    // to follow the height of the box: 3.85 at a height of 100.
    g.strokePath(parts.body, juce::PathStrokeType(0.0385f * height), place);
    // Indexed by MouseButton, so the order must match the enum. The loop starts at leftButton and
    // never reaches the null entry; with none, no button is filled.
    const juce::Path* const buttons[] = { nullptr, &parts.left, &parts.wheel, &parts.right };
    for (int i = leftButton; i <= rightButton; ++i) {
        g.setColour(dark.withAlpha(alpha));
        g.strokePath(*buttons[i], juce::PathStrokeType(0.0119f * height), place);
        if (i != button) continue;
        g.setColour(dark.withAlpha(0.85f * alpha));
        g.fillPath(*buttons[i], place);
    }
}

}  // namespace tovex::gridGlyph
