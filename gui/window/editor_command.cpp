/*
 * Posts a command number to whichever parent the child has at the moment.
 */
#include "gui/window/editor_command.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

void tellParent(juce::Component& child, int command) {
    if (auto* const parent = child.getParentComponent()) parent->postCommandMessage(command);
}

}  // namespace tovex
