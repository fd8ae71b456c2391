// Where the engine stands in the song. It follows the host, or runs on by itself
// when the host stands still or has no song.
#pragma once

#include "engine/dsp/toolbox/transport.h"

#include <optional>

namespace tovex {

class TransportFollower {
public:
    void prepare(double newSampleRate) noexcept { sampleRate = newSampleRate; }

    /// The position at the start of a block. `host` is what the host reports, if it does. `followsHost`: stand still
    /// when it does. `offset` 0..1 moves the shapes against the song by up to two beats; 0.5 = not at all. [audio]
    TransportInfo beginBlock(const std::optional<TransportInfo>& host, bool followsHost, float offset) noexcept;
    /// The song has started, jumped or changed its tempo, or the offset has moved:
    /// whatever runs in time must start anew.
    bool hasJumped() const noexcept { return jumped; }
    bool hasStarted() const noexcept { return started; }
    void endBlock(int samples) noexcept;

private:
    double sampleRate = 44100.0;
    TransportInfo position;      // without the offset, as the engine runs
    TransportInfo lastReported;  // as the host said it
    int lastStep = -1;
    bool jumped = false, started = false, isResting = false;
};

/// `position`, so many samples later.
TransportInfo advanced(TransportInfo position, int samples, double sampleRate) noexcept;

}  // namespace tovex
