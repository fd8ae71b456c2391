/*
 * Sends the sound through a one-pole high-pass, a resonance that the pedal moves, and a soft
 * clipper. The Circuit constructor turns a build's parts into coefficients, and Memory::process()
 * combines these with the pedal's share for each sample. When the build changes, process() runs
 * the old and the new one side by side and crossfades. do_listen() only keeps the current build's
 * memory going.
 */
#include "engine/modules/wah2.h"

#include "engine/dsp/design.h"

#include <cmath>
#include <numbers>

namespace kqv::pi::wah2 {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { position, build };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category, flags
    { "Position\nPos", "%", linear(0.0, 1.0), 0.5, percent("%5.1f"), 0, 0.01, 0, 0, 1 },
    { "Type", "", choice("GCB-95\nV-847\nOriginal\nVelbrin\nVocal\nExtreme"), 0.0, chosenText(), 1 },
};
enum Group { pedalGroup, buildGroup };

constexpr ModuleIdentity identity{ "wah2", "Wah-wah (CryBaby)", "eq:filter", parameters };

/// What loads the resistor that damps the resonance.
enum Load { alone, withInput, withTransistor };

/// Ohm, farad and henry.
struct Parts {
    double collector, loadA, loadB, emitter, currentGain;
    double tankCapacitor, inputCapacitor, inputResistor, damping;
    Load load;
    double inductor, divider;
};

// clang-format off
constexpr Parts builds[] = {
    { 22000.0, 100000.0, 470000.0, 390.0, 250.0, 1e-8, 1e-8, 68000.0, 33000.0, withTransistor, 0.5, 1500.0 },  // GCB-95
    { 22000.0, 100000.0, 470000.0, 510.0, 650.0, 1e-8, 1e-8, 68000.0, 33000.0, withInput, 0.5, 1500.0 },  // V-847
    { 22000.0, 100000.0, 470000.0, 470.0, 250.0, 1e-8, 1e-8, 68000.0, 33000.0, withTransistor, 0.66, 1500.0 },  // Original
    { 22000.0, 100000.0, 470000.0, 470.0, 250.0, 1e-8, 1e-8, 68000.0, 100000.0, withTransistor, 0.5, 1500.0 },  // Velbrin
    { 22000.0, 100000.0, 470000.0, 510.0, 250.0, 1.5e-8, 8e-9, 68000.0, 47000.0, withTransistor, 0.5, 800.0 },  // Vocal
    { 22000.0, 100000.0, 470000.0, 150.0, 1200.0, 1e-8, 4.7e-8, 220000.0, 150000.0, alone, 0.5, 100.0 },  // Extreme
};
// clang-format on

double parallel(double a, double b) noexcept {
    return a * b / (a + b);
}

/// Bends from 0.72 or 0.8 on, and levels off at -0.92 and 1.
Float4 clipped(Float4 x) noexcept {
    // The limits lie where the slope reaches zero, 1 - 2.5 * 0.4 at 1.2, so the clamp leaves no
    // corner. An input of 1.0 becomes 1.0 - 1.25 * 0.04 = 0.95.
    const Float4 inside = dsp::limited(x, Float4(-1.12f), Float4(1.2f)), none(0.0f), bend(1.25f);
    const Float4 above = dsp::max(inside - Float4(0.8f), none), below = dsp::min(inside + Float4(0.72f), none);
    return inside - bend * above * above + bend * below * below;
}

}  // namespace

