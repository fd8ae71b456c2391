// One stage of the double distortion: high-pass, a bias that follows the level, drive, one of thirty curves at four
// times the rate, and a low-pass.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/dsp/oversampler.h"
#include "engine/modules/wave_shaper.h"

#include <array>

namespace kqv::pi::dist2 {

class DistoStage {
public:
    DistoStage();

    void prepare(double newSampleRate, int maxBlockLength);
    void clear_buffers() noexcept;
    double delaySamples() const noexcept { return oversampler.delaySamples(sampleRate); }

    void set_hpf_freq(double hz) noexcept;
    void set_lpf_freq(double hz) noexcept;
    void set_bias(float share) noexcept { bias.to(2.0f * share); }
    void set_type(WaveShaper::Type newType) noexcept { type.to(newType); }
    /// Below 1 the level is kept and only the drive falls.
    void set_gain(float gain) noexcept;

    /// `out` may be `in`.
    void process_block(float* const* out, const float* const* in, int n, bool isSteady) noexcept;

private:
    static constexpr int oversampling = 4;

    void hurryFilters() noexcept;

    double sampleRate = 44100.0, highPassHz = 30.0, lowPassHz = 5000.0;
    bool isFresh = true;
    dsp::iir::StateVariable inputFilter, levelFilter, outputFilter;
    dsp::Glide bias, drive, makeup;
    dsp::Choice<WaveShaper::Type> type{ 64 * oversampling };
    std::array<WaveShaper, 2> shapers;
    dsp::Oversampler oversampler;
};

}  // namespace kqv::pi::dist2
