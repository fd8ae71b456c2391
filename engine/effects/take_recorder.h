// Records up to a minute of sound, aligned to the bar in which it began, and writes each finished take to a file of its
// own.
#pragma once

#include "engine/dsp/toolbox/recording_pages.h"
#include "engine/dsp/toolbox/spsc_ring.h"
#include "engine/effects/effect_object.h"

#include <juce_core/juce_core.h>

#include <atomic>

namespace tovex {

/// One recording.
struct Take {
    Take() = default;
    explicit Take(double newSampleRate) noexcept;

    RecordingPages left, right;
    std::int64_t capacity = 0;  // samples, 0 when there was no memory
    double sampleRate = 0.0;
    std::int64_t length = 0;  // samples from the start of the bar
    std::int64_t bar = 0;     // the first of the song is 0
};

/// Writes takes on a thread of its own, in their order. Before it begins it makes an empty one ready, so that the next
/// recording can start at once, however slow the disk is.
class WR_Export_Class : private juce::Thread {
public:
    WR_Export_Class();
    ~WR_Export_Class() override;  // waits until every take is on the disk

    void setSampleRate(double rate) noexcept { sampleRate.store(rate, std::memory_order_relaxed); }
    /// False while too many wait for the disk; the caller keeps the take then. [audio]
    bool write(Take& take) noexcept;
    /// False while there is none. It may still be one for the last sample rate. [audio]
    bool takeSpare(Take& take) noexcept { return spares.pop(take); }
    /// The next recording will need memory. [audio]
    void makeSpare() noexcept;

private:
    void run() override;
    void refill() noexcept;

    SpscRing<Take, 8> finished;
    SpscRing<Take, 1> spares;
    std::atomic<double> sampleRate{ 0.0 };
    std::atomic<int> calls{ 0 };
    std::atomic<bool> isClosing{ false };
};

class TakeRecorder {
public:
    ~TakeRecorder();  // a recording that still runs is kept
    /// Takes the memory for this rate. A recording at another rate ends here and is kept. Never on the audio thread.
    void prepare(double newSampleRate);

    /// Sends a finished take to its file. [audio]
    void deliver() noexcept;
    /// Records while the gate is open; nothing more while the recorder isn't armed. [audio]
    void record(const SliceAudio& audio, ParamPair gain, bool isArmed, bool isGateOpen) noexcept;

private:
    void start(const TransportInfo& info) noexcept;
    bool hasMemory() noexcept;
    void keep() noexcept;

    WR_Export_Class exporter;
    Take take;
    double sampleRate = 0.0;
    bool isCapturing = false, isFinished = false;
};

}  // namespace tovex
