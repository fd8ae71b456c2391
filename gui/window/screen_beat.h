// On Windows, JUCE draws when the screen begins a new picture. Remote desktops, virtual machines and Wine may never
// report that, and a window would keep showing its first picture for ever.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class ScreenBeat {
public:
    explicit ScreenBeat(juce::Component& window);

    /// Call it at the end of each frame. Where the screen reports nothing, it draws what is waiting in all our windows,
    /// menus included. Windows may deliver messages of other programs meanwhile, and these can delete the caller.
    void standIn() const;

private:
    std::uint32_t lastMs;
    juce::VBlankAttachment listener;
};

}  // namespace tovex
