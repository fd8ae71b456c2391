// A curve in a small picture.
#pragma once

#include "engine/shapes/shapes.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class CurvePicture {
public:
    static constexpr int maxColumns = 1024;

    struct Look {
        juce::Colour fillTop, fillBottom, line;  // the fill runs from the top of `bounds` to its bottom
        float thickness = 1.5f;
    };

    /// One height for each column. The curve begins at its start phase.
    void read(const KELO_SHAPE_Store& shape, int columns);
    int columns() const noexcept { return static_cast<int>(heights.size()); }
    float heightAt(int column) const noexcept { return heights[static_cast<std::size_t>(column)]; }  // 0 = bottom

    /// The shape is read again only after this, or for another number of pixels.
    void invalidate() noexcept { heights.clear(); }
    /// `area` is what the curve fills, `bounds` the whole tile.
    void paint(juce::Graphics& g, const KELO_SHAPE_Store& shape, juce::Rectangle<float> area,
               juce::Rectangle<float> bounds, const Look& look);

private:
    std::vector<float> heights;
};

/// Moves the edges to the display's pixels, so that thin frames stay sharp.
juce::Rectangle<float> onPixels(juce::Graphics& g, juce::Rectangle<float> area);

}  // namespace tovex
