// Ladder filter: four poles, a resonance that sings, and ten responses mixed from its stages. A side chain or its own
// output can move the cutoff.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/dsp/ladder.h"
#include "engine/dsp/oversampler.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::moog1 {

class MoogLpfDesc final : public ModuleDesc {
public:
    MoogLpfDesc();
};

class MoogLpf final : public EffectModule {
public:
    explicit MoogLpf(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;

    /// What moves over a block, at four times the host's rate.
    struct Ramps {
        dsp::Ramp quantized, flipped, sideChain, self;
    };
    template <bool isBent, bool isModulated>
    void run(float* const* sound, const float* const* octaves, int length, Ramps& ramps) noexcept;

    static constexpr int oversampling = 4, glideLength = 64 * oversampling;
    double sampleRate = 44100.0;
    dsp::va::MoogLadderDAngelo ladder;
    dsp::Oversampler oversampler, sideChainOversampler;

    dsp::Glide cutoffOctaves, resonance;                                   // at the host's rate
    dsp::iir::MovingTuning<5> weights{ glideLength };                      // of the ladder's stages in the output
    dsp::Glide quantized{ glideLength }, flipped{ glideLength };           // how much of each bend the feedback gets
    dsp::Glide sideChainAmount{ glideLength }, selfAmount{ glideLength };  // in octaves
    bool hasSideChain = false, hasSelf = false;

    dsp::Float4 offset, output;  // of the high-pass behind the ladder
    float offsetShare = 0.0f;
    std::array<dsp::iir::StateVariable, 2> selfFilters{ dsp::iir::StateVariable(glideLength),
                                                        dsp::iir::StateVariable(glideLength) };
};

}  // namespace kqv::pi::moog1
