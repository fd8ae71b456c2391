/*
 * Samples a shape into one height for each column and draws the heights as a line over a gradient
 * fill. The heights are kept between paints: paint calls read only when the number of columns it
 * wants differs from the number it holds. invalidate empties them, which makes the numbers differ,
 * so it must follow each change of the shape or the old curve stays on screen.
 */
#include "gui/widgets/curve_picture.h"

#include <cmath>

namespace tovex {
namespace {

// Marks a column that has no height yet. The comparison is exact, so no real height may have this
// value.
constexpr float unset = -1.0f;

}  // namespace

void CurvePicture::read(const KELO_SHAPE_Store& shape, int columns) {
    const int count = juce::jlimit(1, maxColumns, columns);
    const auto width = static_cast<float>(count);
    const auto& segments = shape.segments;
    std::vector<float> found(static_cast<std::size_t>(count), segments.empty() ? 0.0f : unset);

    // Points first, or peaks would be cut wherever they fall between two columns.
    for (const auto& segment : segments) {
        const int column = juce::jlimit(0, count - 1, static_cast<int>(std::floor(segment.x1 * width)));
        // A second point in the same column moves to the next one, which keeps both ends of a
        // jump. With 100 columns and two points at 0.5, the first takes column 50 and the second
        // column 51.
        const bool isFree = found[static_cast<std::size_t>(column)] == unset;
        found[static_cast<std::size_t>(isFree ? column : std::min(column + 1, count - 1))] = segment.y1;
    }
    if (!segments.empty()) found.back() = segments.back().y2;

    fast_Bezier curves;
    auto segment = segments.begin();
    for (int i = 0; i < count && !segments.empty(); ++i) {
        const float x = static_cast<float>(i) / width;
        while (segment != segments.end() && x >= segment->x2) ++segment;
        float& height = found[static_cast<std::size_t>(i)];
        if (height != unset) continue;
        height = segment == segments.end()
                     ? 0.5f
                     : curves.get_Y_01_from_X_01_DATA(std::clamp(x, segment->x1, segment->x2), *segment);
    }

    // Whole turns of the start are dropped. With 200 columns, 0.25 gives 50 and column 50 comes
    // first; -0.25 gives -50, which the remainders below turn into 150.
    const int offset = static_cast<int>(std::fmod(shape.start, 1.0f) * width);
    std::rotate(found.begin(), found.begin() + (offset % count + count) % count, found.end());
    heights = std::move(found);
}

void CurvePicture::paint(juce::Graphics& g, const KELO_SHAPE_Store& shape, juce::Rectangle<float> area,
                         juce::Rectangle<float> bounds, const Look& look) {
    if (area.isEmpty()) return;
    const float scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    const float columnsOfPixel = std::max(2.0f, scale);  // with fewer, jumps would slant
    const int wanted = juce::jlimit(1, maxColumns, juce::roundToInt(area.getWidth() * columnsOfPixel));
    if (wanted != columns()) read(shape, wanted);

    const std::size_t last = heights.size() - 1;
    const float columnWidth = area.getWidth() / static_cast<float>(heights.size());
    const auto at = [&](std::size_t column) {
        return juce::Point<float>(area.getX() + static_cast<float>(column) * columnWidth,
                                  area.getY() + (1.0f - heights[column]) * area.getHeight());
    };
    juce::Path line;
    line.preallocateSpace(static_cast<int>(heights.size()) * 3 + 16);
    line.startNewSubPath(at(0));
    // The renderer's cost grows with the number of corners, so a straight run has none.
    float bend = 0.0f, run = 0.0f;
    for (std::size_t i = 1; i < last; ++i) {
        constexpr float visible = 0.4f;  // moves the line by an eighth of it, in pixels
        // The sum is the change of slope since the last corner. At a jump of 10 pixels it is 10
        // before and -10 after, so both ends become corners.
        bend += at(i + 1).y - 2.0f * at(i).y + at(i - 1).y;
        run += 1.0f;
        if (std::abs(bend) * run < visible) continue;
        line.lineTo(at(i));
        bend = run = 0.0f;
    }
    line.lineTo(at(last));
    // The last column starts one column width before the right edge, so the line runs on level to
    // reach it.
    line.lineTo(area.getRight(), at(last).y);

    // The fill closes a copy, or the stroke would also run down the sides and along the bottom.
    juce::Path under = line;
    under.lineTo(area.getBottomRight());
    under.lineTo(area.getBottomLeft());
    under.closeSubPath();
    g.setGradientFill(juce::ColourGradient::vertical(look.fillTop, bounds.getY(), look.fillBottom, bounds.getBottom()));
    g.fillPath(under);
    g.setColour(look.line);
    g.strokePath(line, juce::PathStrokeType(look.thickness));
}

juce::Rectangle<float> onPixels(juce::Graphics& g, juce::Rectangle<float> area) {
    // At a scale of 1.5 an edge at 10.2 lies at 15.3 display pixels, is rounded to 15 and comes
    // back as 10.
    const float scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    return (area * scale).toNearestIntEdges().toFloat() / scale;
}

}  // namespace tovex
