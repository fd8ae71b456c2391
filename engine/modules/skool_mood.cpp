/*
 * Phases left and right together. Two oscillators give the drive of two simulated lamps, and the
 * lamps' brightness sets the resistance in four filter stages in series, the last of which feeds
 * back to the input one sample later. `beginStep` moves the oscillators once per step; the sample
 * loop in `process` smooths the drive, lets the lamps follow and retunes the stages at intervals.
 * Left and right are the first two lanes of a `Float4`. Levels glide from `lastLevels` to `levels`
 * over a block.
 */
#include "engine/modules/skool_mood.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::smood {
namespace {

using namespace param;
using dsp::Float4;

// In the order of the rows in `ownParameters`, since the names serve as indices. `firstSweep` is
// 8, the number of own rows, so a new row has to be named before it.
enum Parameter { speed, width, depth, phaseMix, feedback, stereoDifference, crossMix, panning, firstSweep };
constexpr int stereoGroup = 2;
constexpr double glide = 0.01;

constexpr ParamRow ownParameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Sp\nSpd\nSpeed", "Hz", logarithmic(0.01, 100.0), 1.0, plain("%7.3f") },
    { "Width\nWd", "%", linear(0.0, 1.4), 0.5, times(100.0, "%5.1f") },
    { "Depth\nDp", "%", linear(0.0, 1.0), 0.15, times(100.0, "%5.1f") },
    { "Phase Mix\nPh Mix\nMix\nM", "%", sShaped(0.0, 1.0), 0.5, percent("%5.1f"), 0, glide },
    { "Feedback level\nFdbk level\nFeedback\nFdbk\nF", "%", saturatingBipolar(), 0.0, percent("%+6.1f"), 0, glide },
    { "Stereo difference\nWd", "°", linear(-0.5, 0.5), 0.25, times(360.0, "%+4.0f"), stereoGroup },
    { "Channel crossmix\nChn crossmix\nChn Xmix\nChn X\nCx", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f"), 0,
      glide },
    { "Stereo panning\nPanning\nPan", "", pan(), 0.0, plain("%s%3d"), 0, glide },
};
constexpr auto parameters = withSweep(ownParameters, 1.0, "SnH\nSplHold\nSample & hold\nSample and hold");

constexpr ModuleIdentity identity{ "smood", "Skool-Mood\nSklMood\nSMood", "modulation\nspatial", parameters, 1, 2 };

constexpr double farads[] = { 1.5e-8, 2.2e-7, 4.7e-10, 4.7e-9 };
constexpr double inputFarads = 1e-6, fixedOhms = 4700.0, gainAlpha = 150.0 / 151.0;
constexpr double lagSeconds = 0.012, restingLampSeconds = 0.045;

/// Both ends of an amplifier's range: soft below, later and harder above.
Float4 saturated(Float4 y) noexcept {
    // Silence stays silence: y = 0 gives z = 7.5, then (6.5 + 1/8.5) * 2/15 = 0.882, just the
    // 15/17 that is taken off. The limits of z keep the result between -0.882 and 0.993. The slope
    // is 0 at the lower end but still nearly 1 where the upper end cuts.
    const Float4 z = dsp::limited(Float4(7.5f) * (y + Float4(1.0f)), Float4(0.0f), Float4(15.0f));
    return (z - Float4(1.0f) + Float4(1.0f) / (z + Float4(1.0f))) * Float4(2.0f / 15.0f) - Float4(15.0f / 17.0f);
}

/// Ohms of a photoresistor: about half a million in the dark, 2700 in full light.
Float4 resistanceAt(Float4 brightness) noexcept {
    // Full light is a brightness of 0.5 here, because the lamps settle at half of a drive that
    // ends at 1. There u is 2.53 and the quotient about 127200 / 46.6 = 2730 ohms.
    const Float4 u = brightness * Float4(5.060138f);
    const Float4 above = ((Float4(-483.794f) * u + Float4(7939.76f)) * u - Float4(17615.6f)) * u + Float4(128782.0f);
    const Float4 below = ((Float4(1.82899f) * u + Float4(2.12768f)) * u + Float4(1.21012f)) * u + Float4(0.257557f);
    return above / below;
}

/// Seconds that a lamp takes to follow: the brighter, the faster.
Float4 lampSecondsAt(Float4 brightness) noexcept {
    // About 0.045 s in the dark and 0.011 s at a brightness of 0.5. `restingLampSeconds` matches
    // the value at 0, so change both together.
    const Float4 y = brightness * Float4(-2.8903718f);
    return ((Float4(0.0036670098f) * y + Float4(0.019365031f)) * y + Float4(0.044099417f)) * y + Float4(0.044954687f);
}

}  // namespace

