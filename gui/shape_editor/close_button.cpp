/*
 * Gives painting and the three mouse callbacks empty bodies, so they draw nothing and change
 * nothing.
 */
#include "gui/shape_editor/close_button.h"

namespace tovex {

void KELO_SG_EDITOR_CLOSE::paint(juce::Graphics&) {}
void KELO_SG_EDITOR_CLOSE::mouseEnter(const juce::MouseEvent&) {}
void KELO_SG_EDITOR_CLOSE::mouseExit(const juce::MouseEvent&) {}
void KELO_SG_EDITOR_CLOSE::mouseDown(const juce::MouseEvent&) {}

}  // namespace tovex
