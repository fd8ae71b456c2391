// Stereo delay: each side repeats at its own time through a tone control, and ping-pong swaps the sides.
#pragma once

#include "engine/dsp/delay_line.h"
#include "engine/dsp/filters.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <vector>

namespace kqv::pi::dly1 {

class DelayDesc final : public ModuleDesc {
public:
    DelayDesc();
};

class Delay final : public EffectModule {
public:
    explicit Delay(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    /// The line keeps recording, so that echoes are there at once when the delay is switched on.
    void do_listen(const float* const* in, int n) noexcept override;

    struct Side {
        dsp::dly::DelayLine line;
        dsp::dly::DelayLineReader reader;
        dsp::dyn::LimiterRms limiter;  // limits repeats that add up
        std::vector<float> echo;
    };
    struct Levels {
        std::array<float, 2> feedback{};
        float pingPong = 0.0f, input = 0.0f, delayed = 0.0f;
    };

    /// The repeats of this slice, and the feedback into the lines.
    void repeat(const float* const* in, int n, const Levels& step) noexcept;

    double sampleRate = 44100.0;
    dsp::rspl::InterpolatorHermite43 interpolator;
    std::array<Side, 2> sides;
    std::vector<float> scratch;
    std::array<dsp::iir::BandLimits, 2> tones;
    Levels levels, lastLevels;
    float loopShare = 1.0f;  // 0 while the delay is off: there is no feedback
};

}  // namespace kqv::pi::dly1
