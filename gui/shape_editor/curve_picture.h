// A curve in a small picture. Whoever shows one reads it when it changes, and paints from what was read.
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

    /// `area` is what the curve fills, `bounds` the whole tile.
    void paint(juce::Graphics& g, juce::Rectangle<float> area, juce::Rectangle<float> bounds, const Look& look) const;

private:
    std::vector<float> heights;
};

}  // namespace tovex
