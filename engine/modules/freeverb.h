// A room of eight echoes and four blurs for each side, which can be frozen.
#pragma once

#include "engine/dsp/comb_reverb.h"
#include "engine/dsp/filters.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <vector>

namespace kqv::pi::fv {

class FreeverbDesc final : public ModuleDesc {
public:
    FreeverbDesc();
};

class Freeverb final : public EffectModule {
public:
    explicit Freeverb(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    void setRoom() noexcept;

    struct Levels {
        float own = 0.0f, other = 0.0f, dry = 0.0f;  // of the room's own side, of its other side, and of the input
    };

    double sampleRate = 44100.0;
    dsp::spat::fv::FreeverbCore room;
    dsp::iir::BandLimits band;
    std::array<std::vector<float>, 2> wet;
    std::vector<float> entering;
    Levels levels, lastLevels;
    float freezeLevel = 0.0f, inputGain = 0.0f;
};

}  // namespace kqv::pi::fv
