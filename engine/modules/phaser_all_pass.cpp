/*
 * Runs the sound, with its saturated feedback added, through a chain of first-order all-pass
 * stages and mixes the result with the dry sound, so that notches form where the two cancel.
 * update() sets targets; process() ramps from the previous block's levels to them, sample by
 * sample. The LFO advances in steps, each of which gives the coefficient that the whole chain
 * ramps to. A change of the number of stages or of the feedback source crossfades between two sets
 * of taps on the same chain. While the effect just listens, the LFO keeps running and the chain is
 * emptied.
 */
#include "engine/modules/phaser_all_pass.h"

#include "engine/dsp/design.h"
#include "engine/modules/phaser_feedback.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::phase2 {
namespace {

using namespace param;
using dsp::Float4;

// Indices into `parameters`, so the order must match the rows below; `firstSweep` is where the
// rows added by withSweep() begin.
enum Parameter { speed, phaseMix, feedback, stages, lowest, highest, source, firstSweep };

constexpr double glide = 0.01;

constexpr ParamRow ownParameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Sp\nSpd\nSpeed", "Hz", logarithmic(0.01, 100.0), 1.0, plain("%7.3f") },
    { "Phase Mix\nPh Mix\nMix\nM", "%", sShaped(0.0, 1.0), 0.5, percent("%5.1f"), 0, glide },
    { "Feedback level\nFdbk level\nFeedback\nFdbk\nF", "%", saturatingBipolar(), 0.0, percent("%+6.1f"), 0, glide },
    { "Number of stages\nStages\nStg", "", integer(1, 20), 2.0, times(2.0, "%.0f") },
    { "Minimum frequency\nMin freq\nMinF\nMF", "Hz", logSegments(10, 20.0, 20480.0), 320.0, plain("%4.0f"), 0, glide },
    { "Maximum frequency\nMax freq\nMaxF\nMF", "Hz", logSegments(10, 20.0, 20480.0), 2560.0, plain("%4.0f"), 0, glide },
    { "Feedback source\nFdbk source\nFdbk src\nFSrc\nFS", "", integer(1, 40), 4.0, plain("%.0f") },
};
constexpr auto parameters = withSweep(ownParameters, 1.0, "SnH\nSplHold\nSample & hold\nSample and hold");

constexpr ModuleIdentity identity{ "phaser2", "Phaser AP", "modulation", parameters };

/// Limits the feedback. Slightly asymmetric, as in a circuit, and 0 for 0.
Float4 saturated(Float4 x) noexcept {
    // For x = 0, s is 0.1 and the terms before the last add up to about 0.0981, which the last one
    // takes away; without it silence would come out as an offset.
    const Float4 s = dsp::limited(x + Float4(0.1f), Float4(-1.875f), Float4(1.875f)), square = s * s;
    return square * (square * Float4(0.016181728f) - Float4(0.18962963f)) + s - Float4(0.09810533f);
}

}  // namespace

Phaser2Desc::Phaser2Desc() : ModuleDesc(identity) {}
Phaser2::Phaser2(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Phaser2::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    lfo.set_sample_freq(sampleRate);
    // A time constant of about 32 ms: slow enough to follow the constant part of the feedback but
    // hardly its audible tones.
    offsetShare = dsp::followerCoef(1.0 / (2.0 * std::numbers::pi * 5.0), sampleRate);
}

void Phaser2::update(Groups changed) noexcept {
    levels = { static_cast<float>(value(feedback)), static_cast<float>(value(phaseMix)) };
    lowestOctave = static_cast<float>(std::log2(value(lowest)));
    // Negative when the maximum lies below the minimum, which turns the sweep upside down. 320 and
    // 2560 Hz give 3 octaves.
    octaves = static_cast<float>(std::log2(value(highest))) - lowestOctave;
    // Stages come in pairs, as it takes two of these all-passes to make a notch: a setting of 2
    // gives 4. The feedback can't leave the chain after its last stage in use, so with a single
    // pair a source of 4 becomes 2.
    const int count = 2 * static_cast<int>(value(stages));
    wanted = { count, std::min(count, static_cast<int>(value(source))) };
    lfo.set_period(1.0 / value(speed));
    setSweep(lfo, [this](int control) { return value(firstSweep + control); });
    // Without the condition, a change of any other parameter would throw the sweep back to its
    // start phase.
    if (changed[SweepControl::phaseGroup]) lfo.set_phase(sweepPhase(value(firstSweep + SweepControl::phaseSet)));
}

// Maps the LFO's -1 to 1 onto the sweep in octaves, so that equal steps of the LFO cover equal
// intervals: 0 gives about 905 Hz between 320 and 2560 Hz, not 1440.
float Phaser2::nextCoef() const noexcept {
    const double place = 0.5 * (lfo.get_val() + 1.0);
    const double k = dsp::prewarp(std::exp2(lowestOctave + octaves * place), sampleRate);
    return static_cast<float>((1.0 - k) / (1.0 + k));
}

