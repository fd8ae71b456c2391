// Vowel filter: up to three resonances in series, tuned to the formants of a sung vowel. One control glides through a
// list of two to four vowels.
#pragma once

#include "engine/dsp/simd.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::colorme {

/// The choices of the vowel parameters. Controls that stand for them show the same names.
inline constexpr const char* vowelNames = "i\né\nè\na\nu\neu\nœ\nou\nau\no";
inline constexpr const char* vowelSetNames = "Set 1\nSet 2\nSet 3";

class ColorMeDesc final : public ModuleDesc {
public:
    ColorMeDesc();
};

class ColorMe final : public EffectModule {
public:
    explicit ColorMe(piapi::HostInterface& newHost);

private:
    /// A state-variable filter whose band-pass output is added to its input. Left and right run side by side.
    struct Formant {
        dsp::Float4 target;        // g0, g1, g2 and the gain of the band-pass
        dsp::Float4 tuning, step;  // the same on their way there, and how far they move with each sample
        dsp::Float4 ic1, ic2;

        void tune(double frequencyHz, double sampleRate, float peakGain, float selectivity) noexcept;
        dsp::Float4 process(dsp::Float4 x) noexcept;
    };

    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    double sampleRate = 44100.0;
    float outputGain = 1.0f, lastOutputGain = 1.0f;
    std::array<Formant, 3> formants;
};

}  // namespace kqv::pi::colorme
