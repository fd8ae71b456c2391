#include "engine/effects/loop_capture.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <vector>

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

// The history is a ring of 65536 samples. A loop that is cut where the ring has just begun again sounds like any other.
TEST(LoopCapture, CutsAcrossTheEndOfItsHistory) {
    const auto cutAfter = [](int samples) {
        std::vector<float> tone(static_cast<std::size_t>(samples));
        for (int i = 0; i < samples; ++i)  // no sample is exactly zero, where rounding would decide what rises
            tone[static_cast<std::size_t>(i)] = std::sin(6.2831853f * (static_cast<float>(i % 64) + 0.5f) / 64.0f);
        LoopCapture loops;
        loops.append(tone.data(), tone.data(), samples);
        std::vector<float> left(512), right(512);
        for (std::size_t begin = 0; begin < left.size(); begin += 64)
            loops.process(&left[begin], &right[begin], 64,
                          { .frequencyHz = 150.0, .triggerSample = begin == 0 ? 0 : -1, .fadeStep = 1.0f });
        return left;
    };
    EXPECT_EQ(cutAfter(65536 + 960), cutAfter(6400));
}

// A gate behind it would chop an offset into thumps.
TEST(LoopCapture, LeavesNoOffsetOfPeriodsThatItHasCutInHalf) {
    const auto bass = test::sine(50.0, 44100.0, 6000);
    LoopCapture loops;
    loops.set_Samplerate(44100.0);
    loops.append(bass.data(), bass.data(), 6000);
    double sum = 0.0;
    constexpr int slices = 700;
    for (int slice = 0; slice < 2 * slices; ++slice) {
        float left[63], right[63];
        loops.process(left, right, 63,
                      { .frequencyHz = 140.0, .triggerSample = slice == 0 ? 0 : -1, .fadeStep = 1.0f });
        if (slice >= slices) sum = std::accumulate(left, left + 63, sum);
    }
    EXPECT_LT(std::abs(sum / (63.0 * slices)), 0.002);
}

}  // namespace
}  // namespace tovex
