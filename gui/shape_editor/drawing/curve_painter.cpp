/*
 * Turns a shape into pixels, with CurveArea as the one mapping between cycle and screen that grid,
 * line and points share. drawCurve renders grid, filled area and line into a kept picture, using
 * the corners that outlineOf calculates, and only copies that picture on later calls. drawPoints
 * keeps nothing and draws straight into the given context. The kept picture is compared by its
 * size alone, so a change of shape, view, colours or grid shows up only after invalidate.
 */
#include "gui/shape_editor/drawing/curve_painter.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_looks.h"
#include "engine/shapes/sync_rates.h"
#include "gui/widgets/level_colours.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

const juce::Colour ground{ 0xff090909 };

/// Beats of a cycle that lasts several bars, as stretches of it.
std::vector<CurveRange> beatsOf(float rate) {
    // A rate of 1 or more gets no bands. Below that, the quantized rate picks them: index 0 shades
    // the first and third quarter, index 1 the outer thirds, index 3 the first half.
    if (rate >= 1.0f) return {};
    switch (quantize_01(rate, rateSteps)) {
        case 0:
            return { { 0.0f, 0.25f }, { 0.5f, 0.75f } };
        case 1:
            return { { 0.0f, 1.0f / 3.0f }, { 2.0f / 3.0f, 1.0f } };
        case 3:
            return { { 0.0f, 0.5f } };
        default:
            return {};
    }
}

}  // namespace

CurveArea::CurveArea(int viewWidth, int viewHeight, float shownFrom, float shownTo) noexcept
    : viewStart(shownFrom), viewEnd(shownTo) {
    constexpr float margin = 0.027f;  // of the width, on all four sides
    // The top margin comes from the width, too: a view 1000 wide has 27 on all sides, whatever its
    // height.
    left = top = margin * static_cast<float>(viewWidth);
    // The lower limit of 1 keeps shapeX and fromTop from dividing by zero in a tiny view.
    width = std::max(1.0f, static_cast<float>(viewWidth) - 2.0f * left);
    height = std::max(1.0f, static_cast<float>(viewHeight) - 2.0f * top);
}

juce::Rectangle<float> CurveArea::band(const CurveRange& range) const noexcept {
    // Clamping both ends gives a range outside the view no width at all. With 0.5 to 1 shown, the
    // beat from 0 to 0.25 has both ends on the left edge.
    const float from = std::clamp(across(range.from), left, right()), to = std::clamp(across(range.to), left, right());
    return { from, top, to - from, height };
}

CurvePalette paletteOf(const SG& generator) {
    const SG_Looks& looks = *generator.looks;
    CurvePalette palette{ juce::Colour(0xff2a2d31), juce::Colour(0xff44494f), juce::Colour(0xffffd24a),
                          juce::Colour(0xffff5a1f), juce::Colour(0xffff5a1f) };
    if (generator.settings.SG_GUI_SHOWS_AS != showsAsCurve) return palette;
    const juce::Colour level = _get_Level_Color(looks.SG_COLOR_DEFAULT);
    // A stored 0 counts as unset. Grid and block then fall back to the level colour, marker and
    // level bar to the fixed ones above.
    const auto own = [&](std::size_t number, juce::Colour otherwise) {
        const auto argb = static_cast<juce::uint32>(looks.SG_COLOR[number]);
        return argb != 0 ? juce::Colour(argb) : otherwise;
    };
    enum { levelBar = 5, marker = 6, grid = 8, gridSnap = 9, block = 12 };
    return { own(grid, level), own(gridSnap, level), own(block, level), own(marker, palette.marker),
             own(levelBar, palette.levelBar) };
}