Wah2Desc::Wah2Desc() : ModuleDesc(identity) {}
Wah2::Wah2(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

Wah2::Circuit::Circuit(int number, double sampleRate) noexcept {
    constexpr double turn = 2.0 * std::numbers::pi;
    const Parts& parts = builds[number];
    const double emitter = 0.025 * parts.collector / 3.7 + parts.emitter;
    // Indexed by Load, so the order has to be the same.
    const double loads[] = { parts.damping, parallel(parts.damping, parts.inputResistor),
                             parallel(parts.damping, parts.currentGain * emitter) };
    // The stage inverts. The first build gets about -17370 / 539, or -32.
    const double gain = -parallel(parallel(parts.collector, parts.loadA), parts.loadB) / emitter;

    const double k = dsp::prewarp(1.0 / (turn * parts.inputResistor * parts.inputCapacitor), sampleRate);
    // A one-pole high-pass by the bilinear transform, scaled by the gain. With 68000 ohm and 1e-8
    // farad its corner is near 234 Hz.
    inputGain = gain * k / (k + 1.0);
    inputFeedback = (1.0 - k) / (1.0 + k);

    const double tankHz = 1.0 / (turn * std::sqrt(parts.inductor * parts.tankCapacitor));
    const double w = turn * dsp::designTurns(tankHz, sampleRate), cosine = std::cos(w);
    const double share = parts.divider / (parts.inputResistor + parts.divider);
    // A smaller load damps more. The first build ends up at a q of about 2.7.
    const double q = std::sqrt(parts.tankCapacitor / parts.inductor) * parallel(loads[parts.load], parts.inputResistor);
    const double alpha = std::sin(w) / (2.0 * q);
    const double band = q * alpha / (turn * tankHz * parts.inputResistor * parts.tankCapacitor);
    // Equal to share times the denominator plus band * (1 - z^-2): beside the resonance, a little
    // of the amplified sound passes unfiltered, about 0.022 of it for a divider of 1500.
    numerator = { share * (1.0 + alpha) + band, -2.0 * share * cosine, share * (1.0 - alpha) - band };
    denominator = { 1.0 + alpha, -2.0 * cosine, 1.0 - alpha };
    // gain is negative, so the outer terms of pedal are positive and act like more weight on the
    // s^2 term. A pedal share of 0.92 divides the first build's 2251 Hz by about sqrt(1 + 32 *
    // 0.92), down to some 400 Hz.
    const double back = gain * (1.0 + cosine);
    pedal = { -back / 2.0, back, -back / 2.0 };
}

void Wah2::update(Groups changed) noexcept {
    // The circuit takes in sampleRate only here, so a new rate needs an update with this group
    // set.
    if (changed[buildGroup]) circuit.to(Circuit(static_cast<int>(std::lround(value(build))), sampleRate));
    const double p = 1.0 - value(position);  // the pedal's resistor isn't quite linear
    // Position 0 gives 0.923, 0.5 gives about 0.514 and 1 gives 0: the further the pedal, the less
    // feedback and the higher the resonance.
    pedal.to(static_cast<float>(((0.0342 * p - 0.261) * p + 1.15) * p));
}

Float4 Wah2::Memory::process(Float4 in, const Circuit& circuit, double pedalShare) noexcept {
    const auto coef = [&](std::size_t i) { return circuit.denominator[i] + circuit.pedal[i] * pedalShare; };
    const Pair x{ in.lanes[0], in.lanes[1] };
    const Pair u = circuit.inputGain * (x - x1) - circuit.inputFeedback * u1;
    const Pair driving = circuit.numerator[0] * u + circuit.numerator[1] * u1 + circuit.numerator[2] * u2;
    // coef(0) can't reach zero, as the pedal adds a positive term to 1 + alpha.
    const Pair ringing = (driving - coef(2) * f2 - coef(1) * f1) * (1.0 / coef(0));
    const Float4 out = clipped({ static_cast<float>(ringing[0]), static_cast<float>(ringing[1]), 0.0f, 0.0f });
    x1 = x;
    u2 = u1;
    u1 = u;
    f2 = f1;
    // Ringing of 1.2 leaves as 1.0 but is stored as 1.19. f2 has to take the old f1 before this.
    f1 = ringing + 0.05 * (Pair{ out.lanes[0], out.lanes[1] } - ringing);  // clipping hardly reaches the resonance
    return out;
}

void Wah2::process(const Block& block) noexcept {
    dsp::Ramp share = circuit.over(block.n, block.isSteady), way = pedal.over(block.n, block.isSteady);
    // Both builds go on from the same state, so neither has to start from silence during the
    // crossfade.
    if (circuit.isNew()) memoryBefore = memory;
    const Circuit now = circuit.now(), before = circuit.before();
    Memory running = memory, fading = memoryBefore;
    if (share.value == 1.0f) {
        dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) { return running.process(x, now, way.next()); });
    } else {
        dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) {
            // Taken once for both builds, since a second next() would run through the pedal's ramp
            // too fast.
            const float pedalShare = way.next();
            const Float4 old = fading.process(x, before, pedalShare);
            return old + Float4(share.next()) * (running.process(x, now, pedalShare) - old);
        });
    }
    memory = running;
    memoryBefore = fading;
}

void Wah2::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    // Nobody hears a crossfade here, so its ramp is dropped and one build is enough.
    circuit.over(n, true);
    const float pedalShare = pedal.over(n, true).value;
    const Circuit now = circuit.now();
    Memory running = memory;
    for (int i = 0; i < n; ++i) running.process({ in[0][i], in[1][i], 0.0f, 0.0f }, now, pedalShare);
    memory = running;
}

}  // namespace kqv::pi::wah2
