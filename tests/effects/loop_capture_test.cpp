#include "engine/effects/loop_capture.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

// Whatever the phase of the tone when a loop is cut, its first samples rise from zero, in mono too.
TEST(LoopCapture, CutsWhereTheSoundRisesThroughZero) {
    const auto tone = test::sine(300.0, 44100.0, 6000);
    for (int length = 5000; length < 5147; length += 21) {  // one period
        LoopCapture loops;
        loops.append(tone.data(), tone.data(), length);
        float left[8], right[8];
        loops.process(
            left, right, 8,
            { .frequencyHz = 150.0, .leftRatio = 1.0, .rightRatio = 1.0, .triggerSample = 0, .fadeStep = 1.0f });
        // The first sample still belongs to the previous loop. A tone of 300 Hz rises by 0.043 a sample.
        EXPECT_GT(left[1], 0.0f) << length;
        EXPECT_LT(left[1], 0.1f) << length;
        EXPECT_GT(left[7], 0.25f) << length;
    }
}

}  // namespace
}  // namespace tovex
