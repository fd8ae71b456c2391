// What is left of a generator's shapes after a walk through the grid editor.
#include "engine/shapes/grid_walk.h"
#include "engine/shapes/grid_composer.h"
#include "engine/shapes/sg.h"

#include <gtest/gtest.h>

#include <random>

namespace tovex {
namespace {

using Shapes = std::vector<KELO_SHAPE_Store>;

// Compares exactly, and only what is drawn: start, speed, the number of segments and six numbers
// of each. The grid codes are left out, so tests that care about them compare them separately.
bool drawsLike(const KELO_SHAPE_Store& a, const KELO_SHAPE_Store& b) {
    const auto valuesOf = [](const KELO_SHAPE_SEGMENT_Store& s) {
        return std::array{ s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 };
    };
    return a.start == b.start && a.speed == b.speed &&
           std::ranges::equal(a.segments, b.segments, {}, valuesOf, valuesOf);
}

// Runs a walk without a generator. The walk works on shapes and work in place, while own stays
// untouched as the copy to compare with. Each own shape gets a different first height and a
// different first code, so that a mixed-up order would be noticed.
struct Walk {
    explicit Walk(int ownCount, bool adds = false) {
        for (int i = 0; i < ownCount; ++i) {
            own.push_back(KELO_SHAPE_Store::diagonal());
            own.back().segments[0].y1 = 0.1f * static_cast<float>(i);
            own.back().grid.codes[0] = i;
        }
        shapes = own;
        hasBegun = walk.begin({ .shapes = own, .morph = 0.3f, .strokes = {} }, adds, 120, 8);
    }
    // The remainder is taken of unsigned numbers, so it is never negative. The count must not be
    // 0.
    int draw(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

    std::minstd_rand random{ 5 };
    fast_Bezier curves;
    Shapes own, shapes;
    GridWork work;
    // The members above must be declared first, since the walk is built from them. Its callback
    // holds the address of this object, so a Walk must stay where it was made.
    GridWalk walk{ shapes, work, &curves, [this](int count) { return draw(count); } };
    bool hasBegun = false;
};

// None of these has pattern 0, which would count as nothing chosen. The codes pattern and other
// share hive 13, so they can be added side by side on one level.
constexpr int style = grid::codeOf(12, 400), pattern = grid::codeOf(13, 500), other = grid::codeOf(13, 501),
              morph = grid::codeOf(14, 600);

TEST(GridWalk, LeavesWhatWasChosen) {
    // The undo count is the size of the list that ended returns beside the shapes. After a cancel
    // it holds what the walk had made, such as 2 for a style and a pattern; otherwise it holds the
    // 3 own shapes.
    struct Case {
        const char* what;
        void (*steps)(GridWalk& walk);
        bool adds, cancels;
        int shapes, undo;  // how many
    };
    const Case cases[] = {
        { "cancelled at once", [](GridWalk&) {}, false, true, 3, 0 },
        { "cancelled later", [](GridWalk& w) { w.choose(style), w.choose(pattern); }, false, true, 3, 2 },
        { "a style", [](GridWalk& w) { w.choose(style); }, false, false, 1, 3 },
        { "a style and a pattern", [](GridWalk& w) { w.choose(style), w.choose(pattern); }, false, false, 2, 3 },
        { "patterns added", [](GridWalk& w) { w.choose(style), w.add(1, pattern), w.add(1, other); }, false, false, 3,
          3 },
        { "the same, behind the own ones", [](GridWalk& w) { w.choose(style), w.add(1, pattern); }, true, false, 5, 3 },
        { "only heard", [](GridWalk& w) { w.choose(style), w.preview(1, pattern, true); }, false, false, 1, 3 },
        { "another hive, nothing chosen in it", [](GridWalk& w) { w.choose(style), w.stepHive(7); }, false, false, 1,
          3 },
        { "back to the style", [](GridWalk& w) { w.choose(style), w.choose(pattern), w.back(), w.back(); }, false,
          false, 1, 3 },
    };
    for (const Case& c : cases) {
        Walk grid(3, c.adds);
        c.steps(grid.walk);
        const GridWalk::End end = grid.walk.ended(c.cancels);
        EXPECT_EQ(end.shapes.size(), static_cast<std::size_t>(c.shapes)) << c.what;
        EXPECT_EQ(end.undo.size(), static_cast<std::size_t>(c.undo)) << c.what;
        // A cancel gives back the morph position that begin was told, 0.3. Otherwise the position
        // is 1.
        EXPECT_EQ(end.morph, c.cancels ? 0.3f : 1.0f) << c.what;
        // The own shapes are in the result if the walk was cancelled or only added to them, and in
        // the undo list if it replaced them. In both lists they come first and in their old order.
        const Shapes& keepsOwn = c.cancels || c.adds ? end.shapes : end.undo;
        for (std::size_t i = 0; i < 3; ++i) {
            EXPECT_TRUE(drawsLike(keepsOwn[i], grid.own[i])) << c.what;
            EXPECT_EQ(keepsOwn[i].grid, grid.own[i].grid) << c.what;
        }
        for (const KELO_SHAPE_Store& shape : end.shapes) EXPECT_FALSE(shape.grid.isWorkedOn) << c.what;
    }
    EXPECT_FALSE(Walk(SG::maxShapes, true).hasBegun) << "no room beside the own ones";
}

TEST(GridWalk, KeepsWhatSoundedAtTheClick) {
    // On each level a cell is heard, then clicked: the curve stays the same, bit for bit.
    for (int run = 0; run < 12; ++run) {
        Walk grid(2);
        for (int level = 0; level < 3; ++level) {
            // The pattern starts at 1, because 0 would leave the level unchosen.
            const int code = grid::codeOf(grid.draw(grid::hiveCount), 1 + grid.draw(grid::patternCount - 1));
            grid.walk.preview(level, code, true);
            const KELO_SHAPE_Store heard = grid.shapes.back();
            // Even runs add the cell before they choose it, on the levels above the first. The
            // added copy then stands in front of the working shape, which stays last.
            if (level > 0 && run % 2 == 0) {
                grid.walk.add(level, code);
                EXPECT_TRUE(drawsLike(grid.shapes[grid.shapes.size() - 2], heard)) << "added on level " << level;
                grid.walk.add(level, code);
                EXPECT_TRUE(drawsLike(grid.shapes.back(), heard)) << "clicked again on level " << level;
                // Previews the neighbouring code, one up from an even code and one down from an
                // odd one: 1000 gives 1001, and 1001 gives 1000. The choice that follows must go
                // by the code it is given and not by what was heard last.
                grid.walk.preview(level, code + 1 - 2 * (code % 2), true);
            }
            grid.walk.choose(code);
            if (level < 2 || run % 2 != 0) {
                EXPECT_TRUE(drawsLike(grid.shapes.back(), heard)) << "chosen on level " << level;
            }
        }
    }
}

TEST(GridWalk, ChangesTheRateOfTheCurveThatIsHeard) {
    Walk grid(2);
    for (int level = 0; level < 3; ++level) {
        const int code = grid::codeOf(12 + level, 400);
        grid.walk.preview(level, code, true);
        // The halvings are 1, 2 and 1 on the three levels, so the rate changes on each of them.
        // The preview has to outlast the change, and the choice has to keep the new rate.
        grid.walk.setHalvings(level % 2 + 1);
        const KELO_SHAPE_Store heard = grid.shapes.back();
        EXPECT_EQ(heard.grid.previewedPattern, 400) << "on level " << level;
        grid.walk.choose(code);
        EXPECT_TRUE(drawsLike(grid.shapes.back(), heard)) << "on level " << level;
    }
}

// Takes random steps and checks after each one that the list stays within SG::maxShapes, that the
// working shape fits its codes, and that the own shapes could still be had back unharmed.
TEST(GridWalk, NeverLosesOwnShapes) {
    for (int run = 0; run < 30; ++run) {
        Walk grid(1 + run % 10, run % 3 == 0);
        // In every third run the walk adds to the own shapes, and begin refuses if there is no
        // room for that. Such a run has nothing to test.
        if (!grid.hasBegun) continue;
        for (int step = 0; step < 20; ++step) {
            // Here the level goes up to 3 and the pattern may be 0, so steps that choose nothing
            // are among them. Previews draw their own level, from 0 to 2.
            const int level = grid.draw(4),
                      code = grid::codeOf(grid.draw(grid::hiveCount), grid.draw(grid::patternCount));
            switch (grid.draw(8)) {
                case 0:
                    grid.walk.choose(code);
                    break;
                case 1:
                    grid.walk.add(level, code);
                    break;
                case 2:
                    grid.walk.back();
                    break;
                case 3:
                    grid.walk.stepHive(grid.draw(3000) - 1500);
                    break;
                case 4:
                    grid.walk.setCodes({ { code, code / 3, code / 7 }, level });
                    break;
                case 5:
                    grid.walk.setHalvings(grid.draw(3));
                    break;
                // Takes two of the eight numbers, so previews come twice as often as any other
                // step.
                default:
                    grid.walk.preview(grid.draw(3), code, true);
                    break;
            }
            ASSERT_LE(grid.shapes.size(), static_cast<std::size_t>(SG::maxShapes));
            // The working shape always draws what its codes say, so that a project opens with the same curve.
            if (grid.work.previewedCode == -1) {
                // With no preview, the last shape must be exactly what composing the walk's
                // request again gives. During a preview it shows the previewed cell instead, so
                // the comparison would not hold.
                const KELO_SHAPE_Store again = composeGridShape(grid.walk.request(), &grid.curves);
                ASSERT_TRUE(drawsLike(again, grid.shapes.back())) << run << ", step " << step;
            }
            // Both endings are asked for after each step, and then the walk goes on. So ended must
            // only report a result and leave the walk as it is.
            for (const bool cancels : { false, true }) {
                const GridWalk::End end = grid.walk.ended(cancels);
                ASSERT_FALSE(end.shapes.empty());
                ASSERT_LE(end.shapes.size(), static_cast<std::size_t>(SG::maxShapes));
                const Shapes& keepsOwn = cancels || grid.work.adds ? end.shapes : end.undo;
                for (std::size_t i = 0; i < grid.own.size(); ++i)
                    ASSERT_TRUE(drawsLike(keepsOwn[i], grid.own[i])) << run;
            }
        }
    }
}

TEST(GridWalk, SoundsWhateverMovesTheMorph) {
    SG generator;
    generator.SG_LFO_SHAPE.assign(2, KELO_SHAPE_Store::diagonal());
    fast_Bezier curves;
    // This walk works directly on the generator's own shapes and grid state, so the generator
    // knows that a walk is under way.
    GridWalk walk(generator.SG_LFO_SHAPE, generator.grid, &curves, [](int) { return 7; });
    walk.begin({ .shapes = generator.SG_LFO_SHAPE, .strokes = {} }, false, 120, 8);
    walk.choose(style);
    walk.add(1, pattern);
    generator.Update_Morph();
    // While the grid is on, the morph position has no say: at 0, 0.4 and 1 alike the generator
    // must play the last shape, which is the working one, and report its index.
    for (const float position : { 0.0f, 0.4f, 1.0f }) {
        generator.set_morph_position(position);
        bool changed = false;
        EXPECT_TRUE(drawsLike(*generator.Update_SG_LFO_SHAPE_MORPHED(&changed, false), generator.SG_LFO_SHAPE.back()));
        EXPECT_EQ(generator.currentShape(), static_cast<int>(generator.SG_LFO_SHAPE.size()) - 1);
    }
    SG fromPreset;
    generator.swapShapes(fromPreset);
    EXPECT_FALSE(generator.grid.isOn()) << "other shapes end the work";
}

}  // namespace
}  // namespace tovex
