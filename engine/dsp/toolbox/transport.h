// The position in the song. Converted from the host's position once per block, with a tempo that is safe to divide by.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace tovex {

struct TransportInfo {
    double bpm = 120.0;  // always within 5 .. 10000
    int numerator = 4, denominator = 4;
    double ppq = 0.0, ppqOfBarStart = 0.0;  // quarter notes from the start of the song
    double seconds = 0.0;
    std::int64_t samples = 0;
    /// The engine never runs below 44.1 kHz. In a slower host it takes the song to be this much faster than it is.
    double speedup = 1.0;
    double loopStartPpq = 0.0, loopEndPpq = 0.0;
    bool isPlaying = false, isRecording = false, isLooping = false;
    bool isFree = false;  // it plays on by itself while the song stands

    /// A bar is the numerator in quarter notes: 7/8 counts seven.
    double barSeconds() const noexcept { return std::clamp(numerator, 1, 64) * 60.0 / bpm; }
};

/// Hosts report 0, NaN or no tempo while they load or are stopped. The last valid one then applies.
class TempoMemory {
public:
    double usable(double reportedBpm) noexcept {
        if (std::isfinite(reportedBpm) && reportedBpm > 0.0) lastGood = std::clamp(reportedBpm, 5.0, 10000.0);
        return lastGood;
    }

private:
    double lastGood = 120.0;
};

}  // namespace tovex
