// A round button with a plus. Its owner decides what a click does.
#pragma once

#include "gui/widgets/help_lines.h"
#include "gui/window/animation.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// The button lies at 73 % of the width and is a third as wide as the component; clicks beside it pass through.
class KELO_FX_LOAD : public juce::Component {
public:
    KELO_FX_LOAD();

    juce::Colour colour{ 0xff8e8e8e }, plusColour{ 0xb30c0d0f };
    HelpLine helpLine = HelpLine::none;

    bool hitTest(int x, int y) override;
    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;

private:
    void frame(float seconds);
    juce::Point<float> centre() const;

    bool hovered = false;
    float wobble = 0.0f;                         // turns
    Fade intro{ .value = 0.0f, .rise = 1.15f };  // once, when it is first seen
    Fade glow{ .rise = 9.4f, .fall = 1.4f };
    FrameTicks ticks;
};

}  // namespace tovex
