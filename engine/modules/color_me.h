// Vowel filter: up to three resonances in series, tuned to the formants of a sung vowel. One control glides through a
// list of two to four vowels.
#pragma once

#include "engine/dsp/filters.h"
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
    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    double sampleRate = 44100.0;
    dsp::Glide inputGain;
    std::array<dsp::iir::StateVariable, 3> formants;
};

}  // namespace kqv::pi::colorme
