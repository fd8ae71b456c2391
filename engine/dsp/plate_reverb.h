// A plate: two halves that feed each other in a loop, blurred by all-pass filters whose lengths always move, and heard
// through fourteen pick-ups. The loop can transpose what circulates in it, and keep it for ever.
#pragma once

#include "engine/dsp/delay_line.h"
#include "engine/dsp/filters.h"

#include <array>
#include <cmath>
#include <cstdint>

namespace kqv::dsp::spat {

/// A value that moves evenly to its target while a block is processed, in one or several pieces.
class BlockGlide {
public:
    struct Ramp {
        float start, step;
        float at(int i) const noexcept { return start + step * static_cast<float>(i); }
    };

    void set(float newTarget) noexcept { target = newTarget; }
    void jump() noexcept { now = target; }
    /// The ramp for a piece of `nbr_spl` samples, when `left` samples of the block remain, including this piece.
    Ramp next(int nbr_spl, int left) noexcept {
        const Ramp ramp{ now, (target - now) / static_cast<float>(left) };
        now = nbr_spl == left ? target : ramp.at(nbr_spl);
        return ramp;
    }

private:
    float now = 0.0f, target = 0.0f;
};

/// What the plate's delays share. Blocks of at most 64 samples.
class PlateLine {
public:
    static constexpr int maxBlock = 64;

    /// Takes memory, and starts silent.
    void set_max_len(int max_len);
    /// Costs nothing, however long the line is: what was written before counts as silence from now on.
    void clear_buffers() noexcept { written = 0; }
    void write(const float* src, int nbr_spl) noexcept;
    /// Adds what entered the line `delay` samples before the last block.
    void mixTap(float* dst, int nbr_spl, int delay, float level) noexcept;

protected:
    /// To be called before `count` samples are read, the first of which lies `age` samples before the next one to be
    /// written. Zeroes those written before the last clear.
    void silenceOld(int age, int count) noexcept {
        if (age > written) zero(age, std::min(count, age - written));
    }

    dly::DelayLineData ring;
    int writePos = 0;

private:
    void zero(int age, int count) noexcept;

    int written = 0;  // samples since the last clear, at most the ring's length
};

/// A delay of whole samples.
class PlainDelay : public PlateLine {
public:
    void set_delay(int samples) noexcept { delay = samples; }
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;
    /// On the way from one delay to another: `weight` is the new one's share, a value for each sample.
    void process_block_fade(float* dst, const float* src, int oldDelay, const float* weight, int nbr_spl) noexcept;
    int get_delay() const noexcept { return delay; }

private:
    int delay = 0;
};

/// An all-pass filter around a delay in steps of 1/64 sample. The delay is longer than a block by two samples or more.
class DelayAllPass : public PlateLine {
public:
    void set_delay(double samples) noexcept { fixedDelay = static_cast<int>(std::lround(samples * 64.0)); }

    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, BlockGlide::Ramp gain, int nbr_spl) noexcept;
    /// The two steps of a block whose delay moves. The first reads, with one delay per sample in 1/64 samples; the
    /// second filters with what was read, be it from one place in the line or mixed from several.
    void read_var_dly(float* dst, const int* dly_arr, int nbr_spl) noexcept;
    void write_block(float* dst, const float* src, const float* delayed, BlockGlide::Ramp gain, int nbr_spl) noexcept;

private:
    int fixedDelay = 0;
};

class ReverbDattorro {
public:
    ReverbDattorro() {
        set_input_diffusion(1.0f);
        set_tank_diffusion(1.0f);
        set_sample_freq(44100.0);
    }

    // Settings may change at any time while the plate sounds: gains and corners glide through the next block, and the
    // loop fades from old lengths to new ones. In an empty plate they apply at once.

    /// Takes memory, and starts silent. The filters keep their corners.
    void set_sample_freq(double sample_freq);
    /// Silence, and every modulation at its start, so that the same music always sounds the same.
    void clear_buffers() noexcept;
    /// Fades the tail out within 5 ms, then empties the loop. The modulation runs on.
    void flush_tank() noexcept;

    /// What is left after each half of the loop, 0 to 1.
    void set_decay(float gain) noexcept { decay = gain; }
    /// The tail circulates unchanged, and nothing new enters.
    void set_freeze(bool isOn) noexcept;
    /// 1 is the plate's own size.
    void set_room_size(float size) noexcept { wanted.size = size; }
    /// What one trip round the loop does to the pitch: at one of the four moving lines, or a quarter of it at each.
    void set_pitch_shift(float cents, bool isSpread) noexcept {
        wanted.pitchCents = cents;
        wanted.isPitchSpread = isSpread;
    }
    /// Blur of the output and of the loop, 0 to 1.
    void set_input_diffusion(float amount) noexcept;
    void set_tank_diffusion(float amount) noexcept;
    /// What passes between two corners in Hz, for the output and for each half of the loop. Corners that have passed
    /// each other leave a gap instead of a band. Also filters a frozen tail.
    void set_input_filter(float lowHz, float highHz) noexcept;
    void set_tank_filter(float lowHz, float highHz) noexcept;

