// The grid editor's codes and the curves that are composed from them.
#include "engine/shapes/grid_codes.h"

#include <gtest/gtest.h>

#include <climits>

namespace tovex {
namespace {

TEST(GridCodes, WrapAtTheEndsOfTheirRange) {
    using namespace grid;
    constexpr int last = codeOf(hiveCount - 1, patternCount - 1);
    EXPECT_EQ(stepHive(last, 1), 0);
    EXPECT_EQ(stepHive(0, -1), codeOf(hiveCount - 1, 0));
    EXPECT_EQ(stepHive(codeOf(5, 17), INT_MAX), codeOf((5 + INT_MAX % hiveCount) % hiveCount, 0));
    EXPECT_EQ(stepHive(last, INT_MIN), stepHive(last, INT_MIN % hiveCount));
    EXPECT_EQ(normalised(last + std::int64_t{ 1 }), 0);
    EXPECT_EQ(normalised(-1075), 1075);
    EXPECT_EQ(normalised(INT_MIN), 223);
    EXPECT_STREQ(styleNames[static_cast<std::size_t>(styleOf(last))], "CLASSIC GATED");
}

TEST(GridCodes, AreShownInBase62) {
    for (const auto& [number, text] :
         { std::pair{ 0, "a" }, { 61, "9" }, { 62, "ba" }, { 3843, "99" }, { 3844, "baa" }, { -5, "" } })
        EXPECT_EQ(grid::inBase62(number), text);
}

}  // namespace
}  // namespace tovex