std::vector<juce::Point<float>> outlineOf(const KELO_SHAPE& shape, const CurveArea& area, fast_Bezier& curves) {
    std::vector<juce::Point<float>> points;
    const auto& segments = shape.segments;
    // A binary search for the first segment that reaches into the view. It needs the segments in
    // ascending order of x2.
    auto s = std::partition_point(segments.begin(), segments.end(),
                                  [&](const KELO_SHAPE_SEGMENT& each) { return each.x2 < area.viewStart; });
    for (; s != segments.end() && s->x1 <= area.viewEnd; ++s) {
        const auto from = area.at(s->x1, s->y1), to = area.at(s->x2, s->y2);
        // Neighbours usually share a corner, which is added once. A second point in the same place
        // would give the pen a line without direction.
        if (points.empty() || points.back() != from) points.push_back(from);
        const float wide = to.x - from.x, high = std::abs(to.y - from.y);
        // Equal cx and cy put the handle on the diagonal of the segment's box. That is a straight
        // line, and its two ends are enough.
        const bool isBent = wide > 0.5f && high > 0.1f && std::abs(s->cx - s->cy) >= 0.0001f;
        const auto add = [&](float x) { points.push_back(area.at(x, curves.get_Y_01_from_X_01_DATA(x, *s))); };
        if (isBent && wide < 2.0f * area.width) {
            // Even steps along the cubic lie closest together where it bends. What is narrow or low can't bend far.
            constexpr float pixelsOfStep = 3.0f;
            // The smaller side decides: 90 wide and 30 high gives 4 + 10 = 14 steps, which are 13
            // points between the ends.
            const int steps = 4 + static_cast<int>(std::min(wide, high) / pixelsOfStep);
            for (int i = 1; i < steps; ++i) {
                const float t = static_cast<float>(i) / static_cast<float>(steps);
                // The x of a cubic whose two inner control points coincide at cx; with t = 0.5 and
                // cx = 0.5 it is 0.375 + 0.125 = 0.5. Only x comes from here, the level comes from
                // the engine's own function in add. The limit keeps rounding from passing the
                // segment's end.
                add(s->x1 + s->width * std::min(1.0f, 3.0f * (1.0f - t) * t * s->cx + t * t * t));
            }
        } else if (isBent) {  // only a part of it is visible
            constexpr float pixelsOfStep = 2.0f;
            // If the segment begins far to the left, the first sample falls on the left edge
            // itself, and the line leading to it stays outside. The last one lies on or just past
            // the right edge, so the visible part has no straight shortcut in it.
            const float first = std::max(from.x, area.left - pixelsOfStep), last = std::min(to.x, area.right());
            for (float x = first + pixelsOfStep; x < last + pixelsOfStep; x += pixelsOfStep)
                if (x < to.x) add(area.shapeX(x));
        }
        // At least the start of this segment is in the list by now, so back() is valid.
        if (to != points.back()) points.push_back(to);
    }
    return points;
}

void CurvePainter::drawGrid(juce::Graphics& g, const Scene& scene) {
    const CurveArea& area = scene.area;
    const juce::Colour colour = scene.snaps ? scene.palette.gridSnap : scene.palette.grid;
    g.setColour(colour.withMultipliedAlpha(0.23f));
    for (const CurveRange& beat : beatsOf(scene.rate)) g.fillRect(area.band(beat));

    g.setColour(colour);
    const float thin = std::max(1.0f, area.unit()), thick = std::max(2.0f, 3.7f * area.unit());
    const bool hasQuarters = scene.gridX >= 12 && scene.gridX % 4 == 0;
    for (int i = 0; i <= scene.gridX; ++i) {
        const bool isQuarter = hasQuarters && i % (scene.gridX / 4) == 0 && i != 0 && i != scene.gridX;
        const float x = area.across(static_cast<float>(i) / static_cast<float>(scene.gridX));
        const float line = isQuarter ? thick : thin;
        // Skips what a zoomed view doesn't show. One pixel of tolerance keeps the lines on the
        // edges if rounding puts them slightly outside.
        if (x >= area.left - 1.0f && x <= area.right() + 1.0f) g.fillRect(x - 0.5f * line, area.top, line, area.height);
    }
    // Rows end where the cycle ends, even if the view reaches beyond it.
    const float from = std::max(area.left, area.across(0.0f)), to = std::min(area.right(), area.across(1.0f));
    for (int i = 0; i <= scene.gridY; ++i)
        if (scene.hasRows || i == 0 || i == scene.gridY)
            g.fillRect(from, area.top + area.height * static_cast<float>(i) / static_cast<float>(scene.gridY) - 0.5f,
                       to - from, thin);
}

