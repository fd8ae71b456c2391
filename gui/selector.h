// One of several: a list, a switch with a caption, or the preset that plays.
#pragma once

#include "gui/editor_context.h"

namespace tovex {

/// A triangle that steps through a list, or a die that picks from it.
class KELO_SG_SELECTOR_ARROW : public juce::Component {
public:
    bool isNext = false;
    int kind = 0;  // 0 triangle, 1 die
};

/// A named group of presets, by their names as the list shows them.
struct PRESET_PACK {
    juce::String name;
    juce::StringArray presets;
};

struct SelectorMode {
    enum { list, toggle, presets = 3 };
};

class KELO_SG_SELECTOR : public juce::Component, public POST_COMMAND {
public:
    /// Posts `id` to its parent when something was chosen.
    KELO_SG_SELECTOR(EditorContext& context, int id, int mode);

    void add_selection(const juce::String& text, const juce::String& hint = {}) { items.add(text + hint); }

    int helpIndex = -1;
    juce::StringArray items;
    int selected = -1;
    bool state = false;   // of a switch
    bool edited = false;  // the text stands between stars

    // Presets alone.
    int menuCode = -1;          // section and place of the selection
    juce::String fallbackName;  // shown when nothing is selected; "INIT" if it is empty
    juce::String shownName;     // as last drawn
    juce::String sectionName, enteredName;
    bool sectionDirty = false, sectionIsPack = false, nameEntered = false;
    std::vector<std::unique_ptr<PRESET_PACK>> packs;

    juce::String get_preset_section();
    juce::String get_Current_Selected_char() const;
    void Set_Edit_Name_For_Save();
    void set_current_selection_from_preset_name(const juce::String& name);

protected:
    EditorContext& context;
    const int id, mode;
};

}  // namespace tovex
