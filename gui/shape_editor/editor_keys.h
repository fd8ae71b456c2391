// The way out of the shape editor, its tools and its functions, as keys beside the curve.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Each key sends its EditorCommand to the parent.
class EditorKeys : public juce::Component {
public:
    void setTitle(const juce::String& newTitle);  // of the curve

    void paint(juce::Graphics& g) override;
    void mouseMove(const juce::MouseEvent& event) override { hover(keyAt(event.position)); }
    void mouseExit(const juce::MouseEvent&) override { hover(none); }
    void mouseDown(const juce::MouseEvent& event) override;

private:
    static constexpr int none = -1;
    juce::Rectangle<float> placeOf(int key) const;
    int keyAt(juce::Point<float> place) const;
    void hover(int key);

    juce::String title;
    int hovered = none, tool = 0;
};

}  // namespace tovex
