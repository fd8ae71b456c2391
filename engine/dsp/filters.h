// Recursive filters that take ready coefficients; design.h makes them.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

#include "engine/dsp/design.h"
#include "engine/dsp/glide.h"
#include "engine/dsp/simd.h"

namespace kqv::dsp {
namespace iir {

/// One section of second order. It passes the signal until it gets coefficients.
class Biquad {
public:
    /// Keeps the memory, so that a filter can be retuned while it sounds.
    void set_coefs(const BiquadCoefs& c) noexcept { coefs = c; }
    void clear_buffers() noexcept { memory = {}; }

    float process_sample(float x) noexcept {
        const float y =
            coefs.b0 * x + coefs.b1 * memory.x1 + coefs.b2 * memory.x2 - coefs.a2 * memory.y2 - coefs.a1 * memory.y1;
        memory = { x, memory.x1, y, memory.y1 };
        return y;
    }
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    struct Memory {
        float x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    };
    BiquadCoefs coefs;
    Memory memory;
};

/// One section of first order. It passes the signal until it gets coefficients.
class OnePole {
public:
    void set_coefs(const OnePoleCoefs& c) noexcept { coefs = c; }
    void clear_buffers() noexcept { x1 = y1 = 0.0f; }

    float process_sample(float x) noexcept {
        y1 = coefs.b0 * x + coefs.b1 * x1 - coefs.a1 * y1;
        x1 = x;
        return y1;
    }

private:
    OnePoleCoefs coefs;
    float x1 = 0.0f, y1 = 0.0f;
};

/// Four biquads side by side: all in series, or two in series for each of two channels.
class Biquad4Simd {
public:
    void set_coefs(int lane, const BiquadCoefs& coefs) noexcept;
    void clear_buffers() noexcept { memory = {}; }

    /// Lane 0 is first, and each lane feeds the next. `dst` may be `src`.
    void process_block_serial_immediate(float* dst, const float* src, int nbr_spl) noexcept;
    /// Frames of two channels: one passes lanes 0 and 2, the other lanes 1 and 3. The output is one frame late.
    void process_block_2x2_latency(float* dst, const float* src, int nbr_frames) noexcept;

private:
    using Memory = std::array<Float4, 4>;  // last output, the one before, last input, the one before
    struct Lanes {
        Float4 b0{ 1.0f }, b1, b2, a1, a2;
        Memory next(const Memory& last, Float4 input) const noexcept;
    };
    Lanes coefs;
    Memory memory;
};

/// The values that a filter's loop reads, on their way from one tuning to the next.
template <std::size_t count>
class MovingTuning {
public:
    using Values = std::array<Float4, count>;

    /// A filter that runs at four times the host's rate needs four times the length.
    explicit MovingTuning(int glideLength = 64, const Values& initial = {}) noexcept
        : target(initial), reached(initial), clock(glideLength) {}

