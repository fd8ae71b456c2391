// Ladder filter: four poles, a resonance that can oscillate, and ten responses mixed from its stages. A side chain or
// its own output can move the cutoff.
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

    static constexpr int oversampling = 4, glideLength = 64 * oversampling;

    /// What moves over a block, at four times the host's rate.
    struct Ramps {
        dsp::Ramp quantized, flipped, sideChain, self;
        dsp::iir::MovingTuning<5> weights{ glideLength };  // of the ladder's stages in the output
    };
    /// Everything that stores sound.
    struct Voice {
        dsp::va::MoogLadderDAngelo ladder;
        dsp::Float4 offset, output;  // of the high-pass after the ladder
        std::array<dsp::iir::StateVariable, 2> selfFilters{ dsp::iir::StateVariable(glideLength),
                                                            dsp::iir::StateVariable(glideLength) };
    };
    /// Tuned from the first pitch and resonance to the last.
    void play(Voice& voice, float* const* sound, const float* const* octaves, int n, dsp::Ramp pitch,
              dsp::Ramp feedback, Ramps ramps) noexcept;
    template <bool isBent, bool isModulated>
    void run(Voice& voice, float* const* sound, const float* const* octaves, int length, Ramps& ramps) noexcept;

    double sampleRate = 44100.0;
    Voice voice, leaving;
    dsp::Oversampler oversampler, sideChainOversampler;

    dsp::Glide cutoffOctaves, resonance;  // at the host's rate
    dsp::iir::MovingTuning<5> weights{ glideLength };
    float pitch = 0.0f;                                                    // in octaves, where the last block ended
    float leavingPitch = 0.0f, leavingShare = 0.0f;                        // of the voice that fades out after a leap
    dsp::Glide quantized{ glideLength }, flipped{ glideLength };           // how much of each bend the feedback gets
    dsp::Glide sideChainAmount{ glideLength }, selfAmount{ glideLength };  // in octaves
    bool hasSideChain = false, hasSelf = false;

    float offsetShare = 0.0f;
};

}  // namespace kqv::pi::moog1
