// Makes the sound ring at up to eight notes at once, like strings that resonate with it.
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
        bool isResting = true;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    /// Remembers the sound, so that the voices can start within it when they are next audible.
    void do_listen(const float* const* in, int n) noexcept override;

    void tune(int index) noexcept;

    double sampleRate = 44100.0;
    std::array<Voice, 8> voices;
    dsp::iir::CombInput past;
    dsp::FadeIn entry;
};

}  // namespace kqv::pi::hcomb
