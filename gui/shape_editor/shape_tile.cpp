/*
 * Holds what a tile stands for: its own copy of one curve and, if it was given a morph set, a copy
 * of that too. The generator is kept as a bare pointer instead. Each setter replaces what the one
 * before it left.
 */
#include "gui/shape_editor/shape_tile.h"

namespace tovex {

KELO_SHAPE_PREVIEW_CONTAINER::KELO_SHAPE_PREVIEW_CONTAINER(EditorContext& window, Place where)
    : context(window), place(where) {
    // In the strip the tile lets clicks fall through to what lies behind it, though its child
    // components still get theirs. In the browser it takes them itself.
    setInterceptsMouseClicks(place == Place::browser, true);
}
KELO_SHAPE_PREVIEW_CONTAINER::~KELO_SHAPE_PREVIEW_CONTAINER() = default;

void KELO_SHAPE_PREVIEW_CONTAINER::setGenerator(const SG* generator) {
    sg = generator;
}
void KELO_SHAPE_PREVIEW_CONTAINER::Update_Shape_from_engine(const KELO_SHAPE_Store& store) {
    shown = store;
}
void KELO_SHAPE_PREVIEW_CONTAINER::flash(float) {}
void KELO_SHAPE_PREVIEW_CONTAINER::mark(float) {}
void KELO_SHAPE_PREVIEW_CONTAINER::refuse() {}
void KELO_SHAPE_PREVIEW_CONTAINER::setRateDisplay(bool) {}
void KELO_SHAPE_PREVIEW_CONTAINER::setGridFlag(bool) {}
bool KELO_SHAPE_PREVIEW_CONTAINER::isTyping() const noexcept {
    return false;
}
bool KELO_SHAPE_PREVIEW_CONTAINER::takeClosed() noexcept {
    return false;
}
std::optional<float> KELO_SHAPE_PREVIEW_CONTAINER::takeRate() noexcept {
    return {};
}
void KELO_SHAPE_PREVIEW_CONTAINER::setSet(const ShapeSet& set) {
    // From here on isSet() is true. The copy is made before the former set is deleted, so passing
    // *set() works, but pointers that set() gave out earlier are then dead.
    ownSet = std::make_unique<ShapeSet>(set);
}
void KELO_SHAPE_PREVIEW_CONTAINER::setSelected(bool) {}
void KELO_SHAPE_PREVIEW_CONTAINER::setTrashHint(bool) {}
void KELO_SHAPE_PREVIEW_CONTAINER::setRating(int) {}
void KELO_SHAPE_PREVIEW_CONTAINER::paint(juce::Graphics&) {}
void KELO_SHAPE_PREVIEW_CONTAINER::resized() {}
void KELO_SHAPE_PREVIEW_CONTAINER::handleCommandMessage(int) {}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseEnter(const juce::MouseEvent&) {}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseExit(const juce::MouseEvent&) {}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseDown(const juce::MouseEvent&) {}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseUp(const juce::MouseEvent&) {}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseDoubleClick(const juce::MouseEvent&) {}

}  // namespace tovex
