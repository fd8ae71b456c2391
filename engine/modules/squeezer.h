// Low-pass under pressure: a driven resonance whose feedback is bent, made coarse and folded back.
#pragma once

#include "engine/dsp/glide.h"
#include "engine/dsp/oversampler.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::lpfs {

class SqueezerDesc final : public ModuleDesc {
public:
    SqueezerDesc();
};

class Squeezer final : public EffectModule {
public:
    explicit Squeezer(piapi::HostInterface& newHost);

private:
    static constexpr int oversampling = 4, glideLength = 64 * oversampling;
    enum Fold { hard, soft, none };
    struct Ramps {
        dsp::Ramp stageGain, feedback, loudness, threshold, coarse, step, share;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;

    template <class FoldBack>
    void run(float* const* sound, int length, Ramps ramps, FoldBack foldBack) noexcept;

    double sampleRate = 44100.0;
    dsp::FadeIn entry;  // within one period of the cutoff
    dsp::Glide drive;
    dsp::MakeupGain makeup;
    dsp::Glide stageGain{ glideLength }, feedback{ glideLength }, loudness{ glideLength };
    dsp::Glide threshold{ glideLength };                    // the level from which a stage is folded back
    dsp::Glide coarse{ glideLength }, step{ glideLength };  // how much of the feedback is in steps, and their size
    dsp::Choice<Fold> fold{ glideLength };
    struct {
        std::array<dsp::Float4, 4> stages;
        dsp::Float4 input;
        float loudness = 0.0f;
    } memory;
    bool isFresh = true;
    dsp::Oversampler oversampler;
};

}  // namespace kqv::pi::lpfs
