// The grid editor's codes and the curves that are composed from them.
#include "engine/shapes/grid_composer.h"

#include <gtest/gtest.h>

#include <bit>
#include <climits>

namespace tovex {
namespace {

// Stepping moves by whole hives, wraps at both ends and always lands on pattern 0 in these cases:
// one step on from the last code gives 0, and 17 is dropped in the step from codeOf(5, 17).
TEST(GridCodes, WrapAtTheEndsOfTheirRange) {
    using namespace grid;
    constexpr int last = codeOf(hiveCount - 1, patternCount - 1);
    EXPECT_EQ(stepHive(last, 1), 0);
    EXPECT_EQ(stepHive(0, -1), codeOf(hiveCount - 1, 0));
    // 5 + INT_MAX doesn't fit an int, so the expected value reduces the step modulo hiveCount
    // before it adds. The implementation must not add first either.
    EXPECT_EQ(stepHive(codeOf(5, 17), INT_MAX), codeOf((5 + INT_MAX % hiveCount) % hiveCount, 0));
    EXPECT_EQ(stepHive(last, INT_MIN), stepHive(last, INT_MIN % hiveCount));
    EXPECT_EQ(normalised(last + std::int64_t{ 1 }), 0);
    // A negative number loses its sign instead of counting back from the end: -1075 gives 1075.
    // For INT_MIN the magnitude doesn't fit an int, so it has to be taken in a wider type.
    EXPECT_EQ(normalised(-1075), 1075);
    EXPECT_EQ(normalised(INT_MIN), 223);
    EXPECT_STREQ(styleNames[static_cast<std::size_t>(styleOf(last))], "CLASSIC GATED");
}

// The letter a is the digit 0 and 9 is the digit 61. So 62 is one times 62 plus 0, "ba", and 3844
// = 62 * 62 is the first number with three digits. Negative numbers give an empty text.
TEST(GridCodes, AreShownInBase62) {
    for (const auto& [number, text] :
         { std::pair{ 0, "a" }, { 61, "9" }, { 62, "ba" }, { 3843, "99" }, { 3844, "baa" }, { -5, "" } })
        EXPECT_EQ(grid::inBase62(number), text);
}

/// A request of this style and level that is different for each `number`.
GridRequest requestOf(int style, int level, int number) {
    // The product is an int: with the largest factor, 104729, a number above 20505 would overflow.
    const auto code = [number](int pattern, int factor) {
        return grid::codeOf((number * factor + 31) % grid::hiveCount, pattern % grid::patternCount);
    };
    GridRequest request;
    // The first pattern stays within the 128 that follow style * 129: style 2 with number 20 gives
    // 258 + 1 + 140 % 128 = 271. The + 1 in the other two keeps number 0 away from pattern 0,
    // which counts as not chosen.
    request.codes = { code(style * 129 + 1 + number * 7 % 128, 104729), code(number * 97 + 1, 15485863 % 9973),
                      code(number * 41 + 1, 7919) };
    request.level = level;
    request.halvings = number % 3;
    request.variant = number % grid::variantCount + 1;
    return request;
}

// Works on the bits of each float, so even 0 and -0 give different hashes. The second argument
// takes the hash of the curves before, which chains many curves into one number that also depends
// on their order.
std::uint64_t bitsOf(const KELO_SHAPE_Store& shape, std::uint64_t hash = 0xcbf29ce484222325) {
    const auto add = [&hash](float value) { hash = (hash ^ std::bit_cast<std::uint32_t>(value)) * 0x100000001b3; };
    for (const KELO_SHAPE_SEGMENT_Store& s : shape.segments)
        for (const float value : { s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 }) add(value);
    add(shape.start);
    add(shape.speed);
    return hash;
}

TEST(GridComposer, DrawsTheSameCurvesForEver) {
    // Projects store the codes of their curves. Each number is a hash of 56 curves of one style and level, with
    // all variants among them. If it changes, what players have composed sounds different: mend the code.
    constexpr std::uint64_t recorded[8][3] = {
        { 0xb54aa24d93b8a169, 0x86762577300665f2, 0x8624ce6f36cd87fe },
        { 0x925d1c734f6fb343, 0x413eeea365edd160, 0x4a65c200cfb0a446 },
        { 0x9a28b1b8b8d8178b, 0xf0120156ff2f657c, 0x9d7984b5ea17d7cf },
        { 0x88746c19e95a2f58, 0x1e5e6d8e7e38a34b, 0xf9ff1bc61db462fa },
        { 0xe3b4204eebf71c2c, 0x0d09fdd0f907c893, 0x6dc2ffbf45d4ca59 },
        { 0x536c619fa7c79b65, 0x19a68a49fb1c8cca, 0xb6d4c1346396f133 },
        { 0xd57767caf0270614, 0xedf951477c87017f, 0xc933fa2e8069fce2 },
        { 0xdb2f6ee549432a07, 0xaebca3bb1ab9e64c, 0x164293c351f4fb24 },
    };
    fast_Bezier curves;
    for (int style = 0; style < 8; ++style)
        for (int level = grid::style; level <= grid::morph; ++level) {
            // The chain starts at 0 and not at the default of bitsOf. The recorded numbers hold
            // only for this start and for this order of the curves.
            std::uint64_t hash = 0;
            for (int number = 0; number < grid::variantCount; ++number)
                hash = bitsOf(composeGridShape(requestOf(style, level, number), &curves), hash);
            EXPECT_EQ(hash, recorded[style][level])
                << grid::styleNames[static_cast<std::size_t>(style)] << ", level " << level;
        }
}

TEST(GridComposer, DrawsUnbrokenCurvesFromAnyNumbers) {
    fast_Bezier curves;
    GridRequest request;
    std::uint32_t state = 1;
    for (int run = 0; run < 2000; ++run) {
        // The state wraps at 32 bits, and the cast makes about half of the values negative. The
        // sequence is the same in each run of the test.
        for (int* value : { &request.codes[0], &request.codes[1], &request.codes[2], &request.level, &request.halvings,
                            &request.variant })
            *value = static_cast<int>(state = state * 1664525u + 1013904223u);
        // Three runs out of four get a level from 0 to 3, as a random int would hardly ever be one
        // of those. The fourth keeps whatever number came.
        if (run % 4 != 0) request.level &= 3;
        const KELO_SHAPE_Store shape = composeGridShape(request, &curves);
        ASSERT_FALSE(shape.segments.empty()) << run;
        ShapePoint end{ 0.0f, shape.segments.front().y1 };
        for (const KELO_SHAPE_SEGMENT_Store& s : shape.segments) {
            ASSERT_EQ((ShapePoint{ s.x1, s.y1 }), end) << run;
            // Written as one condition that must be true, this also fails for a value that isn't a
            // number.
            for (const float value : { s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 })
                ASSERT_TRUE(value >= 0 && value <= 1) << run;
            end = { s.x2, s.y2 };
        }
        ASSERT_EQ(end.x, 1.0f) << run;
    }
}

TEST(GridComposer, LeavesOutWhatHasNotBeenChosen) {
    fast_Bezier curves;
    for (int number = 0; number < 100; ++number) {
        const GridRequest style = requestOf(number % 8, grid::style, number);
        // The copies are made after variation has its value, so the three differ only in what is
        // set below. Pattern 0 means that nothing is chosen, even in hive 4711: the level then has
        // to draw what the level before it draws.
        GridRequest variation = requestOf(number % 8, grid::variation, number), morph = variation, open = variation;
        morph.level = grid::morph;
        morph.codes[2] = grid::codeOf(4711, 0);
        open.codes[1] = grid::codeOf(4711, 0);
        EXPECT_EQ(bitsOf(composeGridShape(morph, &curves)), bitsOf(composeGridShape(variation, &curves))) << number;
        EXPECT_EQ(bitsOf(composeGridShape(open, &curves)), bitsOf(composeGridShape(style, &curves))) << number;
    }
}

TEST(GridComposer, HalvesWhatIsHeard) {
    fast_Bezier curves;
    float worst = 0.0f;
    for (int number = 0; number < 200; ++number) {
        GridRequest request = requestOf(number % 8, grid::variation, number);
        request.halvings = 0;
        KELO_SHAPE_Store whole = composeGridShape(request, &curves);
        request.halvings = 1;
        KELO_SHAPE_Store half = composeGridShape(request, &curves);
        float sum = 0.0f;
        for (int i = 0; i < 500; ++i) {
            // The offset of 0.37 keeps the places away from round fractions such as 1/2. The
            // halved curve at x belongs to the whole one at x / 2, for example 0.6 to 0.3.
            const float x = (static_cast<float>(i) + 0.37f) / 500.0f;
            sum +=
                std::abs(half.get_value_at_X_Position(x, &curves) - whole.get_value_at_X_Position(0.5f * x, &curves));
        }
        worst = std::max(worst, sum / 500.0f);
    }
    EXPECT_LT(worst, 0.03f) << "on average over a curve; only the segment in the middle is drawn again";
}

}  // namespace
}  // namespace tovex
