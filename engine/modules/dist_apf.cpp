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

constexpr float modeFadeSamples = 64.0f, unheard = -0.5f;

}  // namespace

DistApfDesc::DistApfDesc() : ModuleDesc(identity) {}

DistApf::DistApf(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {
    static const auto coefs42 = dsp::halfband::design<3>(0.225513);
    static const auto coefs21 = dsp::halfband::design<8>(0.0159287);
    upsampler.set_coefs(coefs42.data(), coefs21.data());
    downsampler.set_coefs(coefs42.data(), coefs21.data());
}

void DistApf::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    states.set_ramp_time(gainRow, 441.0 / sampleRate);  // the same number of samples at every rate
    for (auto& samples : fastSamples) samples.assign(static_cast<std::size_t>(4 * maxBlockLength), 0.0f);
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
    upsampler.clear_buffers();
    downsampler.clear_buffers();
    lastGain = gain;
    modeFade = isOversampling ? 1.0f : unheard;
}

void DistApf::process(const Block& block) noexcept {
    if (block.isSteady) lastGain = gain;

    // A path that starts takes over the other one's filter. The oversampler runs unheard until it has filled.
    if (isOversampling && modeFade == unheard) {
        oversampled.channels = plain.channels;
        upsampler.clear_buffers();
        downsampler.clear_buffers();
    }
    if (!isOversampling && modeFade == 1.0f) plain.channels = oversampled.channels;

    const float start = modeFade, step = (isOversampling ? 1.0f : -1.0f) / modeFadeSamples;
    modeFade = std::clamp(start + step * static_cast<float>(block.n), unheard, 1.0f);
    if (start == 1.0f && isOversampling) {
        processOversampled(block, block.out);
    } else {
        processPlain(block, block.out);
        if (start != modeFade) {
            float* const fade[] = { fadeSamples[0].data(), fadeSamples[1].data() };
            processOversampled(block, fade);
            for (int c = 0; c < block.channels; ++c)
                for (int i = 0; i < block.n; ++i) {
                    const float share = std::clamp(start + step * static_cast<float>(i), 0.0f, 1.0f);
                    block.out[c][i] += (fade[c][i] - block.out[c][i]) * share;
                }
        }
    }
    lastGain = gain;
}

void DistApf::processPlain(const Block& block, float* const* out) noexcept {
    for (int c = 0; c < block.channels; ++c) {
        std::copy_n(block.in[c], block.n, out[c]);
        plain.channels[static_cast<std::size_t>(c)].process(out[c], block.n, lastGain, gain, plain);
    }
}

void DistApf::processOversampled(const Block& block, float* const* out) noexcept {
    float *left = fastSamples[0].data(), *right = fastSamples[1].data();
    const bool isStereo = block.channels == 2;
    if (isStereo) {
        upsampler.process_block(left, right, block.in[0], block.in[1], block.n);
    } else {
        upsampler.process_block(left, block.in[0], block.n);
    }
    for (int c = 0; c < block.channels; ++c)
        oversampled.channels[static_cast<std::size_t>(c)].process(fastSamples[static_cast<std::size_t>(c)].data(),
                                                                  4 * block.n, lastGain, gain, oversampled);
    if (isStereo) {
        downsampler.process_block(out[0], out[1], left, right, block.n);
    } else {
        downsampler.process_block(out[0], left, block.n);
    }
}

void DistApf::Path::tune(double rate, double slewRateHz) noexcept {
    constexpr double restHz = 11025.0, swingHz = 21050.0, pi = std::numbers::pi;
    slope = static_cast<float>(swingHz * pi / rate);
    offset = static_cast<float>(restHz * pi / rate - pi / 4.0);
    slewStep = static_cast<float>(slewRateHz / rate);
}

void DistApf::Path::Channel::process(float* samples, int count, float gainStart, float gainEnd,
                                     const Path& path) noexcept {
    const float gainStep = (gainEnd - gainStart) / static_cast<float>(count);
    Channel state = *this;
    for (int i = 0; i < count; ++i) {
        const float x = samples[i];
        const float target = std::clamp(x * (gainStart + gainStep * static_cast<float>(i)), -0.5f, 0.5f);
        state.control += std::clamp(target - state.control, -path.slewStep, path.slewStep);

        // tan(w), the coefficient of a first-order all-pass, as a series; the limit keeps it stable at any rate.
        const float w = state.control * path.slope + path.offset, square = w * w;
        const float series = w + w * square * (0.3345f + square * (0.121f + 0.0884f * square));
        const float coef = std::clamp(series, -0.999f, 0.999f);
        state.y1 = coef * (x - state.y1) + state.x1;
        state.x1 = x;
        samples[i] = state.y1;
    }
    *this = state;
}

}  // namespace kqv::pi::distapf
