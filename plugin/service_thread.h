// Everything of an instance that takes time: files, archives, and the memory that the audio thread lets go of.
#pragma once

#include <atomic>
#include <functional>
#include <thread>

namespace tovex {

class ServiceThread {
public:
    /// `work` does all that is waiting, then returns.
    explicit ServiceThread(std::function<void()> work);
    ~ServiceThread();  // after the last work is done

    void wake() noexcept;  // [audio]

private:
    void run();

    std::function<void()> serve;
    std::atomic<int> calls{ 0 };
    std::atomic<bool> isClosing{ false };
    std::thread thread;  // last: it uses the others
};

}  // namespace tovex
