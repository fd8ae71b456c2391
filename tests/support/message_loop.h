// Runs the window's messages, timers and posted commands, without a display.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace juce {
#if JUCE_MAJOR_VERSION < 8
bool dispatchNextMessageOnSystemQueue(bool returnIfNoPendingMessages);
#else
namespace detail {
bool dispatchNextMessageOnSystemQueue(bool returnIfNoPendingMessages);
}
using detail::dispatchNextMessageOnSystemQueue;
#endif
}  // namespace juce

namespace tovex::test {

/// Until the condition holds, or for ten seconds, which no working window needs.
inline bool pumpUntil(const std::function<bool()>& condition) {
    const auto end = juce::Time::getMillisecondCounter() + 10000;
    while (!condition()) {
        if (juce::Time::getMillisecondCounter() > end) return false;
        if (!juce::dispatchNextMessageOnSystemQueue(true)) juce::Thread::sleep(1);
    }
    return true;
}

inline void pumpFor(int milliseconds) {
    const auto start = juce::Time::getMillisecondCounter();
    pumpUntil([=] { return juce::Time::getMillisecondCounter() - start >= static_cast<juce::uint32>(milliseconds); });
}

/// Delivers all waiting messages and those that follow from them: a widget notifies its panel, which notifies the
/// window. Some systems deliver only one of these steps at a time. Timers don't fire meanwhile.
inline void pumpMessages() {
    for (int step = 0; step < 3; ++step) {
        bool arrived = false;
        juce::MessageManager::callAsync([&] { arrived = true; });
        pumpUntil([&] { return arrived; });
    }
}

}  // namespace tovex::test
