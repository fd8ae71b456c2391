// The honeycomb of the grid editor: 25 rows of 43 cells, one for each pattern. All lengths are in its own units; a cell
// has a radius of 5.
#pragma once

#include "engine/shapes/grid_codes.h"

#include <juce_graphics/juce_graphics.h>

namespace tovex::honeycomb {

inline constexpr float cellRadius = 5.0f;
inline constexpr float headerHeight = 18.0f;  // pixels of the screen: room for a line of text in the smallest window

/// A number without a cell counts as the first one.
juce::Point<float> centreOf(int cell);
/// The cell under a point, or -1.
int cellAt(juce::Point<float> point);

struct NearestCell {
    int cell;
    float toWall;  // how far inside its wall the point lies; negative outside
};
NearestCell nearestCell(juce::Point<float> point);

/// Around the walls of all cells.
juce::Rectangle<float> bounds();
/// Places the honeycomb in the middle of a screen of this size, between its margins.
juce::AffineTransform placeOn(float width, float height);

/// All cells except those of one style, up to the edges of the screen.
juce::Path allBut(int style);

}  // namespace tovex::honeycomb
