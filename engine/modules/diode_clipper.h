// Two diodes across a capacitor: the circuit behind many pedals, solved exactly for each sample.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/dsp/oversampler.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::dclip {

class DiodeClipperDesc final : public ModuleDesc {
public:
    DiodeClipperDesc();
};

/// Clips hard, and rounds each corner as a band-limited one would be. Three samples late.
class PreClipper {
public:
    float process(float x, float level) noexcept;

private:
    void round(float start, float bend, float level, float sign) noexcept;

    std::array<float, 3> inputs{};   // the newest first
    std::array<float, 4> outputs{};  // the same, clipped
};

class DiodeClipper final : public EffectModule {
public:
    explicit DiodeClipper(piapi::HostInterface& newHost);

private:
    static constexpr int oversampling = 4;

    /// What the loop needs to know about the circuit at one corner frequency. One half for each direction of the
    /// current.
    struct Circuit {
        dsp::Float4 inputShare, stateShare;
        struct Half {
            dsp::Float4 offset, exponent, logarithm, voltage;
        } positive, negative;
        dsp::Float4 feedback;
    };
    Circuit circuit(int shape, double cornerHz) const noexcept;
    static dsp::Float4 solve(dsp::Float4 x, dsp::Float4& state, const Circuit& circuit) noexcept;

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;

    double sampleRate = 44100.0;
    dsp::FadeIn entry;  // within one period of the corner
    dsp::Glide drive, makeup, cornerOctaves, clipOctaves{ 64 * oversampling };
    dsp::Choice<int> shape{ 64 * oversampling };
    std::array<PreClipper, 2> clippers;
    dsp::Float4 state, stateBefore;  // of the capacitor, with the current diodes and the previous ones
    dsp::iir::FirstOrder offsetFilter;
    dsp::Oversampler oversampler;
};

}  // namespace kqv::pi::dclip
