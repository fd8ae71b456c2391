// Vowel filter: up to three resonances in series, tuned to the formants of a sung vowel. One control glides through a
// list of two to four vowels.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/modules/effect_module.h"

namespace kqv::pi::colorme {

/// The choices of the vowel parameters. Controls for them show the same names.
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
    /// Wide peaks above 28 dB also store energy from neighbouring tones, which would burst out if they moved as fast as
    /// others.
    void slowDownHighPeaks() noexcept;

    /// Resonances that are added to the sound, one in each lane.
    class Formants {
    public:
        /// A gain of 0 leaves the sound unchanged.
        void tune(double k, double damping, double gain, int firstLane) noexcept;
        void clear() noexcept { memory = {}; }

        struct Memory {
            dsp::Float4 band, low;
        };
        /// The state of one block.
        struct Run {
            dsp::Float4 process(dsp::Float4 x) noexcept {
                const auto& [g0, g1, g2, inputGain] = tuning.next();
                const dsp::Float4 rise = inputGain * x - memory.low, lastBand = memory.band;
                memory.band = lastBand + (g0 * rise + g1 * lastBand);
                memory.low = memory.low + (g2 * rise + g0 * lastBand);
                return x + dsp::Float4(0.5f) * (lastBand + memory.band);
            }
            dsp::iir::MovingTuning<4>::Way tuning;
            Memory memory;
        };
        Run begin(int length, bool isSteady) noexcept { return { tuning.over(length, isSteady), memory }; }
        void end(const Run& run) noexcept { memory = run.memory; }

    private:
        dsp::iir::MovingTuning<4> tuning;
        Memory memory;
    };

    double sampleRate = 44100.0;
    bool isSlow = false;
    dsp::Glide inputGain;
    // Left and right of the first formant share a vector with those of the second, which runs a few samples behind.
    Formants firstTwo, third;
    /// Of a block that arrives in parts: each goes on exactly as the last one ended. Distortion behind the filters
    /// would raise the smallest difference by 60 dB.
    struct Paused {
        Formants::Run firstTwo, third;
        dsp::Ramp inputGain{};
    } paused;
};

}  // namespace kqv::pi::colorme
