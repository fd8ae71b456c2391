// One help text at a time, and the button that switches help on.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_HELP : public juce::Component {
public:
    /// -1 hides the text.
    void set_Current_Help(const juce::String& text, int index);

    bool enabled = false;    // the user has switched help on
    bool plainMode = false;  // shows texts in any case, as they are
};

class KELO_HELP_SHOW : public juce::Component {
public:
    bool on = false;
};

}  // namespace tovex
