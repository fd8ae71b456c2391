#include "engine/dsp/toolbox/waiting.h"

#include <chrono>
#include <thread>

#ifdef _WIN32
#include <windows.h>
#endif

namespace tovex {

void Bell::ring() noexcept {
    rings.fetch_add(1, std::memory_order_release);
#ifdef __MINGW32__
    WakeByAddressAll(&rings);
#else
    rings.notify_all();
#endif
}

void Bell::wait() noexcept {
#ifdef __MINGW32__
    // This compiler's standard library can miss the call that ends the sleep: the host would hang.
    while (rings.load(std::memory_order_acquire) == heard) WaitOnAddress(&rings, &heard, sizeof heard, INFINITE);
#else
    rings.wait(heard, std::memory_order_acquire);
#endif
    heard = rings.load(std::memory_order_acquire);
}

void Bell::wait(int longestMs) noexcept {
    constexpr int pauseMs = 50;
    for (int waited = 0; waited < longestMs && rings.load(std::memory_order_acquire) == heard; waited += pauseMs)
        std::this_thread::sleep_for(std::chrono::milliseconds(pauseMs));
    heard = rings.load(std::memory_order_acquire);
}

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
