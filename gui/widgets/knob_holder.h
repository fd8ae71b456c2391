// The knob of one input slot, under its name.
#pragma once

#include "gui/widgets/knob.h"

namespace tovex {

/// Tells its parent morphKnobHover when the mouse comes.
class KELO_KNOB_SHOW : public juce::Component {
public:
    explicit KELO_KNOB_SHOW(int slot);

    const int slot_index;
    /// From outside; nothing while the hand turns the knob.
    void setValue(float newValue);
    bool isHeld() const noexcept { return knob.dragging || knob.wheelHold > 0.0f; }

    /// While the knob turns, and at last when it is let go. Called at once: a message would be lost with the window.
    std::function<void(float value, bool isLast)> onChange;

    void showText(const juce::String& text);  // in place of the name, for as long as the knob turns and a little longer
    void frame(float seconds);

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseEnter(const juce::MouseEvent&) override;
    /// It listens to the knob's mouse. Otherwise it would pass the wheel on to the panel, which steps the grid.
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}

private:
    KELO_SG_KNOB_VALUE record;
    juce::String text;
    float textSeconds = 0.0f;  // that it still stands

public:
    KELO_SG_KNOB knob;  // the last member: a turn that ends with the window is still told
};

}  // namespace tovex
