// Reads and writes the window's files on a thread of its own, so that a slow disk never holds up the host.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <type_traits>

namespace tovex {

/// Runs jobs one after the other, in the order of the calls. Its destructor waits until all are done, so that nothing
/// that a click has asked for is lost; jobs that only read look at `isClosing` and stop.
class FileWorker {
public:
    FileWorker();
    ~FileWorker();

    void run(std::function<void()> job);  // [message]
    /// Calls `answer` on the message thread with what `job` returns, unless `asker` has been deleted by then. That is a
    /// component, or any other object with weak references.
    template <typename Asker, typename Job, typename Answer>
    void run(Asker& asker, Job job, Answer answer) {
        using Known = std::conditional_t<std::is_base_of_v<juce::Component, Asker>, juce::Component, Asker>;
        run([asker = juce::WeakReference<Known>(&asker), job = std::move(job), answer = std::move(answer)]() mutable {
            if constexpr (std::is_void_v<std::invoke_result_t<Job&>>) {
                job();
                reply([asker = std::move(asker), answer = std::move(answer)]() mutable {
                    if (asker != nullptr) answer();
                });
            } else {
                reply([asker = std::move(asker), answer = std::move(answer),
                       result = std::make_shared<std::invoke_result_t<Job&>>(job())]() mutable {
                    if (asker != nullptr) answer(std::move(*result));
                });
            }
        });
    }

    bool isClosing() const noexcept { return closing; }  // [any]

private:
    static void reply(std::function<void()> onMessageThread);
    void work();

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::function<void()>> jobs;
    std::atomic<bool> closing{ false };
    std::thread thread;  // last: it uses the others
};

}  // namespace tovex
