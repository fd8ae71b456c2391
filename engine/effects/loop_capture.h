// Cuts short loops out of the sound that has just passed and replays them at a pitch of their own. A loop is two
// periods of the wanted frequency long, so any input turns into a tone.
#pragma once

#include "engine/dsp/output_offset.h"
#include "engine/effects/mixing.h"

#include <array>
#include <vector>

namespace tovex {

class LoopCapture {
public:
    /// A loop begins where the sound rises through zero, or just where it was asked for.
    enum class Start { risingEdge, anywhere };
    explicit LoopCapture(Start newStart = Start::risingEdge);

    /// Starts empty: loops of another rate would sound at another pitch.
    void set_Samplerate(double newSampleRate) noexcept;
    /// Adds a slice to the history that loops are cut from. Samples that aren't finite count as silence.
    void append(const float* left, const float* right, int n) noexcept;

    struct Playing {
        double frequencyHz = 0.0, leftRatio = 1.0, rightRatio = 1.0;
        int after = 0;            // samples of the newest slice that follow those to be played
        int triggerSample = -1;   // of those to be played: a new loop starts there. -1 = none
        float renewal = 0.0f;     // share of the loop that fresh sound replaces every 1.4 ms
        float fadeStep = 0.001f;  // of the crossfade to a new loop, per sample
        float evenness = 0.0f;    // 0 = each loop as loud as it was, 1 = all at full scale
    };
    /// Overwrites a slice with the loop.
    void process(float* left, float* right, int n, const Playing& playing) noexcept;

    /// `offset` counts from the start of the newest slice: the loop is the sound just before it, however the host
    /// divides the song into blocks. Weight 1 cuts a new loop, once the last one has faded in; less blends fresh sound
    /// into the current one.
    void FLUX_Trig(double frequencyHz, int offset, float weight) noexcept;

private:
    static constexpr int historyLength = 65536, shortestLoop = 32;
    static constexpr int searchSamples = 512, searchStep = 16;
    // A loop, its seam of an eighth and the search must fit between the newest and the oldest sample.
    static constexpr int longestLoop = (historyLength - searchSamples - maxSliceSamples) / 9 * 8;

    using StereoLine = std::array<std::vector<float>, 2>;
    struct Loop {
        StereoLine samples;
        int length = 0;     // 0 = nothing cut yet
        float gain = 1.0f;  // that brings it to full scale
    };
    struct Player {
        double position[2][2] = {};     // of each loop and side, in samples
        double turnsPerSample[2] = {};  // of each side; 0 = not playing yet
        float crossfade = 0.0f;         // 0 = the first loop alone, 1 = the second
        float evenness = -1.0f;         // -1 = not playing yet
    };

    void replay(Player& player, StereoCopy& output, int n, const Playing& playing) const noexcept;
    const float* recent(int side, int start, int count) noexcept;
    int risingEdgeBefore(int start) const noexcept;
    void findGain(Loop& loop) const noexcept;

    StereoLine history;              // a ring, and as much room after its end
    int writeIndex = 0, newest = 0;  // samples of the newest slice
    int samplesToRenewal = 0;
    StereoCopy leaving;  // what the loop would have played without its last renewal
    int leavingLeft = 0;
    std::array<Loop, 2> loops;
    int current = 0;
    Player player;
    kqv::dsp::OutputOffset outputOffset;  // what remains of periods that a loop has cut in half
    double sampleRate = 44100.0;
    Start startsAt;
};

/// The name under which the Ring/Amp Mod effect keeps its own.
using FLUX_for_ring = LoopCapture;

}  // namespace tovex
