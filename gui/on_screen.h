// Whether a component can be seen, cheap enough to be asked in every frame.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// JUCE's isShowing() also asks the X server whether the window is minimised, and waits for the answer. A plug-in's
/// window stands inside the host's, and never is.
inline bool isOnScreen(const juce::Component& component) {
    const auto* part = &component;
    while (part != nullptr && part->isVisible() && !part->isOnDesktop()) part = part->getParentComponent();
    return part != nullptr && part->isVisible();
}

}  // namespace tovex
