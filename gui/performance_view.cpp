/*
 * Holds the list of elements and lends it out through elements(). The other setters leave the view
 * as it is, and a shape handed to one of them is destroyed when the call returns. The two queries
 * give fixed answers, whatever list is held.
 */
#include "gui/performance_view.h"

namespace tovex {

KELO_OPENGL_FINAL_FX::KELO_OPENGL_FINAL_FX(EditorContext& window) : context(window) {}

void KELO_OPENGL_FINAL_FX::set_FFX_List_And_Rebuilt_OPENGL(std::unique_ptr<ElementList> newList) {
    // Null keeps the present list. A new one destroys the old elements, so pointers taken from
    // elements() must not be kept beyond this call.
    if (newList != nullptr) list = std::move(*newList);
}
void KELO_OPENGL_FINAL_FX::set_FFX_UPDATE_OPENGL(const ElementState&, std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_OPENGL_FINAL_FX::set_FFX_UPDATE_WTS_OPENGL(int, std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_OPENGL_FINAL_FX::set_FFX_Label_Value(int, const char*, bool) {}
void KELO_OPENGL_FINAL_FX::update_HIDE_SHOW_FFX() {}
void KELO_OPENGL_FINAL_FX::set_Preference(int, bool, bool) {}
void KELO_OPENGL_FINAL_FX::setTransport(bool, bool) {}
void KELO_OPENGL_FINAL_FX::setEngineRunning(bool) {}
void KELO_OPENGL_FINAL_FX::setShown(int, bool) {}
void KELO_OPENGL_FINAL_FX::setLearning(bool, std::vector<MIDIMAP_Structure>) {}
void KELO_OPENGL_FINAL_FX::setLockMode(int) {}
void KELO_OPENGL_FINAL_FX::toggleAbout() {}
void KELO_OPENGL_FINAL_FX::showHelpLine(int) {}
void KELO_OPENGL_FINAL_FX::showDrop(Drop, const juce::String&) {}
void KELO_OPENGL_FINAL_FX::setFade(float) {}
void KELO_OPENGL_FINAL_FX::moveControl(int, float) {}
KELO_OPENGL_FINAL_FX::HoverHelp KELO_OPENGL_FINAL_FX::hoverHelp() const {
    // An empty text with index -1, the defaults of HoverHelp.
    return {};
}
const KELO_SHAPE_Short* KELO_OPENGL_FINAL_FX::shapeOf(int) const {
    // Callers have to test for null before they copy a shape.
    return nullptr;
}

}  // namespace tovex
