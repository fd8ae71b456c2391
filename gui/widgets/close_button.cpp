#include "gui/widgets/close_button.h"

#include "gui/window/editor_command.h"

namespace tovex {

void KELO_SG_EDITOR_CLOSE::paint(juce::Graphics& g) {
    const float margin = 0.05f * static_cast<float>(getHeight());
    const auto body = getLocalBounds().toFloat().reduced(margin);
    if (body.isEmpty()) return;
    const float line = std::max(1.2f, 0.125f * body.getHeight());
    const auto cross = [&](juce::Colour colour, float thickness) {
        g.setColour(colour);
        g.drawLine({ body.getTopLeft(), body.getBottomRight() }, thickness);
        g.drawLine({ body.getBottomLeft(), body.getTopRight() }, thickness);
    };
    cross(juce::Colours::black.withAlpha(0.6f), 3.0f * line);  // it may lie on a white curve
    cross(hovered ? juce::Colours::white : juce::Colours::grey, line);
}

void KELO_SG_EDITOR_CLOSE::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    tellParent(*this, EditorCommand::closeHover);
    repaint();
}
void KELO_SG_EDITOR_CLOSE::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
}

/// A double-click closes only one thing, not also the next one that has moved into its place.
void KELO_SG_EDITOR_CLOSE::mouseDown(const juce::MouseEvent& press) {
    if (press.getNumberOfClicks() <= 1) tellParent(*this, EditorCommand::close);
}

}  // namespace tovex
