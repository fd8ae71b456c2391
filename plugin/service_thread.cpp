#include "plugin/service_thread.h"

namespace tovex {

ServiceThread::ServiceThread(std::function<void()> work) : serve(std::move(work)), thread([this] { run(); }) {}

ServiceThread::~ServiceThread() {
    isClosing.store(true, std::memory_order_release);
    wake();
    thread.join();
}

void ServiceThread::wake() noexcept {
    calls.fetch_add(1, std::memory_order_release);
    calls.notify_one();
}

void ServiceThread::run() {
    for (std::uint32_t served = 0;;) {
        calls.wait(served, std::memory_order_acquire);
        served = calls.load(std::memory_order_acquire);
        serve();
        if (isClosing.load(std::memory_order_acquire)) return;
    }
}

}  // namespace tovex
