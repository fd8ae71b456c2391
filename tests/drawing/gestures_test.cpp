// Random gestures with all drawing tools, without a window. Whatever they do, the curve must remain playable.
#include "engine/shapes/fast_path.h"
#include "gui/shape_editor/drawing/curve_tools.h"
#include "resources/factory_presets.h"
#include "tests/support/random_hand.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace tovex {
namespace {

/// The largest distance between the drawn curve and what an LFO makes of it. Jumps are left out, since only one of the
/// two may have jumped yet.
float heardBesideDrawn(CurveTools& tools) {
    // The edited shape is the one shape handed over, so morphing has nothing else to mix in and
    // the reader should follow the drawn curve.
    SG lfo;
    lfo.settings.SG_MODE = SgMode::lfo;
    lfo.SG_LFO_SHAPE = { KELO_SHAPE_Store(&tools.sheet.editedShape) };
    lfo.Update_Morph();
    bool changed = false;
    lfo.Update_SG_LFO_SHAPE_MORPHED(&changed, false);
    CurveReader heard(lfo, &tools.sheet.curves, CurveReader::Input::phase);
    constexpr int count = 65;
    float values[count], worst = 0.0f;
    // The 65 places reach from 0.00123 to 0.00123 + 64 * 0.0153 = 0.98043, so the phase stays
    // within one cycle and doesn't wrap.
    constexpr double start = 0.00123, step = 0.0153;
    heard.run(start, step, values, count);
    const KELO_SHAPE& shape = tools.sheet.editedShape;
    for (int i = 0; i < count; ++i) {
        const auto x = static_cast<float>(start + i * step);
        // A segment narrower than 0.0001 counts as a jump, and a place within 0.0001 of its start
        // isn't compared.
        const bool isAtJump = std::any_of(shape.segments.begin(), shape.segments.end(), [x](const auto& s) {
            return s.width < 0.0001f && std::abs(s.x1 - x) < 0.0001f;
        });
        if (!isAtJump)
            worst = std::max(worst, std::abs(values[i] - shape.get_value_at_X_Position(x, &tools.sheet.curves)));
    }
    return worst;
}

/// Random gestures, many of which begin at a point or at the edge of a block.
class RandomHand {
public:
    RandomHand(CurveTools& drawnWith, unsigned seed) : tools(drawnWith), random(seed) {}

    // Gives 0 to n - 1. n must be above zero, as it is the divisor.
    int below(int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); }
    // Both ends can come up: the remainder runs from 0 to 10000, which gives 0.0 to 1.0 in steps
    // of 0.0001.
    float fraction() { return static_cast<float>(random() % 10001u) / 10000.0f; }

    // Follows the order of a real mouse: hover, press, drags, perhaps a double-click, then the
    // end. The curve is checked after each drag and once more at the end, so a fault is caught
    // where it first appears.
    void gesture() {
        CurvePointer at = aim();
        tools.hover(at);
        tools.press(at);
        const CurvePointer pressed = at;
        // At least a quarter of the gestures are plain clicks without a move.
        const int moves = below(4) == 0 ? 0 : below(12);
        for (int i = 0; i < moves; ++i) {
            // Targets run from -0.1 to 1.1, so the mouse also leaves the area. One last move in
            // five returns to the x of the press, which leaves a purely vertical drag.
            at = to(pressed, i + 1 == moves && below(5) == 0 ? pressed.x : fraction() * 1.2f - 0.1f,
                    fraction() * 1.2f - 0.1f);
            tools.drag(at);
            check("drag");
        }
        if (below(8) == 0) tools.doubleClick(at);
        // About one gesture in twenty is broken off without a release, and that too must leave a
        // sound curve.
        if (below(20) != 0)
            tools.release(at);
        else
            tools.endGesture();
        check("release");
    }
    // Keeps the first fault alone, because later ones may just follow from it. A filled firstFault
    // also ends the loop of the test.
    void check(const char* after) {
        const std::string fault = test::faultOf(tools.sheet.editedShape);
        if (fault.empty() || !firstFault.empty()) return;
        firstFault = fault + " after " + after + " in mode " + std::to_string(tools.sheet.editMode);
    }
    // v grows downwards, from 0 at the top to 1 at the bottom. Pixels are counted from the press:
    // with a height of 467, going from v 0.2 to 0.3 gives 46.7. The clock is shared by all
    // gestures and moves on by 0 to 59 ms a call, so it never runs back.
    CurvePointer to(const CurvePointer& pressed, float x, float v) {
        CurvePointer at{ .x = x, .v = v, .shift = below(6) == 0 };
        at.pixelsX = (x - pressed.x) / tools.sheet.scale.pixel();
        at.pixelsY = (v - pressed.v) * tools.sheet.scale.areaHeight;
        at.timeMs = timeMs += below(60);
        return at;
    }

