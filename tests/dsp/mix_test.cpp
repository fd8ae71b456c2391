/*
 * Runs the gain-ramping mix and copy kernels on tiny buffers whose results can be worked out by
 * hand, some of them in place.
 */
#include "engine/dsp/mix.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace kqv::dsp::mix::Align {
namespace {

using testing::Each;
using testing::ElementsAre;

TEST(MixKernels, RampTowardsTheNextBlock) {
    std::vector<float> d{ 10, 10, 10, 10 }, s{ 4, 4, 4, 4 };
    // The gain runs 0, 0.25, 0.5, 0.75 and leaves 1 to the next block, so 4 * gain adds 0, 1, 2,
    // 3.
    mix_1_1_vlrauto(d.data(), s.data(), 4, 0.0f, 1.0f);
    EXPECT_THAT(d, ElementsAre(10, 11, 12, 13));
    // The gain belongs to the second source: 11 * 0.25 + 4 * 0.75 = 5.75.
    copy_xfade_2_1_vlrauto(d.data(), d.data(), s.data(), 4, 1.0f, 0.0f);
    EXPECT_THAT(d, ElementsAre(4, 5.75f, 8, 10.75f));
    copy_mat_2_2_vlrauto(d.data(), s.data(), d.data(), s.data(), 4, { 0, 1, 1, 0 }, { 0, 1, 1, 0 });  // swaps in place
    EXPECT_THAT(s, ElementsAre(4, 5.75f, 8, 10.75f));
    EXPECT_THAT(d, Each(4.0f));
}

// What is muted must not let a damaged signal through: NaN times 0 is NaN.
TEST(MixKernels, AGainOfZeroIsSilence) {
    // A length of 19 leaves a remainder after groups of 4, 8 or 16.
    const std::vector<float> bad(19, std::numeric_limits<float>::quiet_NaN());
    std::vector<float> d(19, 1.0f);
    mix_1_1_vlrauto(d.data(), bad.data(), 19, 0.0f, 0.0f);
    mix_2_1_vlrauto(d.data(), bad.data(), bad.data(), 19, 0.0f, 0.0f);
    EXPECT_THAT(d, Each(1.0f));
    copy_1_1_vlrauto(d.data(), bad.data(), 19, 0.0f, 0.0f);
    EXPECT_THAT(d, Each(0.0f));
}

}  // namespace
}  // namespace kqv::dsp::mix::Align
