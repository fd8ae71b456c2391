/*
 * Models a resistor feeding a capacitor with two opposed diodes across it, and computes the
 * capacitor's voltage for each fast sample. A block is multiplied by the drive, upsampled, clipped
 * hard with rounded corners, run through the circuit and downsampled; makeup gain and a 5 Hz
 * high-pass come last. circuit() does the costly part, the logarithms and divisions, for short
 * pieces, so that solve() needs one omega() per sample. Clipper history, capacitor state and
 * filters carry over between blocks until clear().
 */
#include "engine/modules/diode_clipper.h"

#include "engine/dsp/simd_math.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace kqv::pi::dclip {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { distortionGain, lowPassHz, shapeChoice, preClipLevel };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Distortion gain\nDist gain\nGain\nG", "dB", logarithmic(0.1, 1000.0), 1.0, decibels("%+5.1f"), 0, 0.01 },
    { "Low-pass filter cutoff frequency\nLPF cutoff frequency\nLPF frequency\nLPF freq\nLPF", "Hz",
      logarithmic(20.0, 20480.0), 20480.0, plain("%5.0f"), 0, 0.0, 0, 3 },
    { "Shape\nShp", "", choice("Sym-H\nAsym-H\nSym-S\nAsym-S"), 0.0, chosenText() },
    { "Preclip level\nPreclip lvl\nPreclip\nPCl", "dB", logSegments(8, 1.0, 100.0), 100.0, decibels("%+5.1f") },
};

constexpr ModuleIdentity identity{ "dclip", "Diode clipper\nDiode clip\nD. clip\nDClip", "distortion\namp-simulator",
                                   parameters };

struct Diode {
    double saturationCurrent, ideality;
};
struct Pair {
    Diode positive, negative;  // by the direction in which they conduct
};
// Indexed by the number of the shape, so the order follows the names in the choice above. In the
// second and fourth pairs the two directions differ, which shifts the average of the output.
constexpr Pair diodes[] = {
    { { 1e-16, 40.0 / 29.0 }, { 1e-16, 40.0 / 29.0 } },
    { { 1e-16, 40.0 / 29.0 }, { 1e-7, 160.0 / 29.0 } },
    { { 8e-6, 400.0 / 29.0 }, { 8e-6, 400.0 / 29.0 } },
    { { 5e-6, 400.0 / 29.0 }, { 1e-5, 800.0 / 29.0 } },
};

// In ohms and volts. The capacitor has no constant: its size follows from this resistor and the
// corner frequency.
constexpr double resistor = 2200.0, thermalVoltage = 0.026;
constexpr float inputScale = 8.0f;  // volts at full scale

Float4 select(dsp::Int4 condition, Float4 yes, Float4 no) noexcept {
    return condition ? yes.lanes : no.lanes;
}

/// Wright's omega: w + ln w = x. An estimate, refined by one step of Newton's method.
Float4 omega(Float4 x) noexcept {
    const Float4 one(1.0f), octave(std::numbers::log2e_v<float>);
    // Meant for x from about -3.34 to 8. The cubic is close to 0 at the lower end and 5.92 at the
    // upper, where x - ln x is 5.92 too, so the estimate doesn't jump at either seam.
    const Float4 cubic =
        ((Float4(-0.0013142931f) * x + Float4(0.047759313f)) * x + Float4(0.36319527f)) * x + Float4(0.63131833f);
    // max() keeps the logarithm defined in lanes with a small x, whose result is thrown away
    // below.
    const Float4 large = x - dsp::fastLog2(dsp::max(x, one)) * Float4(std::numbers::ln2_v<float>);
    const Float4 small = select(x.lanes > -3.3414595f, cubic, Float4(0.0f));
    const Float4 estimate = select(x.lanes >= 8.0f, large, small);
    // For x = 0 the cubic gives 0.631 and this step 0.570; the true value is 0.567. Far below zero
    // the estimate is 0, and what remains is e to the power of x.
    return estimate - (estimate - dsp::fastExp2((x - estimate) * octave)) / (estimate + one);
}

}  // namespace

DiodeClipperDesc::DiodeClipperDesc() : ModuleDesc(identity) {}
DiodeClipper::DiodeClipper(piapi::HostInterface& newHost)
    : EffectModule(newHost, identity), oversampler(dsp::HalfbandPair::steep()) {}

