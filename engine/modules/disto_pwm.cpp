/*
 * Replaces the sound by pulses of fixed height: when the low-passed input rises through a small
 * threshold, a pulse of the set length starts. The input's level therefore doesn't set the height,
 * only its crossings count. Each side has its own Pulse, and a high-pass filter then removes the
 * constant part.
 */
#include "engine/modules/disto_pwm.h"

namespace kqv::pi::distpwm {
namespace {

using namespace param;
using dsp::Float4;

constexpr MapPoint lengthPoints[] = { { 0.0, 0.000025 }, { 0.5, 0.00025 }, { 1.0, 0.0025, true } };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category, flags
    { "Pulse Width\nPulse W\nPW", "ms", piecewise(lengthPoints, 0.000025, 0.0025), 0.00025, milliseconds("%6.2f"), 0,
      0.0, 0, 0, 1 },
};

constexpr ModuleIdentity identity{ "distpwm", "Pulse Width Modulation distortion\nPWM distortion\nPWM disto",
                                   "distortion\nsynth", parameters };

constexpr float height = 0.125f;
constexpr float threshold = 0.0001f;  // hiss below it starts nothing

}  // namespace

DistoPwmDesc::DistoPwmDesc() : ModuleDesc(identity) {}
DistoPwm::DistoPwm(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void DistoPwm::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    inputFilter.tune(dsp::butterworthLowpass, dsp::prewarp(1500.0, sampleRate));
    outputFilter.tune(dsp::firstOrderHighpass, dsp::prewarp(30.0, sampleRate));
    isNew = true;
}

void DistoPwm::update(Groups) noexcept {
    // From seconds to samples, with the fraction kept: 0.25 ms at 44100 Hz is 11.025 samples.
    pulseSamples = static_cast<float>(value(0) * sampleRate);
}

void DistoPwm::clear() noexcept {
    pulses = {};
    inputFilter.clear_buffers();
    outputFilter.settle(Float4(-height));  // the level between pulses is silence
    // A clock of 0 lies inside a pulse, so the first clear() after prepare() lets both sides start
    // with one.
    if (isNew)
        for (Pulse& pulse : pulses) pulse.clock = 0.0f;
    isNew = false;
}

/// Edges lie between samples: the sample that holds one is a mixture of both levels.
float DistoPwm::Pulse::next(float x, float length) noexcept {
    float level = height;
    if (isArmed) {
        // One pulse per cycle: after a start, the input must fall below -threshold before the next
        // one can follow.
        if (x < -threshold) isArmed = false;
    } else if (x > threshold) {
        isArmed = true;
        // The part of this sample that lies after the crossing. From -0.1 to 0.3 that is 0.75, and
        // the mixture is 0.125 * (2 * 0.75 - 1) = 0.0625.
        clock = (x - threshold) / (x - last);
        level = height * (2.0f * clock - 1.0f);
    }
    const float beyond = clock - length;
    if (beyond > 1.0f) {
        level = -height;
    } else if (beyond >= 0.0f) {
        // beyond is the share of the sample after the falling edge: a quarter takes 0.125 down to
        // 0.0625.
        level += (-height - level) * beyond;
        clock = ended;
    }
    last = x;
    clock += 1.0f;
    return level;
}

void DistoPwm::process(const Block& block) noexcept {
    inputFilter.begin(block.n, block.isSteady);
    outputFilter.begin(block.n, block.isSteady);
    auto input = inputFilter;
    auto output = outputFilter;
    auto running = pulses;
    dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) {
        const Float4 pitch = input.process_sample(x);
        const float left = running[0].next(pitch.lanes[0], pulseSamples);
        return output.process_sample({ left, running[1].next(pitch.lanes[1], pulseSamples), 0.0f, 0.0f });
    });
    inputFilter = input;
    outputFilter = output;
    pulses = running;
}

}  // namespace kqv::pi::distpwm
