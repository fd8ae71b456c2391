// The engine's position in the song. It follows the host, or runs on by itself when the host is stopped or has no song.
#pragma once

#include "plugin/song_pace.h"

#include <optional>

namespace tovex {

class TransportFollower {
public:
    void prepare(double newSampleRate) noexcept { sampleRate = newSampleRate; }

    /// The position at the start of a block. `host` is what the host reports, if anything. `followsHost`: stop when the
    /// host stops. `offset` 0..1 shifts the shapes against the song by up to two beats; 0.5 = not at all. `hasPaused`:
    /// no block has arrived for a while. [audio]
    TransportInfo beginBlock(const std::optional<TransportInfo>& host, bool followsHost, float offset,
                             bool hasPaused = false) noexcept;
    /// The song has started, jumped or changed its tempo, or the offset has moved: everything that runs in time must
    /// find its place again.
    bool hasJumped() const noexcept { return jumped; }
    bool hasStarted() const noexcept { return started; }
    /// The first beat has come, after a count-in or after the blocks with which a mixer makes up for its delays.
    bool hasCountedIn() const noexcept { return countedIn; }
    void endBlock(int samples) noexcept;

private:
    TransportInfo withBeats(TransportInfo reported) noexcept;
    void compare(const TransportInfo& reported, bool hasHost, bool hasPaused) noexcept;
    void followPace(const TransportInfo& reported, bool countsAsBefore) noexcept;
    TransportInfo withOffset(float offset) noexcept;

    double sampleRate = 44100.0;
    TransportInfo position;      // without the offset, as the engine runs
    TransportInfo lastReported;  // with the beats that the host may have left out
    std::int64_t zeroSince = 0;  // the sample at which the host began to report beat 0
    std::int64_t played = 0;     // samples, whatever the song did
    SongPace pace;
    int lastStep = -1;
    bool jumped = false, started = false, countedIn = false, isResting = false, countsBeats = true;
};

/// `position`, moved on by `samples`.
TransportInfo advanced(TransportInfo position, int samples, double sampleRate) noexcept;

}  // namespace tovex
