// Moves all frequencies by the same number of hertz, so that harmonies turn into bells and slow beats.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/halfband.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <vector>

namespace kqv::pi::freqsh {

class FreqShiftDesc final : public ModuleDesc {
public:
    FreqShiftDesc();
};

class FrequencyShifter final : public EffectModule {
public:
    explicit FrequencyShifter(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;

    double sampleRate = 44100.0;
    double turnsPerSample = 0.0, lastTurnsPerSample = 0.0;
    double phase = 0.0;  // turns
    dsp::iir::StateVariable lowCut;
    std::array<dsp::halfband::PhaseHalfPiSse<8>, 2> splitters;
    std::vector<float> cosine, sine, leading, lagging;
};

}  // namespace kqv::pi::freqsh
