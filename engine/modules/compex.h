// Compressor and expander: one slope above the threshold, another below it, and a rounded knee between them. Both sides
// get the same gain.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/modules/effect_module.h"

namespace kqv::pi::cpx {

class CompexDesc final : public ModuleDesc {
public:
    CompexDesc();
};

class Compex final : public EffectModule {
public:
    explicit Compex(piapi::HostInterface& newHost);

private:
    /// Levels and gains are in octaves of amplitude: 1 is 6.02 dB.
    struct Curve {
        float threshold = 0.0f, makeup = 0.0f, slopeAbove = 1.0f, slopeBelow = 1.0f;
        float kneeHalf = 0.005f, knee0 = 0.0f, knee1 = 1.0f, knee2 = 0.0f;

        bool operator==(const Curve&) const = default;
        /// Of four samples.
        dsp::Float4 gain(dsp::Float4 level) const noexcept;
        /// Whether nothing but the makeup gain acts up to this level.
        bool restsUpTo(float level) const noexcept { return slopeBelow == 1.0f && level < threshold - kneeHalf; }
    };

    /// Four low-passes of second order in series. They work side by side, each two samples behind the one before, so
    /// that none waits for another.
    class Smoother {
    public:
        void tune(double cornerHz, double sampleRate) noexcept;
        void clear() noexcept { band = low = {}; }
        /// `next` returns the samples one by one.
        template <typename Next>
        void process(float* out, int length, bool isSteady, Next next) noexcept;

    private:
        dsp::iir::MovingTuning<3> tuning;
        dsp::Float4 band, low;
    };

    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    /// Keeps measuring. Otherwise the first notes after a pause would be far too loud.
    void do_listen(const float* const* in, int n) noexcept override;

    void findPower(const float* const* in, int n, bool isSteady, float* powers) noexcept;

    double sampleRate = 44100.0;
    float attack = 1.0f, release = 1.0f;  // share of the distance covered in each sample
    float power = 0.0f;
    Smoother smoother;
    dsp::Choice<Curve> curve;
};

}  // namespace kqv::pi::cpx
