// The value of a generator's curve at a position, for everyone who needs it. Most curves of an instrument are straight
// lines and steps: they are recognised once, and then cost a multiplication in place of a search and a table look-up.
#pragma once

#include "engine/shapes/sg.h"

#include <cmath>

namespace tovex {

/// Reads the curve of one generator during one slice. Make it after Update_SG_LFO_SHAPE_MORPHED. [audio]
class CurveReader {
public:
    /// What `at` is given: the position of a control, which the shape's start and speed shift and repeat, or the phase
    /// of an LFO, which already contains both.
    enum class Input { position, phase };

    CurveReader(SG& generator, fast_Bezier* curves, Input input) noexcept;

    float at(float x) const noexcept {
        if (wraps) {
            x = x * shape->speed + shape->start;
            x -= std::floor(x);
        }
        if (!isStraight) return shape->get_value_at_X_Position(x, bezier);
        const Line& line = x < split ? before : after;
        return line.slope * x + line.offset;
    }

private:
    struct Line {
        float slope = 0.0f, offset = 0.0f;
    };

    void useFastCase(int fastCase, const SG_Settings& settings) noexcept;
    void useStraightSegments() noexcept;

    KELO_SHAPE_Store* shape;
    fast_Bezier* bezier;
    Line before, after;
    float split = 0.0f;
    bool isStraight = false, wraps = false;
};

}  // namespace tovex
