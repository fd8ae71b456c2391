/*
 * Lets four threads take and free memory of random sizes at once, and checks that no block changes
 * while it is in use. Each block is filled with a mark, which isWhole looks for again before the
 * block is freed. Every thread has its own seed and list, so they meet only in the allocator.
 */
#include "engine/dsp/toolbox/slice_memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <random>
#include <thread>

namespace tovex {
namespace {

struct Taken {
    void* memory;
    std::size_t bytes;
    unsigned char mark;
};

bool isWhole(const Taken& taken) {
    const auto* const begin = static_cast<const unsigned char*>(taken.memory);
    return std::all_of(begin, begin + taken.bytes, [&](unsigned char byte) { return byte == taken.mark; });
}

/// Takes and frees memory of random sizes. Whatever is in use must keep its content.
void use(unsigned seed) {
    std::mt19937 random(seed);
    std::vector<Taken> inUse;
    const auto free = [&](std::size_t place) {
        ASSERT_TRUE(isWhole(inUse[place])) << inUse[place].bytes << " bytes";
        // The size is kept with each block because freeMemory needs it along with the address.
        freeMemory(inUse[place].memory, inUse[place].bytes);
        inUse.erase(inUse.begin() + static_cast<std::ptrdiff_t>(place));
    };
    for (int i = 0; i < 20000; ++i) {
        // The limit is drawn anew each time, from 0 to 199, so the number in use keeps rising and
        // falling but never exceeds 200.
        if (inUse.size() > random() % 200) {
            free(random() % inUse.size());
            continue;
        }
        const std::size_t bytes = 1 + random() % (i % 10 == 0 ? 20000 : 2000);  // some are too large for slice memory
        void* const memory = random() % 4 == 0 ? takeHeapMemory(bytes) : takeSliceMemory(bytes);
        // Blocks from 64 bytes up must begin at a multiple of 64, smaller ones at a multiple of
        // 16.
        ASSERT_EQ(reinterpret_cast<std::uintptr_t>(memory) % (bytes < 64 ? 16 : 64), 0u) << bytes;
        inUse.push_back({ memory, bytes, static_cast<unsigned char>(random()) });
        std::memset(memory, inUse.back().mark, bytes);
    }
    while (!inUse.empty()) free(0);
}

}  // namespace

TEST(SliceMemory, KeepsWhatSeveralThreadsPutThere) {
    std::vector<std::thread> threads;
    for (unsigned seed = 1; seed <= 4; ++seed) threads.emplace_back(use, seed);
    for (auto& thread : threads) thread.join();
}

}  // namespace tovex
