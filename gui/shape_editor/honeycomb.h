// The honeycomb of the grid editor: 25 rows of 43 cells, one for each pattern. All lengths are in its own units; a cell
// has a radius of 5.
#pragma once

#include "engine/shapes/grid_codes.h"

#include <juce_graphics/juce_graphics.h>

namespace tovex::honeycomb {

inline constexpr float cellRadius = 5.0f;

/// A number that is no cell counts as the first one.
juce::Point<float> centreOf(int cell);
/// The cell under a point, or -1.
int cellAt(juce::Point<float> point);

/// Around the walls of all cells.
juce::Rectangle<float> bounds();

/// The walls of all cells. The first one, which stands for "not chosen", is a small ring.
juce::Path walls();
/// The cells themselves, a little smaller; only those of every other style if asked.
juce::Path cells(bool everyOtherStyle);
/// All cells but those of one style, up to the edges of the screen.
juce::Path allBut(int style);

}  // namespace tovex::honeycomb
