#include "engine/shapes/sg.h"

#include <gtest/gtest.h>

using namespace tovex;

TEST(StoredShape, FollowsTheCubicOfItsSegment) {
    // y(t) over x(t) with x = 3t(1 - t)cx + t^3 and the same for y, solved by hand at t = 0.5.
    fast_Bezier curves;
    KELO_SHAPE_Store shape;
    shape.push_segment({ 0.0f, 0.0f, 0.2f, 0.8f, 1.0f, 1.0f });
    EXPECT_NEAR(shape.get_value_at_X_Position(0.275f, &curves), 0.725f, 1e-3f);
}
