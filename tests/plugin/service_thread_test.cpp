#include "plugin/service_thread.h"

#include <gtest/gtest.h>

#include <chrono>

namespace tovex {
namespace {

TEST(ServiceThread, FinishesWhatItWasAskedForBeforeItCloses) {
    using namespace std::chrono_literals;
    std::atomic<int> asked{ 0 }, done{ 0 };
    {
        ServiceThread service([&] {
            const int order = asked;
            std::this_thread::sleep_for(20ms);
            done = order;
        });
        for (int order : { 1, 2 }) {  // the second arrives while the thread is busy with the first
            asked = order;
            service.wake();
            std::this_thread::sleep_for(5ms);
        }
    }
    EXPECT_EQ(done, 2);
}

}  // namespace
}  // namespace tovex
