// The X that closes a panel or removes a tile.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Sends its parent EditorCommand::close when it is clicked, and closeHover when the pointer enters it.
class KELO_SG_EDITOR_CLOSE : public juce::Component {
public:
    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;

private:
    bool hovered = false;
};

}  // namespace tovex
