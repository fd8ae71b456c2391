/*
 * Places the cells of the honeycomb, finds the one under a point and builds the paths for drawing
 * them. centreOf turns a number into a position, and the other functions build on it. Cell 0 is
 * treated apart: it is a ring among the walls and is left out of the filled cells. Nothing is
 * cached, so walls and cells build a new path on each call.
 */
#include "gui/shape_editor/honeycomb.h"

namespace tovex::honeycomb {
namespace {

constexpr float cellWidth = 8.660254f, rowHeight = 7.5f;

/// The last four rows are one style.
constexpr int firstRowOf(int style) {
    return style * 3;
}
constexpr int lastRowOf(int style) {
    return style == 7 ? grid::rowCount - 1 : style * 3 + 2;
}

template <typename Visit>
void eachCell(Visit visit) {
    // Begins at 1, because the caller has to draw the first cell itself or leave it out.
    for (int cell = 1; cell < grid::patternCount; ++cell) visit(cell, centreOf(cell));
}

void addHexagon(juce::Path& path, juce::Point<float> centre, float radius) {
    path.addPolygon(centre, 6, radius);
}

}  // namespace

juce::Point<float> centreOf(int cell) {
    if (cell < 0 || cell >= grid::patternCount) cell = 0;
    const int row = cell / grid::columnCount, column = cell % grid::columnCount;
    // The two offsets differ by 4.33, half a cell, which sets the odd rows into the gaps of the
    // even ones. Cell 44 is row 1, column 1, at about (17.84, 12.5).
    return { static_cast<float>(column) * cellWidth + (row % 2 == 0 ? 4.849742f : 9.179869f),
             static_cast<float>(row) * rowHeight + cellRadius };
}

int cellAt(juce::Point<float> point) {
    int nearest = -1;
    // Starting at the radius makes a point 5 or more away from the centres belong to no cell.
    float least = cellRadius;
    // At y = 16 this is row 1, so rows 0 to 2 are compared. Far above or below the honeycomb the
    // range is empty and the result stays -1.
    const int middle = juce::roundToInt((point.y - cellRadius) / rowHeight);
    for (int row = std::max(0, middle - 1); row <= std::min(grid::rowCount - 1, middle + 1); ++row)
        for (int column = 0; column < grid::columnCount; ++column) {
            const int cell = row * grid::columnCount + column;
            const float distance = centreOf(cell).getDistanceFrom(point);
            if (distance >= least) continue;
            least = distance;
            nearest = cell;
        }
    return nearest;
}

juce::Rectangle<float> bounds() {
    const float left = centreOf(0).x, right = centreOf(2 * grid::columnCount - 1).x;  // odd rows reach further
    return { left - 0.5f * cellWidth, 0.0f, right - left + cellWidth, centreOf(grid::patternCount - 1).y + cellRadius };
}

juce::Path walls() {
    juce::Path path;
    path.addEllipse(juce::Rectangle<float>(4.4f, 4.4f).withCentre(centreOf(0)));
    eachCell([&path](int, juce::Point<float> centre) { addHexagon(path, centre, cellRadius); });
    return path;
}

juce::Path cells(bool everyOtherStyle) {
    juce::Path path;
    eachCell([&](int cell, juce::Point<float> centre) {
        // Radius 3.65 leaves a gap of about 1.2 between the cell and its wall. Odd styles are the
        // ones kept.
        if (!everyOtherStyle || grid::styleOf(cell) % 2 == 1) addHexagon(path, centre, 3.65f);
    });
    return path;
}

juce::Path allBut(int style) {
    // The edge follows the hexagons of the row beside the style. They lie over a field that begins at their middle.
    juce::Path path;
    const auto shade = [&path](int row, float shift, float fieldTop, float fieldBottom) {
        const float middle = centreOf(row * grid::columnCount).y;
        // One hexagon more at either end carries the edge on past the outer columns.
        for (int column = -1; column <= grid::columnCount; ++column) {
            const juce::Point<float> first = centreOf(row * grid::columnCount);
            const juce::Point<float> centre{ first.x + static_cast<float>(column) * cellWidth, middle + shift };
            addHexagon(path, centre, 6.8f);
        }
        path.addRectangle(juce::Rectangle<float>::leftTopRightBottom(-1000.0f, fieldTop, 1400.0f, fieldBottom));
    };
    if (style > 0) {
        // Style 2 has rows 6 to 8, so rows 5 and 9 form its edges. Style 0 has no row above and
        // style 7 none below.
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
