// The value of a generator's curve at a position, for all code that needs it. Most curves of an instrument are straight
// lines and steps: they are recognised once, and then cost a multiplication in place of a search and a table look-up.
#pragma once

#include "engine/shapes/sg.h"

#include <cmath>

namespace tovex {

/// The fractional part, 0 up to 1.
inline double turn(double cycles) noexcept {
    return cycles - std::floor(cycles);
}

/// Single precision rounds a phase that is a hair short of a whole cycle up to 1, where the next cycle begins.
inline float curvePosition(double phase) noexcept {
    const float position = static_cast<float>(phase);
    return position < 1.0f ? position : 0.0f;
}

/// Reads the curve of one generator during one slice. Make it after Update_SG_LFO_SHAPE_MORPHED. [audio]
class CurveReader {
public:
    /// What `at` is given: the position of a control, which the shape's start and speed shift and repeat, or the phase
    /// of an LFO, which already contains both.
    enum class Input { position, phase };

    CurveReader(SG& generator, fast_Bezier* curves, Input input) noexcept;

    float at(float x) noexcept {
        if (wraps) {
            x = x * shape->speed + shape->start;
            x -= std::floor(x);
        }
        return stretchAround(x).at(x);
    }

    /// The same for `count` positions at once. `values` must not be `positions`.
    void follow(const float* positions, float* values, int count) noexcept;

    /// A higher position never gives a lower value. Looks at each segment.
    bool neverFalls() const noexcept;

    /// `count` samples of an LFO that starts at `start` and moves on by `advance` cycles with each.
    void run(double start, double advance, float* values, int count) noexcept;

private:
    const CurveStretch& stretchAround(float x) noexcept {
        if (isStraight) return x < before.to ? before : after;
        if (!memo.after.holds(x)) memo.after = shape->stretchAt(x, bezier);
        return memo.after;
    }

    void useFastCase(int fastCase, const SG_Settings& settings) noexcept;
    void useStraightSegments() noexcept;

    KELO_SHAPE_Store* shape;
    fast_Bezier* bezier;
    CurveMemo& memo;
    CurveStretch before, after;  // all of the curve when it is straight
    bool isStraight = false, wraps = false;
};

}  // namespace tovex
