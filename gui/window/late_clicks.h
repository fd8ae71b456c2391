// The second half of a double-click belongs to what had the first one, not to what has just come under the mouse.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Lies over a whole window, unseen. When something else appears where the mouse has pressed and still rests, it takes
/// the mouse until no double-click can follow.
class LateClicks : public juce::Component, private juce::Timer {
public:
    explicit LateClicks(juce::Component& window);
    ~LateClicks() override;

    // Of all components in the window.
    void mouseDown(const juce::MouseEvent& event) override;
    void mouseEnter(const juce::MouseEvent& event) override;
    void mouseMove(const juce::MouseEvent& event) override;

private:
    bool hasAppeared(const juce::MouseEvent& event) const;
    void timerCallback() override;

    juce::Component& window;
    SafePointer<juce::Component> pressed;
    juce::Time pressTime;
};

}  // namespace tovex
