// The small envelope that the decay and attack pencils, and the random functions, stamp into a column of the grid:
// a rise, a fall, and the rest.
#pragma once

#include "engine/shapes/editable_shape.h"

namespace tovex {

struct SHAPE_DRAW_Data {
    bool alignPeak = false;                          // the peak lies at the column's start, and the rise before it
    float attack = 0.0f, decay = 1.0f;               // lengths of rise and fall, as fractions of the column
    float attackCurveX = 0.5f, attackCurveY = 0.5f;  // their handles
    float decayCurveX = 0.5f, decayCurveY = 0.5f;

    /// The stamp as a shape, its peak at the top.
    KELO_SHAPE_Store get_store_shape_from_tool() const;

    struct Step {
        int column = 0, columns = 16;
        float level = 1.0f;
        float attackX = -1.0f, attackY = -1.0f;  // offsets of the stamp's handles, counted from 0.5; below 0 = none
        float decayX = -1.0f, decayY = -1.0f;
        int repeats = 1;
        float levelStep = 0.0f;  // the peaks of the repeats climb by this
    };
    /// Stamps into one column of at least two.
    void Insert_Step(const Step& step, KELO_SHAPE& target, fast_Bezier* curves) const;
};

}  // namespace tovex
