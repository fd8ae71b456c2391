// Lets messages, timers and posted commands of the window happen, without a display.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace juce {
bool dispatchNextMessageOnSystemQueue(bool returnIfNoPendingMessages);
}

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

/// All that is waiting now, and what it leads to: a widget tells its panel, which tells the window. Some systems
/// deliver only one of these steps at a time. Timers don't fall due in it.
inline void pumpMessages() {
    for (int step = 0; step < 3; ++step) {
        bool arrived = false;
        juce::MessageManager::callAsync([&] { arrived = true; });
        pumpUntil([&] { return arrived; });
    }
}

}  // namespace tovex::test
