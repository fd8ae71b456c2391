// Plays pulses in place of the sound: one per cycle, two per cycle, one in two cycles and one in four, each with its
// own wave. They can follow the sound's level to any degree.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/modules/density.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::distpwm2 {

class DistoPwm2Desc final : public ModuleDesc {
public:
    DistoPwm2Desc();
};

class DistoPwm2 final : public EffectModule {
public:
    explicit DistoPwm2(piapi::HostInterface& newHost);

private:
    /// Where the filtered sound rises or falls through the threshold. `fraction` is the part of a sample period that
    /// has passed since then, at the sample.
    struct Crossing {
        int sample;
        unsigned count;
        float fraction;
    };
    struct Detector {
        unsigned count = 0;
        float last = 0.0f;
        std::array<Crossing, maxBlock> found;
        int foundCount = 0;

        void find(const float* samples, int n, float threshold) noexcept;
    };
    enum Wave { rect, ramp, cycle, sine, saw };
    struct Oscillator {
        static constexpr float idle = 1e6f;
        Wave wave = rect;
        float halfPeriod = 10.0f;                  // samples
        std::array<float, 2> phase{ idle, idle };  // samples since the trigger, per side
        dsp::Glide level;

        /// Adds the pulses that this side's crossings start.
        void play(float* out, int n, int side, const Detector& detector, int crossingsPerPulse,
                  dsp::Ramp gain) noexcept;
        float at(float samples) const noexcept;
    };
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    double sampleRate = 44100.0;
    dsp::iir::StateVariable preFilter, inputFilter;
    dsp::iir::FirstOrder outputFilter;
    std::array<Detector, 2> detectors;
    std::array<Oscillator, 4> oscillators;
    LevelFollower inputLevel, outputLevel;
    dsp::Glide density;
    float threshold = 0.0001f, sustain = 0.0f, gate = 0.0001f;
    float outputGain = 1.0f;
    bool isFresh = true;
};

}  // namespace kqv::pi::distpwm2
