// Counts calls for memory, so that a test can show that audio code makes none.
#pragma once

#include "engine/dsp/toolbox/slice_memory.h"

#include <cstdint>

namespace tovex {

/// How often this thread has asked for memory. Always 0 in builds with a sanitizer, which has its own allocator.
std::int64_t allocationsOfThisThread() noexcept;

/// How often `work` asked for memory.
template <typename Work>
std::int64_t allocationsIn(Work&& work) {
    const auto count = [] { return allocationsOfThisThread() + sliceMemoryTaken(); };
    const std::int64_t before = count();
    work();
    return count() - before;
}

}  // namespace tovex
