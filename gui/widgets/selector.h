// One of several: a list, a switch with a caption, or the preset that plays.
#pragma once

#include "gui/presets/preset_steps.h"
#include "gui/window/editor_context.h"

namespace tovex {

/// An arrow that steps through a list, or a die that picks from it.
class KELO_SG_SELECTOR_ARROW : public juce::Component {
public:
    enum { arrow, die };
    bool isNext = false;
    int kind = arrow;
    int helpIndex = -1;

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    void paintDie(juce::Graphics& g, juce::Colour colour) const;

    bool hovered = false, pressed = false;
};

struct SelectorMode {
    enum { list, toggle, presets = 3 };
};

/// Tells its parent with its own `id` that something was chosen; what it was stands in the public fields. The owner
/// fills them, then repaints.
class KELO_SG_SELECTOR : public juce::Component {
public:
    KELO_SG_SELECTOR(EditorContext& context, int id, int mode);
    ~KELO_SG_SELECTOR() override;

    void add_selection(const juce::String& text, const juce::String& hint = {}) { items.add(text + hint); }

    int helpIndex = -1;
    juce::StringArray items;  // of a switch: its caption
    int selected = -1;
    bool state = false;   // of a switch
    bool edited = false;  // the text stands between stars

    // --- Presets alone
    int menuCode = -1;          // section and place of the selection, see PresetPlace
    juce::String fallbackName;  // shown when nothing is selected; "INIT" if it is empty
    juce::String shownName;     // as last drawn: without folder and tag
    juce::String sectionName, enteredName;
    bool sectionDirty = false, sectionIsPack = false, nameEntered = false;
    PresetPacks packs;

    juce::String get_preset_section();
    /// With its folder, without its tag.
    juce::String get_Current_Selected_char() const;
    /// Lets the user type a name. With Alt or Shift held the parent hears of an export or a deletion instead.
    void Set_Edit_Name_For_Save();
    void User_entered_Text(const juce::String& text);
    void set_current_selection_from_preset_name(const juce::String& name);
    void show_preset_menu();

    void paint(juce::Graphics& g) override;
    void paintOverChildren(juce::Graphics& g) override;
    void resized() override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void handleCommandMessage(int command) override;

private:
    class mylabel;

    void choose();
    void move(std::optional<PresetPlace> place);
    void showList();
    void paintList(juce::Graphics& g);
    void paintToggle(juce::Graphics& g) const;
    void paintPreset(juce::Graphics& g);
    void hideNameEntry();

    EditorContext& context;
    const int id, mode;
    bool hovered = false;
    KELO_SG_SELECTOR_ARROW previousArrow, nextArrow, diceButton;
    std::unique_ptr<mylabel> nameLabel;
    RandomWalk randomWalk;
};

}  // namespace tovex
