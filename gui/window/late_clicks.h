// The second half of a double-click belongs to what had the first one, not to what has just come under the mouse.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Lies over a window and takes the mouse, from the moment when something else comes under a mouse that rests, until no
/// double-click can follow.
class LateClicks : public juce::Component, private juce::Timer {
public:
    explicit LateClicks(juce::Component& owner) : window(owner) {
        setWantsKeyboardFocus(false);
        setMouseClickGrabsKeyboardFocus(false);
        window.addChildComponent(this);
        setAlwaysOnTop(true);
        window.addMouseListener(this, true);
    }
    ~LateClicks() override { window.removeMouseListener(this); }

    void mouseDown(const juce::MouseEvent& event) override {
        if (event.originalComponent != this) pressed = event.originalComponent;
    }
    void mouseEnter(const juce::MouseEvent& event) override {
        const int rest = restMs(event.source);
        if (event.originalComponent == this || event.originalComponent == pressed || rest <= 0 || hasLeft(event))
            return;
        setBounds(window.getLocalBounds());
        toFront(false);
        setVisible(true);
        startTimer(rest);
    }
    void mouseMove(const juce::MouseEvent& event) override {
        if (isVisible() && hasLeft(event)) timerCallback();
    }

private:
    static int restMs(const juce::MouseInputSource& mouse) {
        const auto since = juce::Time::getCurrentTime() - mouse.getLastMouseDownTime();
        const int timeout = juce::MouseEvent::getDoubleClickTimeout();
        return timeout - juce::jlimit(0, timeout, static_cast<int>(since.inMilliseconds()));
    }
    static bool hasLeft(const juce::MouseEvent& event) {
        constexpr float reach = 8.0f;  // as far as JUCE counts clicks together
        return event.source.getLastMouseDownPosition().getDistanceFrom(event.source.getScreenPosition()) > reach;
    }
    void timerCallback() override {
        stopTimer();
        setVisible(false);
    }

    juce::Component& window;
    juce::Component* pressed = nullptr;  // only compared
};

}  // namespace tovex
