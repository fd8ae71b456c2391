/*
 * Builds the menu as JUCE does, with a defaulted constructor.
 */
#include "gui/popup_menu.h"

namespace tovex {

CustomPopupMenu::CustomPopupMenu() = default;

}  // namespace tovex
