#include "engine/dsp/waiting.h"

#ifdef __MINGW32__
#include <windows.h>
#endif

namespace tovex {

#ifdef __MINGW32__

// The standard library that comes with this compiler can miss the call that ends the sleep: the host would hang.
void sleepWhile(const std::atomic<int>& number, int old) noexcept {
    while (number.load(std::memory_order_acquire) == old)
        WaitOnAddress(const_cast<std::atomic<int>*>(&number), &old, sizeof old, INFINITE);
}

void wakeAll(std::atomic<int>& number) noexcept {
    WakeByAddressAll(&number);
}

#else

void sleepWhile(const std::atomic<int>& number, int old) noexcept {
    number.wait(old, std::memory_order_acquire);
}

void wakeAll(std::atomic<int>& number) noexcept {
    number.notify_all();
}

#endif

}  // namespace tovex
