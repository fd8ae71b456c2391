// While a name is being typed or a file chosen, JUCE's VST2 client puts off deleting the window that the host closes.
// On Linux nobody serves it any more, and when the plug-in is removed, two threads take it apart at once.
#pragma once

#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1  // as in the client
#include <juce_gui_basics/juce_gui_basics.h>

#include <limits>

/// The client finds none, and deletes the window at once. Here no modal loop ever runs that could still need it.
#define getCurrentlyModalComponent() getCurrentlyModalComponent(std::numeric_limits<int>::max())
