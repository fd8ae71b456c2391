/*
 * Computes modulation curves in steps of any length. LfoModule keeps one oscillator in a variant
 * and passes changed settings on to it; a tick advances the oscillator, then the smoothing, then
 * the hold, and `get_val` only reads. In OscPhase, the phase runs from PhaseGenChaos through
 * PhaseDistortion into a wave function, whose value then gets its sign and polarity. An oscillator
 * has to be configured before it is ticked, because its step sizes derive from the settings.
 */
#include "engine/dsp/lfo.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::dsp::ctrl::lfo {
namespace {

// Floor rather than truncation, so that a negative phase lands in the turn too: -0.25 becomes
// 0.75.
double wrapped(double phase) noexcept {
    return phase - std::floor(phase);
}

/// sin(2 pi phase) within 0.001.
double fastSine(double phase) noexcept {
    // The phase must lie within 0..1. The parabola meets the sine at its zeros and peaks, and the
    // second line corrects the rest: phase 0.125 gives 0.75, then 0.75 + 0.224 * (0.5625 - 0.75) =
    // 0.708.
    const double half = 0.5 - phase, parabola = 8.0 * half - 16.0 * half * std::abs(half);
    return parabola + 0.224008 * (parabola * std::abs(parabola) - parabola);
}

double parabola(double phase) noexcept {
    const double a = 2.0 * phase - 1.0;
    return 1.0 - 2.0 * a * a;
}

/// From 1 down to -1 at variation 0, then up again; variation 1 flattens both slopes towards a square.
double variSlope(double phase, const LfoSettings& settings) noexcept {
    // A turn of 0 never enters the first branch, so nothing divides by it. With variation 1 at
    // 0.5, the curve falls from 1 to 0, jumps to -1 and climbs back to 0.
    const double turn = settings.variation[0], rise = 2.0 * (1.0 - settings.variation[1]);
    if (phase < turn) return 1.0 - rise * phase / turn;
    return rise * (phase - turn) / std::max(1.0 - turn, 1e-9) - 1.0;
}

}  // namespace

double LfoSettings::periodSamples() const noexcept {
    // At least one sample, so that steps divided by it stay finite even for a period of 0.
    return std::max(1.0, period * sampleFreq);
}

double LfoSettings::shaped(double value) const noexcept {
    // Inversion needs a value centred on 0, so it comes first: 0.5 becomes -0.5, then 0.25 if
    // unipolar.
    if (isInverted) value = -value;
    return isUnipolar ? 0.5 * (value + 1.0) : value;
}

void PhaseDistortion::configure(const LfoSettings& settings) noexcept {
    // At 0.5 the bend maps each phase to itself, whatever the offset, so it can be skipped.
    isActive = std::abs(settings.phaseDist - 0.5) >= 0.00005;
    point = std::clamp(settings.phaseDist, 0.0, 1.0);
    offset = settings.phaseDistOffset;
}

double PhaseDistortion::apply(double phase) const noexcept {
    if (!isActive) return phase;
    // With point 0.25 and offset 0, phase 0.125 becomes 0.25 and 0.625 becomes 0.5 + 0.5 * 0.375 /
    // 0.75 = 0.75.
    const double q = wrapped(phase - offset);
    return wrapped(offset + (q < point ? 0.5 * q / point : 0.5 + 0.5 * (q - point) / std::max(1.0 - point, 1e-9)));
}

void PhaseGenChaos::configure(const LfoSettings& settings) noexcept {
    if (settings.periodSamples() != periodSamples) {
        periodSamples = settings.periodSamples();
        untilBump = std::round(periodSamples * 2.0 / 3.0);
    }
    // Truncated, so a chaos below 1/256 counts as none, which also ends a running bump.
    chaosLevel = static_cast<int>(256.0 * settings.chaos);
    if (chaosLevel == 0) endBump();
}

double PhaseGenChaos::get_phase() const noexcept {
    return chaosLevel > 0 ? wrapped(phase + bumpValue) : phase;
}

void PhaseGenChaos::tick(int nbr_spl) noexcept {
    phase = wrapped(phase + nbr_spl / periodSamples);
    if (chaosLevel == 0) return;
    if (!isBumping && (untilBump -= nbr_spl) <= 0.0) startBump();
    if (!isBumping) return;

    bumpPosition += nbr_spl * bumpStep;
    // Both curves start from 0 at x = -1. At x = 1 the bell is back at 0 and the slide reaches
    // 0.25 * 2 + 0.5 = 1, a whole turn and thus the same phase, so `endBump` can zero the value.
    const double x = bumpPosition, bell = 1.0 - x * x;
    if (x > 1.0) return endBump();
    bumpValue = bumpHeight * (isWholeTurn ? 0.25 * x * (3.0 - x * x) + 0.5 : bell * bell);
}

