// The help texts of controls, by the number that a control announces under the mouse.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

/// Empty for an unknown number. Line 11 names the export folder, which is looked up: ask once a hover. [message]
juce::String helpLine(int index, bool hasPacks);

}  // namespace tovex
