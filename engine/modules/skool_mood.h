// Phaser as a circuit: four stages whose resistors are driven by a lamp, so that the sweep lags and breathes.
#pragma once

#include "engine/dsp/simd.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/sweep.h"

#include <array>

namespace kqv::pi::smood {

class SkoolMoodDesc final : public ModuleDesc {
public:
    SkoolMoodDesc();
};

class SkoolMood final : public EffectModule {
public:
    explicit SkoolMood(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    static constexpr int stageCount = 4, tuningSamples = 4;

    /// Two first-order sections for each side: left and right of one, then of the other.
    struct Sections {
        dsp::Float4 b0, b1, a1, x1, y1;
        dsp::Float4 process(dsp::Float4 x) noexcept {
            y1 = b0 * x + (b1 * x1 - a1 * y1);
            x1 = x;
            return y1;
        }
    };
    struct Stage {
        Sections first, second;
        dsp::Float4 returning;  // of the side's own output, to the first section
    };
    struct Levels {
        float feedback = 0.0f, wet = 0.5f, cross = 0.0f;
        std::array<float, 2> pan{ 1.0f, 1.0f };
    };

    /// What drives the lamps at the oscillators' current values.
    dsp::Float4 nextControl() const noexcept;
    void alignRight(double leftPhase) noexcept;  // its sweep keeps its distance to the left one
    void beginStep() noexcept;
    /// For the resistances left and right.
    void tuneStages(dsp::Float4 resistance) noexcept;

    double sampleRate = 44100.0;
    std::array<dsp::ctrl::lfo::LfoModule, 2> lfos;
    SweepSteps steps;
    StepRamp<dsp::Float4> control;
    dsp::Float4 lag, brightness;  // of the lamps
    float lagShare = 0.0f;
    dsp::Float4 lampShare;  // how far `brightness` follows in the next sample
    std::array<Stage, stageCount> stages;
    dsp::Float4 feedbackNow;
    int untilTuning = 0;
    Levels levels, lastLevels;
};

}  // namespace kqv::pi::smood
