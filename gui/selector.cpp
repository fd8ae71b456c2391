/*
 * Stores the context, id and mode it is given, and answers both name queries straight from string
 * fields, without a search through the packs.
 */
#include "gui/selector.h"

namespace tovex {

KELO_SG_SELECTOR::KELO_SG_SELECTOR(EditorContext& window, int newId, int newMode)
    : context(window), id(newId), mode(newMode) {}

juce::String KELO_SG_SELECTOR::get_preset_section() {
    return sectionName;
}
juce::String KELO_SG_SELECTOR::get_Current_Selected_char() const {
    return fallbackName;
}
void KELO_SG_SELECTOR::Set_Edit_Name_For_Save() {}
void KELO_SG_SELECTOR::set_current_selection_from_preset_name(const juce::String&) {}

}  // namespace tovex
