// A tuned comb: a delay line that feeds back through a resonance, a damping filter and a limiter, so that it rings like
// a string and can't run away.
#pragma once

#include <array>

#include "engine/dsp/delay_line.h"
#include "engine/dsp/filters.h"

namespace kqv::dsp::iir {

class FilterComb {
public:
    FilterComb() { updateSize(); }

    /// These two take memory and silence the comb.
    void set_sample_freq(double sample_freq);
    void set_min_freq(double freq);

    /// Frequency and feedback glide to a new value over the next block. The frequency stays between the lowest one and
    /// a quarter of the sample rate; a negative feedback sounds an octave lower, with odd harmonics only.
    void set_freq(double freq) noexcept;
    void set_feedback(float gain) noexcept { target.feedback = gain; }
    void set_resonance(const BiquadCoefs& coefs) noexcept { loop.resonance.set_coefs(coefs); }
    void set_damping(const OnePoleCoefs& coefs) noexcept { loop.damping.set_coefs(coefs); }
    /// The level at which the loop is held, measured over `seconds`.
    void set_limit(float level, double seconds) noexcept;

    /// Silence, and both glides at their ends.
    void clear_buffers() noexcept;
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    struct Tuning {
        float delay;  // in samples, one more than the loop lasts
        float feedback;
    };
    struct Taps {
        int delay;  // the oldest tap, in samples before the one to be written
        std::array<float, 4> gains;
    };
    struct Loop {
        Biquad resonance;
        OnePole damping;
        dyn::LimiterRms limiter;
        float process(float x) noexcept {
            return limiter.process_sample(damping.process_sample(resonance.process_sample(x)));
        }
    };
    static Taps tapsFor(Tuning tuning) noexcept;
    void updateSize();

    double sampleRate = 44100.0, lowestFrequency = 50.0, frequency = 441.0;
    Tuning current{ 101.0f, 0.5f }, target = current;
    dly::DelayLineData ring;
    int writePos = 0;
    Loop loop;
};

}  // namespace kqv::dsp::iir
