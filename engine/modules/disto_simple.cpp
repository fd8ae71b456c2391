/*
 * Adds a bias to the high-passed input in proportion to its smoothed level, amplifies the sum and
 * bends it with a fixed curve at four times the rate. A last high-pass removes the offset that
 * this leaves. The filters and glides keep their state between blocks, and prepare() must have
 * stored the rate before update() tunes the input filter.
 */
#include "engine/modules/disto_simple.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::dist1 {
namespace {

using namespace param;
using dsp::Float4;

// Indices into the rows below, in the same order.
enum Parameter { driveGain, lowCutHz, biasAmount };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Distortion Gain\nGain", "dB", logarithmic(0.1, 1000.0), 1.0, decibels("%+5.1f"), 0, 0.01 },
    { "Input high-pass filter cutoff frequency\nInput HPF Frequency\nHPF Cutoff Frequency\nHPF Frequency\nHPF Freq",
      "Hz", logarithmic(3.0, 3000.0), 30.0, plain("%4.0f"), 0, 0.01, 0, 3 },
    { "Bias", "%", linear(-1.0, 1.0), 0.3, percent("%+6.1f"), 0, 0.01 },
};

constexpr ModuleIdentity identity{ "dist1", "Simple distortion\nSimple dist\nDist S", "distortion", parameters };

/// Levels off at 0.086 and -0.088. The offset bends quiet sounds as well, and silence stays silent.
float shaped(float x) noexcept {
    constexpr float edge = 0.125f, offset = 0.025f;
    constexpr float flat = 1864135.1f;  // 1 / (9 edge^8): the slope ends at 0
    const float e = std::clamp(x + offset, -edge, edge), square = e * e, fourth = square * square;
    // Both halves have slope 1 at e = 0, where they meet, and slope 0 at the edges. At the upper
    // edge e loses a ninth: 0.125 * 8 / 9 - 0.025 = 0.086. At the lower one -0.125 + 4 / 64 -
    // 0.025 = -0.0875. The clamp takes hold at x = 0.1 and x = -0.15, and without it the curve
    // would turn back.
    return e + (e < 0.0f ? 4.0f * square : -flat * fourth * fourth * e) - offset;
}

}  // namespace

DistoSimpleDesc::DistoSimpleDesc() : ModuleDesc(identity) {}
DistoSimple::DistoSimple(piapi::HostInterface& newHost)
    : EffectModule(newHost, identity), oversampler(dsp::HalfbandPair::deep()) {}

void DistoSimple::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    levelFilter.tune(dsp::butterworthLowpass, dsp::prewarp(500.0, sampleRate));
    outputFilter.tune(dsp::firstOrderHighpass, dsp::prewarp(30.0, sampleRate));
    oversampler.prepare(maxBlockLength);
}

int DistoSimple::latencySamples() const noexcept {
    return static_cast<int>(std::lround(oversampler.delaySamples(sampleRate)));
}

void DistoSimple::update(Groups) noexcept {
    gain.to(static_cast<float>(value(driveGain)));
    // The initial 0.3 becomes 0.6, so a smoothed level of 0.1 shifts the sound by 0.06 before the
    // drive.
    bias.to(static_cast<float>(2.0 * value(biasAmount)));
    inputFilter.tune(dsp::firstOrderHighpass, dsp::prewarp(value(lowCutHz), sampleRate));
}

void DistoSimple::clear() noexcept {
    inputFilter.clear_buffers();
    levelFilter.clear_buffers();
    outputFilter.clear_buffers();
    oversampler.clear_buffers();
}

void DistoSimple::process(const Block& block) noexcept {
    dsp::Ramp drive = gain.over(block.n, block.isSteady), push = bias.over(block.n, block.isSteady);
    inputFilter.begin(block.n, block.isSteady);
    levelFilter.begin(block.n, block.isSteady);
    auto input = inputFilter;
    auto level = levelFilter;
    dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) {
        const Float4 y = input.process_sample(x);
        return (y + level.process_sample(dsp::abs(y)) * Float4(push.next())) * Float4(drive.next());
    });
    // The loop ran on copies, so without this the next block would start from old filter states.
    inputFilter = input;
    levelFilter = level;

    // The curve creates harmonics. At the higher rate there is room for them above the audible
    // range, and the way down filters them out before they can fold back.
    float* const* const fast = oversampler.up(block.out, block.n);
    for (int side : { 0, 1 })
        for (int i = 0; i < 4 * block.n; ++i) fast[side][i] = shaped(fast[side][i]);
    oversampler.down(block.out, block.n);

    // The bias makes an offset that moves with each note.
    outputFilter.begin(block.n, block.isSteady);
    auto output = outputFilter;
    dsp::runBothSides(block.out, block.out, block.n, [&](Float4 x) { return output.process_sample(x); });
    outputFilter = output;
}

}  // namespace kqv::pi::dist1
