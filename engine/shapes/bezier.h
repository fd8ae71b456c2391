// The curve inside one segment. Solving a cubic for every sample would be too slow, so the curves stand in a table that the
// whole process shares, and each reader remembers the place where it last looked.
#pragma once

namespace tovex {

/// One piece of a drawn curve, from (x1, y1) to (x2, y2). Both inner points of the cubic lie at (cx, cy), which are
/// fractions of the box between the two ends; cx = cy draws a straight line, x1 = x2 a jump.
struct KELO_SHAPE_SEGMENT_Store {
    float x1 = 0.0f, y1 = 0.0f;
    float cx = 0.5f, cy = 0.5f;
    float x2 = 1.0f, y2 = 1.0f;
};

/// A reader of curves: a small memo that refers to the one table of the process. Every look-up writes the memo, so each
/// thread has a reader of its own. Copies start with an empty memo.
class fast_Bezier {
public:
    /// The first reader of the process builds the table, which takes some 20 ms: never make one on the audio thread.
    fast_Bezier();
    fast_Bezier(const fast_Bezier& other) noexcept : table(other.table) {}
    fast_Bezier& operator=(const fast_Bezier&) noexcept { return *this; }

    /// The curve's y at x; 0.5 outside the segment or for NaN, y2 on a jump.
    float get_Y_01_from_X_01_DATA(float x, const KELO_SHAPE_SEGMENT_Store& segment) noexcept;

    /// y as a fraction of a box that spans 0..1 both ways, at `position` 0..1 of its width.
    float valueInBox(float position, float cx, float cy) noexcept;

private:
    static constexpr int columns = 1024;
    using Row = float[columns];

    void selectCurve(float cx, float cy) noexcept;
    float blendedColumn(int column) const noexcept;

    const Row* table;  // 16 x 16 rows, one for each pair of control values in steps of 1/15
    float cx = -1.0f, cy = -1.0f;
    float weights[4] = {};
    const float* rows[4] = {};
    int column = -1;
    float left = 0.0f, right = 0.0f;  // the curve at `column` and at the next one
};

}  // namespace tovex
