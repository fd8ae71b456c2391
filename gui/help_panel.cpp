/*
 * Takes a help text with its index and leaves everything unchanged.
 */
#include "gui/help_panel.h"

namespace tovex {

void KELO_HELP::set_Current_Help(const juce::String&, int) {}

}  // namespace tovex
