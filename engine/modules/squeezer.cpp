/*
 * Drives the sound into a four-stage low-pass that runs at four times the host's rate and is fed
 * back from its last stage. update() turns the controls into glide targets; process() applies
 * drive and fade-in, raises the rate, lets run() filter along those glides, and comes back down
 * for the makeup gain. The filter's state stays in memory between blocks until clear() empties it.
 * prepare() has to come before update(), which needs the sample rate.
 */
#include "engine/modules/squeezer.h"

#include "engine/dsp/simd_math.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::lpfs {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { cutoffHz, resonance, color, driveGain, foldChoice };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category, flags
    { "F\nFreq\nFrequency\nCutoff Frequency", "Hz", logarithmic(20.0, 20480.0), 5120.0, plain("%5.0f"), 0, 0.01, 0, 3,
      1 },
    { "R\nReso\nResonance", "%", linear(0.0, 1.0), 0.25, percent("%5.1f") },
    { "C\nColor", "%", linear(0.0, 1.0), 0.75, percent("%5.1f") },
    { "D\nDrive", "dB", logarithmic(0.125, 32.0), 4.0, decibels("%+5.1f"), 0, 0.01 },
    { "F\nFold\nFoldback", "", choice("Hard\nSoft\nNone"), 0.0, chosenText() },
};

constexpr ModuleIdentity identity{ "lpfs", "Filter Squeezer\nSqueezer", "eq:filter", parameters };

/// Folds the upper side less than the lower one; 0 for 0.
Float4 bentFeedback(Float4 x) noexcept {
    // The offset makes the curve lopsided, and atRest is its value at silence: (0.125 - 0.015625)
    // * 0.125 + 0.125 = 0.138671875.
    const Float4 offset(0.125f), one(1.0f), atRest(0.13867188f);
    const Float4 d = dsp::limited(x + offset, -one, one);
    return (dsp::abs(d) - d * d) * d + d - atRest;
}

/// Unchanged within full scale, folded back beyond it.
Float4 saturated(Float4 x) noexcept {
    const Float4 one(1.0f), excess = dsp::limited(x, -one, one) - x;
    // Up to 2 the output still rises, but ever more slowly: 1.5 gives 1.375 and 2 gives 1.5.
    // Beyond that it falls, so 3 gives 1.
    return x + Float4(0.5f) * excess * dsp::abs(excess);
}

Float4 hardFold(Float4 x, Float4 threshold) noexcept {
    return dsp::abs(x).lanes > threshold.lanes ? -x.lanes : x.lanes;
}

// The eighth power leaves quiet samples nearly alone, taking 1/128 off at half the threshold, and
// reaches exactly -x at the threshold, so the flip beyond it joins without a jump. The threshold
// must not be 0; update() keeps its target at 0.125 or more.
Float4 softFold(Float4 x, Float4 threshold) noexcept {
    const Float4 share = x / threshold, square = share * share, fourth = square * square;
    return dsp::abs(x).lanes > threshold.lanes ? -x.lanes : (x - Float4(2.0f) * fourth * fourth * x).lanes;
}

}  // namespace

SqueezerDesc::SqueezerDesc() : ModuleDesc(identity) {}
Squeezer::Squeezer(piapi::HostInterface& newHost)
    : EffectModule(newHost, identity), oversampler(dsp::HalfbandPair::deep()) {}

void Squeezer::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    makeup.prepare(sampleRate);
    oversampler.prepare(maxBlockLength);
}

int Squeezer::latencySamples() const noexcept {
    return static_cast<int>(std::lround(oversampler.delaySamples(sampleRate)));
}

void Squeezer::update(Groups) noexcept {
    // Beyond 0.3 the feedback would win over the stages.
    const double turns = std::min(value(cutoffHz) / (oversampling * sampleRate), 0.3), reso = value(resonance);
    const double g = std::tan(std::numbers::pi * turns), distance = turns - 0.25;
    entry.takeTime(sampleRate / value(cutoffHz));
    // The coefficient of a one-pole low-pass by the bilinear transform; run() derives the one for
    // the stage's memory from it as 2 * gain - 1.
    stageGain.to(static_cast<float>(g / (1.0 + g)));
    feedback.to(static_cast<float>(11.0 * reso / (((8.0 * turns + 5.0) * turns + 6.0) * turns + 2.0)));
    loudness.to(static_cast<float>((distance * distance * 24.0 + 0.5) * reso + (1.0 - reso)));

    const double tint = value(color), rest = 1.0 - tint;
    threshold.to(static_cast<float>(1.25 - tint - 0.125 * reso));
    coarse.to(static_cast<float>((1.0 - rest * rest * rest) * 1.5));
    // run() divides by the step, so it must stay above 0 even without color.
    step.to(static_cast<float>(std::max(1.0 / 1024.0, tint)));

    const float gain = static_cast<float>(value(driveGain));
    drive.to(gain);
    // Only drive between 1 and 4 is fully made up: 2 gives 0.5, while 8 stays at 0.25 and 0.5
    // stays at 1.
    makeup.to(std::clamp(1.0f / gain, 0.25f, 1.0f));
    fold.to(static_cast<Fold>(std::lround(value(foldChoice))));
}

