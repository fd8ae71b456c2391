#include "plugin/engine_gate.h"

#include <algorithm>

namespace tovex {
namespace {

using namespace std::chrono_literals;

constexpr auto stoppedAfter = 50ms;  // no block for this long: the host has stopped calling
constexpr auto patience = 1s;        // on a machine so busy that its blocks leave no gap, one block then gives way
// Some hosts cut a long block into short ones and send them in a burst. A short pause means that the burst is over; on
// a busy machine there may never be one.
constexpr std::chrono::microseconds endOfRow = 100us, longestWaitForIt = 20ms;
// Whoever waits in a host that is ahead of time stops this long before the next block is due. A bounce is over when no
// block has come for a little longer than the most that counts.
constexpr std::chrono::nanoseconds reserve = 100ms, mostAhead = 500ms;

}  // namespace

bool EngineGate::take(State newState) noexcept {
    State expected = State::open;
    return state.compare_exchange_strong(expected, newState, std::memory_order_acquire, std::memory_order_relaxed);
}

bool EngineGate::tryEnter() noexcept {
    return !isReserved.load(std::memory_order_relaxed) && take(State::block);
}

void EngineGate::leave(std::chrono::nanoseconds blockLength) noexcept {
    state.store(State::open, std::memory_order_release);
    if (blockLength <= 0ns) return;  // the host only passes on controls
    const auto now = Clock::now(), before = lastBlockEnd.load(std::memory_order_relaxed);
    // Of a block that is cut into pieces the last one may be tiny, but the next block is due when all have sounded.
    rowLength = now - before < 3 * pieceLength / 4 ? rowLength + blockLength : blockLength;
    pieceLength = blockLength;
    // A block that comes late ends it. A sum over both would never end after a bounce, and grow for hours where the
    // sound card's clock runs fast.
    ahead = now - before < blockLength ? std::min(ahead + blockLength - (now - before), mostAhead) : 0ns;
    aheadUntil.store(now + ahead + blockLength - reserve, std::memory_order_relaxed);
    quietUntil.store(now + rowLength / 4, std::memory_order_relaxed);
    lastBlockEnd.store(now, std::memory_order_relaxed);
}

// Visitors that entered at any moment would now and then be inside when the next block starts, and that block would be
// missed.
bool EngineGate::isBetweenBlocks(Clock::time_point arrival, Clock::time_point now) const noexcept {
    const auto quiet = now - lastBlockEnd.load(std::memory_order_relaxed);
    if (quiet > stoppedAfter) return true;
    return now < quietUntil.load(std::memory_order_relaxed) && (quiet > endOfRow || now - arrival > longestWaitForIt);
}

void EngineGate::admit() {
    isAwaited.store(true, std::memory_order_relaxed);
    for (const auto arrival = Clock::now();;) {
        const auto now = Clock::now();
        if (now - arrival > patience) isReserved.store(true, std::memory_order_relaxed);
        const bool mayEnter = isBetweenBlocks(arrival, now) || isHeld.load(std::memory_order_relaxed) ||
                              isPaused.load(std::memory_order_relaxed) || isReserved.load(std::memory_order_relaxed);
        if (mayEnter && take(State::visit)) break;
        sleepBriefly();
    }
    isReserved.store(false, std::memory_order_relaxed);
    isAwaited.store(false, std::memory_order_relaxed);
}

}  // namespace tovex
