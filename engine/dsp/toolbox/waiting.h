// How threads wait for each other without a lock: the audio thread may wake a sleeping one.
#pragma once

#include <atomic>

namespace tovex {

/// Wakes the thread that does what others ask for.
class Bell {
public:
    void ring() noexcept;  // [audio]
    /// Sleeps until it has rung since the last wait. One thread only.
    void wait() noexcept;
    /// The same, but no longer than this. A ring is heard up to 50 ms late.
    void wait(int longestMs) noexcept;

private:
    std::atomic<int> rings{ 0 };
    int heard = 0;
};

/// For polling loops: the shortest sleep that the system offers, 0.05 to 1 ms, and never none.
void sleepBriefly() noexcept;

}  // namespace tovex
