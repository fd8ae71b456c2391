/*
 * Sets up the component around the window's context, which is held by reference and must outlive
 * it.
 */
#include "gui/shape_editor/grid_screen.h"

namespace tovex {

KELO_SG_EDITOR_WAVLOOM_SCREEN::KELO_SG_EDITOR_WAVLOOM_SCREEN(EditorContext& window) : context(window) {}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::setRecall(std::array<int, 3>, int) {}
void KELO_SG_EDITOR_WAVLOOM_SCREEN::flashRate(int) {}
void KELO_SG_EDITOR_WAVLOOM_SCREEN::setFade(float) {}

}  // namespace tovex
