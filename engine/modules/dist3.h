// An amplifier that is driven too far: its bass is held back as the gain rises, its bias wanders with the level, its
// stages have a limited speed, and its supply may sag.
#pragma once

#include "engine/dsp/glide.h"
#include "engine/dsp/howl_limiter.h"
#include "engine/dsp/output_offset.h"
#include "engine/dsp/oversampler.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/wave_shaper.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace kqv::pi::dist3 {

class Dist3Desc final : public ModuleDesc {
public:
    Dist3Desc();
};

/// The supply that recharges from the rectified mains while the sound draws from it.
class Psu {
public:
    void set(double sampleRate, double frequencyHz, float peak) noexcept;
    /// Fully charged, so that a sound doesn't start with a dropout.
    void clear() noexcept;
    float process(float x) noexcept;

private:
    struct Polarity {
        float first = 0.0f, voltage = 0.0f, charge = 0.0f;
    };
    float draw(Polarity& side, float x, float ripple) noexcept;

    Polarity positive, negative;
    std::uint32_t phase = 0, increment = 0;  // a turn is 2^32
    float peakVoltage = 1.0f, chargeFactor = 1.0f, dischargeFactor = 1.0f, smoothing = 1.0f;
};

class Dist3 final : public EffectModule {
public:
    explicit Dist3(piapi::HostInterface& newHost);

private:
    static constexpr int oversampling = 4;
    /// How many samples later the bias follows the output.
    static constexpr int feedbackDelay = 16;

    /// How the wave is bent. Class B bends its halves separately and joins them again.
    struct Way {
        WaveShaper::Type type = WaveShaper::arcsinhScaled;
        bool isClassB = false;
        bool operator==(const Way&) const = default;
    };
    /// Holds each sample near the one before.
    struct SlewLimiter {
        dsp::Glide step{ 64 * oversampling };
        dsp::Float4 output;
    };
    struct Channel {
        std::array<WaveShaper, 3> shapers;  // class A, and the lower and the upper half of class B
        Psu supply;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;
    /// The bias keeps following the level, with an estimate of the output's. Otherwise each return would start far too
    /// loud.
    void do_listen(const float* const* in, int n) noexcept override;

    void clearSound() noexcept;
    /// The level that the bias follows. If it followed a sound that is too steep for the stages, the bias would shut
    /// them for good.
    dsp::Float4 drivenLevel(dsp::Float4 x) noexcept {
        const dsp::Float4 fastest(oversampling * inputSlew.step.goal());
        return dsp::abs(driven = driven + dsp::limited(x - driven, -fastest, fastest));
    }
    void processPiece(float* const* out, const float* const* in, int n, bool isSteady) noexcept;
    static void bend(Channel& channel, Way way, float* samples, const float* bias, int n) noexcept;
    float levelAtRest(Way way, float bias) noexcept;
    void rememberOutput(const float* const* sound, const float* leftBias, const float* rightBias, int n,
                        float gain) noexcept;

    double sampleRate = 44100.0;
    dsp::iir::FirstOrder inputOffset, inputShelf, outputFilter;
    dsp::OutputOffset outputOffset;
    dsp::iir::StateVariable biasFilter, lowCut{ 64 * oversampling };
    dsp::Glide drive, staticBias;
    dsp::MakeupGain makeup;
    dsp::Glide directBias, feedbackBias;  // how far the bias follows the levels before and after the stages
    SlewLimiter inputSlew, outputSlew;
    dsp::Float4 driven;  // the output of the first one, at the host's rate
    dsp::Choice<Way> way{ 64 * oversampling };
    dsp::Choice<bool> hasSupply{ 64 * oversampling };
    std::array<Channel, 2> channels;
    dsp::Oversampler oversampler;
    dsp::dyn::HowlLimiter limiter;
    dsp::Float4 lastBias;
    Channel idle;            // finds the output for silence
    float restLevel = 0.0f;  // that output at the end of the last block
    bool isFresh = true;
    std::array<dsp::Float4, feedbackDelay> feedback;
    int feedbackIndex = 0;
    dsp::Float4 expectedLevel;  // of the output, while it is inaudible
};

}  // namespace kqv::pi::dist3
