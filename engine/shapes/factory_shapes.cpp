/*
 * Builds the starting curves of a player as segments, from two sources. Shapes with points in
 * drawnShapes become straight segments between neighbouring points; the empty entries are round
 * and get eight bent segments, whose ends and middles are sampled from _get_Factory_Shapes_Y. The
 * table is indexed by FactoryShape, so its rows have to keep the order of that enum.
 */
#include "engine/shapes/factory_shapes.h"

#include "engine/dsp/toolbox/numeric.h"

#include <cmath>
#include <numbers>

namespace tovex {
namespace {

/// The straight ones: a line through these points.
const std::vector<ShapePoint> drawnShapes[FactoryShape::count] = {
    { { 0.0f, 0.0f }, { 0.5f, 0.0f }, { 0.5f, 1.0f }, { 1.0f, 1.0f }, { 1.0f, 0.0f } },
    { { 0.0f, 0.0f }, { 0.25f, 0.0f }, { 0.25f, 1.0f }, { 0.75f, 1.0f }, { 0.75f, 0.0f }, { 1.0f, 0.0f } },
    {},
    {},
    { { 0.0f, 0.0f }, { 1.0f, 1.0f }, { 1.0f, 0.0f } },
    { { 0.0f, 0.5f }, { 0.5f, 1.0f }, { 0.5f, 0.0f }, { 1.0f, 0.5f } },
    {},
    {},
    {},
    {},
    { { 0.0f, 0.0f }, { 0.5f, 1.0f }, { 1.0f, 0.0f } },
    { { 0.0f, 1.0f }, { 0.5f, 0.0f }, { 1.0f, 1.0f } },
};

// The clamp keeps 1 - u * u from going below zero, where the root would not be a number: x = 0
// gives 0, 0.5 gives 1 and 1 gives 0.
float halfCircle(float x) noexcept {
    const float u = 2.0f * clamp01(x) - 1.0f;
    return std::sqrt(1.0f - u * u);
}

}  // namespace

float _get_Factory_Shapes_Y(float x, int type) noexcept {
    constexpr float turn = 2.0f * std::numbers::pi_v<float>;
    // Wraps once, which is enough for x from 0 to 1: x = 0.7 and by = 0.5 give 0.2.
    const auto later = [x](float by) { return x + by < 1.0f ? x + by : x + by - 1.0f; };
    switch (type) {
        case FactoryShape::sine:
            return 0.5f * std::sin(turn * x) + 0.5f;
        case FactoryShape::cosine:
            return 0.5f * std::sin(turn * (x + 0.25f)) + 0.5f;
        case FactoryShape::arch:
            return halfCircle(x);
        case FactoryShape::valley:
            return halfCircle(later(0.5f));
        case FactoryShape::circles:
            return x < 0.5f ? 0.5f + 0.5f * halfCircle(2.0f * x) : 0.5f - 0.5f * halfCircle(2.0f * x - 1.0f);
        case FactoryShape::laterCircles:
            return _get_Factory_Shapes_Y(later(0.75f), FactoryShape::circles);
        default:
            return 0.5f;
    }
}

void _fill_factory_shape(KELO_SHAPE_Store* store, int type, bool flatten, bool centred) {
    if (type < 0 || type >= FactoryShape::count) return;
    const auto& points = drawnShapes[type];
    for (std::size_t i = 1; i < points.size(); ++i)
        store->push_segment({ points[i - 1].x, points[i - 1].y, 0.5f, 0.5f, points[i].x, points[i].y });

    constexpr int roundSegments = 8;
    for (int i = 0; points.empty() && i < roundSegments; ++i) {
        const float x1 = static_cast<float>(i) / roundSegments, x2 = static_cast<float>(i + 1) / roundSegments;
        const float y1 = clamp01(_get_Factory_Shapes_Y(x1, type)), y2 = clamp01(_get_Factory_Shapes_Y(x2, type));
        store->push_segment(
            { x1, y1, 0.5f, controlValue(_get_Factory_Shapes_Y(0.5f * (x1 + x2), type), y1, y2), x2, y2 });
    }
    if (!flatten) return;
    // Reaches every segment in the store, also those that were there before the call; x positions
    // and handles stay as they are.
    for (auto& segment : store->segments) segment.y1 = segment.y2 = centred ? 0.5f : 0.0f;
}

}  // namespace tovex
