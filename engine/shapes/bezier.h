// The curve inside one segment. Solving a cubic for every sample would be too slow, so the curves are kept in a table
// that the whole process shares, and each reader remembers where it last looked.
#pragma once

#include <limits>

namespace tovex {

/// One piece of a drawn curve, from (x1, y1) to (x2, y2). Both inner points of the cubic lie at (cx, cy), which are
/// fractions of the box between the two ends; cx = cy draws a straight line, x1 = x2 a jump.
struct KELO_SHAPE_SEGMENT_Store {
    float x1 = 0.0f, y1 = 0.0f;
    float cx = 0.5f, cy = 0.5f;
    float x2 = 1.0f, y2 = 1.0f;
};

/// A straight stretch of a curve. In the table every curve is a row of them, so running along a curve takes one look-up
/// for each.
struct CurveStretch {
    float from = 0.0f, to = 0.0f;  // valid for from <= x < to
    float y = 0.5f, slope = 0.0f;  // y at `from`

    bool holds(float x) const noexcept { return x >= from && x < to; }
    float at(float x) const noexcept { return y + slope * (x - from); }
};

/// A reader of curves: a small memo that refers to the one table of the process. Every look-up writes the memo, so each
/// thread has a reader of its own. Copies start with an empty memo.
class fast_Bezier {
public:
    /// The first reader of the process builds the table, which takes milliseconds: never make one on the audio thread.
    fast_Bezier();
    fast_Bezier(const fast_Bezier& other) noexcept : table(other.table) {}
    fast_Bezier& operator=(const fast_Bezier&) noexcept { return *this; }

    /// The curve's y at x; 0.5 outside the segment or for NaN, y2 on a jump. [audio]
    float get_Y_01_from_X_01_DATA(float x, const KELO_SHAPE_SEGMENT_Store& segment) noexcept;

    /// The stretch around x, which lies in the segment: x1 <= x < x2. [audio]
    CurveStretch stretchAt(float x, const KELO_SHAPE_SEGMENT_Store& segment) noexcept;

    /// The y at x as a fraction of the segment's height, for splitting it. Outside it, and for x = x2, the answer is
    /// y1.
    float get_Y_01_from_X_01(const KELO_SHAPE_SEGMENT_Store& segment, float x) noexcept;

    /// The same for the mouse: -1 outside the segment.
    float get_Y_01_from_X_01_for_testing_mouse(const KELO_SHAPE_SEGMENT_Store& segment, float x) noexcept;

private:
    static constexpr int columnCount = 1024, controlSteps = 16;
    using Curve = float[columnCount];
    static const Curve* sharedTable();

    float yInBox(float t, float cx, float cy) noexcept;
    void selectCurve(float cx, float cy) noexcept;
    void selectColumn(int k) noexcept;
    float blendedColumn(int k) const noexcept;

    const Curve* table;  // one curve for each pair of control values in steps of 1/15
    float memoCx = std::numeric_limits<float>::quiet_NaN(), memoCy = memoCx;  // NaN equals nothing: no memo yet
    const Curve* nearest = nullptr;  // the first of the four curves around the control values
    float fractionX = 0.0f, fractionY = 0.0f;
    int column = -1;                  // -1 = none
    float left = 0.0f, right = 0.0f;  // the curve at `column` and at the next one
};

}  // namespace tovex
