#include "gui/shape_editor/tool_panel.h"

namespace tovex {

KELO_SG_EDITOR_PROPS::KELO_SG_EDITOR_PROPS(EditorContext& window) : context(window) {}

void KELO_SG_EDITOR_PROPS::update_SG_Current(SG*) {}
void KELO_SG_EDITOR_PROPS::reset_SG_SHAPE_SELECT() {}
void KELO_SG_EDITOR_PROPS::update_visible_elements() {}
void KELO_SG_EDITOR_PROPS::shapeChanged(int) {}
void KELO_SG_EDITOR_PROPS::setRateDisplay(bool on) {
    rate_display = on;
}
void KELO_SG_EDITOR_PROPS::flashTiles() {}
bool KELO_SG_EDITOR_PROPS::isMorphKnobHeld() const {
    return false;
}
std::array<int, 3> KELO_SG_EDITOR_PROPS::gridGuides() const {
    return {};
}
void KELO_SG_EDITOR_PROPS::flashTile(int, bool) {}
void KELO_SG_EDITOR_PROPS::markTile(int) {}
void KELO_SG_EDITOR_PROPS::resetTile(int) {}
void KELO_SG_EDITOR_PROPS::clearTiles() {}
void KELO_SG_EDITOR_PROPS::setTile(int, std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_SG_EDITOR_PROPS::restore_from_clicked() {}
void KELO_SG_EDITOR_PROPS::showCaption(const juce::String&) {}
void KELO_SG_EDITOR_PROPS::set_Preference(int, bool) {}
void KELO_SG_EDITOR_PROPS::setFade(float) {}

}  // namespace tovex
