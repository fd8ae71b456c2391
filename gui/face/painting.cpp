/*
 * Paints the face in two layers: paintGround draws the standing picture of wells, caps, resting
 * buttons and captions, and paintElements draws what changes over it, for a chosen set of
 * elements. coveredBy tells which area an element's changing part may touch, so it has to follow
 * what paintElements draws, and drawPart brings back a part of an image. The Model is read and not
 * changed; places come from the geometry functions. The curve's fill goes straight into the pixels
 * of the picture, so the canvas must draw on that same picture, at the same scale and origin.
 */
#include "gui/face/painting.h"

#include "engine/chain/units.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/effects/unit_ids.h"
#include "gui/face/colours.h"

#include <cmath>
#include <numbers>

namespace tovex::face {

namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr float captionSpacing = 0.033f;  // 0.04 em between capitals, as a part of the line's height
// Angles are in radians, clockwise from the top; `hole` is the inner diameter as a part of the
// outer one.
juce::Path ringBetween(Area disc, float from, float to, float hole) {
    juce::Path ring;
    ring.addPieSegment(disc, from, to, hole);
    return ring;
}

/// Units whose choices are written on the buttons.
bool namesButtons(int unit) noexcept {
    using namespace unit;
    constexpr int units[] = { shaperMode,  ladderMode,    buttonNumber,    modulationSource,
                              loopTrigger, bendResonance, freezeSynth,     filterType,
                              loopEffect,  gridButton,    visualMode,      freezeLadderMode,
                              panLaw,      loopDelayMode, oscillatorType,  modulationSourceNoOff,
                              diodeShape,  ladderVariant, oscillatorEffect };
    return std::find(std::begin(units), std::end(units), unit) != std::end(units);
}

void nameButton(const Canvas& canvas, const FFX_ElementLook& selector, int choice, int choices, Area button,
                juce::Colour colour) {
    juce::String name;
    UNIT_get_LABEL(true, name, selector.unit, positionOfStep(choice, choices));
    const float height = button.getHeight() * 0.95f * selector.styleValues[Style::nameSize] + canvas.size.x / 1912.0f;
    write(canvas, { name, button, height }, FontRole::caption, colour);
}

bool isControl(const FFX_Element& element) noexcept {
    return isCurve(element) || isKnob(element) || isButtons(element);
}

bool areDrawnAsButtons(const FFX_Element& element) noexcept {
    // The style is a number used as a switch. An element with it set gets no keys and no light,
    // but can still show its caption, value and lock.
    return isButtons(element) && element.styleValues[Style::isNoButton] < 0.5f;
}

// --- The ground

void paintWell(const Canvas& canvas, const FFX_Element& element, bool isContrasted) {
    juce::Graphics& g = canvas.g;
    const Area place = placeOf(element, canvas.size);
    g.setColour(colour::ink);
    g.fillRect(place);

    const float unit = canvas.size.x / 1912.0f;
    const float thickness =
        std::max(1.0f, std::round(2.0f * unit));  // whole pixels, and fainter where that is too much
    // At a width of 478 the line would be half a pixel thick: it is drawn 1 pixel thick at half
    // the strength, 0.045.
    g.setColour(juce::Colours::white.withAlpha(0.09f * std::min(1.0f, 2.0f * unit / thickness)));
    for (const float quarter : { 0.25f, 0.5f, 0.75f })
        g.fillRect(std::round(place.getX() + quarter * place.getWidth() - 0.5f * thickness), place.getY(), thickness,
                   place.getHeight());
    if (hasTag(element, Tag::bipolar))
        g.fillRect(place.getX(), std::round(place.getCentreY() - 0.5f * thickness), place.getWidth(), thickness);

    const EdgeMarks marks = edgeMarksOf(element.label);
    const float height = 25.0f * unit;
    const auto mark = [&](const char* text, float top) {
        const juce::String words = juce::String::fromUTF8(text);
        const juce::Font font = editorFont(FontRole::caption, height);
        // `write` centres its text, so a box just as wide as the words sets them flush left. The
        // extra pixel keeps rounding from squeezing them.
        write(canvas, { words, { place.getX() + 9.0f * unit, top, widthOf(words, font) + 1.0f, height }, height },
              FontRole::caption, juce::Colours::white.withAlpha(isContrasted ? 0.9f : 0.45f));
    };
    mark(marks.top, place.getY() + 4.0f * unit);
    mark(marks.bottom, place.getBottom() - 3.0f * unit - height);
}

void paintCap(const Canvas& canvas, const FFX_Element& element, int theme) {
    juce::Graphics& g = canvas.g;
    const Area rim = discOf(element, rimRadius, canvas.size), disc = discOf(element, ringRadius, canvas.size);
    const float radius = 0.5f * rim.getWidth();

    const Theme& row = themes[static_cast<std::size_t>(theme)];
    const juce::Colour shade = juce::Colours::black.interpolatedWith(juce::Colour(row.tint), row.strength);
    constexpr float inner = 0.9f, outer = 1.22f;
    const Area shadow =
        rim.translated(0.0f, 0.12f * radius).withSizeKeepingCentre(2.0f * outer * radius, 2.0f * outer * radius);
    juce::ColourGradient fading(shade.withAlpha(0.3f), shadow.getCentre(), shade.withAlpha(0.0f),
                                shadow.getCentre().translated(outer * radius, 0.0f), true);
    // Even up to 0.9 / 1.22, about 74 percent of the way out, and from there fading to nothing.
    fading.addColour(inner / outer, shade.withAlpha(0.3f));
    g.setGradientFill(fading);
    juce::Path seen;  // not what the rim covers: a gradient costs more than everything else on the face
    seen.addEllipse(shadow);
    // Two pixels smaller than the rim, so the shadow continues beneath its smoothed edge and no
    // light seam appears.
    seen.addEllipse(rim.reduced(2.0f));
    // Even-odd filling leaves out what lies in both ellipses.
    seen.setUsingNonZeroWinding(false);
    g.fillPath(seen);

    g.setColour(colour::ink);
    g.fillEllipse(rim);
    const float hole = ringHole(element);
    g.setColour(colour::ringTrack);
    // The same 270 degrees that the pointer covers, open at the bottom.
    g.fillPath(ringBetween(disc, -0.75f * pi, 0.75f * pi, hole));
    const float capWidth = (hole - 0.04f) * disc.getWidth();
    g.setColour(colour::cap);
    g.fillEllipse(disc.withSizeKeepingCentre(capWidth, capWidth));
}

void paintKeys(const Canvas& canvas, const FFX_Element& element, int theme, bool isContrasted) {
    const juce::Colour resting = keyColour(theme, isContrasted), names = keyTextColour(theme, isContrasted);
    const auto all = buttonsOf(element, canvas.size);
    const int count = static_cast<int>(all.size());
    for (int i = 0; i < count; ++i) {
        const Area button = all[static_cast<std::size_t>(i)];
        const Key key = keyOf(element, button);
        // Each button shows the colour of the theme with the same number. The count has to match,
        // as the button's number is the index into `themes`.
        const bool isDot = hasTag(element, Tag::theme) && count == static_cast<int>(themes.size());
        canvas.g.setColour(isDot ? juce::Colour(themes[static_cast<std::size_t>(i)].dot) : resting);
        canvas.g.fillRoundedRectangle(key.area, key.corner);
        if (count > 1 && namesButtons(element.unit)) nameButton(canvas, element, i, count, button, names);
    }
}

void paintCaption(const Canvas& canvas, const FFX_Element& element, juce::Colour colour) {
    // `coveredBy` measures with the same spacing; the two have to stay alike.
    write(canvas, captionOf(element, canvas.size), FontRole::caption, colour, captionSpacing);
}

void paintMark(const Canvas& canvas) {
    const float height = 0.16f * canvas.size.y, scale = 1.7f * height / 190.0f;
    const Point corner(std::round(0.07f * canvas.size.x) - 0.85f * height,
                       std::round(0.88f * canvas.size.y) - 26.0f * scale);
    canvas.g.setColour(juce::Colours::white.withAlpha(0.777f));
    canvas.g.strokePath(markPath(), juce::PathStrokeType(0.01f * canvas.size.y),
                        juce::AffineTransform::scale(scale).translated(corner));
}

// --- Curves

Point controlOf(const KELO_SHAPE_SEGMENT_Store& s) noexcept {
    // cx and cy are parts of the way from start to end. From (0.2, 0.8) to (0.6, 0.4) with cx =
    // 0.5 and cy = 0.25 the point is (0.4, 0.7).
    return { s.x1 + s.cx * std::abs(s.x2 - s.x1), s.y1 + s.cy * (s.y2 - s.y1) };
}

/// The line from end to end, with the jumps between the segments.
juce::Path outlineOf(const KELO_SHAPE_Short& curve, Area window) {
    // Curves count y upwards from 0 to 1, the screen downwards, so y = 1 lands on the window's
    // top.
    const auto at = [&](float x, float y) {
        return Point(window.getX() + x * window.getWidth(), window.getY() + (1.0f - y) * window.getHeight());
    };
    juce::Path line;
    for (const KELO_SHAPE_SEGMENT_Store& segment : curve.segments) {
        const Point start = at(segment.x1, segment.y1), end = at(segment.x2, segment.y2);
        // A segment that doesn't start where the last one ended is joined by a straight line, so
        // the curve stays one subpath and can be closed and filled.
        if (line.isEmpty())
            line.startNewSubPath(start);
        else if (line.getCurrentPosition() != start)
            line.lineTo(start);
        // In a segment that runs to the right, equal factors put the control point on the straight
        // line between the ends; in a vertical one it has the same x as both.
        if (segment.cx == segment.cy || segment.x1 == segment.x2) {
            line.lineTo(end);
        } else {
            const Point control = controlOf(segment), bend = at(control.x, control.y);
            line.cubicTo(bend, bend, end);
        }
    }
    return line;
}

void paintGrid(const Canvas& canvas, const FFX_Element& element, Area window, float unit) {
    juce::Graphics& g = canvas.g;
    const int thickness = std::max(1, juce::roundToInt(unit));  // whole pixels, and fainter where that is too much
    g.setColour(juce::Colours::white.withAlpha(0.25f * std::min(1.0f, unit / static_cast<float>(thickness))));
    const auto area = window.toNearestInt();
    constexpr int mostLines = 256;
    const auto lines = [&](int divisions, float from, float length, auto&& draw) {
        // No division means no lines, and this also keeps out a division by 0. Beyond the limit
        // the lines would run into one surface.
        if (divisions < 1 || divisions > mostLines) return;
        // Both borders are included: 4 divisions draw 5 lines. Each place is worked out anew from
        // i, so rounding errors don't add up.
        for (int i = 0; i <= divisions; ++i)
            draw(juce::roundToInt(from + length * static_cast<float>(i) / static_cast<float>(divisions)) -
                 thickness / 2);
    };
    lines(element.gridDivisionsX, window.getX(), window.getWidth(),
          [&](int x) { g.fillRect(x, area.getY(), thickness, area.getHeight()); });
    lines(element.gridDivisionsY, window.getY(), window.getHeight(),
          [&](int y) { g.fillRect(area.getX(), y, area.getWidth(), thickness); });
}

void paintDecibels(const Canvas& canvas, Area window) {
    juce::Graphics& g = canvas.g;
    const float half = 0.5f * window.getHeight(), height = 0.1f * half, gap = 0.02f * half;
    // Parts of the half height, mirrored about the middle. They follow the amplitude: half of it
    // is about -6 dB, a quarter about -12 dB.
    constexpr std::pair<float, const char*> levels[] = {
        { 1.0f, "0 dB" }, { 0.75f, "-3 dB" }, { 0.5f, "-6 dB" }, { 0.25f, "-12 dB" }, { 0.0f, "" }
    };
    for (const auto& [level, text] : levels)
        for (const float side : { -1.0f, 1.0f }) {
            // The middle belongs to both sides; a second pass would make its line brighter than
            // the others.
            if (level == 0.0f && side > 0.0f) continue;
            const float y = window.getCentreY() + side * level * half;
            g.setColour(juce::Colours::lightgrey.withAlpha(0.17f));
            g.fillRect(window.getX(), y, window.getWidth(), canvas.density);
            g.setColour(juce::Colours::lightgrey.withAlpha(0.37f));
            g.setFont(editorFont(FontRole::text, height));
            // The label lies on the inner side of its line, below it in the upper half and above
            // it in the lower, so that the outermost ones stay in the window.
            const Area row(window.getX() + gap, side < 0.0f ? y + gap : y - gap - height,
                           window.getWidth() - 2.0f * gap, height);
            g.drawText(text, row, juce::Justification::left, false);
            g.drawText(text, row, juce::Justification::right, false);
        }
}

/// The two ends of a window and the handle between them.
void paintRangeBar(const Canvas& canvas, const FFX_Element& element, Span span, const Look& look) {
    juce::Graphics& g = canvas.g;
    const Area place = placeOf(element, canvas.size), window = windowOf(element, span, canvas.size);
    const float line = 2.8f * 0.0007f * place.getWidth();
    const auto bar = [&](float y, float level, bool isInside) {
        // With the whole range in view the ends stay invisible until one of them is highlighted.
        if (span.range >= 1.0f && look.upperEnd <= 0.0f && look.lowerEnd <= 0.0f) return;
        g.setColour(juce::Colours::white);
        const float thickness = 0.5f * (line + level * canvas.density);
        if (span.range < 1.0f && isInside) g.fillRect(place.getX(), y - 0.5f * thickness, place.getWidth(), thickness);
        if (level <= 0.0f) return;
        // As the level rises to 1, the grip shrinks from the full width to 34 percent and grows to
        // 4 percent of the height.
        const Area grip = Area(place.getWidth() * (1.0f - 0.66f * level), 0.04f * place.getHeight() * level)
                              .withCentre({ place.getCentreX(), y });
        g.setColour(juce::Colours::white.withAlpha(0.5f * level));
        g.fillRect(grip);
        for (const float edge : { grip.getY(), grip.getBottom() })
            g.fillRect(grip.withTop(edge).withHeight(0.9f * line + level * canvas.density));
    };
    bar(window.getY(), look.upperEnd, span.offset < 1.0f);
    bar(window.getBottom(), look.lowerEnd, span.offset > 0.0f);

    const Area handle = rangeBarOf(element, span, canvas.size).handle;
    const float side = handle.getWidth(), over = look.handle, held = look.handleHeld;
    const Area circle = handle.expanded(0.13f * side * over);
    const float thickness = std::max(canvas.density, side * (over + 2.0f) * 0.043f);
    g.setColour(juce::Colours::white);
    g.drawEllipse(circle, thickness);
    if (over < 1.0f) {
        // The line to the right edge draws back from the circle as `over` rises, and is gone at 1.
        const float left = circle.getRight() + over * (place.getRight() - circle.getRight());
        g.fillRect(left, circle.getCentreY() - 0.5f * thickness, place.getRight() - left, thickness);
    }
    if (held > 0.0f) {
        g.setColour(juce::Colours::white.withAlpha(std::sqrt(held)));
        g.fillEllipse(handle.reduced(std::max(0.0f, side * (2.8f - held) * 0.13f)));
    }
    if (const float alpha = 0.5f * (held + over); alpha > 0.0f) {  // arrows in the directions in which it moves
        g.setColour(juce::Colours::white.withAlpha(std::min(1.0f, alpha)));
        const float reach = circle.getHeight() * (0.75f + 0.17f * held), half = 0.45f * side;
        for (const float way : { -1.0f, 1.0f }) {
            juce::Path arrow;
            const float y = circle.getCentreY() + way * reach;
            arrow.addTriangle(circle.getCentreX() - half, y, circle.getCentreX() + half, y, circle.getCentreX(),
                              y + way * half);
            g.fillPath(arrow);
        }
    }
}

/// Fills the shape in an edge table with one colour that fades from row to row. Four shapes change in each frame, and
/// JUCE's gradient, which is calculated for every pixel, would take a sixth of its time.
class FadingFill {
public:
    // `bounds` has to lie inside the picture, whose pixels are written as juce::PixelRGB. One row
    // of the opaque colour is laid out with the picture's own stride, so that mixing can run
    // through the bytes without regard to channels. A fade of no length counts as one pixel, which
    // keeps out a division by 0.
    FadingFill(juce::Image& picture, juce::Rectangle<int> bounds, juce::Colour colour, float top, float bottom)
        : data(picture, bounds.getX(), bounds.getY(), bounds.getWidth(), bounds.getHeight(),
               juce::Image::BitmapData::readWrite),
          area(bounds),
          opacity(colour.getFloatAlpha()),
          fadeFrom(top),
          fadeLength(std::max(1.0f, bottom - top)),
          row(static_cast<std::size_t>(data.width * data.pixelStride)) {
        for (int x = 0; x < data.width; ++x)
            reinterpret_cast<juce::PixelRGB*>(row.data() + x * data.pixelStride)
                ->set(colour.withAlpha(1.0f).getPixelARGB());
    }

