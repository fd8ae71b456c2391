// How often a shape runs in one cycle, between two arrows, on its tile.
#pragma once

#include "gui/widgets/selector.h"

namespace tovex {

/// Sends its parent EditorCommand::tileRate when the player has changed the speed.
class KELO_SHAPE_PREVIEW_CONTAINER_RATE : public juce::Component,
                                          private juce::Label::Listener,
                                          private juce::FocusChangeListener {
public:
    KELO_SHAPE_PREVIEW_CONTAINER_RATE();
    ~KELO_SHAPE_PREVIEW_CONTAINER_RATE() override;

    void set_CURRENT_SHAPE_SPEED(float value, bool notify);  // 1..1000
    float speed() const noexcept { return value; }
    bool isTyping() const noexcept;

    void paint(juce::Graphics& g) override;
    void paintOverChildren(juce::Graphics& g) override;
    void resized() override;
    void handleCommandMessage(int command) override;

private:
    void labelTextChanged(juce::Label*) override;
    void editorShown(juce::Label*, juce::TextEditor& editor) override;
    void editorHidden(juce::Label*, juce::TextEditor&) override;
    void globalFocusChanged(juce::Component* focused) override;
    void showValue();

    float value = 1.0f;
    juce::Label label;
    juce::String textBefore;  // before it was edited
    KELO_SG_SELECTOR_ARROW previousArrow, nextArrow;
};

/// The shortest text with up to six digits: 1, 2.5, 1000.
juce::String speedText(float speed);

}  // namespace tovex
