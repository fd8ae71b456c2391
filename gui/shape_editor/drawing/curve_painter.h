// Draws the curve, its grid and its points. What rarely changes is kept in a picture at the display's resolution. The
// rest is drawn over it, and only where the screen needs it.
#pragma once

#include "gui/shape_editor/drawing/curve_sheet.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Converts places in the cycle to places on the screen and back.
struct CurveArea {
    CurveArea() = default;
    CurveArea(int viewWidth, int viewHeight, float shownFrom, float shownTo) noexcept;

    float left = 0.0f, top = 0.0f, width = 1.0f, height = 1.0f;
    float viewStart = 0.0f, viewEnd = 1.0f;

    float right() const noexcept { return left + width; }
    float bottom() const noexcept { return top + height; }
    float across(float x) const noexcept { return left + (x - viewStart) / (viewEnd - viewStart) * width; }
    float down(float level) const noexcept { return top + (1.0f - level) * height; }
    juce::Point<float> at(float x, float level) const noexcept { return { across(x), down(level) }; }
    juce::Rectangle<float> band(const CurveRange& range) const noexcept;  // over the full height, cut at the edges
    juce::Rectangle<float> all() const noexcept { return { left, top, width, height }; }
    float unit() const noexcept { return 0.0007f * width; }  // that line widths are based on

    float shapeX(float pixel) const noexcept { return viewStart + (pixel - left) / width * (viewEnd - viewStart); }
    float fromTop(float pixel) const noexcept { return (pixel - top) / height; }
    bool operator==(const CurveArea&) const = default;
};

struct CurvePalette {
    juce::Colour grid, gridSnap;  // free, and while points snap to it
    juce::Colour block;           // tints the curve while blocks are edited
    juce::Colour marker;          // what plays now
    juce::Colour levelBar;
};
CurvePalette paletteOf(const SG& generator);

/// As the engine calculates it, not as the exact cubic: what is seen is what is heard. In pixels, from left to right.
std::vector<juce::Point<float>> outlineOf(const KELO_SHAPE& shape, const CurveArea& area, fast_Bezier& curves);

class CurvePainter {
public:
    struct Scene {
        const KELO_SHAPE& shape;
        CurveArea area;
        CurvePalette palette;
        int gridX = 16, gridY = 16;
        bool snaps = false, hasRows = true;
        float rate = 1.0f;       // of the generator: long cycles show their beats
        juce::Colour fill;       // of the theme
        float blockTint = 0.0f;  // 0 point editor .. 1 block editor
    };
    /// Draws the picture of grid, area and line, which is only renewed after `invalidate` or at another size.
    void drawCurve(juce::Graphics& g, int width, int height, const Scene& scene, fast_Bezier& curves);
    void invalidate() noexcept { isValid = false; }

    struct Marks {
        int point = -1, handle = -1;                      // under the mouse; the last point has the number of segments
        bool hasHandles = true, hasLargeHandles = false;  // large ones belong to the envelope pencils
        bool hasHandleLines = true;                       // to the ends of the segment
        float selectedHover = 0.0f;                       // rings grow while the mouse is on a selected point
        float zoom = 1.0f;
        float pointAlpha = 1.0f;
    };
    static void drawPoints(juce::Graphics& g, const KELO_SHAPE& shape, const CurveArea& area, const Marks& marks);

private:
    static void drawGrid(juce::Graphics& g, const Scene& scene);

    juce::Image picture;
    bool isValid = false;
};

}  // namespace tovex
