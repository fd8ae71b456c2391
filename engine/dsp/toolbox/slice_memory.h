// Memory for what every slice of sound reads.
//
// A project can hold hundreds of instances. Each finds the processor's cache filled by the others, and then pays for
// every page of memory that it touches, however little it reads there. On the heap, the few objects that an instance
// always reads lie scattered among thousands that it hardly ever needs. Here they lie side by side.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace tovex {

/// Aligned to a cache line, or to 16 bytes if smaller than one. Throws std::bad_alloc when there is none.
/// [not the audio thread]
void* takeSliceMemory(std::size_t bytes);
/// The same from the heap.
void* takeHeapMemory(std::size_t bytes);
/// Frees memory of both kinds. `bytes` as it was taken. [not the audio thread]
void freeMemory(void* memory, std::size_t bytes) noexcept;
/// How often this thread has taken slice memory, for tests of audio code.
std::int64_t sliceMemoryTaken() noexcept;

/// Base of a class whose objects are all read in every slice.
struct InSliceMemory {
    static void* operator new(std::size_t bytes) { return takeSliceMemory(bytes); }
    static void operator delete(void* memory, std::size_t bytes) noexcept { freeMemory(memory, bytes); }
};

/// Base of a class of which only some objects are. Those are made with `new (everySlice) T`.
struct SometimesInSliceMemory {
    enum Use { everySlice };
    static void* operator new(std::size_t bytes) { return takeHeapMemory(bytes); }
    static void* operator new(std::size_t bytes, Use) { return takeSliceMemory(bytes); }
    static void operator delete(void* memory, std::size_t bytes) noexcept { freeMemory(memory, bytes); }
};

template <class T>
struct SliceAllocator {
    using value_type = T;

    SliceAllocator() = default;
    template <class Other>
    SliceAllocator(const SliceAllocator<Other>&) noexcept {}

    T* allocate(std::size_t count) { return static_cast<T*>(takeSliceMemory(count * sizeof(T))); }
    void deallocate(T* items, std::size_t count) noexcept { freeMemory(items, count * sizeof(T)); }
    bool operator==(const SliceAllocator&) const = default;
};

template <class T>
using SliceVector = std::vector<T, SliceAllocator<T>>;

/// A long ring has left the cache by the time its next samples are written. This fetches their place while the rest of
/// the slice is computed. [audio]
inline void fetchForWriting(const float* place, const float* end) noexcept {
    constexpr std::ptrdiff_t cacheLine = 16, slice = 64;  // samples
    for (std::ptrdiff_t i = 0; i <= slice && i < end - place; i += cacheLine) __builtin_prefetch(place + i, 1);
}

}  // namespace tovex