    // What juce::EdgeTable calls. Levels are 0..255.
    void setEdgeTableYPos(int y) noexcept {
        line = data.getLinePointer(y - area.getY());
        // The opacity at the bottom as a part of that at the top: 0.777 falls to 0.37.
        constexpr float faded = 0.37f / 0.777f;
        const float down = clamp01((static_cast<float>(y) + 0.5f - fadeFrom) / fadeLength);
        alpha = opacity * (1.0f + (faded - 1.0f) * down);
    }
    // The table sets the row before it reports pixels in it, so `line` and `alpha` are those of
    // this row.
    void handleEdgeTablePixel(int x, int level) noexcept { handleEdgeTableLine(x, 1, level); }
    void handleEdgeTablePixelFull(int x) noexcept { handleEdgeTableLine(x, 1, 255); }
    void handleEdgeTableLineFull(int x, int width) noexcept { handleEdgeTableLine(x, width, 255); }
    void handleEdgeTableLine(int x, int width, int level) noexcept {
        const auto first = static_cast<std::size_t>((x - area.getX()) * data.pixelStride);
        // Scales to 0..256: at full coverage an alpha of 0.777 gives 199. The factor 256 / 255
        // lets full coverage at alpha 1 reach 256, which replaces the old pixel entirely.
        mix(line + first, row.data() + first, width * data.pixelStride,
            static_cast<std::uint16_t>(alpha * static_cast<float>(level) * (256.0f / 255.0f) + 0.5f));
    }

private:
    /// In 16 bits, so that the compiler can process many at once.
    static void mix(juce::uint8* __restrict to, const juce::uint8* __restrict from, int count,
                    std::uint16_t share) noexcept {
        // The two shares add up to 256, so the sum is at most 255 * 256 = 65280 and fits into 16
        // bits.
        const auto rest = static_cast<std::uint16_t>(256 - share);
        for (int i = 0; i < count; ++i)
            to[i] = static_cast<juce::uint8>(static_cast<std::uint16_t>(to[i] * rest + from[i] * share) >> 8);
    }

