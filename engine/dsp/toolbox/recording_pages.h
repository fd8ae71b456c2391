// Memory for minutes of incoming sound. The first write to each of its pages waits until the system has provided one,
// on a busy or virtual machine for a millisecond. So a background thread has the next pages provided ahead of the audio
// thread. Creating, taking and freeing such memory never waits for that thread.
#pragma once

#include "engine/dsp/toolbox/system_pages.h"

#include <memory>

namespace tovex {

class RecordingPages {
public:
    RecordingPages() noexcept;  // no memory
    /// Its content is undefined, perhaps an earlier recording. Empty when there is no memory. [not the audio thread]
    explicit RecordingPages(std::size_t samples) noexcept;
    RecordingPages(RecordingPages&&) noexcept;
    RecordingPages& operator=(RecordingPages&&) noexcept;
    ~RecordingPages();  // [not the audio thread] if no other uses the memory that it holds

    float* get() const noexcept { return samples; }
    std::size_t size() const noexcept;
    /// The same memory without its first samples, for the recording that follows. Frees nothing while others use it.
    /// [audio]
    RecordingPages from(std::size_t sample) const noexcept;
    /// Call before each write: the next `reachedSamples` from here on can be written then. Also requests memory for the
    /// second that follows. False when there is none, or at the end. [audio]
    [[nodiscard]] bool reach(std::size_t sample) noexcept;
    static constexpr std::size_t reachedSamples = 1024;

private:
    friend class SparePages;
    struct Area;
    class Backer;
    RecordingPages(std::shared_ptr<Area> area, std::shared_ptr<Backer> backer, std::size_t first = 0) noexcept;

    std::shared_ptr<Area> area;
    std::shared_ptr<Backer> backer;
    float* samples = nullptr;
};

/// Memory for the next recording, ready before it begins. The thread replaces it as soon as it is taken.
class SparePages {
public:
    SparePages() noexcept;                              // never has any
    explicit SparePages(std::size_t samples) noexcept;  // [not the audio thread]
    SparePages(SparePages&&) noexcept;
    SparePages& operator=(SparePages&&) noexcept;
    ~SparePages();  // [not the audio thread]

    /// Empty until the next one is ready, or while there is no memory. [audio]
    RecordingPages take() noexcept;

private:
    friend class RecordingPages;
    struct Shelf;
    std::shared_ptr<Shelf> shelf;
    std::shared_ptr<RecordingPages::Backer> backer;
};

}  // namespace tovex