void PhaseGenChaos::startBump() noexcept {
    const auto drawShare = [this] { return static_cast<double>(random()) * 0x1p-31; };
    // The cubic favours short bumps: u = 0.5 gives 0.99 periods, so about half of them last less
    // than one.
    const double u = drawShare(), periods = ((2.1875 * u + 1.25) * u + 0.3125) * u + 0.25;  // 1/4 to 4
    bumpStep = 2.0 / (periodSamples * periods);
    bumpPosition = -1.0;
    isBumping = true;
    isWholeTurn = static_cast<int>(random() % 256) < chaosLevel;
    const double size = isWholeTurn ? 1.0 : drawShare();
    const bool mayGoBack = !isWholeTurn || periods >= 1.0;  // a short slide backwards would outrun the waveform
    bumpHeight = size * size * (mayGoBack && random() % 2 == 1 ? -1.0 : 1.0);
}

void PhaseGenChaos::endBump() noexcept {
    isBumping = false;
    bumpPosition = bumpStep = bumpValue = 0.0;
    untilBump = std::round(periodSamples * 2.0 / 3.0);
}

void PhaseGenChaos::clear_buffers() noexcept {
    endBump();
    // Back to the default seed, so the same random sequence follows each clear; the phase stays.
    random.seed();
}

void OscPhase::configure(const LfoSettings& newSettings) noexcept {
    settings = newSettings;
    generator.configure(settings);
    distortion.configure(settings);
}

double OscPhase::get_val() const noexcept {
    return settings.shaped(wave(distortion.apply(generator.get_phase()), settings));
}

void OscNPhase::configure(const LfoSettings& newSettings) noexcept {
    settings = newSettings;
    distortion.configure(settings);
    steps = isBiphase ? 2 : static_cast<int>(std::round(6.0 * settings.variation[1] + 2.0));
    jump = isBiphase ? settings.variation[1] : 1.0 / steps;
    speed = static_cast<double>(fastExp2(static_cast<float>(8.0 * settings.variation[0])));
    // With 4 even steps the phase gains 0.25 per period, and at speed 1 the counter adds a jump of
    // 0.25 once per period.
    phaseStep = 1.0 / (settings.periodSamples() * (isBiphase ? 1 : steps));
    counterStep = speed / settings.periodSamples();
}

void OscNPhase::set_phase(double newPhase) noexcept {
    phase = newPhase;
    // `steps` and `speed` come from `configure`, which has to run first. The remainder keeps the
    // counter within its cycle of steps.
    counter = std::fmod(steps * speed * newPhase, steps);
}

void OscNPhase::tick(int nbr_spl) noexcept {
    phase = wrapped(phase + nbr_spl * phaseStep);
    counter = std::fmod(counter + nbr_spl * counterStep, steps);
}

double OscNPhase::get_val() const noexcept {
    return settings.shaped(fastSine(distortion.apply(wrapped(std::floor(counter) * jump + phase))));
}

void OscNoiseFlt::configure(const LfoSettings& settings) noexcept {
    // This phase shapes no output; it lets `set_type` hand a running phase to the next waveform.
    phaseStep = 1.0 / settings.periodSamples();
    // At 44100 Hz, log2 is 15.43; less 9.5 it rounds to 6, so the interval is 64 samples. The
    // lower bound of 0 keeps the interval at 1 or more.
    interval = 1 << std::max(0, static_cast<int>(std::round(std::log2(settings.sampleFreq) - 9.5)));
    const double noiseRate = settings.sampleFreq / interval,
                 cutoff = std::min(0.4375 * noiseRate, 1.0 / settings.period);
    // Puts each one-pole stage 3 dB down at the cutoff, counted at the reduced noise rate.
    const double c = 2.0 - std::cos(2.0 * std::numbers::pi * cutoff / noiseRate);
    coef = 1.0 - c + std::sqrt(c * c - 1.0);
    gain = std::sqrt(noiseRate / (2.0 * cutoff));  // slow curves would be nearly flat
}

void OscNoiseFlt::tick(int nbr_spl) noexcept {
    phase = wrapped(phase + nbr_spl * phaseStep);
    // One tick may draw several values or none; the remainder stays in the counter, so the tick
    // length does not alter the noise rate.
    for (counter += nbr_spl; counter >= interval; counter -= interval) {
        constexpr double draws = 2147483646.0;
        // `low` adds a fraction between the whole steps of `high`. The generator starts at 1,
        // hence the subtractions.
        const double low = static_cast<double>(random() - 1) / draws, high = static_cast<double>(random() - 1);
        double input = (2.0 * (high + low) / draws - 1.0) * gain;
        for (int i = 0; i < order; ++i) input = stages[i] += (input - stages[i]) * coef;
    }
}

