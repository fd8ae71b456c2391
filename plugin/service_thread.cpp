#include "plugin/service_thread.h"

namespace tovex {

ServiceThread::ServiceThread(std::function<void()> work) : serve(std::move(work)), thread([this] { run(); }) {}

ServiceThread::~ServiceThread() {
    isClosing.store(true, std::memory_order_release);
    wake();
    thread.join();
}

void ServiceThread::run() {
    for (;;) {
        // Read before the work, so that a request made during this round, perhaps to save a preset, gets another one.
        const bool isLastRound = isClosing.load(std::memory_order_acquire);
        serve();
        if (isLastRound) return;
        bell.wait();
    }
}

}  // namespace tovex
