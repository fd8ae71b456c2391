// A plug-in's window stands inside the host's, and space must start the song whatever was clicked last.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Without keys of its own, the window lets them pass to the host's, also while the pointer stands over it.
void takeKeys(const juce::Component& window, bool wanted);

/// Hands on a key that nobody in this window uses.
void passKeyToHost(const juce::Component& window, const juce::KeyPress& key);

}  // namespace tovex