    // Has to stand before `row`, whose size is taken from it during construction.
    juce::Image::BitmapData data;
    juce::Rectangle<int> area;
    float opacity, fadeFrom, fadeLength, alpha = 0.0f;
    std::vector<juce::uint8> row;  // of the colour alone
    juce::uint8* line = nullptr;
};

void paintCurve(const Canvas& canvas, juce::Image& picture, const Model& model, int index, const Look& look) {
    juce::Graphics& g = canvas.g;
    // The caller has to make sure that the element exists; paintElements does so through
    // `visible`.
    const FFX_Element& element = *model.find(index);
    const Area place = placeOf(element, canvas.size);
    // Asleep: the shade lies over the empty well, and neither curve nor bar is drawn.
    if (!model.isActive(index)) {
        g.setColour(model.theme() == night ? juce::Colours::black.withAlpha(0.73f)
                                           : juce::Colours::grey.withAlpha(0.82f));
        g.fillRect(place);
        return;
    }
    juce::Graphics::ScopedSaveState saved(g);
    // The window can be larger than the place. The clip also binds the fill below, which doesn't
    // draw through g but takes its bounds from it.
    g.reduceClipRegion(place.getSmallestIntegerContainer());

    const Span span = model.spanOf(index);
    const Area window = windowOf(element, span, canvas.size);
    const float unit = 0.0007f * place.getWidth();
    if (hasTag(element, Tag::decibels))
        paintDecibels(canvas, window);
    else if (span.range > 0.0f)
        paintGrid(canvas, element, window, unit);

    const KELO_SHAPE_Short* const curve = model.curveOf(index);
    if (curve != nullptr && !curve->segments.empty() && span.range > 0.0f) {
        const juce::Path line = outlineOf(*curve, window);
        juce::Path area = line;
        area.lineTo(line.getCurrentPosition().withY(window.getBottom()));
        area.lineTo(window.getX() + curve->segments.front().x1 * window.getWidth(), window.getBottom());
        area.closeSubPath();
        if (const auto bounds = g.getClipBounds().getIntersection(picture.getBounds()); !bounds.isEmpty()) {
            const juce::Colour colour(themes[static_cast<std::size_t>(model.theme())].curve);
            FadingFill fill(picture, bounds, colour.withAlpha(0.777f), window.getY(), window.getBottom());
            juce::EdgeTable(bounds, area, {}).iterate(fill);
        }
        g.setColour(colourOf(element, Paint::line));
        // After the fill, so that it isn't covered. It never gets thinner than 1.7 times the
        // density.
        g.strokePath(line, juce::PathStrokeType(std::max(2.8f * unit, 1.7f * canvas.density)));

        if (hasTag(element, Tag::response)) {
            // Looks at where the segments start and the last one ends, not at the bends between.
            // Below 0.05 the window gradually turns red: a highest point of 0.02 gives (0.05 -
            // 0.02) / 0.05 = 0.6.
            float highest = curve->segments.back().y2;
            for (const auto& segment : curve->segments) highest = std::max(highest, segment.y1);
            constexpr float silent = 0.05f;
            g.setColour(juce::Colours::red.withAlpha(clamp01((silent - highest) / silent)));
            g.fillRect(window);
        }
    }
    if (model.hasRangeBar(index)) paintRangeBar(canvas, element, span, look);
}

// --- Buttons and knobs

void paintLight(const Canvas& canvas, const Model& model, int index) {
    const FFX_Element& element = *model.find(index);
    // Asleep, a button keeps the resting key of the ground.
    if (!model.isActive(index)) return;
    const auto all = buttonsOf(element, canvas.size);
    const int count = static_cast<int>(all.size());
    const bool isSingle = count < 2;
    constexpr float off = 0.01f;
    if (isSingle && element.value <= off) return;

    const int chosen = quantize_01(element.value, count);
    const Area button = all[static_cast<std::size_t>(chosen)];
    const Key key = keyOf(element, button);
    const juce::Colour light = colourOf(element, Paint::light);
    canvas.g.setColour(isSingle ? light.withAlpha(element.value) : light);
    canvas.g.fillRoundedRectangle(key.area, key.corner);
    // The lit key may have covered the caption, so it is written again in black, which can be read
    // on the light. One that is meant to be invisible stays so, as `write` skips transparent
    // colours.
    if (isSingle && element.value > 0.5f)
        paintCaption(canvas, element,
                     colourOf(element, Paint::caption).isTransparent() ? juce::Colour() : juce::Colours::black);
    // Likewise the name that paintKeys wrote on this button.
    if (!isSingle && namesButtons(element.unit))
        nameButton(canvas, element, chosen, count, button, juce::Colours::black);
}

void paintKnob(const Canvas& canvas, const Model& model, int index, const Look& look) {
    juce::Graphics& g = canvas.g;
    const FFX_Element& element = *model.find(index);
    const Area disc = discOf(element, ringRadius, canvas.size);
    const float reach = 0.82f * 0.5f * disc.getWidth();
    const float near = element.styleValues[Style::pointerNear], far = element.styleValues[Style::pointerFar];
    const float half = (2.0f * element.styleValues[Style::pointerWidth] + 1.0f) * 0.028f * reach;
    juce::Path pointer;
    // Lies to the left of the origin with its outer end at the larger of the two radii, so that
    // the rotation below turns it about the disc's centre.
    pointer.addRoundedRectangle(-std::max(near, far) * reach, -half, std::abs(near - far) * 1.2f * reach, 2.0f * half,
                                half);
    g.setColour(colourOf(element, Paint::line));
    // Unturned, it points left. Value 0 turns it by -45 degrees to the lower left, 0.5 by 90 to
    // the top, and 1 by 225 to the lower right.
    g.fillPath(pointer,
               juce::AffineTransform::rotation(element.value * 1.5f * pi - 0.25f * pi).translated(disc.getCentre()));

    // Here the shade comes after the pointer, so the position still shows through, but the ring is
    // left out.
    if (!model.isActive(index)) {
        g.setColour(model.theme() == night ? juce::Colours::black.withAlpha(0.71f)
                                           : juce::Colours::lightgrey.withAlpha(0.64f));
        g.fillEllipse(disc);
        return;
    }
    const float glow = index == look.glowing ? look.glow : 0.0f;
    // The ring ends at auxValue, the pointer at value, so the two can differ. 0.5 gives an angle
    // of 0, the top.
    const float end = (element.auxValue * 1.5f - 0.75f) * pi, style = element.styleValues[Style::ring];
    const bool isStepped = style < 1.0f && (element.type == ElementType::steppedKnob || style >= 0.01f);
    // Half the length of the mark: 5.4 degrees, and twice that at full glow.
    const float piece = (1.0f + glow) * 0.03f * pi;
    // Three kinds of ring: a short mark around the end, an arc from the top for a style of 1 or
    // more, or an arc from the lower left.
    const float from = isStepped ? end - piece : style >= 1.0f ? 0.0f : -0.75f * pi;
    const float hole = ringHole(element);
    const juce::Path ring = ringBetween(disc, from, isStepped ? end + piece : end, hole);
    g.setColour(colourOf(element, Paint::moving));
    g.fillPath(ring);
    if (glow > 0.0f) g.strokePath(ring, juce::PathStrokeType(hole * glow * canvas.density));
}

/// The value beside a control, and how visible it is: 0 = not at all.
struct ShownValue {
    Writing writing;
    float level = 0.0f;
};
// Used by paintValue and by coveredBy, so that what is painted and what is measured can't drift
// apart.
ShownValue shownValueOf(const Model& model, int index, Point size) {
    const FFX_Element& element = *model.find(index);
    if (isCurve(element)) {
        const KELO_SHAPE_Short* const curve = model.curveOf(index);
        if (element.type != ElementType::morphCurve || !model.isActive(index) || curve == nullptr ||
            curve->speed <= 1.0f)
            return {};
        return { valueTextOf(element, speedText(curve->speed).toStdString(), size), 1.0f };
    }
    const bool isAlwaysShown = valueShownBy(element.label) == ValueShown::always;
    // A value that is always shown goes out while the control sleeps; one that fades in follows
    // its own level even then.
    const float level = isAlwaysShown ? (model.isActive(index) ? 1.0f : 0.0f) : clamp01(element.valueReveal);
    if (level <= 0.0f) return {};
    return { valueTextOf(element, element.valueText, size), level };
}

void paintValue(const Canvas& canvas, const Model& model, int index, const Look& look) {
    const ShownValue value = shownValueOf(model, index, canvas.size);
    if (value.level <= 0.0f) return;
    const FFX_Element& element = *model.find(index);
    const int paint = isCurve(element) ? Paint::caption : Paint::value;
    write(canvas, value.writing, FontRole::caption,
          textColourOf(element, paint, model.theme(), look.isContrasted).withMultipliedAlpha(value.level));
}

void paintLock(const Canvas& canvas, const Model& model, int index, const Look& look) {
    const FFX_Element& element = *model.find(index);
    const bool isUsers = look.lock == usersLock;
    if (look.lockLevel <= 0.0f || (isUsers && !hasTag(element, Tag::editable)) ||
        !isLockedAgainstPresets(element.lockGroup, index, look.lock - 1, look.userLocks))
        return;
    const juce::Colour colour = isUsers ? juce::Colours::orange.interpolatedWith(juce::Colours::white, 0.12f)
                                        : juce::Colours::red.interpolatedWith(juce::Colours::white, 0.22f);
    paintCover(canvas, element,
               { colour.withAlpha(0.46f * look.lockLevel), juce::Colours::white.withAlpha(0.65f * look.lockLevel),
                 3.0f * canvas.density });
}

}  // namespace

