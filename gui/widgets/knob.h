// A knob of the dark panels: drag, wheel, double-click.
#pragma once

#include "gui/window/animation.h"
#include "gui/window/double_click.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// What a knob shows and changes. Values run 0..1.
struct KELO_SG_KNOB_VALUE {
    float value = 0.0f;       // where the user has put it: the pointer
    float shownValue = 0.0f;  // the engine's value: the ring
    float defaultValue = 0.0f;
    int arcStyle = 0;  // 0 the ring begins at the left end, 1 at the top; otherwise there is none
};

class KELO_SG_KNOB : public juce::Component {
public:
    enum Message { moved, pressed, released };

    KELO_SG_KNOB();
    ~KELO_SG_KNOB() override;

    KELO_SG_KNOB_VALUE* valueRecord = nullptr;  // the owner's; set it before the knob is shown
    /// Called at once. Without it the parent gets the message as a command, which is lost when the window closes, so
    /// that the gesture would never end for the engine.
    std::function<void(Message)> onMessage;
    bool highlighted = false;
    bool wheelEnabled = false;      // by preference
    bool hideCursorOnDrag = false;  // by preference
    bool arcColourCustom = false;
    juce::Colour arcColour;

    // While one of these is set, the player is turning the knob: write no value from outside into its record.
    bool dragging = false;
    float wheelHold = 0.0f;  // above 0 while the wheel is turning
    float lastDragValue = 0.0f;

    bool hitTest(int x, int y) override;
    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override { repaint(); }
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseDrag(const juce::MouseEvent& drag) override;
    void mouseUp(const juce::MouseEvent& release) override;
    void mouseDoubleClick(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails& wheel) override;
    void visibilityChanged() override;

private:
    void send(Message message);
    void setValue(float newValue);
    void endGesture();
    void frame(float seconds);
    float angleOf(float value) const noexcept;

    float dragBase = 0.0f;
    DoubleClick doubleClick;
    juce::Point<float> dragStartScreenPos;  // where a hidden pointer reappears
    bool pointerIsHidden = false;
    FrameTicks ticks;
};

}  // namespace tovex
