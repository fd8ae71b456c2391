#include "engine/dsp/toolbox/waiting.h"

#ifdef _WIN32
#include <windows.h>
#else
#include <chrono>
#include <thread>
#endif

namespace tovex {

#ifdef __MINGW32__

// This compiler's standard library can miss the call that ends the sleep: the host would hang.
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

#ifdef _WIN32

// The plain sleep counts whole milliseconds: less than one is none at all, and one can last fifteen.
void sleepBriefly() noexcept {
    constexpr DWORD highResolution = 2;  // since Windows 10; older versions have no such timer
    const HANDLE timer = CreateWaitableTimerExW(nullptr, nullptr, highResolution, SYNCHRONIZE | TIMER_MODIFY_STATE);
    if (timer == nullptr) return Sleep(1);
    LARGE_INTEGER halfMillisecond;
    halfMillisecond.QuadPart = -5000;
    if (SetWaitableTimer(timer, &halfMillisecond, 0, nullptr, nullptr, FALSE))
        WaitForSingleObject(timer, INFINITE);
    else
        Sleep(1);
    CloseHandle(timer);
}

#else

void sleepBriefly() noexcept {
    std::this_thread::sleep_for(std::chrono::microseconds(50));
}

#endif

}  // namespace tovex