    /// The following samples glide there. Lanes may differ.
    void set(const std::array<double, count>& next, int firstLane = 0, int lastLane = 3) noexcept {
        const Values last = target;
        for (std::size_t i = 0; i < count; ++i)
            target[i] = mergeLanes(firstLane, lastLane, Float4(static_cast<float>(next[i])), target[i]);
        if (std::memcmp(&last, &target, sizeof target) != 0) clock.start();
    }
    /// The glide that `set` started takes this long instead.
    void takeTime(int samples) noexcept { clock.start(samples); }
    /// After a steady `begin`: one of the values rises from 0.
    void rise(std::size_t value, int samples) noexcept {
        reached[value] = Float4();
        clock.start(samples);
    }
    /// The values of a block, for a loop that keeps them in registers.
    struct Way {
        Values now{}, step{};
        const Values& next() noexcept {
            for (std::size_t i = 0; i < count; ++i) now[i] = now[i] + step[i];
            return now;
        }
    };
    /// Called before each block of exactly `length` samples. A steady block is tuned from its first sample.
    Way over(int length, bool isSteady) noexcept {
        if (isSteady) clock.stop();
        Way way{ clock.isRunning() ? reached : target };
        reached = target;
        if (!clock.isRunning()) return way;
        const Float4 share(clock.shareOf(length)), samples(static_cast<float>(length));
        for (std::size_t i = 0; i < count; ++i) {
            way.step[i] = (target[i] - way.now[i]) * share;
            if (clock.isRunning()) reached[i] = way.now[i] + way.step[i] * samples;
        }
        return way;
    }
    /// The same for a loop that calls `next` here.
    void begin(int length, bool isSteady) noexcept {
        isMoving = !isSteady && clock.isRunning();
        current = over(length, isSteady);
    }
    const Values& present() const noexcept { return current.now; }
    const Values& next() noexcept { return isMoving ? current.next() : current.now; }

private:
    Values target, reached;  // `reached` is where the block ends
    GlideClock clock;
    bool isMoving = false;
    Way current;
};

/// A filter of second order for up to four signals side by side, mostly left and right. In this form the lowest corners
/// don't drown in rounding, at any rate, and the tuning may move while the filter sounds. Until it is tuned it passes
/// the signal.
class StateVariable {
public:
    /// A filter that runs at four times the host's rate needs four times the length.
    explicit StateVariable(int glideLength = 64) noexcept : tuning(glideLength, passing()) {}

    /// The following samples glide there. k comes from prewarp(). Lanes may differ.
    void tune(const AnalogueFilter& s, double k, int firstLane = 0, int lastLane = 3) noexcept;
    /// In place of `tune` after a clear: starts at one frequency and glides to the other within this many samples.
    void tuneFrom(double firstK, double k, const AnalogueFilter& s, int samples) noexcept {
        tune(s, firstK);
        begin(1, true);
        tune(s, k);
        tuning.takeTime(samples);
    }
    /// In place of the first steady `begin` after a clear, when a sound is there already. What sets in at once strikes
    /// a low corner, so the sound enters the filter's memory within so many samples. What passes beside that isn't
    /// faded.
    void enter(int samples) noexcept {
        begin(1, true);
        tuning.rise(3, samples);
    }
    void clear_buffers() noexcept { band = low = {}; }

    /// Called before each block of exactly `length` samples. A steady block is tuned from its first sample.
    void begin(int length, bool isSteady) noexcept { tuning.begin(length, isSteady); }
    Float4 process_sample(Float4 x) noexcept { return step(x, tuning.next()); }
    /// Left and right, in lanes 0 and 1 of each sample, pass the filter in these lanes and then the one in lanes 2 and
    /// 3, which costs as much as one of them.
    void process_in_series(Float4* samples, int length) noexcept;

private:
    Float4 step(Float4 x, const MovingTuning<7>::Values& values) noexcept {
        const auto& [g0, g1, g2, inputGain, toOutput, bandToOutput, lowToOutput] = values;
        const Float4 rise = inputGain * x - low, lastBand = band, lastLow = low;
        band = lastBand + (g0 * rise + g1 * lastBand);
        low = lastLow + (g2 * rise + g0 * lastBand);
        return toOutput * x + bandToOutput * (lastBand + band) + lowToOutput * (lastLow + low);
    }
    static MovingTuning<7>::Values passing() noexcept {
        MovingTuning<7>::Values direct{};
        direct[4] = Float4(1.0f);
        return direct;
    }
    MovingTuning<7> tuning;
    Float4 band, low;
};

/// A low-cut and a high-cut of first order in series, for up to four signals side by side. Two filters of first order
/// have no resonance that a moving corner could strike.
class BandLimits {
public:
    /// The following samples glide there. A low-cut at 0 Hz takes nothing away, a high-cut at 0 Hz everything. `gap` 1
    /// adds the two filters' outputs instead, which removes what is between corners that have passed each other, and
    /// nothing when both are 0.
    void tune(double lowHz, double highHz, double sampleRate, double gap = 0.0) noexcept;
    void clear_buffers() noexcept { lowState = highState = {}; }

