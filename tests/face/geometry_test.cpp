/*
 * Checks where the controls of the face lie and what a point on it meets. Two tests build an
 * element by hand and compare the results of buttonsOf and windowOf with pixels worked out
 * beforehand. The last loads the rig's elements into a Model, turns fractions of a control's place
 * into a point and asks targetAt what is there. Places are fractions of the view, so the expected
 * pixels hold for the given view size.
 */
#include "gui/face/target.h"
#include "tests/face/face_rig.h"

#include <gmock/gmock.h>

namespace tovex::face {
namespace {

constexpr Point viewSize{ 1000.0f, 400.0f };

TEST(Buttons, AreInTheOrderOfTheirChoices) {
    FFX_Element selector;
    // On a view of 1000 x 400 this is the rectangle from (100, 80) to (300, 200), which gives
    // three rows of 40 pixels and two columns of 100.
    selector.x = 0.1f, selector.y = 0.2f, selector.w = 0.2f, selector.h = 0.3f;
    selector.styleValues[Style::columns] = 0.12f;
    selector.styleValues[Style::rows] = 0.12f;
    selector.styleValues[Style::singles] = 0.12f;
    const auto buttons = [&] {
        std::vector<juce::Rectangle<int>> places;
        for (const Area& button : buttonsOf(selector, viewSize)) places.push_back(button.toNearestInt());
        return places;
    };
    const auto all = buttons();
    ASSERT_EQ(all.size(), 5u);
    // The single button is centred below a grid of 2 x 2, which is counted from the lower left.
    EXPECT_EQ(all[0], juce::Rectangle<int>(150, 160, 100, 40));
    EXPECT_EQ(all[1], juce::Rectangle<int>(100, 120, 100, 40));
    EXPECT_EQ(all[2], juce::Rectangle<int>(200, 120, 100, 40));
    EXPECT_EQ(all[4], juce::Rectangle<int>(200, 80, 100, 40));

    // The full inset takes 35 of the 100 pixels from either side, so a button 30 wide remains at x
    // = 135. Its height stays.
    selector.styleValues[Style::insetX] = 1.0f;
    EXPECT_EQ(buttons()[1], juce::Rectangle<int>(135, 120, 30, 40));

    // A count is derived from a style value, so a damaged one must be limited before it becomes a
    // number of buttons: 1e9 would exhaust the memory.
    for (const float damaged : { std::numeric_limits<float>::quiet_NaN(), 1e9f, -3.0f }) {
        std::fill(std::begin(selector.styleValues), std::end(selector.styleValues), damaged);
        EXPECT_LE(buttonsOf(selector, viewSize).size(), 91u * 91u + 90u);
    }
}

TEST(Window, IsAsHighAsItsRangeAtThePlaceOfItsOffset) {
    FFX_Element curve;
    curve.type = ElementType::morphCurve;
    curve.x = 0.1f, curve.y = 0.25f, curve.w = 0.2f, curve.h = 0.5f;
    struct Case {
        Span span;
        float top, height;
    };
    // The curve reaches from 100 to 300. A span is its range, then its offset: 0.25 and 0.5 give a
    // window of 0.25 * 200 = 50 and leave 150 free. Half of that lies above it, so its top is at
    // 175.
    const Case cases[] = { { { 1.0f, 0.2f }, 100, 200 },
                           { { 0.25f, 0.5f }, 175, 50 },
                           { { 0.5f, 0.0f }, 200, 100 },
                           { { 0.0f, 1.0f }, 100, 0 } };
    for (const Case& c : cases) {
        const Area window = windowOf(curve, c.span, viewSize);
        EXPECT_FLOAT_EQ(window.getY(), c.top);
        EXPECT_FLOAT_EQ(window.getHeight(), c.height);
    }
}

/// Each control of the real face is found by a place on it.
TEST(Target, IsWhatTheHandSees) {
    test::FaceRig rig;
    Model model;
    model.adopt(rig.elements());
    const Point size{ 1056.0f, 387.0f };
    const auto at = [&](std::string_view caption, float x, float y) {
        const Area place = placeOf(rig.element(caption), size);
        return targetAt(model, { place.getX() + x * place.getWidth(), place.getY() + y * place.getHeight() }, size);
    };
    struct Case {
        const char* caption;
        float x, y;
        Target::Kind kind;
        int button = -1;
        Zone zone = Zone::middle;
    };
    // MODE has its single button below three rows of two. The point (0.75, 0.1) meets the upper
    // right one, number 6. At (0.1, 0.9) it lies beside the centred single: the control is found,
    // but no button, hence -1.
    const Case cases[] = {
        { "GATE", 0.5f, 0.5f, Target::curve },
        { "GATE", 0.06f, 0.5f, Target::menuGrip },
        { "GATE", 0.98f, 0.5f, Target::curve },
        { "VOICE", 0.97f, 0.59f, Target::rangeHandle },
        { "VOICE", 0.92f, 0.37f, Target::upperEnd },
        { "VOICE", 0.92f, 0.82f, Target::lowerEnd },
        { "PULSE", 0.5f, 0.5f, Target::knob },
        { "PULSE", 0.25f, 0.5f, Target::knob, -1, Zone::left },
        { "PULSE", 0.75f, 0.5f, Target::knob, -1, Zone::right },
        { "PULSE", 0.15f, 0.5f, Target::nothing },
        { "RING", 0.5f, 0.5f, Target::key, 0 },
        { "MODE", 0.5f, 0.9f, Target::key, 0 },
        { "MODE", 0.25f, 0.6f, Target::key, 1 },
        { "MODE", 0.75f, 0.1f, Target::key, 6 },
        { "MODE", 0.1f, 0.9f, Target::key, -1 },
        { "THEME", 0.95f, 0.5f, Target::key, 7 },
    };
    for (const Case& c : cases) {
        const Target found = at(c.caption, c.x, c.y);
        EXPECT_EQ(found.kind, c.kind) << c.caption << ' ' << c.x << ' ' << c.y;
        if (c.kind == Target::nothing) continue;
        EXPECT_EQ(found.element, rig.find(c.caption)) << c.caption;
        EXPECT_EQ(found.button, c.button) << c.caption << ' ' << c.x << ' ' << c.y;
        EXPECT_EQ(found.zone, c.zone) << c.caption << ' ' << c.x;
    }
}

}  // namespace
}  // namespace tovex::face
