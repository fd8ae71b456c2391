/*
 * Checks that optimizeMorphs gives a set of shapes matching points without changing how any of
 * them sounds or looks. Each test builds its shapes by hand, runs the optimizer on them in place
 * and compares the result with the curves from before, by the number of segments, by the mean
 * distance or by the mixture halfway between two shapes. Covered are bent curves, jumps in
 * different places, stairs, and curves with so many points that they must stay as they are.
 */
#include "engine/shapes/morph_optimizer.h"

#include "engine/shapes/sg.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>

namespace tovex {
namespace {

// A segment reads start x, start y, the two bend values, end x, end y. Bends of 0.5 and 0.5 make a
// straight line, and each segment has to start where the last one ended.
KELO_SHAPE_Store shapeOf(std::initializer_list<KELO_SHAPE_SEGMENT_Store> segments) {
    KELO_SHAPE_Store shape;
    shape.segments = segments;
    return shape;
}

// Takes copies, so the caller's shapes, const ones included, are left untouched.
float meanDifference(KELO_SHAPE_Store a, KELO_SHAPE_Store b) {
    fast_Bezier curves;
    float sum = 0.0f;
    for (int i = 0; i < 1000; ++i) {
        // Looks at the middle of each thousandth, from 0.0005 to 0.9995, and so never exactly at a
        // jump at 0.25 or 0.5, where the value would be ambiguous.
        const float x = (static_cast<float>(i) + 0.5f) / 1000.0f;
        sum += std::abs(a.get_value_at_X_Position(x, &curves) - b.get_value_at_X_Position(x, &curves));
    }
    return sum / 1000.0f;
}

TEST(MorphOptimizer, BringsPointsToTheSamePlacesAndKeepsTheCurves) {
    const std::vector<KELO_SHAPE_Store> before{
        shapeOf({ { 0, 0, 0.2f, 0.6f, 0.3f, 1 }, { 0.3f, 1, 0.5f, 0.5f, 1, 0 } }),
        shapeOf({ { 0, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f }, { 0.5f, 0.5f, 0.5f, 0.5f, 1, 0.5f } }),
        shapeOf({ { 0, 1, 0.6f, 0.3f, 0.7f, 0 }, { 0.7f, 0, 0.1f, 0.5f, 1, 0.8f } }),
        shapeOf({ { 0, 0, 0.5f, 0.5f, 0.8f, 1 }, { 0.8f, 1, 0.5f, 0.5f, 1, 0 } }),
    };
    fast_Bezier curves;
    for (const bool all : { false, true }) {
        std::vector<KELO_SHAPE_Store> shapes = before;
        optimizeMorphs(shapes, all, &curves);
        for (std::size_t i = 0; i < shapes.size(); ++i)
            EXPECT_LT(meanDifference(shapes[i], before[i]), 0.01f) << "shape " << i;
        const std::size_t counts[2][4] = { { 2, 3, 3, 3 }, { 4, 4, 4, 4 } };
        // The flag picks the row: without it the first shape keeps its two segments, with it all
        // four shapes come to four.
        for (std::size_t i = 0; i < shapes.size(); ++i) EXPECT_EQ(shapes[i].segments.size(), counts[all][i]) << i;
    }
}

TEST(MorphOptimizer, BringsMorphsBackOnTheBeat) {
    std::vector<KELO_SHAPE_Store> shapes{
        shapeOf({ { 0, 0, 0.5f, 0.5f, 0.25f, 0 }, { 0.25f, 0, 0.5f, 0.5f, 0.25f, 1 }, { 0.25f, 1, 0.5f, 0.5f, 1, 0 } }),
        shapeOf({ { 0, 0.4f, 0.5f, 0.5f, 0.7f, 0.4f }, { 0.7f, 0.4f, 0.5f, 0.5f, 1, 1 }, { 1, 1, 0.5f, 0.5f, 1, 0 } }),
        shapeOf({ { 0, 1, 0.5f, 0.5f, 0, 0 },
                  { 0, 0, 0.5f, 0.5f, 0.5f, 1 },
                  { 0.5f, 1, 0.5f, 0.5f, 0.5f, 0.2f },
                  { 0.5f, 0.2f, 0.5f, 0.5f, 1, 0.2f } }),
    };
    fast_Bezier curves;
    optimizeMorphs(shapes, true, &curves);
    SG generator;
    generator.settings.SG_SHAPE_MORPH_MODE = MorphMode::linear;
    generator.SG_LFO_SHAPE = shapes;
    generator.Update_Morph();
    for (const std::size_t i : { 0u, 1u }) {
        // Three shapes lie at 0, 0.5 and 1 of the morph, so 0.25 and 0.75 are halfway between
        // neighbours, where a linear mixture must be their mean.
        generator.set_morph_position(0.25f + 0.5f * static_cast<float>(i));
        const auto mixture = generator.get_Current_Morph_Mix();
        // Start and stride keep clear of the jumps: step 29 lands at 0.5002, just past the one at
        // 0.5.
        for (float x = 0.0043f; x < 1.0f; x += 0.0171f)
            EXPECT_NEAR(mixture->get_value_at_X_Position(x, &curves),
                        0.5f * (shapes[i].get_value_at_X_Position(x, &curves) +
                                shapes[i + 1].get_value_at_X_Position(x, &curves)),
                        1e-4f)
                << "after shape " << i << " at " << x;
    }
}

TEST(MorphOptimizer, LeavesCurvesAloneThatWouldBeTooFine) {
    constexpr int points = 8000;
    std::vector<KELO_SHAPE_Store> shapes(10);
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        float x = 0.0f, y = 0.0f;
        for (int k = 1; k <= points; ++k) {
            // Shifts the points of each shape by another 0.09 of a step, so hardly two shapes
            // share one: the first point of shape 2 is at 1.18 / 8000. Matching them all would
            // need nearly ten times as many points in every shape.
            const float to = k == points ? 1.0f : (static_cast<float>(k) + 0.09f * static_cast<float>(i)) / points;
            shapes[i].push_segment({ x, y, 0.5f, 0.5f, to, 1.0f - y });
            x = to;
            y = 1.0f - y;
        }
    }
    fast_Bezier curves;
    const auto began = std::chrono::steady_clock::now();
    optimizeMorphs(shapes, true, &curves);
    // It takes a third of a second. Cutting them all the same would take a minute, in which nothing can be saved.
    EXPECT_LT(std::chrono::steady_clock::now() - began, std::chrono::seconds(10));
    for (const KELO_SHAPE_Store& shape : shapes) EXPECT_EQ(shape.segments.size(), static_cast<std::size_t>(points));
}

TEST(MorphOptimizer, PutsStairsOnOneGrid) {
    std::vector<KELO_SHAPE_Store> stairs{
        shapeOf({ { 0, 0.2f, 0.5f, 0.5f, 0.25f, 0.2f },
                  { 0.25f, 0.2f, 0.5f, 0.5f, 0.25f, 1 },
                  { 0.25f, 1, 0.5f, 0.5f, 1, 1 } }),
        shapeOf({ { 0, 0, 0.5f, 0.5f, 0.5f, 0 },
                  { 0.5f, 0, 0.5f, 0.5f, 0.5f, 0.7f },
                  { 0.5f, 0.7f, 0.5f, 0.5f, 1, 0.7f } }),
    };
    const std::vector<KELO_SHAPE_Store> before = stairs;
    fast_Bezier curves;
    optimizeMorphs(stairs, false, &curves);
    for (std::size_t i = 0; i < stairs.size(); ++i) {
        // The steps at 0.25 and 0.5 both fit a grid of quarters. Four flat parts and three jumps
        // make seven segments, and where the level stays the same the jump has no height.
        EXPECT_EQ(stairs[i].segments.size(), 7u) << "four steps with jumps between them";
        // Much stricter than for bent curves, because a flat part can be cut anywhere without
        // changing it.
        EXPECT_LT(meanDifference(stairs[i], before[i]), 1e-6f);
    }
}

}  // namespace
}  // namespace tovex
