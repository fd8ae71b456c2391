// Pitch shifter: up to an octave up or down, in real time. Long windows keep chords smooth, short ones keep drums
// tight.
#pragma once

#include "engine/dsp/delay_line_reader_pitch.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::psh1 {

class PitchShift1Desc final : public ModuleDesc {
public:
    PitchShift1Desc();
};

class PitchShift1 final : public EffectModule {
public:
    explicit PitchShift1(piapi::HostInterface& newHost);

private:
    void prepare(double sampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    dsp::rspl::InterpolatorHermite43 interpolator;
    std::array<dsp::dly::DelayLine, 2> lines;
    dsp::dly::DelayLineReaderPitch reader;
};

}  // namespace kqv::pi::psh1
