#include "gui/window/animation.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <vector>

namespace tovex {

/// Exists while anything is awake.
struct FrameTicks::Clock : std::enable_shared_from_this<Clock>, private juce::Timer {
    Clock() { startTimerHz(60); }

    static std::shared_ptr<Clock> get() {
        static std::weak_ptr<Clock> running;
        auto clock = running.lock();
        if (clock == nullptr) running = clock = std::make_shared<Clock>();
        return clock;
    }

    void add(FrameTicks* ticks) { awake.push_back(ticks); }
    /// What is removed in the middle of a frame is no longer called in it.
    void remove(const FrameTicks* ticks) { std::ranges::replace(awake, ticks, nullptr); }

private:
    void timerCallback() override {
        const auto nowMs = juce::Time::getMillisecondCounterHiRes();
        const auto untilTheFrameEnds = shared_from_this();  // the last one may fall asleep in it
        for (const Turn turn : { Turn::first, Turn::afterwards })
            for (std::size_t i = 0; i < awake.size(); ++i)  // the list may grow meanwhile
                if (awake[i] != nullptr && awake[i]->turn == turn) awake[i]->frame(nowMs);
        std::erase(awake, nullptr);
    }

    std::vector<FrameTicks*> awake;
};

FrameTicks::FrameTicks(std::function<void(float)> callback, Turn wanted) : onFrame(std::move(callback)), turn(wanted) {}

FrameTicks::~FrameTicks() {
    sleep();
}

void FrameTicks::wake() {
    if (isAwake()) return;
    clock = Clock::get();
    lastMs = juce::Time::getMillisecondCounterHiRes();
    clock->add(this);
}

void FrameTicks::sleep() {
    if (!isAwake()) return;
    clock->remove(this);
    clock.reset();
}

void FrameTicks::frame(double nowMs) {
    // What is woken in the middle of a frame runs in it, too. If no time had passed, it would sleep again at once.
    const double seconds = juce::jlimit(0.001, 0.1, (nowMs - lastMs) * 0.001);
    lastMs = nowMs;
    onFrame(static_cast<float>(seconds));
}

}  // namespace tovex
