#include "gui/window/editor_command.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

void tellParent(juce::Component& child, int command) {
    if (auto* const parent = child.getParentComponent()) parent->postCommandMessage(command);
}

void showHelpLine(juce::Component& widget, int line) {
    if (auto* const owner = widget.findParentComponentOfClass<HelpLineOwner>()) owner->showHelpLine(line);
}

}  // namespace tovex
