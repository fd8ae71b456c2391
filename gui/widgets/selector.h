// One of several: a list that opens on a click, and a switch with a caption.
#pragma once

#include "gui/widgets/help_lines.h"
#include "gui/window/editor_context.h"

namespace tovex {

/// An arrow that steps through a list, or a die that picks from it.
class KELO_SG_SELECTOR_ARROW : public juce::Component {
public:
    enum { arrow, die };
    bool isNext = false;
    int kind = arrow;
    HelpLine helpLine = HelpLine::none;

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    void paintDie(juce::Graphics& g, juce::Colour colour) const;

    bool hovered = false, pressed = false;
};

/// What all selectors share. Each sends its own `id` to its parent after a choice; the choice is in the public fields.
/// The owner fills them, then repaints.
class KELO_SG_SELECTOR : public juce::Component {
public:
    void add_selection(const juce::String& text, const juce::String& hint = {}) { items.add(text + hint); }

    HelpLine helpLine = HelpLine::none;
    juce::StringArray items;  // of a switch: its caption
    int selected = -1;
    bool edited = false;  // the text is shown between stars

    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;

protected:
    explicit KELO_SG_SELECTOR(int ownId) : id(ownId) {}

    void choose();
    juce::String withStars(const juce::String& text) const { return edited ? "* " + text + " *" : text; }

    bool hovered = false;

private:
    const int id;
};

class ListSelector : public KELO_SG_SELECTOR {
public:
    ListSelector(UserPrompts& prompts, int id);

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseDown(const juce::MouseEvent&) override;
    void handleCommandMessage(int command) override;

private:
    UserPrompts& prompts;
    KELO_SG_SELECTOR_ARROW previousArrow, nextArrow;
};

class ToggleSelector : public KELO_SG_SELECTOR {
public:
    explicit ToggleSelector(int ownId) : KELO_SG_SELECTOR(ownId) {}

    bool state = false;

    void paint(juce::Graphics& g) override;
    void mouseDown(const juce::MouseEvent&) override;
};

}  // namespace tovex
