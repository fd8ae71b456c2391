// One asymmetric stage of distortion. Its bias follows the sound's own level, so that hard notes bend further to one
// side.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/oversampler.h"
#include "engine/modules/effect_module.h"

namespace kqv::pi::dist1 {

class DistoSimpleDesc final : public ModuleDesc {
public:
    DistoSimpleDesc();
};

class DistoSimple final : public EffectModule {
public:
    explicit DistoSimple(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;

    double sampleRate = 44100.0;
    dsp::Glide gain, bias;
    dsp::iir::FirstOrder inputFilter, outputFilter;
    dsp::iir::StateVariable levelFilter;
    dsp::Oversampler oversampler;
};

}  // namespace kqv::pi::dist1
