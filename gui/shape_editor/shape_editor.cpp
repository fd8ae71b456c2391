#include "gui/shape_editor/shape_editor.h"

namespace tovex {

KELO_SG_EDITOR_COMMON::KELO_SG_EDITOR_COMMON(EditorContext& window) : context(window) {}

void KELO_SG_EDITOR_COMMON::update_SG_Current(SG*) {}
void KELO_SG_EDITOR_COMMON::shapeChanged(int) {}
void KELO_SG_EDITOR_COMMON::showMorph(std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_SG_EDITOR_COMMON::endMorph() {}
void KELO_SG_EDITOR_COMMON::reset_SG_SHAPE_SELECT() {}
void KELO_SG_EDITOR_COMMON::forgetHistory() {}
void KELO_SG_EDITOR_COMMON::flash(juce::Colour) {}
void KELO_SG_EDITOR_COMMON::armZoom(float, float, bool) {}
void KELO_SG_EDITOR_COMMON::showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE&) {}
void KELO_SG_EDITOR_COMMON::setUndoStored(bool) {}
void KELO_SG_EDITOR_COMMON::setFade(float) {}

}  // namespace tovex
