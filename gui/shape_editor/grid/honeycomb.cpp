/*
 * Converts between pattern numbers and positions in the honeycomb, fits the honeycomb to a screen
 * and outlines what lies outside one style. The search, the bounds and the shading take their
 * positions from centreOf, so they agree on where a cell lies. cellAt and nearestCell share one
 * search and differ in how they measure distance. Nothing is stored between calls.
 */
#include "gui/shape_editor/grid/honeycomb.h"

namespace tovex::honeycomb {
namespace {

// Hexagons of radius 5 with a corner at the top: sqrt(3) * 5 wide, in rows 1.5 * 5 apart, so that
// neighbours share their walls.
constexpr float cellWidth = 8.660254f, rowHeight = 7.5f;

/// The last four rows belong to one style.
constexpr int firstRowOf(int style) {
    return style * 3;
}
constexpr int lastRowOf(int style) {
    return style == 7 ? grid::rowCount - 1 : style * 3 + 2;
}

void addHexagon(juce::Path& path, juce::Point<float> centre, float radius) {
    path.addPolygon(centre, 6, radius);
}

/// Searches the rows above and below the point, each in its nearest column.
template <typename Distance>
std::pair<int, float> nearest(juce::Point<float> point, Distance distance) {
    // A point at y = 16 gives 11 / 7.5, so rows 1 and 2 are searched. The upper limit keeps the
    // second row inside the grid.
    const int above = std::clamp(static_cast<int>((point.y - cellRadius) / rowHeight), 0, grid::rowCount - 2);
    std::pair<int, float> found{ -1, std::numeric_limits<float>::max() };
    for (int row = above; row <= above + 1; ++row) {
        // Counted from the row's own first centre, since odd rows are shifted by half a cell.
        // Adding 0.5 turns the truncation into rounding.
        const float column = (point.x - centreOf(row * grid::columnCount).x) / cellWidth + 0.5f;
        const int cell = row * grid::columnCount + std::clamp(static_cast<int>(column), 0, grid::columnCount - 1);
        if (const float away = distance(centreOf(cell) - point); away < found.second) found = { cell, away };
    }
    return found;
}

}  // namespace

juce::Point<float> centreOf(int cell) {
    if (cell < 0 || cell >= grid::patternCount) cell = 0;
    const int row = cell / grid::columnCount, column = cell % grid::columnCount;
    return { static_cast<float>(column) * cellWidth + (row % 2 == 0 ? 4.849742f : 9.179869f),
             static_cast<float>(row) * rowHeight + cellRadius };
}

int cellAt(juce::Point<float> point) {
    const auto [cell, away] = nearest(point, [](juce::Point<float> way) { return way.getDistanceFromOrigin(); });
    return away < cellRadius ? cell : -1;
}

NearestCell nearestCell(juce::Point<float> point) {
    // Walls are at right angles to three directions.
    const auto [cell, away] = nearest(point, [](juce::Point<float> way) {
        // Measured at right angles to the walls: on a wall the result is 4.33, half the width of a
        // cell.
        const float across = std::abs(way.x), down = std::abs(way.y);
        return std::max(across, 0.5f * across + 0.8660254f * down);
    });
    constexpr float firstRadius = 2.2f;
    // The first cell is a disc of radius 2.2, so the rest of its hexagon counts as outside.
    return { cell, cell == 0 ? firstRadius - point.getDistanceFrom(centreOf(0)) : 0.5f * cellWidth - away };
}

juce::Rectangle<float> bounds() {
    const float left = centreOf(0).x, right = centreOf(2 * grid::columnCount - 1).x;  // odd rows reach further
    return { left - 0.5f * cellWidth, 0.0f, right - left + cellWidth, centreOf(grid::patternCount - 1).y + cellRadius };
}

juce::AffineTransform placeOn(float width, float height) {
    // Below about 695 pixels of height, the room for the header is larger than the proportional
    // margin.
    const float top = std::max(0.0259f * height, headerHeight);
    const juce::Rectangle<float> room(0.07f * height, top, width - 0.14f * height, height - 2.0f * top);
    return room.isEmpty() ? juce::AffineTransform() : juce::RectanglePlacement().getTransformToFit(bounds(), room);
}

juce::Path allBut(int style) {
    // The edge follows the hexagons of the row beside the style. These cover a field that begins at their middle.
    juce::Path path;
    const auto shade = [&path](int row, float shift, float fieldTop, float fieldBottom) {
        const float middle = centreOf(row * grid::columnCount).y;
        for (int column = -1; column <= grid::columnCount; ++column) {
            const juce::Point<float> first = centreOf(row * grid::columnCount);
            const juce::Point<float> centre{ first.x + static_cast<float>(column) * cellWidth, middle + shift };
            // Larger hexagons moved 2.5 away from the style: their slanted edges end about 0.6
            // before the walls of their cells.
            addHexagon(path, centre, 6.8f);
        }
        path.addRectangle(juce::Rectangle<float>::leftTopRightBottom(-1000.0f, fieldTop, 1400.0f, fieldBottom));
    };
    if (style > 0) {
        const int above = firstRowOf(style) - 1;
        shade(above, -2.5f, -1000.0f, centreOf(above * grid::columnCount).y);
    }
    if (style < 7) {
        const int below = lastRowOf(style) + 1;
        shade(below, 2.5f, centreOf(below * grid::columnCount).y, 1200.0f);
    }
    return path;
}

}  // namespace tovex::honeycomb