void Squeezer::clear() noexcept {
    memory = {};
    entry.restart();
    oversampler.clear_buffers();
    isFresh = true;
}

template <class FoldBack>
void Squeezer::run(float* const* sound, int length, Ramps ramps, FoldBack foldBack) noexcept {
    auto now = memory;
    const float loudnessShare = static_cast<float>(1378.125 / (oversampling * sampleRate));
    dsp::runBothSides(sound, sound, length, [&](Float4 x) {
        const Float4 gain(ramps.stageGain.next()), turn = gain + gain - Float4(1.0f);
        // The feedback is the fourth stage's output from the previous sample, so the loop has a
        // delay of one sample at the raised rate.
        const Float4 width(ramps.step.next()), back = Float4(ramps.feedback.next()) * bentFeedback(now.stages[3]);
        const Float4 inSteps = dsp::toFloat(dsp::truncated(back / width)) * width;
        // With coarse at 0 the feedback stays smooth, at 1 it is all steps, and above 1, up to
        // 1.5, the rounding error is exaggerated.
        x = x - (back + Float4(ramps.coarse.next()) * (inSteps - back));
        now.stages[2] = foldBack(now.stages[2], Float4(ramps.threshold.next()));

        Float4 input = x + now.input, output = x;
        now.input = x;
        for (Float4& stage : now.stages) {
            const Float4 last = saturated(stage);
            stage = output = input * gain - turn * last;
            // The next stage needs the sum of its present and previous input, and this stage's
            // saturated memory serves as the previous one.
            input = output + last;
        }
        now.loudness += (ramps.loudness.next() - now.loudness) * loudnessShare;
        return output * Float4(now.loudness);
    });
    memory = now;
}

void Squeezer::process(const Block& block) noexcept {
    const int length = oversampling * block.n;
    dsp::Ramp gain = drive.over(block.n, block.isSteady), back = makeup.over(block.n, block.isSteady);
    const Float4 highest(2.0f);
    dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) {
        return dsp::limited(x * Float4(gain.next()), -highest, highest) * Float4(entry.next());
    });
    float* const* const fast = oversampler.up(block.out, block.n);

    const auto over = [&](dsp::Glide& glide) { return glide.over(length, block.isSteady); };
    const Ramps ramps{ over(stageGain),
                       over(feedback),
                       over(loudness),
                       over(threshold),
                       over(coarse),
                       over(step),
                       fold.over(length, block.isSteady) };
    // After a clear the loudness starts at its target; from 0 it would fade the first samples in.
    if (isFresh) memory.loudness = ramps.loudness.value;
    isFresh = false;

    const auto folded = [](Fold how, Float4 x, Float4 from) {
        return how == hard ? hardFold(x, from) : how == soft ? softFold(x, from) : x;
    };
    const Fold now = fold.now(), before = fold.before();
    if (ramps.share.value < 1.0f) {
        dsp::Ramp share = ramps.share;
        run(fast, length, ramps, [&, share](Float4 x, Float4 from) mutable {
            const Float4 old = folded(before, x, from);
            return old + Float4(share.next()) * (folded(now, x, from) - old);
        });
    } else if (now == hard) {
        run(fast, length, ramps, hardFold);
    } else if (now == soft) {
        run(fast, length, ramps, softFold);
    } else {
        run(fast, length, ramps, [](Float4 x, Float4) { return x; });
    }
    oversampler.down(block.out, block.n);
    // Both sides need the same ramp, so the gain comes from the index; next() would carry the
    // first side's progress into the second.
    for (int side : { 0, 1 })
        for (int i = 0; i < block.n; ++i) block.out[side][i] *= back.value + back.step * static_cast<float>(i + 1);
}

}  // namespace kqv::pi::lpfs