void paintGround(const Canvas& canvas, const Model& model, bool isContrasted) {
    canvas.g.fillAll(juce::Colour(themes[static_cast<std::size_t>(model.theme())].ground));
    for (int i = 0; i < model.size(); ++i) {
        const FFX_Element* const element = model.visible(i);
        if (element == nullptr) continue;
        if (isCurve(*element)) paintWell(canvas, *element, isContrasted);
        if (isKnob(*element)) paintCap(canvas, *element, model.theme());
        if (areDrawnAsButtons(*element)) paintKeys(canvas, *element, model.theme(), isContrasted);
    }
    // In a second round, so that no shadow or key of a neighbour lies over a caption. The
    // comparison relies on the order of ElementType: types before followCurve get no caption here.
    for (int i = 0; i < model.size(); ++i)
        if (const FFX_Element* element = model.visible(i);
            element != nullptr && element->type >= ElementType::followCurve)
            paintCaption(canvas, *element, textColourOf(*element, Paint::caption, model.theme(), isContrasted));
    paintMark(canvas);
}

void paintElements(const Canvas& canvas, juce::Image& picture, const Model& model, const Look& look,
                   const ElementSet& which) {
    // One round per layer rather than per element: what is painted later lies on top even where
    // neighbours overlap, so values stay readable over curves, and the locks come last.
    const auto each = [&](auto&& isMeant, auto&& paint) {
        for (int i = 0; i < model.size(); ++i)
            if (const FFX_Element* element = model.visible(i);
                element != nullptr && which[static_cast<std::size_t>(i)] && isMeant(*element))
                paint(i);
    };
    each([](const FFX_Element& e) { return isCurve(e) && !hasTag(e, Tag::hidesCurve); },
         [&](int i) { paintCurve(canvas, picture, model, i, look); });
    each(areDrawnAsButtons, [&](int i) { paintLight(canvas, model, i); });
    each(isKnob, [&](int i) { paintKnob(canvas, model, i, look); });
    each(isControl, [&](int i) { paintValue(canvas, model, i, look); });
    each(isControl, [&](int i) { paintLock(canvas, model, i, look); });
}

