/*
 * Keeps a reference to the window's context, which has to outlive this component; the other
 * functions have empty bodies, and setTile's shape dies with the call.
 */
#include "gui/shape_editor/shape_browser.h"

namespace tovex {

KELO_SG_EDITOR_LOAD::KELO_SG_EDITOR_LOAD(EditorContext& window) : context(window) {}

void KELO_SG_EDITOR_LOAD::update_SG_Current(SG*) {}
void KELO_SG_EDITOR_LOAD::Load_All_Shapes() {}
void KELO_SG_EDITOR_LOAD::flashTile(int, bool) {}
void KELO_SG_EDITOR_LOAD::clearTiles() {}
void KELO_SG_EDITOR_LOAD::setTile(int, std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_SG_EDITOR_LOAD::setFade(float) {}

}  // namespace tovex
