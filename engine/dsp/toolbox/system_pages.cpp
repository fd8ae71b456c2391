#include "engine/dsp/toolbox/system_pages.h"

#ifdef _WIN32
#include <windows.h>
#else
#include <sys/mman.h>
#endif

namespace tovex {

#ifdef _WIN32

SystemPages takePages(std::size_t samples) noexcept {
    const std::size_t bytes = samples * sizeof(float);
    void* const memory = VirtualAlloc(nullptr, bytes, MEM_RESERVE, PAGE_READWRITE);
    return SystemPages(static_cast<float*>(memory), ReturnPages{ bytes });
}

bool claimPages(float* begin, std::size_t samples) noexcept {
    return VirtualAlloc(begin, samples * sizeof(float), MEM_COMMIT, PAGE_READWRITE) != nullptr;
}

void ReturnPages::operator()(float* samples) const noexcept {
    VirtualFree(samples, 0, MEM_RELEASE);
}

#else

SystemPages takePages(std::size_t samples) noexcept {
    const std::size_t bytes = samples * sizeof(float);
    void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return {};
#ifdef MADV_NOHUGEPAGE
    // The audio thread is the first to write here. Clearing a huge page would hold it up for milliseconds.
    madvise(memory, bytes, MADV_NOHUGEPAGE);
#endif
    return SystemPages(static_cast<float*>(memory), ReturnPages{ bytes });
}

bool claimPages(float*, std::size_t) noexcept {
    return true;
}

void ReturnPages::operator()(float* samples) const noexcept {
    munmap(samples, bytes);
}

#endif

/// On a virtual machine, system calls that populate pages don't provide real memory until the first write. So this
/// writes zero over zero in one atomic step, and a recording made there at the same time loses nothing.
__attribute__((no_sanitize("thread"))) void backPages(float* begin, std::size_t samples) noexcept {
    constexpr std::size_t page = 1024;  // no system has smaller pages
    for (std::size_t i = 0; i < samples; i += page) {
        float expected = 0.0f, silence = 0.0f;
        __atomic_compare_exchange(begin + i, &expected, &silence, false, __ATOMIC_RELAXED, __ATOMIC_RELAXED);
    }
}

}  // namespace tovex
