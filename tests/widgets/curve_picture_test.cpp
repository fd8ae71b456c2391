/*
 * Checks that a shape built from a list of points, read into a picture of a given width, still
 * shows its peaks, jumps and start phase in the height of each column.
 */
#include "gui/widgets/curve_picture.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

// Joins neighbouring points, so n points give n - 1 segments; an empty list or a single point
// gives none.
KELO_SHAPE_Store shapeOf(std::vector<ShapePoint> points, float start = 0.0f) {
    KELO_SHAPE_Store shape;
    shape.start = start;
    for (std::size_t i = 1; i < points.size(); ++i)
        shape.push_segment({ points[i - 1].x, points[i - 1].y, 0.5f, 0.5f, points[i].x, points[i].y });
    return shape;
}

TEST(CurvePicture, ShowsWhatCountsInEveryWidth) {
    const std::vector<ShapePoint> rise{ { 0, 0 }, { 1, 1 } }, spike{ { 0, 0 }, { 0.27f, 1 }, { 0.28f, 0 }, { 1, 0 } },
        jump{ { 0, 0 }, { 0.5f, 0 }, { 0.5f, 1 }, { 1, 1 } };
    struct Case {
        const char* what;
        KELO_SHAPE_Store shape;
        int columns;
        std::vector<float> heights;
    };
    // Four columns lie a quarter apart, so the spike at 0.27 falls between 0.25 and 0.5, yet its
    // column must read 1. A start of 0.25 turns the rise into 0.25, 0.5, 1, 0.
    const Case cases[] = {
        { "nothing drawn", {}, 4, { 0, 0, 0, 0 } },
        { "a line ends where it ends", shapeOf(rise), 4, { 0, 0.25f, 0.5f, 1 } },
        { "a spike between two columns", shapeOf(spike), 4, { 0, 1, 0, 0 } },
        { "a jump", shapeOf(jump), 4, { 0, 0, 0, 1 } },
        { "from its start phase", shapeOf(rise, 0.25f), 4, { 0.25f, 0.5f, 1, 0 } },
        { "from a negative one", shapeOf(rise, -0.25f), 4, { 1, 0, 0.25f, 0.5f } },
        { "no room", shapeOf(rise), -3, { 1 } },
    };
    for (const Case& c : cases) {
        CurvePicture picture;
        picture.read(c.shape, c.columns);
        std::vector<float> heights;
        for (int i = 0; i < picture.columns(); ++i) heights.push_back(picture.heightAt(i));
        // Pointwise also fails if the lengths differ, so -3 columns must give a picture of exactly
        // one.
        EXPECT_THAT(heights, testing::Pointwise(testing::FloatNear(0.01f), c.heights)) << c.what;
    }
}

}  // namespace
}  // namespace tovex
