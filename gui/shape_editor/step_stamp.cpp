/*
 * Turns the attack and decay of a drawing tool into a curve of three segments: a rise to 1, a fall
 * to 0 and a flat rest.
 */
#include "gui/shape_editor/step_stamp.h"

#include "engine/dsp/numeric.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

struct Stamp {
    float peak, end;  // where the rise and the fall end
};

// Lengths that add up to more than 1 shrink in proportion: 0.9 and 0.6 give a peak at 0.6 and an
// end at 1. The outer max keeps the fall from ending before the peak.
Stamp lengthsOf(const SHAPE_DRAW_Data& tool) noexcept {
    const float sum = tool.attack + tool.decay;
    const float peak = clamp01(sum < 1.0f ? tool.attack : tool.attack / sum);
    return { peak, std::max(peak, clamp01(std::min(sum, 1.0f))) };
}

}  // namespace

KELO_SHAPE_Store SHAPE_DRAW_Data::get_store_shape_from_tool() const {
    const auto [peak, end] = lengthsOf(*this);
    KELO_SHAPE_Store shape;
    shape.push_segment({ 0.0f, 0.0f, clamp01(attackCurveX), clamp01(attackCurveY), peak, 1.0f });
    shape.push_segment({ peak, 1.0f, clamp01(decayCurveX), clamp01(decayCurveY), end, 0.0f });
    shape.push_segment({ end, 0.0f, 0.5f, 0.5f, 1.0f, 0.0f });
    return shape;
}

}  // namespace tovex
