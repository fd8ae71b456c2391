// Records up to a minute of sound, aligned to the bar in which it began, and writes each finished take to a file of its
// own.
#pragma once

#include "engine/dsp/toolbox/recording_pages.h"
#include "engine/dsp/toolbox/spsc_ring.h"
#include "engine/dsp/toolbox/waiting.h"
#include "engine/effects/effect_object.h"

#include <juce_core/juce_core.h>

#include <array>
#include <atomic>
#include <vector>

namespace tovex {

/// One recording.
struct Take {
    RecordingPages left, right;
    RecordingPages usedUp[2];                 // tapes that ended before it, to be freed with it
    double sampleRate = 0.0, fileRate = 0.0;  // a host may be slower than the engine
    std::int64_t bar = 0;                     // in which it began; the first of the song is 0
    std::int64_t silence = 0;                 // samples from the start of that bar
    std::int64_t length = 0;                  // samples of sound
    bool isInSong = false;                    // and so in time with its bars
    juce::String name;                        // of its file, from the first time it is written
};

/// Writes takes on a thread of its own. A take that can't be written stays in memory and is tried again.
class WR_Export_Class : private juce::Thread {
public:
    WR_Export_Class();
    ~WR_Export_Class() override;  // tries every take that is still waiting once more

    /// False while too many wait; the caller keeps the take then. [audio]
    bool write(Take& take) noexcept;
    /// The same, and what doesn't fit is written here. [not the audio thread]
    void writeNow(Take& take) noexcept;
    /// Tells the player that there is no memory for a recording. [audio]
    void tellMissed() noexcept;

private:
    enum class Chance { first, again, last };

    void run() override;
    void saveAll(bool isClosing) noexcept;
    static bool save(Take& take, Chance chance) noexcept;

    static constexpr int mostTakes = 64;
    SpscRing<Take, mostTakes> finished;
    std::vector<Take> unsaved;  // [thread]
    Bell bell;
    std::atomic<bool> isClosing{ false }, mustTellMissed{ false };
};

class TakeRecorder {
public:
    ~TakeRecorder();  // a recording that still runs is kept
    /// Allocates the memory for this rate. A recording at another rate ends here and is kept. Never on the audio
    /// thread.
    void prepare(double newSampleRate);

    /// The next sound doesn't continue the last one: another preset was loaded, or the song starts or stops. [audio]
    void cut() noexcept { isCut = true; }
    /// Sends a finished take to its file. [audio]
    void deliver() noexcept;
    /// Records while the gate is open; nothing more while the recorder isn't armed. [audio]
    void record(const SliceAudio& audio, ParamPair gain, bool isArmed, bool isGateOpen) noexcept;

private:
    void followBar(const TransportInfo& info, int samples) noexcept;
    void start() noexcept;
    void joinSong() noexcept;
    bool hasMemory() noexcept;
    void append(const float* sound, ParamPair gain, int count, RecordingPages& side, float& step) noexcept;
    void fadeOut() noexcept;
    void keep() noexcept;

    /// Takes follow each other on one tape, so that the next one never waits for memory. A new tape is needed only when
    /// less than a whole take is left.
    struct Tape {
        SparePages spare;
        RecordingPages rest;
    };

    struct Bar {
        std::int64_t number = 0;
        double startSeconds = 0.0, secondsInto = 0.0, beatsInto = 0.0, length = 0.0;
        double nextSeconds = -1.0;  // where the song should be at the next slice
        double speedup = 1.0;       // as in TransportInfo
    };

    bool isCapturing = false, isFinished = false, isCut = false;
    Bar bar;
    float leftStep = 0.0f, rightStep = 0.0f;  // what is left of the last cut
    std::int64_t missedSamples = 0;           // for which the gate has been open without memory
    double sampleRate = 0.0;
    Take take;
    std::array<Tape, 2> tapes;  // left and right
    WR_Export_Class exporter;
};

}  // namespace tovex
