// Wah: a resonance that sharpens as it is swept down.
#pragma once

#include "engine/dsp/howl_limiter.h"
#include "engine/modules/effect_module.h"

namespace kqv::pi::wah1 {

class WahDesc final : public ModuleDesc {
public:
    WahDesc();
};

class Wah final : public EffectModule {
public:
    explicit Wah(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    /// Keeps ringing while inaudible: a resonance that starts in the middle of a sound is louder than one that has
    /// followed it.
    void do_listen(const float* const* in, int n) noexcept override;

    void play(float* const* out, const float* const* in, int n, bool isSteady) noexcept;

    double sampleRate = 44100.0;
    dsp::iir::StateVariable filter;
    dsp::dyn::HowlLimiter limiter;
};

}  // namespace kqv::pi::wah1
