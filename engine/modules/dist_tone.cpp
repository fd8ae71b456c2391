/*
 * A tone control in a single state-variable filter: update() turns the tone and mid settings into
 * its coefficients, scaled to the mid frequency, and process() runs the sound through a copy that
 * is written back at the end, so the next block continues from there.
 */
#include "engine/modules/dist_tone.h"

namespace kqv::pi::dtone1 {
namespace {

using namespace param;

enum Parameter { tone, midBoost, midHz };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Tone", "%", linear(0.0, 1.0), 0.5, percent("%5.1f"), 0, 0.01 },
    { "Mid Boost\nMid", "%", linear(-1.0, 1.0), 0.0, percent("%+6.1f"), 0, 0.01 },
    { "Mid Frequency\nMid Freq\nMidF", "Hz", logarithmic(300.0, 1200.0), 530.0, plain("%4.0f"), 0, 0.01, 0, 3 },
};

constexpr ModuleIdentity identity{ "dtone1", "Distortion Tone Stage\nDistortion Tone\nDist Tone", "eq:tilt",
                                   parameters };

}  // namespace

DistToneDesc::DistToneDesc() : ModuleDesc(identity) {}
DistTone::DistTone(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

/// The network of a passive tone control: bass and treble paths that meet around the mid frequency.
void DistTone::update(Groups) noexcept {
    // Bends the tone setting: 0, 0.5 and 1 give a treble of 0, 0.62 and 1, and the bass is the
    // rest up to 1.
    const double treble = (1.48 - 0.48 * value(tone)) * value(tone), bass = 1.0 - treble;
    // Runs from -0.2 to 1; a boost of 0 gives 0.4.
    const double mid = 0.4 + 0.6 * value(midBoost);
    filter.tune({ 13600.0 + 40000.0 * bass, 1026.08 * bass + 4598.704 * (2.0 * mid + 1.0), 1143.0157 * treble, 33600.0,
                  12645.546 * (1.0 - mid / 2.0), 819.2734375 },
                dsp::prewarp(value(midHz), sampleRate));
}

void DistTone::process(const Block& block) noexcept {
    filter.begin(block.n, block.isSteady);
    dsp::iir::StateVariable running = filter;
    dsp::runBothSides(block.out, block.in, block.n, [&](dsp::Float4 x) { return running.process_sample(x); });
    filter = running;
}

}  // namespace kqv::pi::dtone1
