// All-pass distortion: an all-pass filter whose break frequency follows the signal, up to 21.5 kHz in its peaks and
// down to 500 Hz in its troughs. The level is constant, the phase swings: a soft, hollow kind of drive.
#pragma once

#include "engine/dsp/oversampler.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <vector>

namespace kqv::pi::distapf {

class DistApfDesc final : public ModuleDesc {
public:
    DistApfDesc();
};

class DistApf final : public EffectModule {
public:
    explicit DistApf(piapi::HostInterface& newHost);

private:
    /// The filter at the host's rate, or at four times that rate.
    struct Path {
        struct Memory {
            dsp::Float4 control, x1, y1;
        };

        void tune(double rate, double slewRateHz) noexcept;
        void clear() noexcept { memory = {}; }
        /// `out` may be `in`.
        void process(float* const* out, const float* const* in, int count, float gainStart, float gainEnd) noexcept;

        float slope = 0.0f, offset = 0.0f;  // from the control to pi * (break frequency / rate - 1/4)
        float slewStep = 0.0f;              // largest change of the control from sample to sample
        Memory memory;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    void processPlain(const Block& block, float* const* out, float nextGain) noexcept;
    void processOversampled(const Block& block, float* const* out, float nextGain) noexcept;

    double sampleRate = 44100.0;
    float gain = 1.0f, lastGain = 1.0f;  // of the whole block, and where the last sample left it
    bool isOversampling = false;
    float modeFade = 0.0f;  // share of the oversampled path; it changes mode without a step
    Path plain, oversampled;
    dsp::Oversampler oversampler;
    std::array<std::vector<float>, 2> fadeSamples;
};

}  // namespace kqv::pi::distapf
