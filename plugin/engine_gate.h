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
    /// [audio, offline render] Waits for visitors instead: a bounce may take its time but must not miss a block.
    void enterPatiently() noexcept;
    /// [audio] Blocks come faster than they sound: the host bounces, and has told nobody, as some do with a VST2.
    bool isAheadOfTime() const noexcept { return ahead > std::chrono::milliseconds(500); }
    /// [audio] `blockLength` is how long the block will sound: the next one is due about that much later.
    void leave(std::chrono::nanoseconds blockLength) noexcept;
    /// [audio, offline render] Lets visitors in for as long as the next block depends on their work.
    template <typename Condition>
    void waitOutsideWhile(Condition isNeeded) noexcept {
        isHeld.store(true, std::memory_order_relaxed);
        while (isNeeded()) sleepBriefly();
        isHeld.store(false, std::memory_order_relaxed);
    }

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

private:
    using Clock = std::chrono::steady_clock;
    enum class State { open, block, visit };

    void admit();
    bool take(State newState) noexcept;

    std::atomic<State> state{ State::open };
    bool isBetweenBlocks(Clock::time_point arrival, Clock::time_point now) const noexcept;

    std::atomic<Clock::time_point> lastBlockEnd{ Clock::time_point() }, quietUntil{ Clock::time_point() };
    std::chrono::nanoseconds pieceLength{ 0 }, rowLength{ 0 };  // [audio] of the last block, and with those before it
    std::chrono::nanoseconds ahead{ 0 };                        // [audio] what has been rendered before its time

    std::atomic<bool> isAwaited{ false };   // a visitor is waiting
    std::atomic<bool> isReserved{ false };  // and has waited too long: the next block gives way
    std::atomic<bool> isHeld{ false };      // an offline render waits for the visitor
    std::mutex visitors;                    // one at a time; the audio thread never touches it
};

}  // namespace tovex