SkoolMoodDesc::SkoolMoodDesc() : ModuleDesc(identity) {}
SkoolMood::SkoolMood(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void SkoolMood::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    lagShare = static_cast<float>(1.0 / (lagSeconds * sampleRate + 1.0));
    for (auto& lfo : lfos) lfo.set_sample_freq(sampleRate);
}

void SkoolMood::update(Groups changed) noexcept {
    const auto now = [this](int parameter) { return static_cast<float>(value(parameter)); };
    const float p = now(panning), left = 1.0f + p, right = 1.0f - p;
    // Both pan gains are 1 in the middle. At p = 1 the left one is -2/11 * 8 + 16/11 = 0 and the
    // right one 16/11; at p = -1 they change places.
    levels = { now(feedback),
               now(phaseMix),
               now(crossMix),
               { (3.0f * p - 5.0f) / 11.0f * left * left * left + 16.0f / 11.0f,
                 (-3.0f * p - 5.0f) / 11.0f * right * right * right + 16.0f / 11.0f } };
    for (auto& lfo : lfos) {
        lfo.set_period(1.0 / value(speed));
        setSweep(lfo, [this](int parameter) { return value(firstSweep + parameter); });
    }
    // The left phase has to be set first, as the right one is derived from it.
    if (changed[SweepControl::phaseGroup]) lfos[0].set_phase(sweepPhase(value(firstSweep + SweepControl::phaseSet)));
    if (changed[SweepControl::phaseGroup] || changed[stereoGroup]) alignRight(lfos[0].get_phase());
}

void SkoolMood::alignRight(double leftPhase) noexcept {
    const double phase = leftPhase + value(stereoDifference);
    // Wraps negative sums too: 0.1 - 0.25 = -0.15 becomes 0.85.
    lfos[1].set_phase(phase - std::floor(phase));
}

Float4 SkoolMood::nextControl() const noexcept {
    const auto lit = [this](const dsp::ctrl::lfo::LfoModule& lfo) {
        // Width is the full swing around depth, hence the half. With the initial 0.5 and 0.15 an
        // oscillator at 1 gives u = 0.4, while -1 gives -0.1, which is clamped to darkness.
        const double u = std::clamp(lfo.get_val() * value(width) / 2.0 + value(depth), 0.0, 1.0);
        return static_cast<float>(((0.453125 * u - 1.359375) * u + 1.90625) * u);
    };
    return { lit(lfos[0]), lit(lfos[1]), 0.0f, 0.0f };
}

void SkoolMood::beginStep() noexcept {
    for (auto& lfo : lfos) lfo.tick(SweepSteps::length);
    control.moveTo(nextControl());
}

void SkoolMood::clear() noexcept {
    const double start = sweepPhase(value(firstSweep + SweepControl::phaseSet));
    lfos[0].set_phase(start);
    alignRight(start);
    for (auto& lfo : lfos) lfo.clear_buffers();
    steps.restart();
    // Comes after the phases, since `nextControl` reads the oscillators. The lamps start dark and
    // light up from there.
    control.jumpTo(nextControl());
    lag = brightness = feedbackNow = {};
    lampShare = Float4(static_cast<float>(1.0 / (restingLampSeconds * sampleRate + 1.0)));
    stages = {};
    // Emptying the stages wipes their coefficients as well, so the next sample has to tune them
    // before it passes through.
    untilTuning = 0;
}

void SkoolMood::tuneStages(Float4 resistance) noexcept {
    // The sections are first-order analogue filters under the bilinear transform, which turns a
    // time constant T into 2 * rate * T. That moving part is added to the steady part for the
    // current sample and subtracted from it for the previous one.
    const double twiceRate = 2.0 * sampleRate;
    const auto all = [](double x) { return Float4(static_cast<float>(x)); };
    const Float4 one(1.0f), withOne = resistance + all(fixedOhms), withTwo = resistance + all(2.0 * fixedOhms);
    const Float4 inputPole = all(twiceRate * inputFarads) * withOne;  // the same in all stages
    for (std::size_t i = 0; i < stages.size(); ++i) {
        const double c = farads[i], still = c / inputFarads + 1.0;
        const Float4 pole = all(twiceRate * c) * withTwo, scale = one / (pole + all(still));
        const Float4 moving = all(-gainAlpha * twiceRate * c) * withOne, rest = all(-gainAlpha * still);
        // Below 1 Hz this pole would hold an offset for minutes after the sound has ended.
        const Float4 slowest = all(twiceRate / (2.0 * std::numbers::pi));
        const Float4 highPass = min(all(twiceRate * inputFarads / (c + inputFarads)) * pole, slowest);
        const Float4 highPassScale = one / (highPass + one);
        const Float4 highPassGain = all(-gainAlpha * fixedOhms) / withOne * highPass * highPassScale;
        const Float4 output = all(inputFarads / c + 1.0), outputScale = one / (inputPole + output);
        const double direct = twiceRate * fixedOhms * c;

        const auto both = [](Float4 sides, Float4 otherSides) { return dsp::pick<0, 1, 4, 5>(sides, otherSides); };
        Sections &first = stages[i].first, &second = stages[i].second;
        const Float4 a1 = (all(still) - pole) * scale;
        first.b0 = both((rest + moving) * scale, highPassGain);
        first.b1 = both((rest - moving) * scale, Float4(0.0f) - highPassGain);
        first.a1 = both(a1, (one - highPass) * highPassScale);
        second.b0 = both((one + inputPole) * outputScale, all(1.0 + direct) * scale);
        second.b1 = both((one - inputPole) * outputScale, all(1.0 - direct) * scale);
        second.a1 = both((output - inputPole) * outputScale, a1);
    }
}

