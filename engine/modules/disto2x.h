// Double distortion: the bass can stay clean, the rest passes two stages in a row. The attack and the sustain of notes
// can drive them.
#pragma once

#include "engine/dsp/crossover.h"
#include "engine/dsp/short_delay.h"
#include "engine/modules/density.h"
#include "engine/modules/disto_stage.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::dist2 {

class Disto2xDesc final : public ModuleDesc {
public:
    Disto2xDesc();
};

/// Distinguishes the attack of a note from its sustain by four followers of different speeds.
class TransientAnalyser {
public:
    void prepare(double sampleRate) noexcept;
    void clear() noexcept;
    /// Octaves by which the level is rising, and by which a quick follower has fallen below a slow one. Never below 0.
    void process(const float* const* in, int n, float* attack, float* sustain) noexcept;

private:
    dsp::iir::FirstOrder emphasis;
    dsp::Float4 attackShare, releaseShare;  // of the distance covered in each sample
    dsp::Float4 peaks, levels, holds;       // a peak is held for some samples
    float holdSamples = 0.0f;
};

class Disto2x final : public EffectModule {
public:
    explicit Disto2x(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;
    /// Keeps following the notes. Otherwise the middle of one would be taken for an attack.
    void do_listen(const float* const* in, int n) noexcept override;

    void clearSound() noexcept;

    double sampleRate = 44100.0;
    TransientAnalyser analyser;
    dsp::Crossover crossover;
    dsp::iir::StateVariable inputFilter;
    dsp::iir::FirstOrder offsetFilter;
    std::array<DistoStage, 2> stages;
    static constexpr int stageDelay = 4;                                   // samples
    dsp::ShortDelay firstDelay{ stageDelay }, lowDelay{ 2 * stageDelay };  // what is mixed with the second stage
    dsp::Glide attackOctaves, sustainOctaves;  // of gain for each octave that the analyser sees
    dsp::Glide stageMix, lowMix, density;
    LevelFollower levelBefore, levelAfter;
    float lowestLevel = 0.0f, restored = 1.0f;  // the gain that restores the level
};

}  // namespace kqv::pi::dist2
