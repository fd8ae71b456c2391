// A tuned comb for left and right: a delay line that feeds back through a resonance, a damping filter and a limiter, so
// that it rings like a string and can't run away.
#pragma once

#include "engine/dsp/filters.h"

#include <array>
#include <vector>

namespace kqv::dsp::iir {

/// The most recent input, for combs that start in the middle of a sound.
class CombInput {
public:
    /// Takes memory, and starts with silence.
    void prepare(int longest);
    void clear_buffers() noexcept { length = 0; }
    void take(const float* const* in, int n) noexcept;
    /// How many frames it remembers.
    int size() const noexcept { return length; }
    /// Left and right, with 1 for the newest frame.
    const float* ago(int frames) const noexcept { return ring.data() + 2 * ((writePos - frames) & mask); }

private:
    std::vector<float> ring;
    int mask = 0, writePos = 0, length = 0, longestLength = 0;
};

class FilterComb {
public:
    FilterComb() { updateSize(); }

    /// These two take memory and silence the comb.
    void set_sample_freq(double sample_freq);
    void set_min_freq(double freq);

    /// A new frequency or feedback is reached over the next samples. The frequency stays between the lowest one and a
    /// quarter of the sample rate; a negative feedback sounds an octave lower, with odd harmonics only.
    void set_freq(double freq) noexcept;
    void set_feedback(float gain) noexcept { feedback.to(gain); }
    /// Of second and first order. k comes from prewarp().
    void set_resonance(const AnalogueFilter& shape, double k) noexcept { resonance.tune(shape, k); }
    void set_damping(const AnalogueFilter& shape, double k) noexcept { damping.tune(shape, k); }
    /// The level at which the loop is held, measured over `seconds`.
    void set_limit(float level, double seconds) noexcept;

    /// Silence, and all glides at their ends. Takes no longer for a long line.
    void clear_buffers() noexcept;
    /// Used instead of `clear_buffers` in the middle of a sound: as if `past` had faded in. A sudden start would strike
    /// the comb, whose first answer is louder than the sound that follows.
    void begin_within(const CombInput& past, float gain) noexcept;
    /// `dst` may be `src`.
    void process_block(float* const* dst, const float* const* src, int nbr_spl) noexcept;

private:
    struct Taps {
        int delay;  // the oldest tap, in samples before the one to be written
        std::array<Float4, 2> gains;
    };
    static Taps tapsFor(float delay) noexcept;
    void write(float left, float right) noexcept;
    Float4 read(const Taps& taps) const noexcept;
    void updateSize();

    double sampleRate = 44100.0, lowestFrequency = 50.0, frequency = 441.0;
    float targetDelay = 101.0f, delay = 101.0f;  // in samples, one more than the loop lasts
    float lastDelay = 101.0f, share = 1.0f;      // a jump fades from one place to the other
    Glide feedback;
    std::vector<float> ring;  // left and right in turn; the first frames are repeated after the end
    int mask = 0, writePos = 0;
    int written = 0;  // frames since the last clear. Older ones count as silence

    StateVariable resonance;
    FirstOrder damping;
    std::array<dyn::LimiterRms, 2> limiters;
    bool isFresh = true;
};

}  // namespace kqv::dsp::iir
