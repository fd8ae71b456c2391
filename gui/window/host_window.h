// The window that stands around a plug-in's belongs to the host: it has the keys, so that space starts the song
// whatever was clicked last, and it may hide with the plug-in's window in it.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Without keys of its own, the window lets them pass to the host's, also while the pointer stands over it.
void takeKeys(const juce::Component& window, bool wanted);

/// Hands on a key that nobody in this window uses. False where that happens by itself once `keyPressed` returns false.
bool passKeyToHost(const juce::Component& window, const juce::KeyPress& key);

/// Whether the host has hidden or minimised its window. JUCE isn't told of it. Waits for the system's answer, so it
/// isn't for every frame.
bool isHiddenByHost(const juce::Component& window);

}  // namespace tovex