/// The wave between two samples is treated as a parabola. `start` is its slope at the later one, `bend` its square
/// term.
void PreClipper::round(float slopeThere, float bend, float level, float sign) noexcept {
    // With t = 0 at inputs[1] and t = -1 at inputs[2], a crossing solves bend * t * t + slopeThere
    // * t + distance = 0. A wave that just touches the level has no corner.
    const float distance = inputs[1] - sign * level, root = slopeThere * slopeThere - 4.0f * bend * distance;
    if (!(root > 0.0f)) return;
    // In this form the roots stay exact where the wave is steep and straight.
    const float q = -0.5f * (slopeThere + std::copysign(std::sqrt(root), slopeThere));
    // On a straight line bend is 0 and the first root infinite, so the range test drops it; the
    // second still holds. A crossing at t = 0 is left to the next call, where that sample sits at
    // -1.
    for (float t : { q / bend, distance / q }) {
        if (!(t >= -1.0f && t < 0.0f)) continue;
        const float d = t + 1.0f, d2 = d * d, d3 = d2 * d, d4 = d3 * d, d5 = d4 * d;
        const float corner = sign * std::min(std::abs(2.0f * bend * t + slopeThere), 8.0f);
        // d is how far the crossing lies after inputs[2]. At d = 0 and a slope of 1, outputs[2]
        // moves by 7/30, its two neighbours by 1/120 and outputs[0] not at all.
        outputs[3] -= corner * (-d5 / 120.0f + d4 / 24.0f - d3 / 12.0f + d2 / 12.0f - d / 24.0f + 1.0f / 120.0f);
        outputs[2] -= corner * (d5 / 40.0f - d4 / 12.0f + d2 / 3.0f - d / 2.0f + 7.0f / 30.0f);
        outputs[1] -= corner * (-d5 / 40.0f + d4 / 24.0f + d3 / 12.0f + d2 / 12.0f + d / 24.0f + 1.0f / 120.0f);
        outputs[0] -= corner * d5 / 120.0f;
    }
}

float PreClipper::process(float x, float level) noexcept {
    inputs = { x, inputs[0], inputs[1] };
    outputs = { std::clamp(x, -level, level), outputs[0], outputs[1], outputs[2] };
    // For inputs of 1, 2, 1 bend is -1 and slope 0. Halfway back the parabola is at 1.75, a
    // straight line at 1.5; bulge is this quarter.
    const float bend = 0.5f * (inputs[0] + inputs[2]) - inputs[1], slope = 0.5f * (inputs[0] - inputs[2]);
    // Far inside or outside there is no corner between the two older samples, even where the wave bulges.
    const float bulge = 0.25f * std::abs(bend), highest = std::max(inputs[1], inputs[2]) + bulge,
                lowest = std::min(inputs[1], inputs[2]) - bulge;
    if (highest >= level && lowest <= level) round(slope, bend, level, 1.0f);
    if (highest >= -level && lowest <= -level) round(slope, bend, level, -1.0f);
    // Later corners can't reach this sample any more.
    return outputs[3];
}

void DiodeClipper::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    offsetFilter.tune(dsp::firstOrderHighpass, dsp::prewarp(5.0, sampleRate));
    oversampler.prepare(maxBlockLength);
}

int DiodeClipper::latencySamples() const noexcept {
    return static_cast<int>(std::lround(oversampler.delaySamples(sampleRate) + 3.0 / oversampling));
}

void DiodeClipper::update(Groups) noexcept {
    const float gain = static_cast<float>(value(distortionGain));
    // Below a gain of 1 the makeup undoes the drive: at 0.5 they are 4 and 1/4. Above it the
    // makeup stays at 1/8, so quiet sound gets louder.
    drive.to(inputScale * gain);
    makeup.to(1.0f / (inputScale * std::min(1.0f, gain)));
    cornerOctaves.to(static_cast<float>(std::log2(value(lowPassHz))));
    entry.takeTime(sampleRate / value(lowPassHz));
    clipOctaves.to(static_cast<float>(std::log2(value(preClipLevel))));
    shape.to(static_cast<int>(std::lround(value(shapeChoice))));
}

void DiodeClipper::clear() noexcept {
    clippers = {};
    state = stateBefore = {};
    entry.restart();
    offsetFilter.clear_buffers();
    oversampler.clear_buffers();
}

