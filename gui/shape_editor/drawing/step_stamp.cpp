/*
 * Builds a small envelope from the lengths and handles of the tool and writes it into one column
 * of a target shape. Insert_Step bends a copy of the tool, has get_store_shape_from_tool turn it
 * into three segments, and replaces the column's range with those, scaled to the wanted level.
 */
#include "gui/shape_editor/drawing/step_stamp.h"

#include "engine/dsp/toolbox/numeric.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

struct Stamp {
    float peak, end;  // where the rise and the fall end
};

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

void SHAPE_DRAW_Data::Insert_Step(const Step& step, KELO_SHAPE& target, fast_Bezier* curves) const {
    constexpr int mostColumns = 128;  // a random sequence doubles the grid
    const int columns = std::clamp(step.columns, 2, mostColumns);
    const float width = 1.0f / static_cast<float>(columns);
    float from = static_cast<float>(std::clamp(step.column, 0, columns - 1)) * width;
    if (attack + decay <= 0.0f) return target.draw_step_H(from, from + width, clamp01(step.level), curves);

    SHAPE_DRAW_Data bent = *this;
    const auto bend = [](float& x, float& y, float byX, float byY) {
        // An offset of 0.5 changes nothing; a handle at 0.3 with an offset of 0.7 moves to 0.5.
        if (byX < 0.0f || byY < 0.0f) return;
        x = clamp01(x + byX - 0.5f);
        y = clamp01(y + byY - 0.5f);
    };
    bend(bent.attackCurveX, bent.attackCurveY, step.attackX, step.attackY);
    bend(bent.decayCurveX, bent.decayCurveY, step.decayX, step.decayY);
    const KELO_SHAPE_Store form = bent.get_store_shape_from_tool();

    // The sides between two places of the stamp, stretched to 0..1. Parts without width become jumps between them.
    const auto sides = [&](float start, float end, float peak) {
        KELO_SHAPE part;
        for (KELO_SHAPE_SEGMENT_Store s : form.segments) {
            if (s.x2 - s.x1 < samePlace || s.x1 < start - samePlace || s.x2 > end + samePlace) continue;
            s.x1 = (s.x1 - start) / (end - start);
            s.x2 = (s.x2 - start) / (end - start);
            s.y1 *= peak;
            s.y2 *= peak;
            part.push_segment(KELO_SHAPE_SEGMENT(s));
        }
        return part;
    };

    const float peakAt = form.segments[0].x2, level = clamp01(step.level);
    if (alignPeak) from -= peakAt * width;
    // With 16 columns, column 0 and a peak at 0.5, from is -0.03125: the rise goes to 0.96875..1
    // and the fall to 0..0.03125.
    if (from < -samePlace) {  // the rise lies at the end of the cycle, the peak at its start
        target.replaceRange(sides(0.0f, peakAt, level), from + 1.0f, 1.0f, curves);
        // With the peak at 1 there is no fall, and sides would divide by zero.
        if (peakAt < 1.0f) target.replaceRange(sides(peakAt, 1.0f, level), 0.0f, from + width, curves);
        return;
    }
    const int repeats = std::max(1, step.repeats);
    const float part = width / static_cast<float>(repeats);
    for (int i = 0; i < repeats; ++i) {
        // With level 0.5, levelStep 0.2 and four repeats the peaks are 0.5, 0.7, 0.9 and 1, the
        // last one clamped.
        const float peak = clamp01(step.level + static_cast<float>(i) * step.levelStep);
        const float at = from + static_cast<float>(i) * part;
        target.replaceRange(sides(0.0f, 1.0f, peak), at, std::min(1.0f, at + part), curves);
    }
}

}  // namespace tovex
