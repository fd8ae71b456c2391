// Tone control to follow a distortion: tilts from bass to treble around a mid band with its own control.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/modules/effect_module.h"

namespace kqv::pi::dtone1 {

class DistToneDesc final : public ModuleDesc {
public:
    DistToneDesc();
};

class DistTone final : public EffectModule {
public:
    explicit DistTone(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups changed) noexcept override;
    void clear() noexcept override { filter.clear_buffers(); }
    void process(const Block& block) noexcept override;

    double sampleRate = 44100.0;
    dsp::iir::StateVariable filter;
};

}  // namespace kqv::pi::dtone1
