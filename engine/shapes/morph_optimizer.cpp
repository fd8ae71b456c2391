#include "engine/shapes/morph_optimizer.h"

#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <cmath>
#include <iterator>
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

/// Where segments begin in any of these shapes. At a jump two do, and its place is there twice.
std::vector<float> startsIn(std::span<const KELO_SHAPE_Store> shapes) {
    std::vector<float> starts;
    for (const KELO_SHAPE_Store& shape : shapes) {
        std::vector<float> own, both;
        for (const Segment& s : shape.segments) own.push_back(s.x1);
        const auto isBefore = [](float a, float b) { return b - a >= samePlace; };
        std::ranges::set_union(starts, own, std::back_inserter(both), isBefore);
        starts = std::move(both);
    }
    return starts;
}

/// Shapes morph point by point, so one that doesn't jump where another does gets two points there.
void cutAt(KELO_SHAPE_Store& shape, const std::vector<float>& starts, fast_Bezier* curves) {
    KELO_SHAPE cut;
    shape.update_to_SHAPE(&cut);
    for (const float x : starts) cut.Chop_Segment(x, curves);
    if (cut.segments.empty()) return;
    std::vector<Segment> rest(cut.segments.begin(), cut.segments.end()), filled;  // from the end to the start
    ShapePoint next{ rest.back().x2, rest.back().y2 };
    for (std::size_t i = starts.size(); i > 0; --i) {
        if (rest.empty() || rest.back().x1 < starts[i - 1] - samePlace) {
            filled.push_back({ next.x, next.y, 0.5f, 0.5f, next.x, next.y });
        } else {
            filled.push_back(rest.back());
            rest.pop_back();
        }
        next = { filled.back().x1, filled.back().y1 };
    }
    filled.insert(filled.end(), rest.rbegin(), rest.rend());
    std::ranges::reverse(filled);
    if (filled.size() <= mostEditedSegments) shape.segments = std::move(filled);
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
        const std::span group(before.begin() + first, before.begin() + std::min(last + 1, shapes.size()));
        cutAt(shapes[i], startsIn(group), curves);
    }
}

}  // namespace tovex
