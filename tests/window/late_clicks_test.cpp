// Double-clicks whose first half changes what lies under the mouse, as the system's mouse sends them.

#include "gui/window/late_clicks.h"
#include "tests/support/message_loop.h"
#include "tests/support/system_mouse.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

struct Pad : juce::Component {
    void mouseDown(const juce::MouseEvent&) override {
        ++presses;
        if (onPress) onPress();
    }
    int presses = 0;
    std::function<void()> onPress;
};

/// A press on the curve opens an editor with two buttons over it.
struct LateClick : testing::Test {
    LateClick() {
        // The pads start hidden, and their order matters: the two buttons are added after the
        // curve and so lie above it once they are shown.
        for (Pad* const pad : { &curve, &smooth, &flip }) window.addChildComponent(pad);
        curve.setBounds(0, 0, 200, 100);
        smooth.setBounds(0, 0, 100, 100);
        flip.setBounds(100, 0, 100, 100);
        curve.setVisible(true);
        curve.onPress = [this] {
            smooth.setVisible(true);
            flip.setVisible(true);
        };
    }

    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    juce::Component window;
    Pad curve, smooth, flip;
    LateClicks lateClicks{ window };
    test::SystemMouse mouse{ window, 200, 100 };
};

TEST_F(LateClick, NeverHitsWhatHasJustAppeared) {
    // The first of the three presses opens the editor; the other two land where smooth now lies
    // and must reach neither pad.
    mouse.click({ 50, 50 }, 3);
    EXPECT_EQ(curve.presses, 1);
    EXPECT_EQ(smooth.presses, 0);
    ASSERT_TRUE(test::pumpUntil([&] { return !lateClicks.isVisible(); })) << "and then it is free";
    // Keeps the next click apart from the run before it.
    mouse.rest();
    mouse.click({ 50, 50 });
    EXPECT_EQ(smooth.presses, 1);
}

TEST_F(LateClick, CountsElsewhere) {
    mouse.click({ 50, 50 });
    mouse.click({ 60, 50 });
    EXPECT_EQ(smooth.presses, 1) << "the mouse has moved there";
    // These two clicks are just 4 pixels apart, but on different sides of the border at x = 100.
    // Since flip was already visible before the first of them, the second counts.
    mouse.click({ 98, 50 });
    mouse.click({ 102, 50 });
    EXPECT_EQ(flip.presses, 1) << "the neighbour was there before";
}

}  // namespace
}  // namespace tovex