    std::string firstFault;

private:
    // Aims at the start of a random segment, at its handle, just above the area, within 0.05 of
    // the left edge of the block, or anywhere. Levels are turned into v by 1 - level. The curve
    // must have at least one segment, or the remainder would divide by zero.
    CurvePointer aim() {
        const auto& segments = tools.sheet.editedShape.segments;
        const auto& s = segments[random() % segments.size()];
        switch (below(5)) {
            case 0:
                return to({}, s.x1, 1.0f - s.y1);
            case 1:
                return to({}, s.x1 + s.width * s.cx, 1.0f - (s.y1 + s.height * s.cy));
            case 2:
                return to({}, fraction(), -0.05f);
            case 3:
                return to({}, tools.sheet.block.from + (fraction() - 0.5f) * 0.1f, fraction());
            default:
                return to({}, fraction(), fraction());
        }
    }

    CurveTools& tools;
    std::mt19937 random;
    double timeMs = 1.0;
};

TEST(Drawing, SurvivesAnyHand) {
    constexpr int gestures = 500;
    const auto [first, end] = test::seedsFor(gestures, 8);
    const auto presets = instrument::factoryPresets();
    for (unsigned seed = first; seed != end && !HasFailure(); ++seed) {
        CurveTools tools;
        tools.load(presets[seed % presets.size()].curves[seed % 4].second.back());
        tools.sheet.scale = { 922.0f, 467.0f };
        tools.functions.setSeed(seed);
        RandomHand hand(tools, seed);
        // Holds the curve from before each edit that stored an undo point, the oldest first.
        std::vector<KELO_SHAPE> history;  // what UNDO must lead back to
        KELO_SHAPE now = tools.sheet.editedShape;
        for (int i = 0; i < gestures && hand.firstFault.empty(); ++i) {
            // Of 40 numbers, 0 to 3 change the mode, the grid, the view or paste a copy, 4 to 6
            // apply a function, and the other 33 make a gesture.
            const int what = hand.below(40);
            if (what == 0) {
                tools.setMode(hand.below(6), hand.below(2) == 0);
            } else if (what == 1) {
                tools.sheet.snapOn = hand.below(2) == 0;
                tools.sheet.gridX = 1 + hand.below(64);
                tools.sheet.gridY = 1 + hand.below(64);
            } else if (what == 2) {
                const float from = hand.fraction() * 0.9f;
                tools.sheet.scale.viewStart = hand.below(2) == 0 ? 0.0f : from;
                // A zoomed view is 0.05 wide and begins at 0.9 at the latest, so it ends at 0.95
                // or before. A start of zero shows the whole cycle.
                tools.sheet.scale.viewEnd = tools.sheet.scale.viewStart == 0.0f ? 1.0f : from + 0.05f;
            } else if (what == 3) {
                tools.paste(tools.copy());
            } else if (what < 7) {
                tools.apply(static_cast<ShapeFunction>(hand.below(static_cast<int>(ShapeFunction::simplify) + 1)),
                            { hand.below(2) == 0, hand.fraction(), hand.fraction() });
            } else {
                hand.gesture();
            }
            hand.check("an edit");
            // Reading the flag also clears it, so one undo point is counted once. `now` still
            // holds the curve from before this edit, which is why it is renewed only afterwards.
            if (std::exchange(tools.sheet.undoPointStored, false)) history.push_back(now);
            now = tools.sheet.editedShape;

            if (hand.below(200) != 0) continue;
            ASSERT_LT(heardBesideDrawn(tools), 0.012f) << "seed " << seed << ", gesture " << i;
            // Older steps than the manager has room for are gone, so no more than its capacity can
            // be taken back.
            const std::size_t steps = std::min(history.size(), ChangesManager<KELO_SHAPE>::capacity);
            const KELO_SHAPE newest = now;
            for (std::size_t k = 0; k < steps; ++k) {
                tools.undo();
                ASSERT_TRUE(isSameCurve(tools.sheet.editedShape, history[history.size() - 1 - k])) << seed << ' ' << k;
            }
            // As many steps forward as back, so the history still fits the curve when the gestures
            // go on.
            for (std::size_t k = 0; k < steps; ++k) tools.redo();
            ASSERT_TRUE(isSameCurve(tools.sheet.editedShape, newest)) << seed;
            now = tools.sheet.editedShape;
        }
        EXPECT_EQ(hand.firstFault, "") << "seed " << seed;
    }
}

}  // namespace
}  // namespace tovex
