/*
 * Runs one distortion stage: high-pass, level-dependent bias and drive, then a selectable curve at
 * four times the rate, then makeup gain and low-pass. Setters store targets, and process_block()
 * glides to them. clear_buffers() marks the stage as fresh, which makes the next block start its
 * two corner filters from raised corners.
 */
#include "engine/modules/disto_stage.h"

#include <algorithm>

namespace kqv::pi::dist2 {
namespace {

using dsp::Float4;

constexpr float inputScale = 8.0f;  // full scale reaches well into the curves

}  // namespace

DistoStage::DistoStage() : oversampler(dsp::HalfbandPair::deep()) {}

void DistoStage::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    levelFilter.tune(dsp::butterworthLowpass, dsp::prewarp(500.0, sampleRate));
    oversampler.prepare(maxBlockLength);
    // The shapers see the oversampled signal, so they need its rate.
    for (WaveShaper& shaper : shapers) shaper.set_sample_freq(static_cast<float>(oversampling * sampleRate));
}

void DistoStage::clear_buffers() noexcept {
    for (auto* filter : { &inputFilter, &levelFilter, &outputFilter }) filter->clear_buffers();
    for (WaveShaper& shaper : shapers) shaper.clear_buffers();
    oversampler.clear_buffers();
    isFresh = true;
}

/// The offset of a bias starts as a step. With this much gain, a filter with a low corner would hold it for a long
/// time. So no corner starts low.
void DistoStage::hurryFilters() noexcept {
    // Whole slices, since a glide ends at the end of one.
    const int samples = 64 * static_cast<int>(0.05 * sampleRate / 64.0);
    // At 44100 the glide takes 34 slices of 64, which is 2176 samples or just under 50 ms. A
    // corner of 30 Hz starts at 100 and sinks, while one of 5000 Hz starts where it ends.
    const auto tune = [&](auto& filter, const dsp::AnalogueFilter& shape, double hz) {
        filter.tuneFrom(dsp::prewarp(std::max(hz, 100.0), sampleRate), dsp::prewarp(hz, sampleRate), shape, samples);
    };
    tune(inputFilter, dsp::butterworthHighpass, highPassHz);
    tune(outputFilter, dsp::butterworthLowpass, lowPassHz);
}

void DistoStage::set_hpf_freq(double hz) noexcept {
    highPassHz = hz;
    inputFilter.tune(dsp::butterworthHighpass, dsp::prewarp(hz, sampleRate));
}

void DistoStage::set_lpf_freq(double hz) noexcept {
    lowPassHz = hz;
    outputFilter.tune(dsp::butterworthLowpass, dsp::prewarp(hz, sampleRate));
}

void DistoStage::set_gain(float gain) noexcept {
    drive.to(inputScale * gain);
    // A gain of 0.25 makes drive 2 and makeup 0.5, with a product of 1. A gain of 4 makes drive 32
    // and makeup 1 / 8, so the product is 4. The gain must be above 0, or this divides by 0.
    makeup.to(1.0f / (inputScale * std::min(1.0f, gain)));
}

void DistoStage::process_block(float* const* out, const float* const* in, int n, bool isSteady) noexcept {
    if (isFresh) hurryFilters();
    // In a fresh block the filters must not count as steady, or they would jump to their targets
    // and lose the glide that hurryFilters() has just set up.
    inputFilter.begin(n, isSteady && !isFresh);
    outputFilter.begin(n, isSteady && !isFresh);
    levelFilter.begin(n, isSteady);
    isFresh = false;
    dsp::Ramp push = bias.over(n, isSteady), gain = drive.over(n, isSteady), back = makeup.over(n, isSteady);
    auto input = inputFilter, level = levelFilter;
    dsp::runBothSides(out, in, n, [&](Float4 x) {
        const Float4 y = input.process_sample(x);
        return (y + level.process_sample(dsp::abs(y)) * Float4(push.next())) * Float4(gain.next());
    });
    inputFilter = input;
    levelFilter = level;

    float* const* const fast = oversampler.up(out, n);
    const int length = oversampling * n;
    const dsp::Ramp share = type.over(length, isSteady);
    for (std::size_t side : { 0u, 1u }) {
        // Sized for blocks of up to 64 samples, so n must not exceed that.
        float old[oversampling * 64];
        // A share below 1 means that a change of type is still under way. The input is copied
        // first, because the new curve overwrites it in place.
        if (share.value < 1.0f) {
            std::copy_n(fast[side], length, old);
            shapers[side].process(type.before(), old, length);
        }
        shapers[side].process(type.now(), fast[side], length);
        // The i + 1 lets the last sample reach the share at which the next block begins: from 0 in
        // steps of 1 / 256, sample 255 gets exactly 1.
        if (share.value < 1.0f)
            for (int i = 0; i < length; ++i)
                fast[side][i] =
                    old[i] + (share.value + share.step * static_cast<float>(i + 1)) * (fast[side][i] - old[i]);
    }
    oversampler.down(out, n);

    auto output = outputFilter;
    dsp::runBothSides(out, out, n, [&](Float4 x) { return output.process_sample(x * Float4(back.next())); });
    outputFilter = output;
}

}  // namespace kqv::pi::dist2