void CurvePainter::drawCurve(juce::Graphics& g, int width, int height, const Scene& scene, fast_Bezier& curves) {
    const float scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    const int pixelsWide = juce::roundToInt(static_cast<float>(width) * scale),
              pixelsHigh = juce::roundToInt(static_cast<float>(height) * scale);
    if (!isValid || picture.getWidth() != pixelsWide || picture.getHeight() != pixelsHigh) {
        // Memory is allocated only for a new size, otherwise the old picture is painted over. It
        // needn't be cleared, since fillAll covers it completely.
        if (picture.getWidth() != pixelsWide || picture.getHeight() != pixelsHigh)
            picture = juce::Image(juce::Image::RGB, std::max(1, pixelsWide), std::max(1, pixelsHigh), false);
        juce::Graphics p(picture);
        // From here on p takes the same coordinates as g, but draws at the full resolution of the
        // picture.
        p.addTransform(juce::AffineTransform::scale(scale));
        p.fillAll(ground);
        drawGrid(p, scene);

        const CurveArea& area = scene.area;
        const auto points = outlineOf(scene.shape, area, curves);
        if (points.size() > 1) {
            // outlineOf returns whole segments, whose ends can lie far outside a zoomed view. The
            // clip cuts them off, with some room for the width of the line.
            p.reduceClipRegion(area.all().expanded(area.unit() * 4.0f).getSmallestIntegerContainer());
            juce::Path under;
            under.preallocateSpace(static_cast<int>(points.size()) * 3 + 16);
            under.startNewSubPath(points.front().x, area.bottom());
            for (const auto& point : points) under.lineTo(point);
            under.lineTo(points.back().x, area.bottom());
            under.closeSubPath();
            const juce::Colour fill = scene.fill.interpolatedWith(scene.palette.block, scene.blockTint);
            const float strong = 0.777f, weak = 0.37f;
            p.setGradientFill(
                juce::ColourGradient::vertical(fill.withAlpha(strong), area.top, fill.withAlpha(weak), area.bottom()));
            p.fillPath(under);
            p.setColour(juce::Colours::white);
            // In pieces, each of which shares a corner with the next: the renderer sorts all edges of a path again in
            // every line.
            constexpr std::size_t pieceLength = 24;
            const juce::PathStrokeType pen(std::max(1.7f, 2.8f * area.unit()), juce::PathStrokeType::mitered);
            for (std::size_t from = 0; from + 1 < points.size(); from += pieceLength) {
                juce::Path piece;
                piece.startNewSubPath(points[from]);
                // One point more than the step of the loop: 60 points give 0 to 25, 24 to 49 and
                // 48 to 59. Point 24 is thus an inner corner of the first piece and gets its mitre
                // there, where two loose ends would leave a notch.
                const std::size_t to = std::min(points.size() - 1, from + pieceLength + 1);
                for (std::size_t i = from + 1; i <= to; ++i) piece.lineTo(points[i]);
                p.strokePath(piece, pen);
            }
        }
        isValid = true;
    }
    // The inverse factor undoes the scale of g, so that one pixel of the picture meets one of the
    // display.
    g.drawImageTransformed(picture, juce::AffineTransform::scale(1.0f / scale));
}

