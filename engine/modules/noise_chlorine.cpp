/*
 * Lowers noise with eight band-passes in a row: each takes its band out of the sound left by the
 * one before, by a share that depends on the band's power and a threshold. update() derives
 * thresholds and tunings, and Notch::process() filters, measures and subtracts. A notch that is
 * switched off first glides to no cut and then rests, which costs nothing until its threshold
 * rises again.
 */
#include "engine/modules/noise_chlorine.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::nzcl {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { globalLevel, firstNotch };
// Each notch has three rows in this order, so its parameters start at firstNotch + 3 * index: the
// level of the third notch is 1 + 6 + 2 = 9.
enum NotchParameter { frequency, selectivity, level, perNotch };

constexpr MapPoint globalPoints[] = { { 0.0, 1e-7 }, { 0.75, 1e-4, true }, { 1.0, 1.0, true } };
constexpr MapPoint levelPoints[] = { { 0.0, 0.0 }, { 0.25, 1.0 / 256.0 }, { 1.0, 16.0, true } };

constexpr ParamRow frequencyOf(int notch, double initialHz) {
    return { "Notch %d frequency\nNotch %d freq\nN %d freq\nN%dF",
             "Hz",
             logarithmic(20.0, 20480.0),
             initialHz,
             plain("%7.1f"),
             notch,
             0.0,
             notch,
             3 };
}
constexpr ParamRow selectivityOf(int notch) {
    return { "Notch %d selectivity\nNotch %d Q\nN %d Q\nN%dQ",
             "",
             logarithmic(0.125, 64.0),
             1.0,
             plain("%5.2f"),
             notch,
             0.0,
             notch };
}
constexpr ParamRow levelOf(int notch) {
    return { "Notch %d level\nNotch %d lvl\nN %d lvl\nN%dL",
             "dB",
             piecewise(levelPoints, 0.0, 16.0),
             0.0,
             decibels("%+6.1f"),
             notch,
             0.0,
             notch };
}

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group
    { "Global level\nGlob level\nGlob lvl\nGLvl", "dB", piecewise(globalPoints, 1e-7, 1.0), 1e-5, decibels("%+6.1f") },
    frequencyOf(1, 80.0),
    selectivityOf(1),
    levelOf(1),  //
    frequencyOf(2, 160.0),
    selectivityOf(2),
    levelOf(2),  //
    frequencyOf(3, 320.0),
    selectivityOf(3),
    levelOf(3),  //
    frequencyOf(4, 640.0),
    selectivityOf(4),
    levelOf(4),  //
    frequencyOf(5, 1280.0),
    selectivityOf(5),
    levelOf(5),  //
    frequencyOf(6, 2560.0),
    selectivityOf(6),
    levelOf(6),  //
    frequencyOf(7, 5120.0),
    selectivityOf(7),
    levelOf(7),  //
    frequencyOf(8, 10240.0),
    selectivityOf(8),
    levelOf(8),
};

constexpr ModuleIdentity identity{ "noisechlorine", "Noise chlorine\nNoise cl\nNoisCl",
                                   "noise-reduction\ndyn:gate/expander\nmultiband", parameters };

// All levels start at 0, so all notches start off. The lowest global level, 1e-7, with a level of
// 1/256 gives 3.9e-10 and is off too.
constexpr float lowestThreshold = 1e-9f;  // below it a notch is off

}  // namespace

NoiseChlorineDesc::NoiseChlorineDesc() : ModuleDesc(identity) {}
NoiseChlorine::NoiseChlorine(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void NoiseChlorine::update(Groups changed) noexcept {
    for (std::size_t i = 0; i < notches.size(); ++i) {
        // Group 0 holds the global level, which changes thresholds but no filter; tuning waits for
        // the notch's own group.
        if (!changed[0] && !changed[i + 1]) continue;
        const int first = firstNotch + perNotch * static_cast<int>(i);
        notches[i].threshold = static_cast<float>(value(first + level) * value(globalLevel));
        if (changed[i + 1]) notches[i].tune(value(first + frequency), value(first + selectivity), sampleRate);
    }
}

void NoiseChlorine::clear() noexcept {
    for (Notch& notch : notches) notch.clear();
}

void NoiseChlorine::process(const Block& block) noexcept {
    for (int side : { 0, 1 }) std::copy_n(block.in[side], block.n, block.out[side]);
    // The notches work in place on the copied input, since each subtracts from what `out` already
    // holds.
    for (Notch& notch : notches) notch.process(block.out, block.out, block.n, block.isSteady);
}

void NoiseChlorine::Notch::tune(double frequencyHz, double q, double sampleRate) noexcept {
    const double turns = dsp::designTurns(frequencyHz, sampleRate);
    // At a quarter turn per sample the bracket is 0.883, so damping grows by about 13 percent.
    const double damping = 1.0 / ((1.0 - 1.875 * turns * turns) * q);  // the transform narrows high bands
    // The gain is 1 without a phase shift at the centre, so subtracting the whole band leaves
    // nothing there.
    bandPass.tune({ 0.0, damping, 0.0, 1.0, damping, 1.0 }, dsp::prewarp(frequencyHz, sampleRate));
    // This is the band's lower edge, its slowest sound: 618 Hz for a centre of 1 kHz and a q of 1.
    follower.setTimes(frequencyHz * (std::sqrt(4.0 * q * q + 1.0) - 1.0) / (2.0 * q), sampleRate);
}

void NoiseChlorine::Notch::clear() noexcept {
    bandPass.clear_buffers();
    follower.open(Float4(threshold));
    for (dsp::Glide& cut : cuts) cut = dsp::Glide();
    isResting = true;
}

void NoiseChlorine::Notch::process(float* const* out, const float* const* in, int n, bool isSteady) noexcept {
    const bool isOff = threshold < lowestThreshold;
    if (isOff && isResting) return;
    if (isResting) {  // its content is old
        clear();
        // The filter takes its present tuning at once instead of gliding from an old one. clear()
        // also marks the notch as resting, so the flag is reset only afterwards.
        isSteady = true;
    }
    isResting = false;

    bandPass.begin(n, isSteady);
    auto filter = bandPass;
    // A block may not exceed `maxBlock`. The band needs its own buffers because `in` and `out` are
    // the same memory here.
    float left[maxBlock], right[maxBlock];
    float* const band[] = { left, right };
    Float4 sum;
    dsp::runBothSides(band, in, n, [&](Float4 x) {
        const Float4 y = filter.process_sample(x);
        sum = sum + y * y;
        return y;
    });
    // The loop ran on a copy; without storing it back, the next block would start from old filter
    // contents.
    bandPass = filter;
    follower.follow(sum, n);

    for (int side : { 0, 1 }) {
        dsp::Glide& cut = cuts[side];
        // Unlike a linked gate, each side is cut by its own power.
        cut.to(isOff ? 0.0f : gate::shutShare(follower.meanSquare.lanes[side], threshold));
        // The cut glides even in a steady block.
        const dsp::Ramp ramp = cut.over(n, false);
        for (int i = 0; i < n; ++i)
            out[side][i] -= (ramp.value + ramp.step * static_cast<float>(i + 1)) * band[side][i];
    }
    // Rest only begins when both cuts have reached 0; stopping sooner would make the sound jump. A
    // notch that is on keeps measuring even when it cuts nothing.
    isResting = isOff && cuts[0].restsAt(0.0f) && cuts[1].restsAt(0.0f);
}

}  // namespace kqv::pi::nzcl
