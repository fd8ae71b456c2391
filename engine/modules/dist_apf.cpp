/*
 * Distorts by phase alone: the driven and clipped input, held to a largest step per sample, sweeps
 * the break frequency of a first-order all-pass filter that the input itself passes through.
 * update() tunes two copies of that filter, one for the host's rate and one for four times that
 * rate. process() runs the one that the mode asks for, or both while it fades between them, and a
 * copy takes over the other's memory when a fade starts. lastGain carries the gain from block to
 * block, so that its ramp has no steps.
 */
#include "engine/modules/dist_apf.h"

#include <algorithm>
#include <numbers>

namespace kqv::pi::distapf {
namespace {

using namespace param;

enum Parameter { gainRow, slewRateRow, oversamplingRow };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display
    { "Gain\nG", "db", logSegments(10, 1.0, 1024.0), 1.0, decibels("%5.1f") },
    { "Slew rate limiting\nSlew rate limit\nSlew rate lim\nSlew rate\nSRL", "Hz", logSegments(6, 250.0, 16000.0),
      2000.0, plain("%5.0f") },
    { "Oversampling rate\nOversampling\nOversamp\nOvrspl\nOvrs\nOS", "", choice("×1\n×4"), 0.0, chosenText() },
};

constexpr ModuleIdentity identity{ "distapf",
                                   "All-pass filter distortion\nAll-pass distortion\nAll-pass dist\nAPF dist",
                                   "distortion", parameters };

// modeFade climbs by 1/64 per sample from -0.5 to 1, and its negative part counts as a share of 0.
// The oversampled path therefore runs for 32 samples before the 64 of its fade-in.
constexpr float modeFadeSamples = 64.0f, unheard = -0.5f;

}  // namespace

DistApfDesc::DistApfDesc() : ModuleDesc(identity) {}

DistApf::DistApf(piapi::HostInterface& newHost)
    : EffectModule(newHost, identity), oversampler(dsp::HalfbandPair::deep()) {}

void DistApf::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    states.set_ramp_time(gainRow, 441.0 / sampleRate);  // the same number of samples at every rate
    oversampler.prepare(maxBlockLength);
    // These take the oversampled sound while both paths run, so no block may be longer than
    // maxBlockLength.
    for (auto& samples : fadeSamples) samples.assign(static_cast<std::size_t>(maxBlockLength), 0.0f);
}

void DistApf::update(Groups) noexcept {
    gain = static_cast<float>(value(gainRow));
    plain.tune(sampleRate, value(slewRateRow));
    oversampled.tune(4.0 * sampleRate, value(slewRateRow));
    isOversampling = isOn(oversamplingRow);
}

void DistApf::clear() noexcept {
    plain.clear();
    oversampled.clear();
    oversampler.clear_buffers();
    // The gain and the fade both jump to their goals here, so no ramp carries over from before.
    lastGain = gain;
    modeFade = isOversampling ? 1.0f : unheard;
}

void DistApf::process(const Block& block) noexcept {
    if (block.isSteady) lastGain = gain;
    // pending is what remains of the gain's change after this block: with n = 64 and pending =
    // 192, the gain covers a quarter of the distance left.
    const float part = static_cast<float>(block.n) / static_cast<float>(block.n + block.pending);
    const float nextGain = block.pending == 0 ? gain : lastGain + (gain - lastGain) * part;

    // A path that starts takes over the other one's filter. The oversampler runs silently until it has filled.
    if (isOversampling && modeFade == unheard) {
        oversampled.memory = plain.memory;
        oversampler.clear_buffers();
    }
    if (!isOversampling && modeFade == 1.0f) plain.memory = oversampled.memory;

    const float start = modeFade, step = (isOversampling ? 1.0f : -1.0f) / modeFadeSamples;
    // std::clamp() returns its bounds exactly, which lets the comparisons with 1 and unheard
    // detect a finished fade.
    modeFade = std::clamp(start + step * static_cast<float>(block.n), unheard, 1.0f);
    if (start == 1.0f && isOversampling) {
        processOversampled(block, block.out, nextGain);
    } else {
        processPlain(block, block.out, nextGain);
        if (start != modeFade) {
            float* const fade[] = { fadeSamples[0].data(), fadeSamples[1].data() };
            processOversampled(block, fade, nextGain);
            for (int c : { 0, 1 })
                for (int i = 0; i < block.n; ++i) {
                    const float share = std::clamp(start + step * static_cast<float>(i), 0.0f, 1.0f);
                    block.out[c][i] += (fade[c][i] - block.out[c][i]) * share;
                }
        }
    }
    lastGain = nextGain;
}

void DistApf::processPlain(const Block& block, float* const* out, float nextGain) noexcept {
    plain.process(out, block.in, block.n, lastGain, nextGain);
}

