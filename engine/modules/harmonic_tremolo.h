// Harmonic tremolo: bass and treble swing against each other, so that the level is constant while the colour moves.
#pragma once

#include "engine/dsp/simd.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/sweep.h"

namespace kqv::pi::tremh {

class HarmTremDesc final : public ModuleDesc {
public:
    HarmTremDesc();
};

class HarmTrem final : public EffectModule {
public:
    explicit HarmTrem(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    /// Of the bass left and right, then of the treble.
    dsp::Float4 nextGains() const noexcept;
    void beginStep() noexcept;

    double sampleRate = 44100.0;
    dsp::ctrl::lfo::LfoModule lfo;
    SweepSteps steps;
    StepRamp<dsp::Float4> gains;
    float crossover = 0.0f, lastCrossover = 0.0f;  // how far the low-pass moves towards its input per sample
    dsp::Float4 lowState;
};

}  // namespace kqv::pi::tremh