Area coveredBy(const Model& model, int index, const Look& look, Point size, float density) {
    const FFX_Element* const element = model.visible(index);
    if (element == nullptr || !isControl(*element)) return {};
    const bool hasFrame = look.lockLevel > 0.0f;
    // A knob with a lock needs the larger disc that paintCover uses; otherwise the ring and a
    // margin for its glow are enough.
    Area all = !isKnob(*element) ? placeOf(*element, size)
               : hasFrame        ? discOf(*element, markRadius, size)
                                 : discOf(*element, ringRadius, size).expanded(density);
    // The frame is 3 densities thick, and half of that lies outside the shape.
    if (hasFrame) all = all.expanded(2.0f * density);
    const auto add = [&](const Writing& writing, float spacing) {
        if (writing.text.isEmpty()) return;
        const juce::Font font = editorFont(FontRole::caption, writing.height).withExtraKerningFactor(spacing);
        // A text wider than its box is squeezed to it by `write`, so the box is the limit.
        const float width = std::min(writing.box.getWidth(), widthOf(writing.text, font)) + 2.0f * density;
        all = all.getUnion(writing.box.withSizeKeepingCentre(width, writing.box.getHeight()));
    };
    // paintLight may write the caption again.
    if (isButtons(*element)) add(captionOf(*element, size), captionSpacing);
    add(shownValueOf(model, index, size).writing, 0.0f);
    return all;
}

