// Tremolo: the level swings in one of five waveforms.
#pragma once

#include "engine/modules/effect_module.h"
#include "engine/modules/sweep.h"

namespace kqv::pi::trem1 {

class TremoloDesc final : public ModuleDesc {
public:
    TremoloDesc();
};

class Tremolo final : public EffectModule {
public:
    explicit Tremolo(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    // Reads the current phase without moving it; beginStep() moves it first.
    float nextGain() const noexcept;
    void beginStep() noexcept;

    double sampleRate = 44100.0;
    // The phase belongs to the end of the current step, so it runs up to 64 samples ahead of the
    // sound.
    double phase = 0.0, phaseStep = 0.0;  // turns
    int waveform = 0;
    float amount = 0.0f, bias = 0.0f, saturation = 0.5f;
    SweepSteps steps;
    // clear() and a steady block set both ends alike, so that no ramp starts from an outdated
    // gain.
    StepRamp<float> gain;
};

}  // namespace kqv::pi::trem1
