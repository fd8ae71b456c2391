// Does everything in an instance that takes time: files, archives, and freeing the audio thread's memory.
#pragma once

#include "engine/dsp/toolbox/waiting.h"

#include <atomic>
#include <functional>
#include <thread>

namespace tovex {

class ServiceThread {
public:
    /// `work` does everything that is pending, then returns.
    explicit ServiceThread(std::function<void()> work);
    ~ServiceThread();  // finishes the pending work first

    void wake() noexcept { bell.ring(); }  // [audio]

private:
    void run();

    std::function<void()> serve;
    Bell bell;
    std::atomic<bool> isClosing{ false };
    std::thread thread;  // last: it uses the others
};

}  // namespace tovex
