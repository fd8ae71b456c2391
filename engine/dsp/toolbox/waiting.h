// Sleeping until another thread changes a number, without a lock: the audio thread may wake who sleeps.
#pragma once

#include <atomic>

namespace tovex {

/// Sleeps while `number` is `old`.
void sleepWhile(const std::atomic<int>& number, int old) noexcept;
/// Ends the sleep of everyone who waits for `number`, which has just changed. [audio]
void wakeAll(std::atomic<int>& number) noexcept;

/// For those who look again and again: as short a sleep as the system has, 0.05 to 1 ms, and never none.
void sleepBriefly() noexcept;

}  // namespace tovex