void SkoolMood::process(const Block& block) noexcept {
    if (block.isSteady) {
        lastLevels = levels;
        control.jumpTo(nextControl());
    }
    const Float4 perSample(1.0f / static_cast<float>(block.n));
    const auto stepOf = [&](float from, float to) { return Float4(to - from) * perSample; };
    const Float4 feedbackStep = stepOf(lastLevels.feedback, levels.feedback),
                 wetStep = stepOf(lastLevels.wet, levels.wet), crossStep = stepOf(lastLevels.cross, levels.cross);
    const auto sides = [](const std::array<float, 2>& pair) { return Float4(pair[0], pair[1], 0.0f, 0.0f); };
    const Float4 panStep = (sides(levels.pan) - sides(lastLevels.pan)) * perSample;
    Float4 feedbackGain(lastLevels.feedback), wetGain(lastLevels.wet), cross(lastLevels.cross),
        pan = sides(lastLevels.pan);
    const Float4 one(1.0f), sampleSeconds(static_cast<float>(1.0 / sampleRate));

    steps.run(
        block.n, [this] { beginStep(); },
        [&](int first, int count, int) {
            const float* const in[] = { block.in[0] + first, block.in[1] + first };
            float* const out[] = { block.out[0] + first, block.out[1] + first };
            dsp::runBothSides(out, in, count, [&](Float4 x) {
                lag = lag + (control.start - lag) * Float4(lagShare);
                // Subtracting `brightness` twice makes the lamp settle at half of `lag`, in about
                // half the time that `lampSecondsAt` gives.
                brightness = brightness + lampShare * (lag - brightness - brightness);
                lampShare = sampleSeconds / (lampSecondsAt(brightness) + sampleSeconds);
                const Float4 resistance = resistanceAt(brightness), gain = Float4(25.0f) / resistance;
                // Compares before it counts down: at 0 it tunes and restarts at 3, so one sample
                // in four tunes the stages.
                if (untilTuning-- == 0) {
                    tuneStages(resistance);
                    untilTuning = tuningSamples - 1;
                }
                Float4 y = saturated(x + feedbackNow);
                for (Stage& stage : stages) {
                    // Lanes 0 and 1 take the input plus what the stage gave back one sample ago,
                    // lanes 2 and 3 the plain input. Adding the swapped halves then joins these
                    // parallel paths, side by side.
                    const Float4 pair = stage.first.process(dsp::pick<0, 1, 4, 5>(y + gain * stage.returning, y));
                    const Float4 sum = pair + dsp::pick<2, 3, 4, 5>(pair, pair);
                    const Float4 results = stage.second.process(dsp::pick<0, 1, 4, 5>(sum, y));
                    stage.returning = results;
                    y = saturated(results + dsp::pick<2, 3, 4, 5>(results, results));
                }
                feedbackNow = stages.back().returning * feedbackGain;

                const Float4 other = dsp::pick<1, 0, 6, 7>(y, y);
                // The share and the size of `cross` add up to 1: at -0.25 a side keeps 0.75 of
                // itself and subtracts 0.25 of the other.
                const Float4 share = one - max(cross, Float4(0.0f) - cross);
                const Float4 mixed = wetGain * pan * (share * y + cross * other) + (one - wetGain) * x;
                feedbackGain = feedbackGain + feedbackStep;
                wetGain = wetGain + wetStep;
                cross = cross + crossStep;
                pan = pan + panStep;
                return mixed;
            });
        });
    lastLevels = levels;
}

// Gives no sound but keeps the sweep in time with the samples that pass. The stages are emptied so
// that nothing from before rings on.
void SkoolMood::do_listen(const float* const*, int n) noexcept {
    events.request_steady();
    steps.run(
        n, [this] { beginStep(); }, [](int, int, int) {});
    stages = {};
    feedbackNow = {};
    untilTuning = 0;
}

}  // namespace kqv::pi::smood
