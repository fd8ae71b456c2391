// The small pictures of the grid editor, each in its own units. They are scaled to the place where they are drawn.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex::gridGlyph {

juce::Path cell();     // a hexagon standing on a corner
juce::Path recall();   // a cell with the hands of a clock
juce::Path preview();  // a dot with two arcs that leave it
juce::Path plus();
juce::Path triangle();  // points down
juce::Path trace();     // a paw print
juce::Path equals();
juce::Path arrows();  // to all four sides
juce::Path die();     // without its dots
juce::Path wordmark();

struct Mouse {
    juce::Path body, left, wheel, right;
};
Mouse mouse();

/// `glyph` as large as the box allows, in its middle.
juce::Path fitted(const juce::Path& glyph, juce::Rectangle<float> box);
/// Five dots, as on a die.
juce::Path dots(juce::Rectangle<float> box, float diameter, float distance);

enum MouseButton { none, leftButton, wheelButton, rightButton };
/// A mouse with one of its buttons dark.
void drawMouse(juce::Graphics& g, juce::Rectangle<float> box, MouseButton button, float alpha);

}  // namespace tovex::gridGlyph