void DistApf::processOversampled(const Block& block, float* const* out, float nextGain) noexcept {
    float* const* const fast = oversampler.up(block.in, block.n);
    oversampled.process(fast, fast, 4 * block.n, lastGain, nextGain);
    oversampler.down(out, block.n);
}

void DistApf::Path::tune(double rate, double slewRateHz) noexcept {
    // The control runs from -0.5 to 0.5, which gives 11025 ± 10525 Hz. For a break frequency f,
    // tan(pi * f / rate - pi / 4) is the all-pass coefficient. At a rate of 44100 Hz the rest
    // position gives 0, a plain delay of one sample.
    constexpr double restHz = 11025.0, swingHz = 21050.0, pi = std::numbers::pi;
    slope = static_cast<float>(swingHz * pi / rate);
    offset = static_cast<float>(restHz * pi / rate - pi / 4.0);
    // The unit is full swings per second: 2000 Hz at a rate of 44100 Hz allows 0.045 per sample,
    // so going from -0.5 to 0.5 takes about 22 samples.
    slewStep = static_cast<float>(slewRateHz / rate);
}

void DistApf::Path::process(float* const* out, const float* const* in, int count, float gainStart,
                            float gainEnd) noexcept {
    using dsp::Float4, dsp::pick, dsp::swapped;
    const Float4 highest(0.5f), lowest(-0.5f), fastest(slewStep), slopes(slope), offsets(offset);
    const Float4 stable(0.999f), unstable(-0.999f), third(0.3345f), fifth(0.121f), seventh(0.0884f);
    const float gainStep = (gainEnd - gainStart) / static_cast<float>(count);
    const Float4 twoSteps(2.0f * gainStep);
    Float4 level(gainStart, gainStart, gainStart + gainStep, gainStart + gainStep);
    Memory now = memory;

    // Both sides at two moments: { left, right, left, right }. Only what needs the previous moment is done twice.
    const auto processTwo = [&](Float4 x) {
        const Float4 target = dsp::limited(x * level, lowest, highest);
        level = level + twoSteps;
        const Float4 first = dsp::limited(target, now.control - fastest, now.control + fastest);
        // The second moment is limited around the first. Only the two lower lanes of control, x1
        // and y1 are valid between calls; pick<0, 1, 4, 5> drops the others.
        now.control = dsp::limited(swapped(target), first - fastest, first + fastest);

        // tan(w), the coefficient of a first-order all-pass, as a series; the limit keeps it stable at any rate.
        const Float4 w = pick<0, 1, 4, 5>(first, now.control) * slopes + offsets, square = w * w;
        const Float4 series = w + w * square * (third + square * (fifth + seventh * square));
        const Float4 coef = dsp::limited(series, unstable, stable);

        const Float4 later = swapped(coef), input = coef * x + pick<0, 1, 4, 5>(now.x1, x);
        const Float4 early = input - coef * now.y1;
        // The recursion is y = coef * (x - y1) + x1. Put into itself once, it gives the second
        // output straight from the old y1, without waiting for early.
        now.y1 = swapped(input) - later * input + later * coef * now.y1;
        now.x1 = swapped(x);
        return pick<0, 1, 4, 5>(early, now.y1);
    };
    int i = 0;
    for (; i + 4 <= count; i += 4) {
        // Both sides are read before either is written, since out may be in.
        const Float4 left = Float4::load(in[0] + i), right = Float4::load(in[1] + i);
        const Float4 lows = pick<0, 1, 4, 5>(left, right), highs = pick<2, 3, 6, 7>(left, right);
        const Float4 first = processTwo(pick<0, 2, 5, 7>(lows, lows)),
                     second = processTwo(pick<0, 2, 5, 7>(highs, highs));
        pick<0, 2, 4, 6>(first, second).store(out[0] + i);
        pick<1, 3, 5, 7>(first, second).store(out[1] + i);
    }
    for (; i < count; ++i) {  // a slice whose length is odd: one moment, and the second one is ignored
        const Float4 x(in[0][i], in[1][i], 0.0f, 0.0f);
        const Float4 target = dsp::limited(x * level, lowest, highest);
        // One moment per pass, so one step of gain. The oversampled path passes 4 * n samples and
        // never gets here.
        level = level + Float4(gainStep);
        now.control = dsp::limited(target, now.control - fastest, now.control + fastest);
        const Float4 w = now.control * slopes + offsets, square = w * w;
        const Float4 series = w + w * square * (third + square * (fifth + seventh * square));
        const Float4 coef = dsp::limited(series, unstable, stable);
        now.y1 = coef * (x - now.y1) + now.x1;
        now.x1 = x;
        out[0][i] = now.y1.lanes[0];
        out[1][i] = now.y1.lanes[1];
    }
    memory = now;
}

}  // namespace kqv::pi::distapf
