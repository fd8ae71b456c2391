// The window around the plug-in's belongs to the host. It has the keyboard, so that space starts the song whatever was
// clicked last, and it may be hidden with the plug-in's window inside.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// While no keys are wanted, they reach the host's window, even when the pointer is over ours.
void takeKeys(const juce::Component& window, bool wanted);

/// Whether the host's window has the keyboard, and not a dialog or another program's window. Waits for the system's
/// answer.
bool hasHostKeys(const juce::Component& window);

/// To be called when the mouse has done something in this window. On Linux, JUCE takes all windows inside those of
/// hosts for a pile: hover and wheel would go to the one that was opened or clicked last, wherever the pointer is. A
/// click also ends typing in another window, which would keep it from this one.
void uncover(const juce::Component& window);

/// Passes on a key that nothing in this window uses. False where the system does so when `keyPressed` returns false.
bool passKeyToHost(const juce::Component& window, const juce::KeyPress& key);

/// Whether Shift is held, also while another program has the keyboard. On Linux, JUCE only knows what this window was
/// told. Waits for the system's answer.
bool isShiftHeld();

/// Whether the keyboard has this one of X11's dead keys, counted from the grave accent. False where the system itself
/// puts accents on letters.
bool hasDeadKey(int number);

/// Whether the host has hidden or minimised its window, which JUCE doesn't notice. Waits for the system's answer, so
/// don't call it in every frame.
bool isHiddenByHost(const juce::Component& window);

/// Brings the open file dialog with this title to the front, where it holds up the plug-in's windows: on Windows. It
/// belongs to no window there, so the host's may cover it.
void raiseFileDialog(const juce::String& title);

/// JUCE handles the window system's events when the connection has something to read. An event that was read together
/// with the answer to a question would wait for the next one, perhaps for minutes: a key, or the end of a drag. Call
/// this at the end of each frame.
void handleWaitingEvents();

/// To be called with each new window. The host's window, or another program's, may close or hide while JUCE deals with
/// it. This is an X error, and many hosts end at their first one. So none from JUCE's own connection reaches them.
void keepErrorsFromHost();

}  // namespace tovex
