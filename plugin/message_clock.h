// Ticks on the message thread for an object that the host may delete on any other thread. JUCE's timer alone can't:
// when it is stopped, it doesn't wait for a call that has already begun.
#pragma once

#include <juce_events/juce_events.h>

#include <functional>
#include <memory>
#include <mutex>
#include <utility>

namespace tovex {

class MessageClock {
public:
    explicit MessageClock(std::function<void()> tick) : ticks(std::make_shared<Ticks>()) {
        ticks->tick = std::move(tick);
    }
    ~MessageClock() { stop(); }
    MessageClock(const MessageClock&) = delete;
    MessageClock& operator=(const MessageClock&) = delete;

    void start(int ticksPerSecond) { ticks->startTimerHz(ticksPerSecond); }
    /// For good. When it returns, no tick is running any more.
    void stop() {
        if (ticks == nullptr || juce::MessageManager::existsAndIsLockedByCurrentThread()) return ticks.reset();
        ticks->stopTimer();
        {
            const std::lock_guard lock(ticks->access);
            ticks->isOver = true;
        }
        juce::MessageManager::callAsync([last = std::move(ticks)] {});  // which may be about to call it
    }

private:
    struct Ticks : juce::Timer {
        void timerCallback() override {
            const std::lock_guard lock(access);
            if (!isOver) tick();
        }
        std::function<void()> tick;
        // Recursive: a host may serve messages, and so the next tick, in the middle of a report.
        std::recursive_mutex access;
        bool isOver = false;
    };
    std::shared_ptr<Ticks> ticks;
};

}  // namespace tovex
