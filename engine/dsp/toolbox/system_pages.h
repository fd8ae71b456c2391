// Large memory straight from the system, for sound that may never be recorded.
#pragma once

#include <cstddef>
#include <memory>

namespace tovex {

struct ReturnPages {
    std::size_t bytes = 0;
    void operator()(float* samples) const noexcept;
};
/// Zeroed, and backed page by page only as it is first written: what is never used costs nothing. The heap would reuse
/// old memory, and would have to clear all of it.
using SystemPages = std::unique_ptr<float[], ReturnPages>;

/// Empty when there is no memory. No page may be touched before `claimPages` has returned true for it. [not the audio
/// thread]
SystemPages takePages(std::size_t samples) noexcept;

/// False when there is no memory for these pages. Their content is kept. Windows counts memory as used as soon as it
/// may be written, so a hundred plug-ins that record nothing would leave none for the host. [any thread]
[[nodiscard]] bool claimPages(float* begin, std::size_t samples) noexcept;

/// Has claimed pages backed before they are first written. Their content is kept. [not the audio thread]
void backPages(float* begin, std::size_t samples) noexcept;

}  // namespace tovex
