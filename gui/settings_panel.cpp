/*
 * Keeps a reference to the context, which must outlive the panel.
 */
#include "gui/settings_panel.h"

namespace tovex {

KELO_SETTINGS::KELO_SETTINGS(EditorContext& window) : context(window) {}
void KELO_SETTINGS::open() {}
void KELO_SETTINGS::setPreference(int, bool) {}

}  // namespace tovex
