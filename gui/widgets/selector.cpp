/*
 * Draws the list selector, the switch and the small button that is either an arrow or a die. The
 * buttons change nothing themselves: they send a command to their parent, and in a list selector
 * that command moves the selection. A choice from the menu, a step and a click on the switch all
 * end in the same call, which repaints and reports the selector's id.
 */
#include "gui/widgets/selector.h"

#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/popup_menu.h"

#include <cmath>

namespace tovex {
namespace {

const juce::Colour lightGrey{ 0xffd3d3d3 };

}  // namespace

// ------------------------------------------------------------------------------------------------ arrows and die

void KELO_SG_SELECTOR_ARROW::paint(juce::Graphics& g) {
    if (kind == die)
        return paintDie(g, pressed ? juce::Colours::white : hovered ? lightGrey : panelColour::menuHighlight);
    const auto middle = getLocalBounds().toFloat().getCentre();
    // The sign of the tip decides the direction, so the same three points draw either arrow. At a
    // height of 100 the arms reach 26 up and down, and the tip lies 13 to the right or left of the
    // middle.
    const float size = 0.26f * static_cast<float>(getHeight()), tip = isNext ? 0.5f * size : -0.5f * size;
    juce::Path path;
    path.startNewSubPath(middle.translated(-tip, -size));
    path.lineTo(middle.translated(tip, 0.0f));
    path.lineTo(middle.translated(-tip, size));
    g.setColour(pressed ? juce::Colours::white : hovered ? lightGrey : juce::Colour(0xff8c8c8c));
    g.strokePath(path, juce::PathStrokeType(std::max(1.5f, 0.13f * static_cast<float>(getHeight()))));
}

void KELO_SG_SELECTOR_ARROW::paintDie(juce::Graphics& g, juce::Colour colour) const {
    const float height = static_cast<float>(getHeight()), inset = 0.15f * height;
    const auto face = getLocalBounds().toFloat().reduced(inset);
    g.setColour(colour);
    g.fillRoundedRectangle(face, inset);
    g.setColour(juce::Colours::black.withAlpha(0.7f));
    // Five pips, as steps from the centre. A step is 17 % of the height, so at 100 the outer pips
    // lie 17 away along each axis, with a diameter of 15.
    constexpr int places[][2] = { { 0, 0 }, { -1, -1 }, { 1, -1 }, { -1, 1 }, { 1, 1 } };
    for (const auto& [x, y] : places)
        g.fillEllipse(juce::Rectangle<float>(inset, inset)
                          .withCentre(face.getCentre().translated(0.17f * height * static_cast<float>(x),
                                                                  0.17f * height * static_cast<float>(y))));
}

void KELO_SG_SELECTOR_ARROW::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    repaint();
    if (helpLine != HelpLine::none) showHelpLine(*this, helpLine);
}
void KELO_SG_SELECTOR_ARROW::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    showHelpLine(*this, HelpLine::none);
}
void KELO_SG_SELECTOR_ARROW::mouseDown(const juce::MouseEvent& press) {
    pressed = true;
    repaint();
    if (kind == die)
        tellParent(*this, press.mods.isPopupMenu() ? EditorCommand::randomBack : EditorCommand::random);
    else
        tellParent(*this, isNext ? EditorCommand::next : EditorCommand::previous);
}
void KELO_SG_SELECTOR_ARROW::mouseUp(const juce::MouseEvent&) {
    pressed = false;
    repaint();
}

// ------------------------------------------------------------------------------------------------ what they share

void KELO_SG_SELECTOR::choose() {
    // The new choice must be stored before this is called: the parent learns only the id and reads
    // the rest from the fields.
    repaint();
    tellParent(*this, id);
}

void KELO_SG_SELECTOR::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    repaint();
    if (helpLine != HelpLine::none) showHelpLine(*this, helpLine);
}
void KELO_SG_SELECTOR::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    // A selector without a help line leaves alone whatever line is showing.
    if (helpLine != HelpLine::none) showHelpLine(*this, HelpLine::none);
}

// ------------------------------------------------------------------------------------------------ the list

