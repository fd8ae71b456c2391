// A plate: two halves that feed each other in a loop, blurred by all-pass filters whose lengths never rest, and heard
// through fourteen pick-ups. The loop can transpose what runs round it, and keep it for ever.
#pragma once

#include "engine/dsp/delay_line.h"

#include <array>
#include <cmath>
#include <cstdint>

namespace kqv::dsp::spat {

/// What the plate's delays share. Blocks of at most 64 samples.
class PlateLine {
public:
    static constexpr int maxBlock = 64;

    /// Takes memory, and starts silent.
    void set_max_len(int max_len);
    void clear_buffers() noexcept;
    /// Adds what entered the line `delay` samples before the last block.
    void mixTap(float* dst, int nbr_spl, int delay, float level) const noexcept {
        ring.mix_block(dst, writePos - nbr_spl - delay, nbr_spl, level);
    }

protected:
    dly::DelayLineData ring;
    int writePos = 0;
};

/// A delay of whole samples.
class PlainDelay : public PlateLine {
public:
    void set_delay(int samples) noexcept { delay = samples; }
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    int delay = 0;
};

/// An all-pass filter around a delay in steps of 1/64 sample. The delay is longer than a block by two samples or more.
class DelayAllPass : public PlateLine {
public:
    void set_delay(double samples) noexcept { fixedDelay = static_cast<int>(std::lround(samples * 64.0)); }
    void set_coef(float newGain) noexcept { gain = newGain; }

    /// `dst` may be `src` in both.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;
    /// One delay per sample, in 1/64 samples.
    void process_block_var_dly(float* dst, const float* src, const int* dly_arr, int nbr_spl) noexcept;

private:
    void write(float* dst, const float* src, const float* delayed, int nbr_spl) noexcept;

    int fixedDelay = 0;
    float gain = 0.0f;
};

class ReverbDattorro {
public:
    ReverbDattorro() { set_sample_freq(44100.0); }

    /// Takes memory, and starts silent. The filters keep their corners.
    void set_sample_freq(double sample_freq);
    /// Silence, and every modulation at its start, so that the same music always sounds the same.
    void clear_buffers() noexcept;
    /// Empties the loop and lets the modulation run on.
    void flush_tank() noexcept;

    /// What is left after each half of the loop, 0 to 1.
    void set_decay(float gain) noexcept { decay = gain; }
    /// The tail goes round unchanged, and nothing new comes in.
    void set_freeze(bool isOn) noexcept;
    /// 1 is the plate's own size. The loop's lengths jump to it.
    void set_room_size(float size) noexcept;
    /// What one trip round the loop does to the pitch: at one of the four moving lines, or a quarter of it at each.
    void set_pitch_shift(float cents, bool isSpread) noexcept;
    /// Blur of the output and of the loop, 0 to 1.
    void set_input_diffusion(float amount) noexcept;
    void set_tank_diffusion(float amount) noexcept;
    /// What passes between two corners in Hz, for the output and for each half of the loop.
    void set_input_filter(float lowHz, float highHz) noexcept;
    void set_tank_filter(float lowHz, float highHz) noexcept;

    /// Outputs may be the inputs.
    void process_block(float* out_l, float* out_r, const float* in_l, const float* in_r, int nbr_spl) noexcept;

private:
    /// A state-variable filter's answer to two corners. As it stands it passes the signal.
    struct FilterSpec {
        float low = 0.0f, high = 0.0f;
        float bandFromHigh = 0.0f, bandFromBand = 0.0f, lowFromHigh = 0.0f;
        float direct = 1.0f, band = 0.0f;
    };
    struct BandFilter {
        FilterSpec spec;
        float bandState = 0.0f, lowState = 0.0f;
        void process_block(float* samples, int nbr_spl) noexcept;
    };
    /// Where a moving line reads.
    struct ModDlyState {
        double nominal = 0.0, centre = 0.0;  // samples
        int longest = 0;
        double phase = 0.0, phaseStep = 0.0;  // a ramp from -1 up to 1
        int position = 0;                     // in the current random glide
        double drift = 0.0, driftStep = 0.0;
    };
    struct MovingLine {
        DelayAllPass allPass;
        ModDlyState modulation;
    };
    struct Half {
        MovingLine first, second;
        PlainDelay firstDelay, secondDelay;
        double firstLength = 0.0, secondLength = 0.0;  // of the delays, at size 1
        BandFilter loopFilter;
        // Behind the pick-ups:
        std::array<DelayAllPass, 4> diffusers;
        BandFilter outputFilter;
        std::array<int, 7> taps{};
    };

    FilterSpec compute_filter_coef(float low, float high) const noexcept;
    void process_modulation_block(int* dly_arr, ModDlyState& state, int nbr_spl) noexcept;
    void processHalf(Half& half, float* samples, int nbr_spl, float loopGain) noexcept;
    void pickUp(float* out, const Half& own, const Half& other, int nbr_spl) const noexcept;
    void processPiece(float* out_l, float* out_r, const float* in_l, const float* in_r, int nbr_spl) noexcept;
    double nextRandom() noexcept;
    template <typename Action>
    void forEachMovingLine(Action action) noexcept;

    double sampleRate = 0.0;
    int longestPiece = 0;
    float decay = 0.5f, inputDiffusion = 1.0f, tankDiffusion = 1.0f, roomSize = 1.0f;
    double excursion = 0.0;  // of the ramps, in samples
    float pitchCents = 0.0f;
    bool isPitchSpread = true;

    bool isFrozen = false;
    double freezeLevel = 0.0, freezeCoef = 0.0;

    FilterSpec inputFilter, tankFilter;
    std::array<Half, 2> halves;
    std::array<float, 128> loop{};  // from the second half back to the first, 64 samples late
    int loopPos = 0;
    std::array<std::uint64_t, 2> randomState{};
};

}  // namespace kqv::dsp::spat