    /// Called before each block of exactly `length` samples. A steady block is tuned from its first sample.
    void begin(int length, bool isSteady) noexcept { tuning.begin(length, isSteady); }
    Float4 process_sample(Float4 x) noexcept {
        const auto& [lowShare, highShare, gap] = tuning.next();
        const Float4 below = lowState + lowShare * (x - lowState), above = x - below;
        const Float4 y = highState + highShare * (above + gap * below - highState);
        lowState = below + below - lowState;
        highState = y + y - highState;
        return y + gap * above;
    }

private:
    MovingTuning<3> tuning;
    Float4 lowState, highState;
};

/// The same for filters of first order.
class FirstOrder {
public:
    explicit FirstOrder(int glideLength = 64) noexcept : tuning(glideLength, { Float4(), Float4(1.0f) }) {}

    void tune(const AnalogueFilter& s, double k) noexcept {
        const double g = s.a0 / (s.a1 * k), high = s.b1 / s.a1;
        tuning.set({ g / (1.0 + g), high, s.b0 / s.a0 - high });
    }
    void clear_buffers() noexcept { memory = {}; }
    /// As if the input had been at this level for a long time.
    void settle(Float4 level) noexcept { memory = level; }

    void begin(int length, bool isSteady) noexcept { tuning.begin(length, isSteady); }
    Float4 process_sample(Float4 x) noexcept {
        const auto& [toLow, direct, ofLow] = tuning.next();
        const Float4 rise = (x - memory) * toLow, low = memory + rise;
        memory = low + rise;
        return direct * x + ofLow * low;
    }

private:
    MovingTuning<3> tuning;
    Float4 memory;
};

/// First-order all-pass sections in series, all with one coefficient: the heart of a phaser.
class AllPass1pChain {
public:
    /// Takes the memory for up to `nbr_stages`, so that `set_length` can be called while the chain sounds.
    void reserve(int nbr_stages) { memory.reserve(static_cast<std::size_t>(nbr_stages) + 1); }
    /// New stages start silent, the others keep their sound. 0 stages pass the signal.
    void set_length(int nbr_stages) { memory.resize(static_cast<std::size_t>(nbr_stages) + 1); }
    void clear_buffers() noexcept { std::fill(memory.begin(), memory.end(), 0.0f); }

    /// Last output of a stage, 0 .. length - 1, for feedback.
    float get_stage_output(int stage) const noexcept { return memory[static_cast<std::size_t>(stage) + 1]; }
    float process_sample(float x, float coef) noexcept {
        float previousInput = memory[0];
        memory[0] = x;
        for (std::size_t i = 1; i < memory.size(); ++i) {
            const float previousOutput = memory[i];
            memory[i] = x = (x - previousOutput) * coef + previousInput;
            previousInput = previousOutput;
        }
        return x;
    }

private:
    std::vector<float> memory = { 0.0f };  // the chain's last input, then each stage's last output
};

}  // namespace iir

namespace dyn {

/// Holds the running level of a signal at or below a limit. Quieter signals pass untouched.
class LimiterRms {
public:
    void set_sample_freq(double sample_freq) noexcept {
        sampleRate = sample_freq;
        coef = followerCoef(timeSeconds, sampleRate);
    }
    /// How long the level is measured.
    void set_time(double seconds) noexcept {
        timeSeconds = seconds;
        coef = followerCoef(timeSeconds, sampleRate);
    }
    void set_level(float gain) noexcept { level = gain; }
    void clear_buffers() noexcept { meanSquare = 0.0f; }

    float process_sample(float x) noexcept {
        meanSquare += (x * x - meanSquare) * coef;
        return limited(x, meanSquare);
    }
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    float limited(float x, float square) const noexcept {
        return square > level * level ? x * level / std::sqrt(square) : x;
    }

    double sampleRate = 44100.0, timeSeconds = 0.001;
    float coef = followerCoef(0.001, 44100.0), meanSquare = 0.0f, level = 1.0f;
};

}  // namespace dyn
}  // namespace kqv::dsp
