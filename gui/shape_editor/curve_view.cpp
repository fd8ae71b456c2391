/*
 * Keeps a reference to the context, which must outlive this component.
 */
#include "gui/shape_editor/curve_view.h"

namespace tovex {

KELO_SG_EDITOR_CURVE_GL::KELO_SG_EDITOR_CURVE_GL(EditorContext& window) : context(window) {}

void KELO_SG_EDITOR_CURVE_GL::setFade(float) {}

}  // namespace tovex
