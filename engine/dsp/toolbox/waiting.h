// Sleeping until another thread changes a number, without a lock: the audio thread may wake a sleeping one.
#pragma once

#include <atomic>

namespace tovex {

/// Sleeps while `number` is `old`.
void sleepWhile(const std::atomic<int>& number, int old) noexcept;
/// Wakes all threads that wait for `number`, which has just changed. [audio]
void wakeAll(std::atomic<int>& number) noexcept;

/// For polling loops: the shortest sleep that the system offers, 0.05 to 1 ms, and never none.
void sleepBriefly() noexcept;

}  // namespace tovex
