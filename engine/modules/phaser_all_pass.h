// Phaser of up to forty all-pass stages that sweep together, with feedback from any of them.
#pragma once

#include "engine/dsp/simd.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/sweep.h"

#include <array>

namespace kqv::pi::phase2 {

class Phaser2Desc final : public ModuleDesc {
public:
    Phaser2Desc();
};

class Phaser2 final : public EffectModule {
public:
    explicit Phaser2(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    float nextCoef() const noexcept;
    void beginStep() noexcept;

    static constexpr int maxStages = 40;
    /// The stages after which the sound and its feedback leave the chain.
    struct Taps {
        int output = 4, feedback = 4;
        bool operator==(const Taps&) const = default;
    };
    struct Levels {
        float feedback = 0.0f, mix = 0.5f;
    };

    double sampleRate = 44100.0;
    float lowestOctave = 0.0f, octaves = 0.0f;  // of the sweep
    dsp::ctrl::lfo::LfoModule lfo;
    SweepSteps steps;
    StepRamp<float> coef;
    Levels levels, lastLevels;
    Taps wanted, taps, oldTaps;
    float tapFade = 1.0f;                           // from `oldTaps` to `taps`
    std::array<dsp::Float4, maxStages + 1> memory;  // the chain's last input, then each stage's last output
    dsp::Float4 returning, offset;                  // the feedback into the chain, and its constant part
    float offsetShare = 0.0f;
};

}  // namespace kqv::pi::phase2
