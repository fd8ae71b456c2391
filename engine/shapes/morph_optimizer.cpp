#include "engine/shapes/morph_optimizer.h"

#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <cmath>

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
    return isOnGrid && 2 * steps <= static_cast<int>(mostEditedSegments) ? steps : 0;
}

void makeStairs(KELO_SHAPE_Store& shape, int steps, fast_Bezier* curves) {
    const auto at = [steps](int i) { return static_cast<float>(i) / static_cast<float>(steps); };
    std::vector<Segment> stairs;
    for (int i = 0; i < steps; ++i) {
        const float level = shape.get_value_at_X_Position(at(i) + 0.5f / static_cast<float>(steps), curves);
        // Also between equal levels: in the other shapes there may be a jump.
        if (i > 0) stairs.push_back({ at(i), stairs.back().y2, 0.5f, 0.5f, at(i), level });
        stairs.push_back({ at(i), level, 0.5f, 0.5f, at(i + 1), level });
    }
    shape.segments = std::move(stairs);
    shape.lookup_hint = 0;
}

void cutAt(KELO_SHAPE_Store& shape, const std::vector<float>& places, fast_Bezier* curves) {
    KELO_SHAPE cut;
    shape.update_to_SHAPE(&cut);
    for (const float x : places) cut.Chop_Segment(x, curves);
    if (cut.segments.size() <= mostEditedSegments) shape.update_from_SHAPE(&cut);
    shape.lookup_hint = 0;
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
    const Shapes before = shapes;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        const std::size_t first = all || i == 0 ? 0 : i - 1, last = all ? shapes.size() - 1 : i + 1;
        std::vector<float> places;
        for (std::size_t k = first; k <= std::min(last, shapes.size() - 1); ++k)
            for (const Segment& s : before[k].segments) places.push_back(s.x1);
        std::sort(places.begin(), places.end());
        places.erase(std::unique(places.begin(), places.end()), places.end());
        cutAt(shapes[i], places, curves);
    }
}

}  // namespace tovex
