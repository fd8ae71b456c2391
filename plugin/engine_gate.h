// The one door to the engine. The audio thread never waits at it in real time; everybody else goes through between two
// blocks, with all work already prepared, and is gone before the next one.
#pragma once

#include "engine/dsp/toolbox/waiting.h"

#include <atomic>
#include <chrono>
#include <mutex>

namespace tovex {

class EngineGate {
public:
    /// [audio] False when somebody else is inside: pass the input through and try again with the next block.
    bool tryEnter() noexcept;
    /// [audio, offline render] Waits for visitors instead: a bounce may take its time but must not miss a block.
    void enterPatiently() noexcept;
    /// [audio] `blockLength` is the time that the block will sound: the next one comes about so much later.
    void leave(std::chrono::nanoseconds blockLength) noexcept;
    /// [audio, offline render] Lets visitors in as long as the next block needs their work.
    template <typename Condition>
    void waitOutsideWhile(Condition isNeeded) noexcept {
        isHeld.store(true, std::memory_order_relaxed);
        while (isNeeded()) sleepBriefly();
        isHeld.store(false, std::memory_order_relaxed);
    }

    /// [any other thread] Lives while its thread is inside. Keep it for microseconds, never call the host or JUCE's
    /// listeners meanwhile, and never open a second one on the same thread.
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

private:
    using Clock = std::chrono::steady_clock;
    enum class State { open, block, visit };

    void admit();
    bool take(State newState) noexcept;

    std::atomic<State> state{ State::open };
    bool isBetweenBlocks(Clock::time_point arrival, Clock::time_point now) const noexcept;

    std::atomic<Clock::time_point> lastBlockEnd{ Clock::time_point() }, quietUntil{ Clock::time_point() };
    std::atomic<bool> isAwaited{ false };   // a visitor stands at the door
    std::atomic<bool> isReserved{ false };  // and has stood there too long
    std::atomic<bool> isHeld{ false };      // an offline render waits for the visitor
    std::mutex visitors;                    // one at a time; the audio thread never touches it
};

}  // namespace tovex
