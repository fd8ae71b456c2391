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

void Wah::update(Groups) noexcept {
    const double f = value(frequencyHz), high = f / (1000.0 * value(selectivity)), band = 1.5 * f / 1000.0;
    const double sharpness = 1.0 - 70.0 / f;
    filter.tune({ 0.0, band, 0.5 * high, 1.0, sharpness * sharpness * high, 1.0 }, dsp::prewarp(f, sampleRate));
}

void Wah::process(const Block& block) noexcept {
    filter.begin(block.n, block.isSteady);
    dsp::iir::StateVariable running = filter;
    dsp::runBothSides(block.out, block.in, block.n, [&](dsp::Float4 x) { return running.process_sample(x); });
    filter = running;
}

void Wah::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    filter.begin(n, true);
    dsp::iir::StateVariable running = filter;
    for (int i = 0; i < n; ++i) running.process_sample({ in[0][i], in[1][i], 0.0f, 0.0f });
    filter = running;
}

}  // namespace kqv::pi::wah1
