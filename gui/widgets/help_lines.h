// The help texts of controls, by the number that a control announces under the mouse.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

/// Empty for an unknown number. Line 11 names the export folder, which is looked up: ask once a hover. [message]
juce::String helpLine(int index, bool hasPacks);

/// A help text with the keys that arrive on this system: many Linux desktops move the window with Alt and the mouse,
/// and leave Ctrl and Alt, which do the same.
juce::String withKeysOfSystem(const juce::String& help);

}  // namespace tovex
