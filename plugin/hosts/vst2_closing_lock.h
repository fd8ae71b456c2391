// MusE closes a VST2 on its audio thread, and the thread of its windows waits for that. While another window of the
// plug-in is open, JUCE's VST2 client leaves all messages to that thread, so its lock would never come.
#pragma once

#include <juce_events/juce_events.h>

#include <thread>

namespace tovex {

/// Goes without the lock if no messages are served: then nothing can come in between either.
class ClosingLock {
public:
    ClosingLock() {
        juce::WaitableEvent isDecided;
        std::thread limit([&] {
            if (!isDecided.wait(longestWaitMs)) lock.abort();
        });
        isHeld = lock.tryEnter();
        isDecided.signal();
        limit.join();
    }
    ~ClosingLock() {
        if (isHeld) lock.exit();
    }
    ClosingLock(const ClosingLock&) = delete;
    ClosingLock& operator=(const ClosingLock&) = delete;

private:
    static constexpr int longestWaitMs = 1000;  // hosts serve messages at least 15 times a second
    juce::MessageManager::Lock lock;
    bool isHeld = false;
};

}  // namespace tovex

#define MessageManagerLock tovex::ClosingLock
