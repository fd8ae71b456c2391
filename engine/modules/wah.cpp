/*
 * Runs both sides through one resonant filter and then through a limiter. update() turns the two
 * controls into filter coefficients for the rate that prepare() stored. process() and do_listen()
 * share play(), so the state moves on in the same way whether or not the result is used.
 */
#include "engine/modules/wah.h"

namespace kqv::pi::wah1 {
namespace {

using namespace param;

enum Parameter { frequencyHz, selectivity };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category, flags
    { "Frequency\nFreq", "Hz", logarithmic(120.0, 3840.0), 678.8225099390856, plain("%6.1f"), 0, 0.01, 0, 3, 1 },
    { "Selectivity\nQ", "", logarithmic(1.0, 32.0), 5.0, plain("%4.1f"), 0, 0.01 },
};

constexpr ModuleIdentity identity{ "wah1", "Wah-wah", "eq:filter", parameters };

}  // namespace

WahDesc::WahDesc() : ModuleDesc(identity) {}
Wah::Wah(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Wah::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    limiter.set_sample_freq(sampleRate);
}

void Wah::clear() noexcept {
    filter.clear_buffers();
    limiter.clear_buffers();
}

void Wah::update(Groups) noexcept {
    const double f = value(frequencyHz), high = f / (1000.0 * value(selectivity)), band = 1.5 * f / 1000.0;
    // The scale starts at 120 Hz, so this stays positive: 0.42 there and 0.98 at 3840 Hz. Its
    // square makes the fifth coefficient shrink faster than high on the way down.
    const double sharpness = 1.0 - 70.0 / f;
    filter.tune({ 0.0, band, 0.5 * high, 1.0, sharpness * sharpness * high, 1.0 }, dsp::prewarp(f, sampleRate));
}

void Wah::play(float* const* out, const float* const* in, int n, bool isSteady) noexcept {
    filter.begin(n, isSteady);
    dsp::iir::StateVariable running = filter;
    dsp::runBothSides(out, in, n, [&](dsp::Float4 x) { return running.process_sample(x); });
    // Without this the ringing of the local copy would be lost between blocks.
    filter = running;
    limiter.process_block(out, n);
}

void Wah::process(const Block& block) noexcept {
    play(block.out, block.in, block.n, block.isSteady);
}

void Wah::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    float left[maxBlock], right[maxBlock];
    float* const unheard[] = { left, right };
    play(unheard, in, n, true);
}

}  // namespace kqv::pi::wah1