void drawPart(juce::Graphics& g, const juce::Image& image, juce::Point<int> corner, juce::Rectangle<int> area) {
    // `corner` is where the image's top left corner lies, and `area` counts in the same
    // coordinates. With a corner of (100, 50), an area at (110, 60) is taken from (10, 10) of the
    // image.
    area = area.getIntersection(image.getBounds() + corner);
    if (!area.isEmpty()) g.drawImageAt(image.getClippedImage(area - corner), area.getX(), area.getY());
}

void write(const Canvas& canvas, const Writing& writing, FontRole role, juce::Colour colour, float spacing) {
    if (writing.text.isEmpty() || writing.height < 1.0f || colour.isTransparent()) return;
    constexpr int mostLines = 2;
    const auto lines = juce::StringArray::fromLines(writing.text);
    const int count = std::min(lines.size(), mostLines);
    const juce::Font font = editorFont(role, writing.height).withExtraKerningFactor(spacing);
    canvas.g.setColour(colour);
    for (int i = 0; i < count; ++i) {
        const float gap = spacing * writing.height;  // the last letter has a gap too
        const float width = widthOf(lines[i], font) - gap;
        // Text 120 wide in a box of 90 is narrowed to 0.75; shorter text is not stretched.
        const float squeeze = std::min(1.0f, writing.box.getWidth() / std::max(width, 1.0f));
        juce::GlyphArrangement letters;
        // The lines are centred as a block: two lines of 20 start 20 above the middle and at the
        // middle, a single one 10 above.
        const float top =
            writing.box.getCentreY() + (static_cast<float>(i) - 0.5f * static_cast<float>(count)) * writing.height;
        letters.addLineOfText(font.withHorizontalScale(squeeze), lines[i],
                              writing.box.getCentreX() - 0.5f * squeeze * width, top + font.getAscent());
        letters.draw(canvas.g);
    }
}

void paintCover(const Canvas& canvas, const FFX_Element& element, const Cover& cover) {
    juce::Graphics& g = canvas.g;
    const bool isRound = isKnob(element);
    const Area area = isRound ? discOf(element, markRadius, canvas.size) : placeOf(element, canvas.size);
    const float corner = 0.01f * canvas.size.y;
    g.setColour(cover.fill);
    // Fill first, so that the frame stays whole on top.
    isRound ? g.fillEllipse(area) : g.fillRoundedRectangle(area, corner);
    g.setColour(cover.frame);
    isRound ? g.drawEllipse(area, cover.thickness) : g.drawRoundedRectangle(area, corner, cover.thickness);
}

}  // namespace tovex::face
