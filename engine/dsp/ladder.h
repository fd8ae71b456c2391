// A ladder of four saturating low-pass stages with feedback around them, for left and right at once. The loop adds no
// delay: each sample's feedback is solved before the stages run, so that the resonance stays in tune.
#pragma once

#include "engine/dsp/simd.h"

#include <array>

namespace kqv::dsp::va {

/// Straight up to 0.5, then bent, and constant at 1 from 1.5 on.
inline Float4 softClip(Float4 x) noexcept {
    const Float4 half(0.5f), one(1.0f), edge(1.5f);
    const Float4 beyond = limited(abs(x) - half, Float4(0.0f), one);
    const Float4 inside = limited(x, -edge, edge), bend = inside - limited(x, -half, half);
    return inside - bend * half * beyond;
}

class MoogLadderDAngelo {
public:
    /// `max_mod_freq` bounds the cutoff, whatever modulates it.
    void init(double sample_freq, double max_mod_freq) noexcept;
    /// Resonance 1 is where the ladder starts to oscillate.
    void set_param(double cutoff, double resonance) noexcept;
    void clear_buffers() noexcept { memory = {}; }

    /// The input after feedback and each stage, all softly clipped except the last, which is the low-pass output with
    /// its sign inverted. `shapeFeedback` bends the feedback.
    using Stages = std::array<Float4, 5>;
    template <class Shape>
    Stages process_sample(Float4 x, Shape shapeFeedback) noexcept {
        return step(x, stageGain, warpedCutoff, shapeFeedback);
    }
    /// `octaves` moves the cutoff for this sample alone.
    template <class Shape>
    Stages process_sample_pitch_mod(Float4 x, Float4 octaves, Shape shapeFeedback) noexcept {
        const Float4 zero(0.0f);
        return step(x, limited(stageGain + stageGainSlope * octaves, zero, highestStageGain),
                    limited(warpedCutoff + warpedCutoffSlope * octaves, zero, highestWarpedCutoff), shapeFeedback);
    }

private:
    template <class Shape>
    Stages step(Float4 x, Float4 gain, Float4 warped, Shape shapeFeedback) noexcept {
        Stages stages;
        Float4 last = stages[0] = softClip(inputGain * x + shapeFeedback(inputGain * memory.loop[0]));
        for (std::size_t i = 0; i < 4; ++i) {
            const Float4 level = memory.level[i] + memory.shaped[i] * gain + last * gain;
            memory.level[i] = level + (level - memory.level[i]);
            const Float4 next = softClip(level);
            memory.shaped[i] = warped * (next - last) - next;
            last = next;
            stages[i + 1] = i < 3 ? next : level;
        }
        for (std::size_t i = 0; i < 4; ++i) {
            const Float4 rest = i < 3 ? memory.loop[i + 1] : Float4(0.0f);
            memory.loop[i] = rest + loopInput[i] * x + loopOutput[i] * stages[4];
        }
        return stages;
    }

    struct Memory {
        std::array<Float4, 4> level, shaped, loop;
    };
    Memory memory;
    std::array<Float4, 4> loopInput, loopOutput;
    Float4 inputGain, stageGain, stageGainSlope, warpedCutoff, warpedCutoffSlope;
    Float4 highestStageGain, highestWarpedCutoff;
    double sampleRate = 176400.0, highestHz = 26460.0;
};

}  // namespace kqv::dsp::va
