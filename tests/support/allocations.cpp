/*
 * Counts each thread's calls for memory by replacing the C library's allocation functions with
 * ones that add to a counter and forward to glibc; without glibc, or with a sanitizer, nothing is
 * replaced.
 */
#include "tests/support/allocations.h"

#include <cerrno>
#include <cstddef>

namespace {
// Per thread, so that allocations of other threads don't disturb a measurement.
thread_local std::int64_t count = 0;
}

std::int64_t tovex::allocationsOfThisThread() noexcept {
    return count;
}

// Every allocator of the process, operator new and the framework's blocks included, ends in one of these.
#if defined(__GLIBC__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
extern "C" {
// The replacements forward to these, as calling malloc by its name would recurse.
void* __libc_malloc(std::size_t);
void* __libc_calloc(std::size_t, std::size_t);
void* __libc_realloc(void*, std::size_t);
void* __libc_memalign(std::size_t, std::size_t);

void* malloc(std::size_t size) {
    ++count;
    return __libc_malloc(size);
}
void* calloc(std::size_t items, std::size_t size) {
    ++count;
    return __libc_calloc(items, size);
}
void* realloc(void* block, std::size_t size) {
    ++count;
    return __libc_realloc(block, size);
}
void* aligned_alloc(std::size_t alignment, std::size_t size) {
    ++count;
    return __libc_memalign(alignment, size);
}
int posix_memalign(void** block, std::size_t alignment, std::size_t size) {
    ++count;
    *block = __libc_memalign(alignment, size);
    return *block != nullptr ? 0 : ENOMEM;
}
}
#endif
