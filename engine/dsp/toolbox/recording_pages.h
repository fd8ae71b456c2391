// Memory for sound that comes in for minutes. The first write to each of its pages waits until the system has found
// one, on a busy or virtual machine for a millisecond. So a thread of the process lets it find those that come next,
// ahead of the audio thread.
#pragma once

#include "engine/dsp/toolbox/system_pages.h"

#include <memory>

namespace tovex {

class RecordingPages {
public:
    RecordingPages() noexcept;  // no memory
    /// Zeroed, and empty when there is no memory. [not the audio thread]
    explicit RecordingPages(std::size_t samples) noexcept;
    RecordingPages(RecordingPages&&) noexcept;
    RecordingPages& operator=(RecordingPages&&) noexcept;
    ~RecordingPages();

    float* get() const noexcept { return samples; }
    /// The next sound goes here: memory for the following seconds is on its way. [audio]
    void reach(std::size_t sample) noexcept;

private:
    struct Area;
    std::unique_ptr<Area> area;
    float* samples = nullptr;
};

}  // namespace tovex
