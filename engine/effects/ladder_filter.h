// The ladder filter as effects play it: at the level that suits its stages, with a howl that stays within full scale,
// and a cutoff control that gives the middle of the range more room. It has no Dry/Wet and no switch.
#pragma once

#include "engine/dsp/howl_limiter.h"
#include "engine/effects/effect_object.h"
#include "engine/effects/mixing.h"
#include "engine/effects/module_runner.h"

namespace tovex {

class LadderFilter {
public:
    static constexpr int modeCount = 11;  // the last one has no filter, only the envelope gain

    /// All values run 0..1.
    struct Controls {
        int mode = 0;
        float variant = 0.0f, resonance = 0.0f, gainCompensation = 0.0f;
        bool isLinear = false;  // the cutoff reaches the filter as it is
        ParamPair cutoff;
        ParamPair envelopeGain;  // of the last mode
    };

    explicit LadderFilter(double sampleRate);

    void set_Samplerate(double sampleRate);
    /// The next slice begins empty. Cheap enough for every slice in which the filter isn't heard.
    void reinitialise() noexcept;
    void process(float* left, float* right, int n, const Controls& controls) noexcept;
    /// By how many samples the output of `process` is late. The mode without a filter is on time.
    int lateSamples() const noexcept { return filterShare > 0.0f ? 4 : 0; }

private:
    void filter(float* const* sound, int n, const Controls& controls) noexcept;

    ModuleRunner module;
    kqv::dsp::dyn::HowlLimiter limiter;
    StepSmoother gainSmoother;
    float lastCutoff = 0.0f;   // where the last slice ended
    float filterShare = 0.0f;  // fades between the filter and the gain
    kqv::dsp::FadeIn entry{ 1.0 / OnOffFade::stepPerSample };
    bool isFresh = true;
};

}  // namespace tovex
