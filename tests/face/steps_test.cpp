/*
 * Checks the arithmetic that turns mouse input into new values between 0 and 1: dragged knobs,
 * double clicks, the wheel and the ends of a range. The tables walk through independent cases and
 * print the one that failed. State between calls matters in two places: a KnobDrag is asked
 * repeatedly during one drag, and wheelMove keeps a remainder in a variable of the caller.
 */
#include "gui/face/steps.h"

#include <gtest/gtest.h>

namespace tovex::face {
namespace {

FFX_Element knobWith(const char* label, float value, float initial = 0.3f) {
    FFX_Element knob;
    knob.type = ElementType::knob;
    std::snprintf(knob.label, sizeof knob.label, "%s", label);
    knob.set_all_FFX_PROPS_FINAL_LABEL();
    knob.value = value;
    knob.defaultValue = initial;
    return knob;
}

TEST(KnobDrag, MovesByTheSameWayEverywhereAndTurnsBackAtOnce) {
    struct Case {
        const char* what;
        KnobDrag drag;
        int up;
        float value;
    };
    const Case cases[] = {
        { "0.58 in 100 pixels", { 0.2f }, 100, 0.78f },
        { "a hundredth of that", { 0.2f, 0, true }, 100, 0.21f },
        { "three times as fast with five steps", { 0.2f, 5 }, 20, 0.2f + 20 * 0.0174f },
    };
    for (const Case& c : cases) EXPECT_NEAR(KnobDrag(c.drag).valueAt(-c.up), c.value, 1e-5f) << c.what;

    // The part of a drag beyond an end is dropped. From 0.9, 200 pixels up would lead to 0.9 + 200
    // * 0.0058 = 2.06; were that kept, one pixel back would still show 1.0 instead of 0.9942.
    KnobDrag drag{ 0.9f };
    EXPECT_EQ(drag.valueAt(-200), 1.0f);
    EXPECT_NEAR(drag.valueAt(-199), 1.0f - 0.0058f, 1e-5f);
    EXPECT_EQ(drag.valueAt(300), 0.0f);
    EXPECT_NEAR(drag.valueAt(299), 0.0058f, 1e-5f);
}

TEST(DoubleClick, StepsByMusicalUnits) {
    constexpr auto left = Zone::left, middle = Zone::middle, right = Zone::right;
    // Stands for an empty result, and lies outside the range of real values so that it can't be
    // mistaken for one.
    constexpr float stays = -1.0f;
    struct Case {
        const char* label;
        float value;
        Zone zone;
        float result;
        int shapes = 0;
    };
    // Steps end at the limits: note 120 plus 12 would be 132, so the result is 1.0. Five shapes
    // lie 0.25 apart, and a value between two of them goes to the neighbour, 0.3 to 0.25.
    const Case cases[] = {
        { "DRIVE:", 0.7f, left, 0.3f },
        { "*NOTE:", 60 / 127.0f, right, 72 / 127.0f },
        { "*NOTE:", 120 / 127.0f, right, 1.0f },
        { "*NOTE:", 0.0f, left, stays },
        { "*NOTE:", 0.6f, middle, 0.3f },
        { "*RATE:", 7 / 24.0f, right, 10 / 24.0f },
        { "*RATE:", 7 / 24.0f, left, 3 / 24.0f },
        { "*RATE:", 4 / 24.0f, right, stays },
        { "*RATE:", 1.0f, left, 16 / 24.0f },
        { "X:PITCH24:", 0.52f, right, 0.625f },
        { "X:PITCH24:", 0.48f, right, 0.5f },
        { "X:PITCH1212:", 0.505f, right, 0.5f + 1 / 24.0f },
        { "X:PITCH1212:", 0.5f, left, 0.5f - 1 / 24.0f },
        { "+PULSE:MORPHMENUSRC1:", 0.25f, right, 0.5f, 5 },
        { "+PULSE:MORPHMENUSRC1:", 0.3f, left, 0.25f, 5 },
        { "+PULSE:MORPHMENUSRC1:", 0.3f, left, stays, 1 },
        { "+PULSE:MORPHMENUSRC1:", 1.0f, right, stays, 5 },
        { "X:DBCLRAND:", 0.3f, right, 0.77f },
    };
    for (const Case& c : cases) {
        const FFX_Element knob = knobWith(c.label, c.value);
        const StepContext context{ c.zone, c.shapes, 0.77f };
        EXPECT_NEAR(doubleClicked(knob, context).value_or(stays), c.result, 1e-6f) << c.label << ' ' << c.value;
        // Leaves out DRIVE and DBCLRAND, whose double click gives a value without being a step.
        const bool isMusical = c.label[0] != 'D' && c.label[2] != 'D';
        EXPECT_EQ(canStep(knob, context), isMusical && c.zone != middle && c.result != stays)
            << c.label << ' ' << c.value;
    }
}

TEST(Wheel, TurnsFromWhereTheControlIs) {
    const WheelTurn notch{ .deltaY = 0.2f };
    float rest = 0.0f;
    EXPECT_NEAR(wheelMove(0.5f, 0, notch, rest), 0.5f + 0.2f * 0.5f * 2.3f * 0.333f, 1e-6f);
    EXPECT_NEAR(wheelMove(0.5f, 0, { .deltaY = 0.2f, .isReversed = true, .isFine = true }, rest),
                0.5f - 0.2f * 0.05f * 2.3f * 0.333f, 1e-6f);
    EXPECT_EQ(wheelMove(0.99f, 0, { .deltaY = 5.0f }, rest), 1.0f);
    // With five steps a notch moves by one whole step of 0.25, however small its delta.
    EXPECT_EQ(wheelMove(0.5f, 5, notch, rest), 0.75f);
    EXPECT_EQ(wheelMove(1.0f, 5, notch, rest), 1.0f);

    float value = 0.5f;  // a trackpad sends many small movements
    // Each movement is too small for a step, so rest has to carry the sum over from call to call.
    for (int i = 0; i < 10; ++i) value = wheelMove(value, 5, { .deltaY = 0.03f, .isSmooth = true }, rest);
    EXPECT_EQ(value, 1.0f);
}

TEST(RangeBar, KeepsTheOtherEndWhereItIs) {
    // The size comes first, then the centre: 0.5 plus and minus half of 0.4.
    const Span start{ 0.4f, 0.5f };  // 0.3 to 0.7
    struct Case {
        const char* what;
        Span result;
        float bottom, top;
    };
    // A negative distance leads upwards. The bar keeps its place as a share of the free room: 0.3
    // of 0.6 is 0.5, so at a size of 0.57 the bottom is 0.43 * 0.5.
    const Case cases[] = {
        { "upper end up", upperEndDragged(start, -0.2f), 0.3f, 0.9f },
        { "upper end beyond the top", upperEndDragged(start, -3.0f), 0.3f, 1.0f },
        { "upper end to the lower one", upperEndDragged(start, 2.0f), 0.3f, 0.3f },
        { "lower end down", lowerEndDragged(start, 0.1f), 0.2f, 0.7f },
        { "lower end to the very bottom", lowerEndDragged(start, 2.0f), 0.0f, 0.7f },
        { "moved up: three times the range makes it faster", barDragged(start, 0.05f, -0.1f), 0.6f * 0.72f,
          0.6f * 0.72f + 0.4f },
        { "grown sideways, beyond the dead zone", barDragged(start, 0.2f, 0.0f), 0.43f * 0.5f, 0.43f * 0.5f + 0.57f },
        { "pushed above the top it shrinks by half of that", barDragged(start, 0.0f, -0.5f), 0.9f, 1.0f },
    };
    for (const Case& c : cases) {
        EXPECT_NEAR(c.result.bottom(), c.bottom, 1e-5f) << c.what;
        EXPECT_NEAR(c.result.top(), c.top, 1e-5f) << c.what;
    }
}

}  // namespace
}  // namespace tovex::face
