// The only way into the engine. In real time the audio thread never waits here; any other thread enters between two
// blocks, with all its work prepared, and leaves before the next one.
#pragma once

#include "engine/dsp/toolbox/waiting.h"

#include <atomic>
#include <chrono>
#include <mutex>

namespace tovex {

class EngineGate {
public:
    /// [audio] False while another thread is inside: pass the input through and try again with the next block.
    bool tryEnter() noexcept;
    /// [audio] For a bounce, which may take its time but must not miss a block: lets visitors in and waits for them,
    /// and for as long as the block depends on their work. Without `isOffline` it waits only while the host is ahead of
    /// time, and may return false like tryEnter.
    template <typename Condition>
    bool enterPatiently(bool isOffline, Condition dependsOnVisitors) noexcept {
        const auto mustWait = [&] {
            return dependsOnVisitors() || isAwaited.load(std::memory_order_relaxed) || !take(State::block);
        };
        bool isOutside = true;
        isHeld.store(true, std::memory_order_relaxed);
        while ((isOutside = mustWait()) && (isOffline || isAheadOfTime())) sleepBriefly();
        isHeld.store(false, std::memory_order_relaxed);
        return !isOutside || tryEnter();
    }
    /// [any] The next block isn't due for a while, since the host renders faster than it plays. So it bounces, even if
    /// it has told nobody, as many do with a VST2. One that plays live has this much sound in store.
    bool isAheadOfTime() const noexcept { return Clock::now() < aheadUntil.load(std::memory_order_relaxed); }
    /// [audio] `blockLength` is how long the block will sound: the next one is due about that much later.
    void leave(std::chrono::nanoseconds blockLength) noexcept;

    /// [any other thread] Its thread is inside for as long as this exists. Keep it for microseconds only. Meanwhile
    /// never call the host or JUCE's listeners, nor create a second one on the same thread.
    class Visit {
    public:
        explicit Visit(EngineGate& gateToPass) : gate(gateToPass), order(gate.visitors) { gate.admit(); }
        ~Visit() { gate.state.store(State::open, std::memory_order_release); }
        Visit(const Visit&) = delete;
        Visit& operator=(const Visit&) = delete;

    private:
        EngineGate& gate;
        std::unique_lock<std::mutex> order;
    };

    /// [any other thread] While this exists, the host sends no blocks if `isPaused`: no visitor must wait for a gap
    /// between two.
    class Pause {
    public:
        Pause(EngineGate& pausedGate, bool isPaused) : gate(pausedGate) { gate.isPaused = isPaused; }
        ~Pause() { gate.isPaused = false; }
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

    private:
        EngineGate& gate;
    };

private:
    using Clock = std::chrono::steady_clock;
    enum class State { open, block, visit };

    void admit();
    bool take(State newState) noexcept;

    std::atomic<State> state{ State::open };
    bool isBetweenBlocks(Clock::time_point arrival, Clock::time_point now) const noexcept;

    std::atomic<Clock::time_point> lastBlockEnd{ Clock::time_point() }, quietUntil{ Clock::time_point() },
        aheadUntil{ Clock::time_point() };
    std::chrono::nanoseconds pieceLength{ 0 }, rowLength{ 0 };  // [audio] of the last block, and with those before it
    std::chrono::nanoseconds ahead{ 0 };                        // [audio] how long before its time the last one came

    std::atomic<bool> isAwaited{ false };   // a visitor is waiting
    std::atomic<bool> isReserved{ false };  // and has waited too long: the next block gives way
    std::atomic<bool> isHeld{ false };      // an offline render waits for the visitor
    std::atomic<bool> isPaused{ false };    // the host waits for a thread that may visit
    std::mutex visitors;                    // one at a time; the audio thread never touches it
};

}  // namespace tovex
