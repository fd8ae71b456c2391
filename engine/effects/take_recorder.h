// Records up to a minute of sound, aligned to the bar in which it began, and writes each finished take to a file of its
// own.
#pragma once

#include "engine/effects/effect_object.h"

#include <juce_core/juce_core.h>

#include <atomic>
#include <cstddef>
#include <memory>

namespace tovex {

/// Memory straight from the system: zeroed, and page by page only as it is first written, so that a recorder that is
/// never used costs nothing. The heap would hand out used memory again, and would have to clear all of it.
struct ReturnPages {
    std::size_t bytes = 0;
    void operator()(float* samples) const noexcept;
};
using SystemPages = std::unique_ptr<float[], ReturnPages>;

/// One recording.
struct Take {
    Take() = default;
    explicit Take(double newSampleRate);

    SystemPages left, right;
    std::int64_t capacity = 0;  // samples, 0 when there was no memory
    double sampleRate = 0.0;
    std::int64_t length = 0;  // samples from the start of the bar
    std::int64_t bar = 0;     // the first of the song is 0
};

/// Writes takes on a thread of its own. The thread waits for a take, and gives back an empty one.
class WR_Export_Class : private juce::Thread {
public:
    WR_Export_Class();
    ~WR_Export_Class() override;  // waits until a take that is being written is safe

    bool isIdle() const noexcept { return state.load(std::memory_order_acquire) == idle; }  // [audio]
    void write() noexcept;                                                                  // [audio] only while idle
    void waitUntilIdle() const noexcept;

    // These belong to the caller while the thread is idle, and to the thread while it writes.
    Take take;
    double nextSampleRate = 0.0;  // of the empty take that comes back

private:
    void run() override;

    enum State { idle, writing, closing, closed };
    void moveTo(State next) noexcept;
    std::atomic<int> state{ idle };
};

class TakeRecorder {
public:
    ~TakeRecorder();
    /// Takes the memory for this rate. A recording at another rate ends here and is kept. Never on the audio thread.
    void prepare(double sampleRate);

    /// Sends a finished take to its file as soon as the last one is written. [audio]
    void deliver() noexcept;
    /// Records while the gate is open; nothing more while the recorder isn't armed. [audio]
    void record(const SliceAudio& audio, ParamPair gain, bool isArmed, bool isGateOpen) noexcept;

private:
    void start(const TransportInfo& info) noexcept;

    WR_Export_Class exporter;
    bool isCapturing = false, isFinished = false;
};

}  // namespace tovex
