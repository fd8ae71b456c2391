// Distinguishes a double-click from a quick drag and a click at the same place, which JUCE reports as one.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// For a component that can be dragged: it reports its presses and drags here, and asks in mouseDoubleClick.
class DoubleClick {
public:
    void press() noexcept { wasDragged = std::exchange(isDragged, false); }
    void drag(const juce::MouseEvent& event) noexcept { isDragged |= event.mouseWasDraggedSinceMouseDown(); }
    bool isMeant() const noexcept { return !wasDragged; }

private:
    bool isDragged = false, wasDragged = false;  // this press, and the one before it
};

}  // namespace tovex
