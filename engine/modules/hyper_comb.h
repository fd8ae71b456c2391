// Makes the sound ring at up to eight notes at once, like strings that hear it.
#pragma once

#include "engine/dsp/comb.h"
#include "engine/dsp/glide.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::hcomb {

class HyperCombDesc final : public ModuleDesc {
public:
    HyperCombDesc();
};

class HyperComb final : public EffectModule {
public:
    explicit HyperComb(piapi::HostInterface& newHost);

private:
    struct Voice {
        dsp::iir::FilterComb comb;
        dsp::Glide inputGain, gain;
        float entry = 0.0f;  // fades in a sound that was there before
        bool isResting = true;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    void tune(int index) noexcept;

    double sampleRate = 44100.0;
    std::array<Voice, 8> voices;
};

}  // namespace kqv::pi::hcomb
