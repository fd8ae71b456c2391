// On Windows JUCE draws when the screen begins a new picture. Not every screen tells when: remote desktops, virtual
// machines and Wine may stay silent, and a window would show for ever what it showed first.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class ScreenBeat {
public:
    explicit ScreenBeat(juce::Component& window);

    /// For each frame, as its last act: draws what waits in all our windows, menus included, where the screen has been
    /// silent. Windows may hand over other programs' messages meanwhile, which can end the caller.
    void standIn() const;

private:
    std::uint32_t lastMs;
    juce::VBlankAttachment listener;
};

}  // namespace tovex
