#include "plugin/engine_gate.h"

namespace tovex {
namespace {

using namespace std::chrono_literals;

constexpr auto pollInterval = 50us;  // far below a block of 64 samples
constexpr auto stoppedAfter = 50ms;  // no block for so long: the host has stopped calling
constexpr auto patience = 1s;        // a machine so busy that its blocks leave no gap: one block gives way

}  // namespace

bool EngineGate::take(State newState) noexcept {
    State expected = State::open;
    return state.compare_exchange_strong(expected, newState, std::memory_order_acquire, std::memory_order_relaxed);
}

bool EngineGate::tryEnter() noexcept {
    return !isReserved.load(std::memory_order_relaxed) && take(State::block);
}

void EngineGate::enterPatiently() noexcept {
    waitOutsideWhile([this] { return isAwaited.load(std::memory_order_relaxed) || !take(State::block); });
}

void EngineGate::leave() noexcept {
    state.store(State::open, std::memory_order_release);
    lastBlockEnd.store(Clock::now(), std::memory_order_relaxed);
}

// Enters right behind the end of a block, where the longest gap lies. A visitor who came at a random moment would meet the
// start of the next block now and then, and that block would be missed.
void EngineGate::admit() {
    isAwaited.store(true, std::memory_order_relaxed);
    const auto arrival = Clock::now();
    for (auto lastLook = arrival - pollInterval;;) {
        const auto now = Clock::now(), blockEnd = lastBlockEnd.load(std::memory_order_relaxed);
        if (now - arrival > patience) isReserved.store(true, std::memory_order_relaxed);
        const bool isGap = blockEnd > lastLook || now - blockEnd > stoppedAfter || isHeld.load(std::memory_order_relaxed);
        if ((isGap || isReserved.load(std::memory_order_relaxed)) && take(State::visit)) break;
        lastLook = now;
        std::this_thread::sleep_for(pollInterval);
    }
    isReserved.store(false, std::memory_order_relaxed);
    isAwaited.store(false, std::memory_order_relaxed);
}

}  // namespace tovex
