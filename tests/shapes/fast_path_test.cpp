/*
 * Compares what CurveReader returns with the general look-up get_value_at_X_Position, and checks
 * which curves is_in_out_fast_process recognises. A generator is built from bare segments by
 * withShape, and valueAt brings its morphed shape up to date before it makes a new reader for each
 * value. Whoever edits a generator's shape directly has to call Update_Morph before reading again,
 * as the tests do after each such edit. The last test reads whole runs of samples and checks that
 * they stay between 0 and 1.
 */
#include "engine/shapes/fast_path.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace tovex {
namespace {

using Segments = std::vector<KELO_SHAPE_SEGMENT_Store>;

// The segments are written straight into the first shape, so Update_Morph has to follow before the
// generator is read. The mode is follow, because in lfo mode no curve is recognised.
SG withShape(const Segments& segments) {
    SG generator;
    generator.settings.SG_MODE = SgMode::follow;
    generator.SG_LFO_SHAPE.front().segments = segments;
    generator.Update_Morph();
    return generator;
}

// The update's result and its flag are dropped: the reader takes the generator itself. The look-up
// object is static, so all calls share one, whichever generator they read.
float valueAt(SG& generator, float x, CurveReader::Input input = CurveReader::Input::position) {
    static fast_Bezier curves;
    bool changed = false;
    generator.Update_SG_LFO_SHAPE_MORPHED(&changed, false);
    return CurveReader(generator, &curves, input).at(x);
}

/// Recognised or not, a curve has one value at each place: the one that the general look-up finds.
TEST(CurveReader, AgreesWithTheLookUpForEveryKindOfCurve) {
    // The number in fastCase is what is_in_out_fast_process must return, with 0 for a curve that
    // it doesn't recognise. The middle pair of a segment is relative to the segment's own box:
    // equal numbers such as 0.3, 0.3 make a straight line whatever its ends are, and 0.5, 0.5001
    // is already a bend.
    struct Case {
        const char* name;
        int fastCase;
        Segments segments;
    };
    const Case cases[] = {
        { "rising", 1, { { 0.0f, 0.0f, 0.3f, 0.3f, 1.0f, 1.0f } } },
        { "falling", 2, { { 0.0f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } } },
        { "half ramp", 3, { { 0.0f, 0.0f, 0.5f, 0.5f, 1.0f, 0.5f } } },
        { "zero", 4, { { 0.0f, 0.0f, 0.5f, 0.5f, 1.0f, 0.0f } } },
        { "one", 5, { { 0.0f, 1.0f, 0.5f, 0.5f, 1.0f, 1.0f } } },
        { "half", 6, { { 0.0f, 0.5f, 0.5f, 0.5f, 1.0f, 0.5f } } },
        { "any line", 7, { { 0.0f, 0.2f, 0.5f, 0.5f, 1.0f, 0.7f } } },
        { "nearly straight", 0, { { 0.0f, 0.0f, 0.5f, 0.5001f, 1.0f, 1.0f } } },
        { "bent", 0, { { 0.0f, 0.1f, 0.9f, 0.2f, 1.0f, 0.8f } } },
        { "triangle", 8, { { 0.0f, 0.0f, 0.5f, 0.5f, 0.5f, 1.0f }, { 0.5f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } } },
        { "two lines with a jump",
          0,
          { { 0.0f, 0.1f, 0.5f, 0.5001f, 0.4f, 0.3f }, { 0.4f, 0.6f, 0.5f, 0.5f, 1.0f, 0.9f } } },
        { "inner point at the right edge",
          0,
          { { 0.0f, 0.0f, 0.5f, 0.5f, 1.0f, 0.6f }, { 1.0f, 0.6f, 0.5f, 0.5f, 1.0f, 0.9f } } },
        { "inner point at the left edge",
          0,
          { { 0.0f, 0.4f, 0.5f, 0.5f, 0.0f, 0.2f }, { 0.0f, 0.2f, 0.5f, 0.5f, 1.0f, 0.9f } } },
        { "inner point close to the edge",
          0,
          { { 0.0f, 1.0f, 0.5f, 0.5f, 0.999f, 0.5f }, { 0.999f, 0.5f, 0.5f, 0.5f, 1.0f, 0.0f } } },
        { "step",
          9,
          { { 0.0f, 0.2f, 0.5f, 0.5f, 0.3f, 0.2f },
            { 0.3f, 0.2f, 0.5f, 0.5f, 0.3f, 0.9f },
            { 0.3f, 0.9f, 0.5f, 0.5f, 1.0f, 0.9f } } },
        { "four pieces",
          0,
          { { 0.0f, 0.0f, 0.5f, 0.5f, 0.2f, 1.0f },
            { 0.2f, 1.0f, 0.5f, 0.5f, 0.4f, 0.0f },
            { 0.4f, 0.0f, 0.5f, 0.5f, 0.6f, 1.0f },
            { 0.6f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } } },
    };
    constexpr float tableError = 1.5e-3f;  // it blends between curves whose control values are 1/15 apart
    fast_Bezier curves;
    for (const Case& c : cases) {
        SG generator = withShape(c.segments);
        EXPECT_EQ(generator.is_in_out_fast_process(), c.fastCase) << c.name;
        KELO_SHAPE_Store& shape = generator.SG_LFO_SHAPE.front();
        // At the end back to 0: what was read before must not matter.
        for (float x : { 0.0f, 0.1f, 0.2999f, 0.3f, 0.4f, 0.5f, 0.75f, 0.999f, 0.9995f, 1.0f, 0.2f, 0.0f })
            EXPECT_NEAR(valueAt(generator, x), shape.get_value_at_X_Position(x, &curves), tableError)
                << c.name << " at " << x;
    }
}

// One generator goes through all the changes in turn, so each step starts from the curve, mode and
// shift that the steps before it left behind.
TEST(CurveReader, SeesEveryChange) {
    SG generator = withShape({ { 0.0f, 0.0f, 0.5f, 0.5f, 1.0f, 1.0f } });
    EXPECT_EQ(valueAt(generator, 0.25f), 0.25f);

    generator.SG_LFO_SHAPE.front().segments = { { 0.0f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } };
    generator.Update_Morph();
    EXPECT_EQ(valueAt(generator, 0.25f), 0.75f) << "redrawn";

    // With the falling line, position 0.5 becomes 0.5 * 2 + 0.25 = 1.25, whose fraction 0.25 gives
    // 0.75. Read as a phase, 0.5 is used unshifted and gives 0.5.
    generator.SG_LFO_SHAPE.front().start = 0.25f;
    generator.SG_LFO_SHAPE.front().speed = 2.0f;
    generator.Update_Morph();
    EXPECT_EQ(valueAt(generator, 0.5f), 0.75f) << "1 - fraction of 0.5 * 2 + 0.25";
    EXPECT_EQ(valueAt(generator, 0.5f, CurveReader::Input::phase), 0.5f) << "an LFO's phase is shifted already";

    generator.settings.SG_MODE = SgMode::lfo;
    EXPECT_EQ(generator.is_in_out_fast_process(), 0);
    // Start and speed go back to neutral while the mode is still lfo, and Update_Morph isn't
    // called again after the switch to follow. The falling line must be recognised all the same.
    generator.SG_LFO_SHAPE.front().start = 0.0f;
    generator.SG_LFO_SHAPE.front().speed = 1.0f;
    generator.Update_Morph();
    generator.settings.SG_MODE = SgMode::follow;
    EXPECT_EQ(generator.is_in_out_fast_process(), 2) << "recognised again after another mode";

    // The curve is still the falling line, which would turn 0.3 into 0.7. Getting 0.3 back shows
    // that the curve isn't applied at this ID_LV.
    generator.settings.ID_LV = -1;
    EXPECT_EQ(valueAt(generator, 0.3f), 0.3f) << "effect parameters pass their input on";

    // Three pieces of one straight line each, y = x here and y = 1 - x in the other. Both are read
    // before the swap, so nothing kept from those reads may survive it, and no Update_Morph is
    // called afterwards.
    SG curve = withShape({ { 0.0f, 0.0f, 0.5f, 0.5f, 0.25f, 0.25f },
                           { 0.25f, 0.25f, 0.5f, 0.5f, 0.5f, 0.5f },
                           { 0.5f, 0.5f, 0.5f, 0.5f, 1.0f, 1.0f } });
    SG other = withShape({ { 0.0f, 1.0f, 0.5f, 0.5f, 0.25f, 0.75f },
                           { 0.25f, 0.75f, 0.5f, 0.5f, 0.5f, 0.5f },
                           { 0.5f, 0.5f, 0.5f, 0.5f, 1.0f, 0.0f } });
    EXPECT_FLOAT_EQ(valueAt(curve, 0.3f), 0.3f);
    EXPECT_FLOAT_EQ(valueAt(other, 0.3f), 0.7f);
    curve.swapShapes(other);
    EXPECT_FLOAT_EQ(valueAt(curve, 0.3f), 0.7f) << "a preset was loaded";
    EXPECT_FLOAT_EQ(valueAt(other, 0.3f), 0.3f);
}

// Some value operations take a root, which isn't a number if a rounding error has put the value below 0.
TEST(CurveReader, RunsWithinTheCurvesRange) {
    // The fixed seed gives the same 2000 curves in each run of the test, so that a failure can be
    // repeated.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> anywhere(0.0f, 1.0f);
    fast_Bezier curves;
    for (int i = 0; i < 2000; ++i) {
        const float middle = anywhere(random);
        // The curve falls from 1 to 0 at a random place and rises to 1 again. It touches both
        // limits, so the smallest rounding error beyond them shows.
        SG generator =
            withShape({ { 0.0f, 1.0f, 0.5f, 0.5f, middle, 0.0f }, { middle, 0.0f, 0.5f, 0.5f, 1.0f, 1.0f } });
        // Called only for the update inside it; the value is not needed.
        valueAt(generator, 0.0f);
        float values[64];
        // The step is at most 0.03, so 64 samples can cover about 1.9 cycles and run over the end
        // of the curve more than once.
        CurveReader(generator, &curves, CurveReader::Input::phase)
            .run(static_cast<double>(anywhere(random)), 0.03 * static_cast<double>(anywhere(random)), values, 64);
        const auto [lowest, highest] = std::ranges::minmax(values);
        ASSERT_GE(lowest, 0.0f) << middle;
        ASSERT_LE(highest, 1.0f) << middle;
    }
}

}  // namespace
}  // namespace tovex
