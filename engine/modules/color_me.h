// Vowel filter: up to three resonances in series, tuned to the formants of a sung vowel. One control glides through a
// list of two to four vowels.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/modules/effect_module.h"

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

    /// Resonances that are added to the sound, one in each lane.
    class Formants {
    public:
        /// A gain of 0 leaves the sound as it is.
        void tune(double k, double damping, double gain, int firstLane, int lastLane) noexcept;
        void clear() noexcept { band = low = {}; }
        dsp::Float4 process(dsp::Float4 x) noexcept {
            const auto& [g0, g1, g2, inputGain] = tuning.next();
            const dsp::Float4 rise = inputGain * x - low, lastBand = band;
            band = lastBand + (g0 * rise + g1 * lastBand);
            low = low + (g2 * rise + g0 * lastBand);
            return x + dsp::Float4(0.5f) * (lastBand + band);
        }
        void keepLanes(int first, int last, const Formants& before) noexcept {
            band = dsp::mergeLanes(first, last, before.band, band);
            low = dsp::mergeLanes(first, last, before.low, low);
        }

        dsp::iir::MovingTuning<4> tuning;

    private:
        dsp::Float4 band, low;
    };

    double sampleRate = 44100.0;
    dsp::Glide inputGain;
    // Left and right of the first formant stand beside those of the second, which works on the sample before.
    Formants firstTwo, third;
};

}  // namespace kqv::pi::colorme
