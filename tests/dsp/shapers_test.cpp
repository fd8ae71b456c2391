/*
 * Checks the waveshaping curves against values worked out beforehand, and two stateful distortions
 * by the shape of their output. The curves are looked up in ShaperBag by the id in a table row and
 * called like functions. DistAttract and DistRandWalk get their sample rate first and then process
 * a buffer in place; their second call in a test goes on from the state that the first one left.
 */
#include "engine/dsp/chaos.h"
#include "engine/dsp/shaper_bag.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <set>
#include <vector>

#include "tests/support/tone.h"

namespace kqv::dsp::shape {
namespace {

using pi::cdsp::ShaperBag;
using Samples = std::vector<float>;

struct Case {
    ShaperBag::Curve curve;
    float min, max;       // input range
    // The end at min needn't be the lower one: puncherB1 gives 1 at -20 and -1 at 20.
    float atMin, atMax;   // the formula at its ends
    float slope;          // at 0
    float input, output;  // one place in between, from the formula
};

// A new curve needs its true input range here, as the test expects the end values to hold beyond
// it. The range may be lopsided, as with asym2.
constexpr Case cases[] = {
    { ShaperBag::tanh, -8, 8, -0.99999977f, 0.99999977f, 1.0f, 0.75f, 0.635149f },
    { ShaperBag::atan, -20, 20, -0.97974260f, 0.97974260f, 1.0f, 2.0f, 0.8038135f },
    { ShaperBag::asinh, -256, 256, -6.2383284f, 6.2383284f, 1.0f, 100.0f, 5.2983424f },
    { ShaperBag::asinhScaled, -20, 20, -1.2688032f, 1.2688032f, 1.0f, -3.0f, -0.7949464f },
    { ShaperBag::progClipper1, -20, 20, -0.99306064f, 0.99306064f, 1.0f, 3.0f, 0.7534599f },
    { ShaperBag::progClipper2, -20, 20, -0.97172172f, 0.97172172f, 1.05f, 3.0f, 0.4598331f },
    { ShaperBag::puncherB1, -20, 20, 1.0f, -1.0f, 1.0f, 5.0f, 0.6976842f },
    { ShaperBag::puncherB2, -20, 20, -1.0f, 1.0f, 1.0f, 5.0f, -0.3107153f },
    { ShaperBag::puncherA, -8, 8, -1.0f, 1.0f, 1.0f, 2.0f, 0.9092974f },
    { ShaperBag::overshootAsym, -8, 8, -0.99978786f, 1.0005758f, 1.0f, 1.5f, 1.0992922f },
    { ShaperBag::lopsided, -8, 8, -1.0000488f, 1.0000488f, 1.0f, 2.0f, 1.0563193f },
    { ShaperBag::smartE1, -16, 16, -1.0660095f, 1.0660095f, -0.86f, 1.5f, 2.0869565f },
    { ShaperBag::smartE2, -8, 8, -1.0010515f, 1.0010515f, -1.72f, 1.5f, 0.7084871f },
    { ShaperBag::tanhLinear, -8, 8, -1.0f, 1.0f, 1.0f, 1.5f, 0.9820138f },
    { ShaperBag::breakLinear, -8, 8, -0.99583333f, 0.99583333f, 1.0f, -1.5f, -0.9681318f },
    { ShaperBag::asym2, -256, 8, -1.0095282f, 0.99996762f, 0.9967f, -30.0f, -2.0113672f },
};

TEST(Curves, FollowTheirFormulasAndNeverStep) {
    for (const Case& c : cases) {
        const FncFiniteAsym& curve = ShaperBag::use()[c.curve];
        EXPECT_NEAR(curve(c.min), c.atMin, 2e-6) << c.curve;
        EXPECT_NEAR(curve(c.max), c.atMax, 2e-6) << c.curve;
        // The slope is the rise between two points 0.0002 apart, so a small kink or offset in the
        // curve around 0 shows here.
        EXPECT_NEAR((curve(1e-4f) - curve(-1e-4f)) / 2e-4f, c.slope, 0.0005) << c.curve;
        EXPECT_NEAR(curve(c.input), c.output, 2e-6) << c.curve;

        constexpr float infinite = std::numeric_limits<float>::infinity();
        // NaN has to come out as the value at the lower end, so that a bad sample doesn't pass
        // through the curve.
        for (float x : { c.min - 0.001f, c.min - 1000.0f, -infinite, std::numeric_limits<float>::quiet_NaN() })
            EXPECT_FLOAT_EQ(curve(x), c.atMin) << c.curve << " at " << x;
        for (float x : { c.max + 0.001f, 1e30f, infinite })
            EXPECT_FLOAT_EQ(curve(x), c.atMax) << c.curve << " at " << x;

        float last = curve(c.min - 0.5f);
        // Starts and ends half a unit outside the range to cover the seams where the curve becomes
        // constant. Steps of 1/1024 add up exactly in float over these ranges, so x doesn't drift.
        for (float x = c.min - 0.5f; x < c.max + 0.5f; x += 1.0f / 1024.0f) {
            ASSERT_NEAR(curve(x), last, 8.0f / 1024.0f)  // the steepest has a slope of 7
                << c.curve << " at " << x;
            last = curve(x);
        }
    }
}

TEST(Attract, LeavesSoftSoundsAloneAndSwingsWhenOverdriven) {
    DistAttract attract;
    attract.set_sample_freq(44100.0f);
    Samples soft = tovex::test::sine(440, 44100, 441, 0.0009), sound = soft;
    attract.process_block(sound.data(), sound.data(), 441);
    // Equal, not just near: below its threshold the effect mustn't touch the samples.
    EXPECT_EQ(sound, soft);

    // A constant input of 3 is caught by the first sample. The swing moves to and fro around 2 units and stays there.
    Samples loud(4410, 3.0f);
    attract.process_block(loud.data(), loud.data(), 4410);
    int turns = 0;
    for (std::size_t i = 2; i < loud.size(); ++i) {
        // Two neighbouring differences of opposite sign mean a peak or a trough: 1.9, 2.1, 2.0
        // gives 0.2 * -0.1 and counts as one turn. A flat stretch gives 0 and doesn't count.
        turns += (loud[i] - loud[i - 1]) * (loud[i - 1] - loud[i - 2]) < 0.0f;
        ASSERT_LT(std::abs(loud[i]), 2.5f) << i;
    }
    EXPECT_GT(turns, 2);
}

TEST(RandomWalk, FollowsTheMeanInStraightLines) {
    DistRandWalk walk;
    walk.set_sample_freq(44100.0f);
    Samples sound(44100, 0.5f);
    walk.process_block(sound.data(), sound.data(), 44100);
    EXPECT_NEAR(sound.back(), 0.5f, 1e-3f);

    sound = tovex::test::sine(500, 44100, 44100);
    walk.process_block(sound.data(), sound.data(), 44100);
    std::set<int> lengths;
    int length = 1;
    // On a straight line the second difference is 0, as for 0.1, 0.2, 0.3; a larger one marks a
    // bend. exchange stores the distance from the last bend and restarts the count.
    for (std::size_t i = 2; i < sound.size(); ++i, ++length)
        if (std::abs(sound[i] - 2.0f * sound[i - 1] + sound[i - 2]) > 1e-5f) lengths.insert(std::exchange(length, 0));
    EXPECT_GT(lengths.size(), 20u);
    // The set is sorted. Its smallest entry is passed over because the first run is counted from
    // the start of the buffer rather than from a bend, and can come out too short.
    EXPECT_GE(*std::next(lengths.begin()), 5);
    EXPECT_LE(*lengths.rbegin(), 77);
}

}  // namespace
}  // namespace kqv::dsp::shape
