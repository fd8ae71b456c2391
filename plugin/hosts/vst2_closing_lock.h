// MusE closes a VST2 on its audio thread, and the thread of its windows waits for that. While another window of the
// plug-in is open, JUCE's VST2 client leaves all messages to that thread, so its lock would never come.
#pragma once

#include <juce_events/juce_events.h>

#include <memory>

namespace tovex {

/// Goes without the lock if no messages are served: then nothing can come in between either.
class ClosingLock {
public:
    ClosingLock() {
        if (areMessagesServed()) lock.enter();
    }

private:
    static bool areMessagesServed() {
        constexpr int longestWaitMs = 1000;  // hosts serve messages at least 15 times a second
        if (juce::MessageManager::existsAndIsLockedByCurrentThread()) return true;
        const auto isServed = std::make_shared<juce::WaitableEvent>();  // the answer may come after the wait
        juce::MessageManager::callAsync([isServed] { isServed->signal(); });
        return isServed->wait(longestWaitMs);
    }

    juce::MessageManager::Lock lock;  // released when it is destroyed
};

}  // namespace tovex

#define MessageManagerLock tovex::ClosingLock