// One step of the trapezoidal rule, counting just the diode that conducts, leaves y = linear -
// offset * exp(y / voltage). With w = offset / voltage * exp(y / voltage) this becomes w + ln w =
// linear / voltage + ln(offset / voltage), which omega() solves. Offset and voltage share their
// sign, so the ratio has a logarithm in both halves.
DiodeClipper::Circuit DiodeClipper::circuit(int which, double cornerHz) const noexcept {
    const auto lanes = [](double x) { return Float4(static_cast<float>(x)); };
    const double k = 2.0 * oversampling * sampleRate;  // of the trapezoidal rule
    const double rc = 1.0 / (2.0 * std::numbers::pi * cornerHz), share = 1.0 / (rc * k + 1.0);
    const auto half = [&](Diode diode, double sign) {
        const double offset = sign * resistor * diode.saturationCurrent * share;
        const double voltage = sign * thermalVoltage * diode.ideality;
        return Circuit::Half{ lanes(offset), lanes(1.0 / voltage), lanes(std::log(offset / voltage)), lanes(voltage) };
    };
    const Pair& pair = diodes[which];
    return { lanes(1.0 / rc), lanes(rc * share), half(pair.positive, 1.0), half(pair.negative, -1.0), lanes(-2.0 * k) };
}

Float4 DiodeClipper::solve(Float4 x, Float4& state, const Circuit& circuit) noexcept {
    const Float4 current = x * circuit.inputShare - state;
    // The input alone can't tell which diode conducts, since the charge may outweigh it.
    const dsp::Int4 isNegative = current.lanes < 0.0f;
    const auto& [up, down] = std::pair(circuit.positive, circuit.negative);
    const Float4 linear = current * circuit.stateShare + select(isNegative, down.offset, up.offset);
    const Float4 bent = omega(linear * select(isNegative, down.exponent, up.exponent) +
                              select(isNegative, down.logarithm, up.logarithm));
    const Float4 y = linear - bent * select(isNegative, down.voltage, up.voltage);
    // state is minus the sum of k * y and the slope of y. The equation just solved gives that
    // slope, so the diode needn't be evaluated again.
    state = circuit.feedback * y - state;
    return y;
}

void DiodeClipper::process(const Block& block) noexcept {
    const int length = oversampling * block.n;
    dsp::Ramp gain = drive.over(block.n, block.isSteady), back = makeup.over(block.n, block.isSteady);
    dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) { return x * Float4(gain.next() * entry.next()); });
    float* const* const fast = oversampler.up(block.out, block.n);

    const dsp::Ramp octaves = clipOctaves.over(length, block.isSteady);
    const float level = std::exp2(octaves.value);
    for (std::size_t side : { 0u, 1u }) {
        PreClipper clipper = clippers[side];
        dsp::Ramp moving = octaves;
        for (int i = 0; i < length; ++i)
            fast[side][i] = clipper.process(fast[side][i], moving.step == 0.0f ? level : dsp::fastExp2(moving.next()));
        clippers[side] = clipper;
    }

    // A new corner needs logarithms, and one for each block would click.
    constexpr int pieceLength = 8;
    dsp::Ramp share = shape.over(length, block.isSteady), corner = cornerOctaves.over(block.n, block.isSteady);
    // The old diodes go on from the same charge as the new ones.
    if (shape.isNew()) stateBefore = state;
    const bool isFading = share.value < 1.0f;
    Circuit now, before;
    for (int begin = 0; begin < block.n; begin += pieceLength) {
        const int n = std::min(pieceLength, block.n - begin);
        // Each piece uses the corner at its end. A resting corner costs one calculation per block,
        // a moving one a calculation for every 32 fast samples.
        corner.value += corner.step * static_cast<float>(n);
        if (begin == 0 || corner.step != 0.0f) {
            const double cornerHz = std::exp2(corner.value);
            now = circuit(shape.now(), cornerHz);
            if (isFading) before = circuit(shape.before(), cornerHz);
        }
        float* const piece[] = { fast[0] + oversampling * begin, fast[1] + oversampling * begin };
        Float4 running = state, fading = stateBefore;
        if (isFading) {
            dsp::runBothSides(piece, piece, oversampling * n, [&](Float4 x) {
                const Float4 old = solve(x, fading, before);
                return old + Float4(share.next()) * (solve(x, running, now) - old);
            });
        } else {
            dsp::runBothSides(piece, piece, oversampling * n, [&](Float4 x) { return solve(x, running, now); });
        }
        state = running;
        stateBefore = fading;
    }
    oversampler.down(block.out, block.n);

    offsetFilter.begin(block.n, block.isSteady);
    auto offset = offsetFilter;
    dsp::runBothSides(block.out, block.out, block.n,
                      [&](Float4 x) { return offset.process_sample(x * Float4(back.next())); });
    offsetFilter = offset;
}

}  // namespace kqv::pi::dclip
