// Files of the window are read and written here, so that a slow disk never holds up the host.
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

/// Runs jobs one after the other, in the order in which they were asked for. Closing waits until all of them are done,
/// so that nothing is lost that a click has asked for; jobs that only read look at `isClosing` and stop.
class FileWorker {
public:
    FileWorker();
    ~FileWorker();

    void run(std::function<void()> job);  // [message]
    /// `answer` gets what `job` returns, on the message thread, unless the asker has gone by then: a component, or what
    /// else can be referred to weakly.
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
