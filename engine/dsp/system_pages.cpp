/*
 * Takes memory for samples directly from the operating system, with one implementation for Windows
 * and one for POSIX systems. takePages hands out zeroed pages together with the ReturnPages that
 * gives them back, or an empty SystemPages on failure. backPages can then have physical memory put
 * behind a range before it is used, without changing its contents.
 */
#include "engine/dsp/system_pages.h"

#include <algorithm>
#include <cstdint>

#ifdef _WIN32
#include <windows.h>
#else
#include <sys/mman.h>
#include <unistd.h>
#endif

namespace tovex {
namespace {

/// Whatever is locked in memory must be there first. Systems allow little of it at a time.
[[maybe_unused]] void lockOneByOne(float* begin, std::size_t samples, void (*lockAndUnlock)(void*, std::size_t)) {
    // 64 KiB at a time: 40000 samples become two pieces of 16384 and one of 7232.
    constexpr std::size_t most = 16384;
    for (std::size_t done = 0; done < samples; done += most)
        lockAndUnlock(begin + done, std::min(most, samples - done) * sizeof(float));
}

}  // namespace

#ifdef _WIN32

SystemPages takePages(std::size_t samples) noexcept {
    const std::size_t bytes = samples * sizeof(float);
    void* const memory = VirtualAlloc(nullptr, bytes, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE);
    return SystemPages(static_cast<float*>(memory), ReturnPages{ bytes });
}

void ReturnPages::operator()(float* samples) const noexcept {
    // MEM_RELEASE demands a size of 0 and the very address that VirtualAlloc returned.
    VirtualFree(samples, 0, MEM_RELEASE);
}

void backPages(float* begin, std::size_t samples) noexcept {
    lockOneByOne(begin, samples, [](void* memory, std::size_t bytes) {
        // The pages needn't stay locked, only be brought in. Where the lock is refused, they come
        // at the first access instead.
        if (VirtualLock(memory, bytes)) VirtualUnlock(memory, bytes);
    });
}

#else

SystemPages takePages(std::size_t samples) noexcept {
    const std::size_t bytes = samples * sizeof(float);
    void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    // mmap reports failure with MAP_FAILED, which isn't null and would otherwise pass for memory.
    if (memory == MAP_FAILED) return {};
#ifdef MADV_NOHUGEPAGE
    // The audio thread is the first to write here. Clearing a huge page would hold it up for milliseconds.
    madvise(memory, bytes, MADV_NOHUGEPAGE);
#endif
    return SystemPages(static_cast<float*>(memory), ReturnPages{ bytes });
}

void ReturnPages::operator()(float* samples) const noexcept {
    munmap(samples, bytes);
}

void backPages(float* begin, std::size_t samples) noexcept {
#ifdef MADV_POPULATE_WRITE
    // madvise wants an address at the start of a page. If `begin` lies 100 bytes into one, the
    // call starts 25 samples earlier and covers 100 bytes more.
    const auto place = reinterpret_cast<std::uintptr_t>(begin), page = static_cast<std::uintptr_t>(getpagesize());
    madvise(begin - place % page / sizeof(float), samples * sizeof(float) + place % page, MADV_POPULATE_WRITE);
#else
    lockOneByOne(begin, samples, [](void* memory, std::size_t bytes) {
        if (mlock(memory, bytes) == 0) munlock(memory, bytes);
    });
#endif
}

#endif

}  // namespace tovex
