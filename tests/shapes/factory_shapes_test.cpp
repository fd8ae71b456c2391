/*
 * Draws every factory shape into a fresh store and checks the segments that come out. One test
 * goes through each type below FactoryShape::count, holds the full form against the flat one and
 * then tries the first number past the end. The other compares where the first five segments of
 * four types start with tabled heights.
 */
#include "engine/shapes/factory_shapes.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

TEST(FactoryShapes, AreCyclesWithoutGapsAndMeltOutOfALine) {
    fast_Bezier curves;
    for (int type = 0; type < FactoryShape::count; ++type) {
        SCOPED_TRACE(type);
        KELO_SHAPE_Store full, flat;
        _fill_factory_shape(&full, type, false, false);
        _fill_factory_shape(&flat, type, true, true);
        ASSERT_FALSE(full.segments.empty());
        ASSERT_EQ(flat.segments.size(), full.segments.size()) << "only then do they melt evenly";
        // The height is taken from the curve's own first point, so only x has a prescribed start,
        // 0. From there each segment must begin exactly where the one before it ended.
        float x = 0.0f, y = full.segments.front().y1;
        for (const auto& segment : full.segments) {
            EXPECT_EQ(segment.x1, x);
            EXPECT_EQ(segment.y1, y);
            x = segment.x2, y = segment.y2;
        }
        EXPECT_EQ(x, 1.0f);
        EXPECT_EQ(flat.get_value_at_X_Position(0.3f, &curves), 0.5f);
    }
    KELO_SHAPE_Store nothing;
    _fill_factory_shape(&nothing, FactoryShape::count, false, false);
    EXPECT_TRUE(nothing.segments.empty());
}

TEST(FactoryShapes, TheRoundOnesPassTheirHeights) {
    struct Case {
        int type;
        std::array<float, 5> heights;  // at 0, 1/8, ... 1/2
    };
    constexpr Case cases[] = {
        { FactoryShape::sine, { 0.5f, 0.8536f, 1.0f, 0.8536f, 0.5f } },
        { FactoryShape::cosine, { 1.0f, 0.8536f, 0.5f, 0.1464f, 0.0f } },
        { FactoryShape::arch, { 0.0f, 0.6614f, 0.8660f, 0.9682f, 1.0f } },
        { FactoryShape::valley, { 1.0f, 0.9682f, 0.8660f, 0.6614f, 0.0f } },
    };
    // Entry i is the start of segment i, at x = i / 8. For the arch at 1/8 that is sqrt(1 - 0.75 *
    // 0.75) = 0.6614.
    for (const Case& c : cases) {
        KELO_SHAPE_Store shape;
        _fill_factory_shape(&shape, c.type, false, false);
        for (std::size_t i = 0; i < c.heights.size(); ++i)
            EXPECT_NEAR(shape.segments[i].y1, c.heights[i], 0.0001f) << c.type << " at " << i;
    }
}

}  // namespace
}  // namespace tovex
