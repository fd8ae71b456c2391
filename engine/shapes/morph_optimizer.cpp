/*
 * Cuts the shapes of one generator so that their segments begin and end at the same places. Shapes
 * that are all stairs on one grid are redrawn on it; otherwise flat shapes shrink to one segment,
 * and each shape takes over the points of its neighbours, or of all shapes. The list is changed in
 * place, and a shape that would get too many segments is not cut.
 */
#include "engine/shapes/morph_optimizer.h"

#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>

namespace tovex {
namespace {

using Shapes = std::vector<KELO_SHAPE_Store>;
using Segment = KELO_SHAPE_SEGMENT_Store;

constexpr float leastWidth = 1e-4f;  // below it a segment is a jump

bool isFlat(const Segment& s) {
    return std::abs(s.y1 - s.y2) <= 0.005f;
}

/// The number of steps in a cycle when all shapes are stairs on one grid, otherwise 0.
int commonSteps(const Shapes& shapes) {
    // The narrowest segment is taken as one step, and the others must be whole multiples of it, up
    // to eight. Widths of 0.25, 0.25 and 0.5 give 4 steps; 0.1 and 0.9 fail, as 0.9 would be nine.
    float narrowest = 1.0f;
    const auto eachStep = [&shapes](auto visit) {
        for (const KELO_SHAPE_Store& shape : shapes)
            for (const Segment& s : shape.segments)
                if (s.x2 - s.x1 > leastWidth && !visit(s)) return false;
        return true;
    };
    eachStep([&](const Segment& s) {
        narrowest = std::min(narrowest, s.x2 - s.x1);
        return true;
    });
    const bool isOnGrid = eachStep([&](const Segment& s) {
        const float times = std::round((s.x2 - s.x1) / narrowest);
        return isFlat(s) && times <= 8.0f && std::abs(s.x2 - s.x1 - times * narrowest) < leastWidth;
    });
    const int steps = static_cast<int>(std::round(1.0f / narrowest));
    // Stairs of n steps take 2n - 1 segments, one for each step and one for each jump between two.
    return isOnGrid && 2 * steps <= static_cast<int>(mostEditedSegments) ? steps : 0;
}

void makeStairs(KELO_SHAPE_Store& shape, int steps, fast_Bezier* curves) {
    const auto at = [steps](int i) { return static_cast<float>(i) / static_cast<float>(steps); };
    std::vector<Segment> stairs;
    for (int i = 0; i < steps; ++i) {
        // Read in the middle of the step, away from the jumps at its edges.
        const float level = shape.get_value_at_X_Position(at(i) + 0.5f / static_cast<float>(steps), curves);
        // Also between equal levels: in the other shapes there may be a jump.
        if (i > 0) stairs.push_back({ at(i), stairs.back().y2, 0.5f, 0.5f, at(i), level });
        stairs.push_back({ at(i), level, 0.5f, 0.5f, at(i + 1), level });
    }
    shape.segments = std::move(stairs);
    shape.lookup_hint = 0;
}

/// Gives a shape a point wherever one of the others has one, and as many there: at a jump there are two.
void takePoints(KELO_SHAPE& shape, std::span<const KELO_SHAPE> others, fast_Bezier* curves) {
    std::set<float> places;
    for (const KELO_SHAPE& other : others)
        for (const Segment& s : other.segments) places.insert(s.x1);
    // Cutting can go one segment past the limit, and by that the caller recognises a shape to
    // leave uncut.
    for (const float x : places)
        if (shape.segments.size() <= mostEditedSegments) shape.Chop_Segment(x, curves);
    for (const KELO_SHAPE& other : others) shape.repeatPointsLike(other);
}

}  // namespace

void simplifyFlatShapes(Shapes& shapes) {
    for (KELO_SHAPE_Store& shape : shapes) {
        const auto isSameLevel = [&shape](const Segment& s) {
            return s.y1 == s.y2 && s.y1 == shape.segments.front().y1;
        };
        if (shape.segments.size() < 2 || !std::all_of(shape.segments.begin(), shape.segments.end(), isSameLevel))
            continue;
        shape.segments.resize(1);
        shape.segments.front().x1 = 0.0f;
        shape.segments.front().x2 = 1.0f;
        shape.lookup_hint = 0;
    }
}

void optimizeMorphs(Shapes& shapes, bool all, fast_Bezier* curves) {
    if (shapes.size() < 2) return;
    if (const int steps = commonSteps(shapes); steps > 0) {
        for (KELO_SHAPE_Store& shape : shapes) makeStairs(shape, steps, curves);
        return;
    }
    simplifyFlatShapes(shapes);
    // Points are taken from these copies, not from shapes already cut. Otherwise a point of the
    // first shape would travel down the list from neighbour to neighbour.
    std::vector<KELO_SHAPE> before(shapes.size());
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        shapes[i].update_to_SHAPE(&before[i]);
        before[i].Repare_in_case_lot_of_point_mess(false);
    }
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        // With five shapes, i = 2 looks at shapes 1 to 3, and i = 0 at 0 and 1.
        const std::size_t first = all || i == 0 ? 0 : i - 1, end = all ? shapes.size() : std::min(i + 2, shapes.size());
        KELO_SHAPE shape = before[i];
        takePoints(shape, std::span(before).subspan(first, end - first), curves);
        if (shape.segments.size() > mostEditedSegments) continue;
        shapes[i].update_from_SHAPE(&shape);
        shapes[i].lookup_hint = 0;
    }
}

}  // namespace tovex