void CurvePainter::drawPoints(juce::Graphics& g, const KELO_SHAPE& shape, const CurveArea& area, const Marks& marks) {
    const float unit = area.unit();
    // A point just outside the region to be redrawn can still reach into it with its ring, hence
    // the wider test.
    const juce::Rectangle<float> clip = g.getClipBounds().toFloat().expanded(0.1f * area.height);
    const auto disc = [](juce::Point<float> middle, float size) {
        return juce::Rectangle<float>(size, size).withCentre(middle);
    };
    const auto count = static_cast<int>(shape.segments.size());
    const juce::Colour handleColour = marks.hasLargeHandles
                                          ? juce::Colours::orange.interpolatedWith(juce::Colours::yellow, 0.5f)
                                          : juce::Colour(0xffcc9999);
    if (marks.hasHandles)
        for (int i = 0; i < count; ++i) {
            const KELO_SHAPE_SEGMENT& s = shape.segments[static_cast<std::size_t>(i)];
            // Zooming in brings out handles that had too little room: 0.4 is hidden at zoom 1, but
            // counts as 0.8 at zoom 2.
            if (s.control_room * marks.zoom <= 0.5f) continue;
            const auto handle = area.at(s.x1 + s.width * s.cx, s.y1 + s.height * s.cy);
            const auto from = area.at(s.x1, s.y1), to = area.at(s.x2, s.y2);
            // The box around a level segment has no height. Expanding it leaves something that can
            // intersect.
            if (!clip.intersects(juce::Rectangle<float>(from, to).expanded(1.0f))) continue;
            const float glow = std::max(s.glow_ctrl, i == marks.handle ? 1.0f : 0.0f);
            const float small = marks.hasLargeHandles ? 0.046f : 0.017f,
                        large = marks.hasLargeHandles ? 0.064f : 0.046f;
            // Glow blends between both sizes: 0.5 with small handles gives 0.0315 of the height,
            // or 12.6 at a height of 400.
            const float size = (small + glow * (large - small)) * area.height;
            g.setColour(handleColour);
            if (marks.hasLargeHandles) {
                g.setColour(handleColour.withAlpha(0.28f));
                g.fillEllipse(disc(handle, size));
                g.setColour(handleColour);
            } else if (marks.hasHandleLines &&
                       std::abs(s.cx - s.cy) > 0.0001f) {  // on a straight line the handle lies on the line itself
                g.drawLine({ handle, from }, 0.41f);
                g.drawLine({ handle, to }, 0.41f);
            }
            g.drawEllipse(disc(handle, size), std::max(1.0f, 2.5f * unit));
        }

    const float dot = std::max(4.0f, 0.0217f * area.height);
    const float ringSize = area.height * (0.034f + 0.014f * marks.selectedHover) + dot * 0.6f;
    const auto drawPoint = [&](int index, juce::Point<float> middle, float glow) {
        if (!clip.contains(middle)) return;
        g.setColour(juce::Colours::white.withAlpha(marks.pointAlpha));
        g.fillEllipse(disc(middle, dot));
        glow = std::max(glow, index == marks.point ? 1.0f : 0.0f);
        if (glow <= 0.0f) return;
        g.setColour(juce::Colours::white);
        // The ring starts at 0.4 of its size when the glow is faint and reaches all of it at 1; a
        // glow of 0.5 gives 0.7.
        g.drawEllipse(disc(middle, ringSize * (1.0f - 0.6f * (1.0f - glow))), std::max(1.5f, 3.4f * unit));
    };
    // Each segment draws only its start, so shared corners aren't drawn twice. The end of the last
    // one follows below under the number count, which marks.point uses for it.
    for (int i = 0; i < count; ++i) {
        const KELO_SHAPE_SEGMENT& s = shape.segments[static_cast<std::size_t>(i)];
        drawPoint(i, area.at(s.x1, s.y1), std::max(s.glow_p1, std::min(1.0f, s.highlight1)));
    }
    // back() needs at least one segment.
    if (count == 0) return;
    const KELO_SHAPE_SEGMENT& last = shape.segments.back();
    drawPoint(count, area.at(last.x2, last.y2), std::max(last.glow_p2, std::min(1.0f, last.highlight2)));
    // Only with the whole cycle in view: the level of the first point is marked again, one dot's
    // width to the left of it.
    if (shape.linked && area.viewStart == 0.0f && area.viewEnd == 1.0f) {  // both ends are one point
        g.setColour(juce::Colours::white.withAlpha(marks.pointAlpha));
        g.fillEllipse(disc(area.at(0.0f, shape.segments.front().y1).translated(-dot, 0.0f), dot));
    }
}

}  // namespace tovex
