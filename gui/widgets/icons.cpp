/*
 * Parses an icon's path text at each call, scales it and strokes it.
 */
#include "gui/widgets/icons.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

void drawIcon(juce::Graphics& g, const char* icon, juce::Rectangle<float> box, juce::Colour colour, float stroke) {
    constexpr float thinnest = 1.2f;  // pixels
    // The width alone sets the scale. With a stroke of 5, a box 16 wide gives 1.25 pixels, and one
    // 12 wide gives 0.94, raised to 1.2.
    const float scale = box.getWidth() / 64.0f;
    juce::Path path = juce::Drawable::parseSVGPath(icon);
    path.applyTransform(juce::AffineTransform::scale(scale).translated(box.getX(), box.getY()));
    g.setColour(colour);
    g.strokePath(path, juce::PathStrokeType(std::max(thinnest, stroke * scale), juce::PathStrokeType::curved,
                                            juce::PathStrokeType::rounded));
}

}  // namespace tovex