void Phaser2::clear() noexcept {
    lfo.set_phase(sweepPhase(value(firstSweep + SweepControl::phaseSet)));
    lfo.clear_buffers();
    steps.restart();
    // Needs the LFO's phase from above, as nextCoef() reads it.
    coef.jumpTo(nextCoef());
    memory = {};
    returning = offset = {};
    taps = wanted;
    tapFade = 1.0f;
}

void Phaser2::beginStep() noexcept {
    // The LFO moves on first, so that the ramp ends at its value for the end of the step.
    lfo.tick(SweepSteps::length);
    coef.moveTo(nextCoef());
}

void Phaser2::process(const Block& block) noexcept {
    if (block.isSteady) {
        lastLevels = levels;
        coef.jumpTo(nextCoef());
    }
    // A running crossfade finishes first, as there is room for just one old set of taps; a newer
    // change waits in `wanted`.
    if (tapFade >= 1.0f && !(wanted == taps)) {
        // New stages start with the last one's output, and become audible as they take over.
        const int last = std::max(taps.output, taps.feedback);
        for (int i = last + 1; i <= maxStages; ++i)
            memory[static_cast<std::size_t>(i)] = memory[static_cast<std::size_t>(last)];
        oldTaps = taps;
        taps = wanted;
        tapFade = 0.0f;
    }
    const float fadeStep = static_cast<float>(1.0 / (glide * sampleRate));
    const float perSample = 1.0f / static_cast<float>(block.n);
    const Float4 feedbackStep((levels.feedback - lastLevels.feedback) * perSample),
        mixStep((levels.mix - lastLevels.mix) * perSample);
    Float4 gain(lastLevels.feedback), mix(lastLevels.mix), feedbackNow = returning;
    steps.run(
        block.n, [this] { beginStep(); },
        [&](int first, int count, int position) {
            const float coefStep = (coef.end - coef.start) / SweepSteps::length;
            float share = coef.start + coefStep * static_cast<float>(position);
            const bool isFading = tapFade < 1.0f;
            // During a crossfade the chain must run as far as the old taps too: going from 8
            // stages to 4, stages 5 to 8 would otherwise stand still while they are heard.
            // `taps.feedback` can be left out, as update() keeps it within `taps.output`.
            const int length = isFading ? std::max({ taps.output, oldTaps.output, oldTaps.feedback }) : taps.output;
            const float* const in[] = { block.in[0] + first, block.in[1] + first };
            float* const out[] = { block.out[0] + first, block.out[1] + first };
            dsp::runBothSides(out, in, count, [&](Float4 x) {
                const Float4 c(share);
                // The asymmetric saturation makes an offset, which the loop would hold for ever.
                const Float4 back = feedbackNow * gain;
                offset = offset + Float4(offsetShare) * (back - offset);
                Float4 previous = memory[0], u = saturated(heldFeedback(back - offset) + x);
                memory[0] = u;
                // Each stage gives c times its input, plus its previous input, minus c times its
                // previous output. One array holds both histories, because a stage's last output
                // is the next stage's previous input; `last` saves it before it is overwritten.
                for (std::size_t i = 1; i <= static_cast<std::size_t>(length); ++i) {
                    const Float4 last = memory[i];
                    memory[i] = u = c * u + (previous - c * last);
                    previous = last;
                }
                Float4 wet = memory[static_cast<std::size_t>(taps.output)];
                // Enters the chain with the next sample; this delay of one sample is what makes
                // the loop computable.
                feedbackNow = memory[static_cast<std::size_t>(taps.feedback)];
                if (isFading) {
                    const Float4 fade(tapFade), oldWet = memory[static_cast<std::size_t>(oldTaps.output)],
                                                oldFeedback = memory[static_cast<std::size_t>(oldTaps.feedback)];
                    wet = oldWet + (wet - oldWet) * fade;
                    feedbackNow = oldFeedback + (feedbackNow - oldFeedback) * fade;
                    tapFade = std::min(1.0f, tapFade + fadeStep);
                }
                const Float4 y = x + (wet - x) * mix;
                share += coefStep;
                gain = gain + feedbackStep;
                mix = mix + mixStep;
                return y;
            });
        });
    returning = feedbackNow;
    lastLevels = levels;
}

void Phaser2::do_listen(const float* const*, int n) noexcept {
    events.request_steady();
    // The empty function plays nothing, but beginStep() still runs at its usual points, so the
    // sweep is in its right place when the sound returns.
    steps.run(
        n, [this] { beginStep(); }, [](int, int, int) {});
    memory = {};
    returning = offset = {};
}

}  // namespace kqv::pi::phase2
