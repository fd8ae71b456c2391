// A round button with a plus. Its owner decides what a click does.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_FX_LOAD : public juce::Component {};

}  // namespace tovex
