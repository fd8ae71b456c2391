#include "gui/shape_editor/shape_editor.h"

#include "gui/look.h"

namespace tovex {

KELO_SG_EDITOR_COMMON::KELO_SG_EDITOR_COMMON(EditorContext& window) : context(window) {
    setOpaque(true);
}

KELO_SG_EDITOR_COMMON::~KELO_SG_EDITOR_COMMON() = default;

void KELO_SG_EDITOR_COMMON::update_SG_Current(SG* generator) {
    SG_Current = generator;
}
void KELO_SG_EDITOR_COMMON::shapeChanged(int) {}
void KELO_SG_EDITOR_COMMON::showMorph(std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_SG_EDITOR_COMMON::endMorph() {}
void KELO_SG_EDITOR_COMMON::reset_SG_SHAPE_SELECT() {}
void KELO_SG_EDITOR_COMMON::forgetHistory() {}
void KELO_SG_EDITOR_COMMON::flash(juce::Colour) {}
void KELO_SG_EDITOR_COMMON::armZoom(float, float, bool) {}
void KELO_SG_EDITOR_COMMON::showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE&) {}
void KELO_SG_EDITOR_COMMON::setUndoStored(bool) {}
bool KELO_SG_EDITOR_COMMON::isInGesture() const noexcept {
    return false;
}
void KELO_SG_EDITOR_COMMON::setFade(float) {}
void KELO_SG_EDITOR_COMMON::handleCommandMessage(int) {}
void KELO_SG_EDITOR_COMMON::resized() {}

void KELO_SG_EDITOR_COMMON::paint(juce::Graphics& g) {
    g.fillAll(panelColour::screen);
}

}  // namespace tovex
