// Whether a component can be seen, cheap enough for every frame: JUCE's isShowing() asks the X server at each call
// whether the window is minimised, and waits for the answer.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// A component's property: the host has hidden the window around it.
inline const juce::Identifier hiddenByHost{ "hiddenByHost" };

/// Whether the component and all its parents are visible. What isn't seen needs no frames; painting wakes it again.
inline bool isSeen(const juce::Component& component) {
    const auto* at = &component;
    while (at != nullptr && at->isVisible() && !at->getProperties().contains(hiddenByHost))
        at = at->getParentComponent();
    return at == nullptr;
}

/// The same, but false outside a window.
inline bool isOnScreen(const juce::Component& component) {
    return isSeen(component) && component.getTopLevelComponent()->isOnDesktop();
}

}  // namespace tovex
