// The name of the preset that plays: arrows and die choose another, a click opens the menu, and a new name is typed
// over it.
#pragma once

#include "gui/presets/preset_steps.h"
#include "gui/widgets/selector.h"

namespace tovex {

class PresetSelector : public KELO_SG_SELECTOR {
public:
    PresetSelector(UserPrompts& prompts, int id);
    ~PresetSelector() override;

    int menuCode = -1;          // section and place of the selection, see PresetPlace
    juce::String fallbackName;  // shown when nothing is selected; "INIT" if it is empty
    juce::String shownName;     // as last drawn: without folder and tag
    juce::String sectionName = "All Presets", enteredName;
    bool sectionDirty = false, sectionIsPack = false, nameEntered = false;
    PresetPacks packs;

    PresetPlace place() const noexcept { return { selected, menuCode }; }
    /// Shows another place without choosing it.
    void setPlace(PresetPlace place);

    juce::String get_preset_section();
    /// With its folder, without its tag.
    juce::String get_Current_Selected_char() const;
    /// Lets the user type a name. With Alt or Shift held the parent gets exportPreset or deletePreset instead.
    void Set_Edit_Name_For_Save();
    void User_entered_Text(const juce::String& text);
    void set_current_selection_from_preset_name(const juce::String& name);
    void show_preset_menu();

    void paint(juce::Graphics& g) override;
    void paintOverChildren(juce::Graphics& g) override;
    void resized() override;
    void mouseDown(const juce::MouseEvent& press) override;
    void handleCommandMessage(int command) override;

private:
    class mylabel;

    void move(std::optional<PresetPlace> place);
    std::optional<PresetPlace> throwDie();
    std::optional<PresetPlace> takeThrowBack();

    UserPrompts& prompts;
    KELO_SG_SELECTOR_ARROW previousArrow, nextArrow, diceButton;
    std::unique_ptr<mylabel> nameLabel;
    RandomWalk randomWalk;
    struct Thrown {
        PresetPlace from;
        juce::String name;
    };
    std::vector<Thrown> thrownFrom;  // the newest last
};

}  // namespace tovex