ListSelector::ListSelector(UserPrompts& questions, int ownId) : KELO_SG_SELECTOR(ownId), prompts(questions) {
    nextArrow.isNext = true;
    // This makes the selector the parent of its arrows, so their commands arrive in
    // handleCommandMessage().
    addAndMakeVisible(previousArrow);
    addAndMakeVisible(nextArrow);
}

void ListSelector::mouseDown(const juce::MouseEvent&) {
    if (items.isEmpty()) return;
    CustomPopupMenu menu;
    // Ids begin at 1 because JUCE keeps 0 for a menu closed without a choice.
    for (int i = 0; i < items.size(); ++i) menu.addItem(i + 1, items[i], true, i == selected);
    prompts.showMenu(*this, menu, [this](int chosen) {
        // Checked against the list as it is when the answer comes, not as it was when the menu was
        // built.
        if (chosen < 1 || chosen > items.size()) return;
        selected = chosen - 1;
        choose();
    });
}

void ListSelector::handleCommandMessage(int command) {
    if (command != EditorCommand::next && command != EditorCommand::previous) return;
    const int wanted = selected + (command == EditorCommand::next ? 1 : -1);
    // Stepping stops at both ends and does not wrap. From -1, next leads to the first item, but
    // from the first item previous does not lead back to -1. In an empty list neither does
    // anything.
    if (wanted < 0 || wanted >= items.size()) return;
    selected = wanted;
    choose();
}

void ListSelector::resized() {
    // At a height of 63 the inset is 10 and the arrow 43, so each arrow sits in the middle of a
    // square at its end. The text in paint() keeps clear of these squares.
    const int height = getHeight(), inset = height * 10 / 63, size = std::max(0, height - 2 * inset);
    previousArrow.setBounds(inset, inset, size, size);
    nextArrow.setBounds(getWidth() - height + inset, inset, size, size);
}

void ListSelector::paint(juce::Graphics& g) {
    if (getLocalBounds().isEmpty()) return;
    g.fillAll(panelColour::screen);
    if (!items.isEmpty()) {
        // The owner writes the field directly, so it is brought into range here. In a list of 3, a
        // 7 becomes 2 and a -5 becomes 0, while -1 stays and reads as INIT.
        if (selected != -1) selected = juce::jlimit(0, items.size() - 1, selected);
        g.setColour(juce::Colour(0xffe7e7e7));
        g.setFont(editorFont(FontRole::text, std::max(8.0f, 0.61f * static_cast<float>(getHeight()))));
        const auto room = getLocalBounds().reduced(getHeight(), 0);  // between the arrows
        g.drawText(withStars(selected < 0 ? juce::String("INIT") : items[selected]), room,
                   juce::Justification::centred);
    }
    g.setColour(juce::Colours::white.withAlpha(0.18f));
    g.drawRect(getLocalBounds(), 2);
}

// ------------------------------------------------------------------------------------------------ the switch

void ToggleSelector::mouseDown(const juce::MouseEvent&) {
    // Flipped first, so the parent finds the new state when the id arrives.
    state = !state;
    choose();
}

void ToggleSelector::paint(juce::Graphics& g) {
    if (items.isEmpty() || getLocalBounds().isEmpty()) return;
    const float height = static_cast<float>(getHeight());
    // Rounded to whole units to keep the thin frame sharp. At a height of 20 the box starts at 6
    // and is 8 wide, and the caption begins at 12.
    const auto box =
        juce::Rectangle(0.0f, std::round(0.3f * height), std::round(0.4f * height), std::round(0.4f * height));
    g.setColour(juce::Colours::white);
    if (state) g.fillRect(box);
    g.setColour(juce::Colours::white.withAlpha(0.55f));
    g.drawRect(box, 1.0f);
    g.setColour(juce::Colours::white.withAlpha(state ? 0.95f : hovered ? 0.8f : 0.65f));
    g.setFont(editorFont(FontRole::text, 0.8f * height));
    g.drawFittedText(
        items[0], getLocalBounds().withTrimmedLeft(juce::roundToInt(0.6f * height)).withTrimmedRight(getHeight() / 3),
        juce::Justification::centredLeft, 1, 0.7f);
}

}  // namespace tovex
