// The knob of one input slot, under its name.
#pragma once

#include "gui/widgets/knob.h"

namespace tovex {

/// Sends its parent morphKnobHover when the mouse enters.
class KELO_KNOB_SHOW : public juce::Component {
public:
    explicit KELO_KNOB_SHOW(int slot);

    const int slot_index;
    /// From outside; ignored while the player turns the knob.
    void setValue(float newValue);
    bool isHeld() const noexcept { return knob.dragging || knob.wheelHold > 0.0f; }

    /// Called while the knob turns, and once more when it is released. Called directly, since a message would be lost
    /// with the window.
    std::function<void(float value, bool isLast)> onChange;

    void showText(const juce::String& text);  // replaces the name while the knob turns, and a little longer
    void frame(float seconds);

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseEnter(const juce::MouseEvent&) override;
    /// It listens to the knob's mouse. Otherwise it would pass the wheel on to the panel, which steps the grid.
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}

private:
    KELO_SG_KNOB_VALUE record;
    juce::String text;
    float textSeconds = 0.0f;  // for which the text is still shown

public:
    KELO_SG_KNOB knob;  // the last member: a turn that ends with the window is still reported
};

}  // namespace tovex
