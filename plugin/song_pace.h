// The tempo at which the song really moves. In a tempo ramp some hosts report the tempo at its start until it ends, and
// only the position shows how fast the song is. The samples in these positions are those that have been played.
#pragma once

#include "engine/dsp/toolbox/transport.h"

#include <cstddef>

namespace tovex {

class SongPace {
public:
    double bpm() const noexcept { return pace; }
    /// The song starts, jumps, rests or reports a new tempo: that tempo counts until the positions say otherwise.
    void begin(const TransportInfo& reported) noexcept;
    /// The next position of a song that goes on. True when the shapes have left the beat and must find their place
    /// again.
    bool follow(const TransportInfo& reported, double sampleRate) noexcept;

private:
    double tickOf(const TransportInfo& reported, double secondsSinceLast) noexcept;

    double pace = 120.0;
    TransportInfo aligned;   // where the shapes last took their place from the song
    TransportInfo measured;  // start of the stretch over which the tempo is measured
    TransportInfo last;
    double lastSpeed = 0.0;   // beats per second, from the last two positions
    double unevenness = 0.0;  // of the steps between positions, in beats
    std::size_t grid = 0;     // the coarsest one on which all positions have been so far
};

}  // namespace tovex
