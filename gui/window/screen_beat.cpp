/*
 * Notes when JUCE last reported a new picture of the screen; on Windows, standIn paints waiting
 * areas itself once that is 100 ms ago.
 */
#include "gui/window/screen_beat.h"

namespace tovex {

ScreenBeat::ScreenBeat(juce::Component& window)
    : lastMs(juce::Time::getMillisecondCounter()),
      listener(&window, [this] { lastMs = juce::Time::getMillisecondCounter(); }) {}

void ScreenBeat::standIn() const {
#if JUCE_WINDOWS
    constexpr std::uint32_t silentMs = 100;  // screens begin at least 24 pictures a second
    // The difference is unsigned, so it stays right when the counter wraps round to 0.
    if (juce::Time::getMillisecondCounter() - lastMs < silentMs) return;
    // Counting down with a check for null also copes with windows that close during the loop.
    for (int i = juce::ComponentPeer::getNumPeers(); --i >= 0;)
        if (auto* const peer = juce::ComponentPeer::getPeer(i)) peer->performAnyPendingRepaintsNow();
#endif
}

}  // namespace tovex
