// The second half of a double-click belongs to what got the first, not to what has just appeared under the mouse.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Covers a whole window, invisibly. When something new appears where the mouse was pressed and still rests, it catches
/// clicks until no double-click can follow.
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
