/*
 * Finds the height of a bent segment at a given x from a table. The look-ups scale x to the
 * segment's box, take a shortcut for straight lines, and otherwise blend the four stored curves
 * around (cx, cy) and two neighbouring columns. The reader keeps the chosen curve and column
 * between calls. selectCurve() has to run before selectColumn(), which works with what it sets,
 * and each new curve makes the remembered column void.
 */
#include "engine/shapes/bezier.h"

#include "engine/dsp/toolbox/numeric.h"

#include <algorithm>
#include <cmath>

namespace tovex {

// In its box a segment runs along x(t) = 3t(1 - t)cx + t^3, and y(t) likewise. For each column, a curve holds y at the
// first step of t where x has reached it. x never gains more than a column in a step of this size, so no column is left
// out.
//
// Nothing frees the table: a host may end by exit() while its audio thread still plays.
const fast_Bezier::Curve* fast_Bezier::sharedTable() {
    // Static storage starts at zero and the loop below begins at column 1, so column 0 holds y = 0
    // without being written.
    static Curve curves[controlSteps * controlSteps];
    static const Curve* const shared = [] {
        constexpr float last = columnCount - 1, tStep = 1.0f / (16.0f * last);
        const auto threefold = [](int step) { return 3.0f * static_cast<float>(step) / (controlSteps - 1); };
        for (int i = 0; i < controlSteps; ++i) {
            Curve* const curvesOfCx = curves + i * controlSteps;
            const float a = threefold(i);
            float t = 0.0f;
            for (int k = 1; k < columnCount; t += tStep) {
                const float arch = (1.0f - t) * t, cube = t * t * t;
                if (std::floor((a * arch + cube) * last) < static_cast<float>(k)) continue;
                for (int j = 0; j < controlSteps; ++j) curvesOfCx[j][k] = cube + threefold(j) * arch;
                ++k;
            }
            for (int j = 0; j < controlSteps; ++j) curvesOfCx[j][columnCount - 1] = 1.0f;
        }
        return curves;
    }();
    return shared;
}

fast_Bezier::fast_Bezier() : table(sharedTable()) {}

float fast_Bezier::get_Y_01_from_X_01_DATA(float x, const KELO_SHAPE_SEGMENT_Store& s) noexcept {
    if (s.x1 == s.x2) return s.y2;
    // Written as a negation so that NaN, which fails both comparisons, leaves here and never
    // becomes a column number.
    if (!(x >= s.x1 && x <= s.x2)) return 0.5f;
    if (s.x1 == s.y1 && s.x2 == s.y2 && s.cx == s.cy) return x;
    const float t = clamp01((x - s.x1) / (s.x2 - s.x1));
    if (s.x2 - s.x1 > 0.0001f && std::abs(s.cx - s.cy) < 0.0001f) return (1.0f - t) * s.y1 + t * s.y2;
    return s.y1 + (s.y2 - s.y1) * yInBox(t, s.cx, s.cy);
}

CurveStretch fast_Bezier::stretchAt(float x, const KELO_SHAPE_SEGMENT_Store& s) noexcept {
    const float width = s.x2 - s.x1, height = s.y2 - s.y1;
    if (std::abs(s.cx - s.cy) < 0.0001f) return { s.x1, s.x2, s.y1, height / width };
    constexpr float columns = columnCount - 1;
    // Stops at the last column but one, so that the stretch has a column on its right. In a
    // segment from 0 to 1, x = 0.5 gives 511.5, thus k = 511 and a stretch from about 0.4995 to
    // 0.5005.
    const int k = std::min(static_cast<int>(clamp01((x - s.x1) / width) * columns), columnCount - 2);
    if (s.cx != memoCx || s.cy != memoCy) selectCurve(s.cx, s.cy);
    selectColumn(k);
    const float columnWidth = width / columns, from = s.x1 + static_cast<float>(k) * columnWidth;
    return { from, std::min(from + columnWidth, s.x2), s.y1 + height * left, height * (right - left) / columnWidth };
}

float fast_Bezier::get_Y_01_from_X_01(const KELO_SHAPE_SEGMENT_Store& s, float x) noexcept {
    if (!(x >= s.x1 && x < s.x2)) return s.y1;
    const float t = clamp01((x - s.x1) / (s.x2 - s.x1));
    return s.x2 - s.x1 > 0.0001f && s.cx == s.cy ? t : yInBox(t, s.cx, s.cy);
}

float fast_Bezier::get_Y_01_from_X_01_for_testing_mouse(const KELO_SHAPE_SEGMENT_Store& s, float x) noexcept {
    // The range is tested first, because get_Y_01_from_X_01() answers y1 outside it, which can't
    // be told from a real height.
    return x >= s.x1 && x < s.x2 ? get_Y_01_from_X_01(s, x) : -1.0f;
}

float fast_Bezier::yInBox(float t, float cx, float cy) noexcept {
    if (cx != memoCx || cy != memoCy) selectCurve(cx, cy);
    const float position = t * static_cast<float>(columnCount - 1);
    const int k = static_cast<int>(position);
    selectColumn(k);
    const float fraction = position - static_cast<float>(k);
    return (1.0f - fraction) * left + fraction * right;
}

void fast_Bezier::selectColumn(int k) noexcept {
    if (k == column) return;
    // One step to the right reuses the old right value as the left one. The test for column >= 0
    // matters after selectCurve(): from -1, column 0 would pass as the next one and take over a
    // value of the previous curve.
    left = column >= 0 && k == column + 1 ? right : blendedColumn(k);
    right = blendedColumn(std::min(k + 1, columnCount - 1));
    column = k;
}

void fast_Bezier::selectCurve(float cx, float cy) noexcept {
    memoCx = cx;
    memoCy = cy;
    column = -1;
    // Just below the last step, so that there is always a curve after it.
    const float lastStep = std::nextafter(static_cast<float>(controlSteps - 1), 0.0f);
    const auto step = [&](float control) {
        // A control of 0.5 gives 7.5: curve 7, and halfway to curve 8. A control of 1 gives just
        // under 15, so curve 14 with a fraction close to 1.
        return std::min(clamp01(finiteOr(control, 0.5f)) * (controlSteps - 1), lastStep);
    };
    const float stepX = step(cx), stepY = step(cy);
    const int i = static_cast<int>(stepX), j = static_cast<int>(stepY);
    nearest = table + i * controlSteps + j;
    fractionX = stepX - static_cast<float>(i);
    fractionY = stepY - static_cast<float>(j);
}

float fast_Bezier::blendedColumn(int k) const noexcept {
    const auto alongCy = [&](const Curve* curves) {
        return (1.0f - fractionY) * curves[0][k] + fractionY * curves[1][k];
    };
    return (1.0f - fractionX) * alongCy(nearest) + fractionX * alongCy(nearest + controlSteps);
}

}  // namespace tovex
