/*
 * Checks that memory for recordings is provided a portion ahead of the place being written, and
 * that spare memory is ready again for take after take. backedBytes asks the system which pages
 * are present, so the tests see real memory and not just reserved addresses. The memory may arrive
 * only after a call has returned, so both tests ask repeatedly, up to a time limit.
 */
#ifdef __linux__
#include "engine/dsp/toolbox/recording_pages.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

namespace tovex {
namespace {

/// How many bytes of this memory the system has backed.
std::size_t backedBytes(float* begin, std::size_t samples) {
    const auto page = static_cast<std::size_t>(getpagesize());
    // mincore fills in one byte per page, and its lowest bit tells whether the page is present.
    // The start must lie on a page boundary.
    std::vector<unsigned char> isThere(samples * sizeof(float) / page);
    EXPECT_EQ(mincore(begin, samples * sizeof(float), isThere.data()), 0);
    return page * static_cast<std::size_t>(std::ranges::count_if(isThere, [](auto flags) { return (flags & 1) != 0; }));
}

TEST(RecordingPages, HaveTheirMemoryAheadOfTheSoundButNotAllOfIt) {
    // The whole is 2^22 floats, or 16 MiB, and the portion ahead is 256 KiB, or 65536 floats.
    constexpr std::size_t samples = std::size_t{ 1 } << 22, aheadBytes = std::size_t{ 1 } << 18;
    RecordingPages pages(samples);
    EXPECT_EQ(backedBytes(pages.get(), samples), 0u);
    for (const std::size_t place : { std::size_t{ 0 }, samples / 2 }) {
        EXPECT_TRUE(pages.reach(place));
        std::fill_n(pages.get() + place, 64, 1.0f);  // while the memory is being provided
        for (int i = 0; i < 1000 && backedBytes(pages.get() + place, aheadBytes / sizeof(float)) < aheadBytes; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_EQ(backedBytes(pages.get() + place, aheadBytes / sizeof(float)), aheadBytes);
        // Counts one sample more than was written: all 64 must have survived the arrival of the
        // memory, and the one behind them must be untouched.
        EXPECT_EQ(std::count(pages.get() + place, pages.get() + place + 65, 1.0f), 64);
        if (place == 0) {
            // Only checked at the first place, because the second adds a portion of its own.
            EXPECT_EQ(backedBytes(pages.get(), samples), aheadBytes);
        }
    }
    // Less than a full portion is left here, so reach has to stop at the end.
    EXPECT_TRUE(pages.reach(samples - 64));
    EXPECT_FALSE(pages.reach(samples)) << "there is nothing beyond the end";
}

// Forty recorders end a take and begin the next one: the memory that they need is ready, and what they release is
// reused.
TEST(SparePages, AreReadyAgainAndAgain) {
    constexpr std::size_t samples = std::size_t{ 1 } << 20;
    std::vector<SparePages> spares;
    for (int i = 0; i < 40; ++i) spares.emplace_back(samples);
    for (int take = 0; take < 20; ++take)
        for (SparePages& spare : spares) {
            RecordingPages pages;
            // take() gives empty pages while none are ready, so each recorder waits up to about
            // two seconds.
            for (int i = 0; i < 2000 && pages.get() == nullptr; ++i) {
                pages = spare.take();
                if (pages.get() == nullptr) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
            ASSERT_NE(pages.get(), nullptr);
            ASSERT_TRUE(pages.reach(0));
            std::fill_n(pages.get(), 5000, 1.0f);
        }
}

}  // namespace
}  // namespace tovex
#endif
