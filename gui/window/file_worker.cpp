/*
 * One thread takes jobs from a queue that run fills, with the mutex guarding the queue.
 */
#include "gui/window/file_worker.h"

namespace tovex {

FileWorker::FileWorker() : thread([this] { work(); }) {}

FileWorker::~FileWorker() {
    {
        const std::lock_guard lock(mutex);
        // Set under the lock, or it could fall between the worker's check and its wait; the
        // wake-up would be lost and join would never return.
        closing = true;
    }
    changed.notify_one();
    thread.join();
}

void FileWorker::run(std::function<void()> job) {
    {
        const std::lock_guard lock(mutex);
        jobs.push_back(std::move(job));
    }
    changed.notify_one();
}

void FileWorker::reply(std::function<void()> onMessageThread) {
    juce::MessageManager::callAsync(std::move(onMessageThread));
}

void FileWorker::work() {
    for (;;) {
        std::function<void()> job;
        {
            std::unique_lock lock(mutex);
            changed.wait(lock, [this] { return closing || !jobs.empty(); });
            if (jobs.empty()) return;
            job = std::move(jobs.front());
            jobs.pop_front();
        }
        // Runs without the lock, so a slow job does not block run.
        job();
    }
}

}  // namespace tovex
