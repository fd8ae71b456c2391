/*
 * Shows and edits a speed between 1 and 1000 in a label between two arrows. Typed text and the
 * previous and next commands both end in set_CURRENT_SHAPE_SPEED, which limits the value, shows it
 * and, if asked, tells the parent, which can then read speed(). While the text editor is open the
 * shown text is left alone, though the value may still change. At speed 1 the label is transparent
 * and paint writes RATE instead.
 */
#include "gui/shape_editor/library/tile_rate.h"

#include "gui/window/editor_command.h"
#include "gui/window/look.h"

#include <cmath>

namespace tovex {

// Six digits are shared between both sides of the point: 2.5 becomes 2.50000, 1000 becomes
// 1000.00, and the trims leave 2.5 and 1000. At least one decimal is asked for, so there is a
// point that stops the first trim before the zeros of 1000.
juce::String speedText(float speed) {
    const int digitsBefore = juce::String(static_cast<int>(speed)).length();
    const juce::String text(speed, std::max(1, 6 - digitsBefore));
    return text.trimCharactersAtEnd("0").trimCharactersAtEnd(".");
}

KELO_SHAPE_PREVIEW_CONTAINER_RATE::KELO_SHAPE_PREVIEW_CONTAINER_RATE() : label("Shape_Speed_Label") {
    nextArrow.isNext = true;
    label.setJustificationType(juce::Justification::centred);
    // A double click opens the editor, and losing the focus enters the text instead of discarding
    // it.
    label.setEditable(false, true, false);
    label.setBorderSize({});
    label.addListener(this);
    for (juce::Component* child :
         { static_cast<juce::Component*>(&label), static_cast<juce::Component*>(&previousArrow),
           static_cast<juce::Component*>(&nextArrow) })
        addAndMakeVisible(child);
    showValue();
}

KELO_SHAPE_PREVIEW_CONTAINER_RATE::~KELO_SHAPE_PREVIEW_CONTAINER_RATE() {
    // The editor may still be open now, and the desktop would keep a pointer to a dead listener.
    juce::Desktop::getInstance().removeFocusChangeListener(this);
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::set_CURRENT_SHAPE_SPEED(float newValue, bool notify) {
    const float speed = std::isfinite(newValue) ? juce::jlimit(1.0f, 1000.0f, newValue) : 1.0f;
    // With notify the text is written again even if the value is the same: typing 0 at speed 1
    // gives 1, and the label would go on showing 0.
    if (std::exchange(value, speed) != speed || notify) showValue();
    if (notify) tellParent(*this, EditorCommand::tileRate);
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::showValue() {
    if (isTyping()) return;  // the text is the player's until it is entered
    const bool isShown = value > 1.0f;
    const juce::Colour ink = isShown ? juce::Colours::black : juce::Colours::transparentBlack;
    label.setColour(juce::Label::backgroundColourId, isShown ? juce::Colours::yellow.withAlpha(0.75f) : ink);
    label.setColour(juce::Label::textColourId, ink);
    label.setColour(juce::Label::outlineColourId, ink);
    label.setText(speedText(value), juce::dontSendNotification);
    repaint();
}

bool KELO_SHAPE_PREVIEW_CONTAINER_RATE::isTyping() const noexcept {
    return label.isBeingEdited();
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::labelTextChanged(juce::Label*) {
    // 2,5 counts as 2.5. Text without a number reads as 0, which the limit turns into 1.
    set_CURRENT_SHAPE_SPEED(label.getText().replaceCharacter(',', '.').getFloatValue(), true);
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::editorShown(juce::Label*, juce::TextEditor& editor) {
    editor.setColour(juce::TextEditor::backgroundColourId, juce::Colours::black);
    editor.setColour(juce::TextEditor::highlightColourId, juce::Colours::white);
    editor.setColour(juce::TextEditor::highlightedTextColourId, juce::Colours::black);
    editor.setColour(juce::TextEditor::focusedOutlineColourId, juce::Colours::black);
    editor.setColour(juce::CaretComponent::caretColourId, juce::Colours::white);
    editor.setJustification(juce::Justification::centred);
    editor.applyColourToAllText(juce::Colours::white);
    editor.selectAll();
    juce::Desktop::getInstance().addFocusChangeListener(this);
    textBefore = label.getText();
    repaint();
}

/// The typed text arrives after this. If it hasn't changed, this shows a speed that has arrived meanwhile.
void KELO_SHAPE_PREVIEW_CONTAINER_RATE::editorHidden(juce::Label*, juce::TextEditor&) {
    juce::Desktop::getInstance().removeFocusChangeListener(this);
    if (label.getText() == textBefore) showValue();
    repaint();
}

/// Window managers move the focus back and forth with each click. When JUCE notices late, it returns the focus to the
/// component that had it before the text, without notifying the text, which stays open and waits.
void KELO_SHAPE_PREVIEW_CONTAINER_RATE::globalFocusChanged(juce::Component* focused) {
    juce::TextEditor* const editor = label.getCurrentTextEditor();
    if (editor != nullptr && focused != nullptr && focused != editor) editor->grabKeyboardFocus();
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::handleCommandMessage(int command) {
    if (command == EditorCommand::previous) set_CURRENT_SHAPE_SPEED(value - 1.0f, true);
    if (command == EditorCommand::next) set_CURRENT_SHAPE_SPEED(value + 1.0f, true);
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::resized() {
    const auto width = static_cast<float>(getWidth());
    // At a width of 150 the arrows take 28 each, the label runs from 28 to 117 and the right arrow
    // starts at 122.
    const int height = getHeight(), arrow = juce::roundToInt(0.1867f * width);
    previousArrow.setBounds(0, 0, arrow, height);
    label.setBounds(arrow, 0, juce::roundToInt(0.5933f * width), height);
    nextArrow.setBounds(juce::roundToInt(0.8133f * width), 0, arrow, height);
    label.setFont(editorFont(FontRole::text, 0.93f * static_cast<float>(height)));
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::paint(juce::Graphics& g) {
    g.setColour(juce::Colours::black.withAlpha(0.5f));  // the curve below is as light as the arrows
    g.fillRoundedRectangle(getLocalBounds().toFloat(), 2.0f);
    if (value > 1.0f || isTyping()) return;
    const int inset = getHeight() / 7;
    const auto place = getLocalBounds().withHeight(getHeight() - 2 * inset).translated(0, inset);
    const auto write = [&](int x, int y, juce::Colour colour) {
        g.setColour(colour);
        g.drawText("RATE", place.translated(x, y), juce::Justification::centredTop, false);
    };
    g.setFont(editorFont(FontRole::text, 0.9f * static_cast<float>(place.getHeight())));
    // Four black copies, one pixel off in each diagonal direction, make an outline, so the grey
    // text has to come last.
    for (const int x : { -1, 1 })
        for (const int y : { -1, 1 }) write(x, y, juce::Colours::black);
    write(0, 0, juce::Colours::lightgrey);
}

void KELO_SHAPE_PREVIEW_CONTAINER_RATE::paintOverChildren(juce::Graphics& g) {
    // Only whole speeds from 2 to 99 get the x. It is painted over the children because the
    // label's background would cover it. At a label height of 20 it moves right by 6 pixels before
    // one digit and by 5 before two.
    if (isTyping() || value <= 1.0f || value >= 100.0f || value != std::floor(value)) return;
    const float height = static_cast<float>(label.getHeight()), shift = value < 10.0f ? 0.33f : 0.26f;
    g.setColour(juce::Colours::black);
    g.setFont(editorFont(FontRole::text, 0.9f * height));
    g.drawText("x", label.getBounds().translated(static_cast<int>(shift * height), 0), juce::Justification::centredLeft,
               false);
}

}  // namespace tovex
