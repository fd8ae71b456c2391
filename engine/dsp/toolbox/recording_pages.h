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
    ~RecordingPages();  // [not the audio thread] if it holds memory

    float* get() const noexcept { return samples; }
    /// The next sound will be written here: requests memory for the seconds that follow. [audio]
    void reach(std::size_t sample) noexcept;

private:
    friend class SparePages;
    struct Area;
    class Backer;
    RecordingPages(std::shared_ptr<Area> area, std::shared_ptr<Backer> backer) noexcept;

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
