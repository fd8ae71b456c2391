/*
 * Keeps the speed of a shape as it is handed over, 1 until the first call; its range is up to the
 * caller.
 */
#include "gui/shape_editor/tile_rate.h"

namespace tovex {

KELO_SHAPE_PREVIEW_CONTAINER_RATE::KELO_SHAPE_PREVIEW_CONTAINER_RATE() = default;
void KELO_SHAPE_PREVIEW_CONTAINER_RATE::set_CURRENT_SHAPE_SPEED(float newValue, bool) {
    value = newValue;
}
bool KELO_SHAPE_PREVIEW_CONTAINER_RATE::isTyping() const noexcept {
    return false;
}
void KELO_SHAPE_PREVIEW_CONTAINER_RATE::labelTextChanged(juce::Label*) {}

}  // namespace tovex