    /// Outputs may be the inputs.
    void process_block(float* out_l, float* out_r, const float* in_l, const float* in_r, int nbr_spl) noexcept;

private:
    /// Keeps inaudibly low frequencies out of the loop, where they would add up: nothing else removes them while the
    /// tail is frozen, and each shift downwards brings more.
    struct SubsonicFilter {
        float bandState = 0.0f, lowState = 0.0f;
        void process_block(float* samples, float tuning, int nbr_spl) noexcept;
    };
    /// What the lengths of the loop are computed from.
    struct Lengths {
        float size = 1.0f, pitchCents = 0.0f;
        bool isPitchSpread = true;
        bool operator==(const Lengths&) const = default;
    };
    /// Where a moving line reads: up or down a ramp, so that the pitch changes. Before the ramp ends, a second place
    /// takes over further back on it. How far back differs each time: jumps in step with the trips round the loop would
    /// repeat the same part of the sound again and again, which then grows without end.
    struct Ramp {
        double centre = 0.0, excursion = 0.0;  // samples
        double phase = 0.0, phaseStep = 0.0;   // from -1 up to 1
        std::uint32_t random = 0;

        /// Half of the ramp or more.
        double wayBack() const noexcept { return 2.0 - 0x1p-32 * random; }
        void jumpBack() noexcept {
            phase -= wayBack();
            random = random * 1664525u + 1013904223u;
        }
    };
    struct MovingLine {
        DelayAllPass allPass;
        double nominal = 0.0;  // samples, at size 1
        int longest = 0;
        Ramp ramp, oldRamp;
        int position = 0;  // in the current random glide
        double drift = 0.0, driftStep = 0.0;
    };
    struct TankDelay {
        PlainDelay line;
        double nominal = 0.0;
        int oldDelay = 0;
    };
    struct Half {
        MovingLine first, second;
        TankDelay firstDelay, secondDelay;
        SubsonicFilter subsonic;
        iir::BandLimits loopFilter;
        // After the pick-ups:
        std::array<DelayAllPass, 4> diffusers;
        std::array<int, 7> taps{};
    };
    /// What all parts of the loop share in one piece of a block.
    struct Piece {
        int length;
        BlockGlide::Ramp loopGain, filterShare, firstDiffusion, secondDiffusion;
        std::array<BlockGlide::Ramp, 2> outputDiffusion;
        const float* newShare;  // of the new lengths, a value for each sample; null while nothing fades
    };

    void tuneFilters() noexcept;
    void takeLengths() noexcept;
    void startLengthFade() noexcept;
    void emptyTank() noexcept;
    void readRamp(MovingLine& line, Ramp& ramp, const float* drift, float* dst, int nbr_spl) noexcept;
    void processMoving(MovingLine& line, float* samples, BlockGlide::Ramp gain, const Piece& piece) noexcept;
    static void processDelay(TankDelay& delay, float* samples, const Piece& piece) noexcept;
    void processHalf(Half& half, float* samples, const Piece& piece) noexcept;
    void pickUp(float* out, Half& own, Half& other, int nbr_spl) noexcept;
    void processPiece(float* out_l, float* out_r, const float* in_l, const float* in_r, int nbr_spl, int left) noexcept;
    double nextRandom() noexcept;
    template <typename Action>
    void forEachMovingLine(Action action) noexcept;

    double sampleRate = 0.0;
    int longestPiece = 0;
    float decay = 0.5f, subsonicTuning = 0.0f;
    BlockGlide loopGain, filterShare;  // follow decay and freeze
    BlockGlide firstDiffusion, secondDiffusion;
    std::array<BlockGlide, 2> outputDiffusion;
    std::array<float, 2> loopBand{}, outputBand{};  // Hz, as set

    Lengths wanted, current;
    int fadePosition = 0, fadeLength = 0;  // between two lengths; equal = no fade
    bool isEmpty = true;

    bool isFrozen = false, isLoopFiltered = true;
    double freezeLevel = 0.0, filterLevel = 1.0, freezeCoef = 0.0;
    bool isFlushing = false;
    float tailLevel = 1.0f, entryLevel = 1.0f;  // around a flush

    std::array<Half, 2> halves;
    iir::BandLimits outputFilter;
    std::array<float, 128> loop{};  // from the second half back to the first, 64 samples late
    dyn::LimiterRms loopLimiter;    // at full decay every trip adds to the ones before
    int loopPos = 0;
    std::array<std::uint64_t, 2> randomState{};
};

}  // namespace kqv::dsp::spat