void OscNoiseFlt::clear_buffers() noexcept {
    stages[0] = stages[1] = 0.0;
    counter = 0;
    random.seed();
}

// LfoModule -----------------------------------------------------------------------------------------------------------

LfoModule::Oscillator LfoModule::makeOscillator(Type type) noexcept {
    switch (type) {
        case Type::sine:
            return OscPhase([](double p, const LfoSettings&) { return fastSine(p); });
        case Type::triangle:
            return OscPhase([](double p, const LfoSettings&) { return 1.0 - 4.0 * std::abs(p - 0.5); });
        case Type::square:
            return OscPhase([](double p, const LfoSettings&) { return p < 0.5 ? -1.0 : 1.0; });
        case Type::saw:
            return OscPhase([](double p, const LfoSettings&) { return 2.0 * p - 1.0; });
        case Type::parabola:
            return OscPhase([](double p, const LfoSettings&) { return parabola(p); });
        case Type::nPhase:
            return OscNPhase(false);
        case Type::biphase:
            return OscNPhase(true);
        case Type::variSlope:
            return OscPhase(variSlope);
        case Type::noiseFlt1:
            return OscNoiseFlt(1);
        case Type::noiseFlt2:
            return OscNoiseFlt(2);
    }
    return OscNPhase(false);
}

OscInterface& LfoModule::osc() noexcept {
    // The reference is valid until `set_type` replaces the oscillator.
    return std::visit([](OscInterface& current) -> OscInterface& { return current; }, oscillator);
}

const OscInterface& LfoModule::osc() const noexcept {
    return std::visit([](const OscInterface& current) -> const OscInterface& { return current; }, oscillator);
}

void LfoModule::configure() noexcept {
    osc().configure(settings);
    holdStep = isHolding() ? 1.0 / (holdShare * settings.periodSamples()) : 0.0;
    // After this many samples of constant input, a stage has about 2^-5.75, or 2 %, of its way
    // left. The 0.1 below prevents a division by 0.
    const double smoothSamples = smoothShare * settings.periodSamples() * 3.0 / 7.0;
    smoothCoef = static_cast<double>(fastExp2(static_cast<float>(-5.75 / (smoothSamples + 0.1))));
}

void LfoModule::set_type(Type newType) noexcept {
    if (newType == type) return;
    // Read before the old oscillator is destroyed. The new one is configured before it gets the
    // phase, since OscNPhase derives its counter from the settings.
    const double phase = get_phase();
    type = newType;
    oscillator = makeOscillator(type);
    osc().configure(settings);
    set_phase(phase);
}

void LfoModule::set_phase(double phase) noexcept {
    osc().set_phase(phase);
    holdPosition = phase;
    held = osc().get_val();
}

void LfoModule::set_snh(double share) noexcept {
    const bool wasHolding = isHolding();
    holdShare = share;
    // `held` goes stale while the stage is off, so switching it on takes the present value.
    if (isHolding() && !wasHolding) held = osc().get_val();
    configure();
}

void LfoModule::set_smooth(double share) noexcept {
    // The smoothing stages stand still while off; filling them avoids a start from an old value.
    if (share > 0.0 && smoothShare <= 0.0) smoothed.fill(unsmoothed());
    smoothShare = share;
    configure();
}

void LfoModule::tick(int nbr_spl) noexcept {
    // A new value is taken at the sample where the old one's hold ends. Of several in one tick, the last one counts.
    const double end = std::floor(holdPosition + nbr_spl * holdStep);
    // From position 0.5 with a step of 0.25, 8 samples lead to 2.5: `end` is 2, so the first part
    // takes (2 - 0.5) / 0.25 = 6 samples and the second 2.
    const int first = isHolding() && end >= 1.0
                          ? std::min(nbr_spl, static_cast<int>(std::ceil((end - holdPosition) / holdStep)))
                          : nbr_spl;
    tickPart(first);
    if (first < nbr_spl) tickPart(nbr_spl - first);
}

void LfoModule::tickPart(int nbr_spl) noexcept {
    osc().tick(nbr_spl);
    if (smoothShare > 0.0) {
        // Covers all samples in one step, as if the input stood still. Each stage passes its new
        // value to the next.
        const double way = 1.0 - std::pow(smoothCoef, nbr_spl);
        double input = unsmoothed();
        for (double& stage : smoothed) input = stage += (input - stage) * way;
    }
    // Comes after the smoothing, because the value taken here belongs to the samples that follow.
    if (isHolding() && (holdPosition += nbr_spl * holdStep) >= 1.0) {
        holdPosition = wrapped(holdPosition);
        held = osc().get_val();
    }
}

void LfoModule::clear_buffers() noexcept {
    osc().clear_buffers();
    holdPosition = 0.0;
    held = osc().get_val();
    smoothed.fill(held);
}

}  // namespace kqv::dsp::ctrl::lfo
