/*
 * Shifts the sound in frequency by splitting it into two signals a quarter turn apart and
 * multiplying them with the cosine and sine of a slow oscillator; the mix with the dry sound then
 * has moving notches. Within a path the input and its feedback pass the all-pass chain, the
 * splitters, the oscillator, the band-pass and the saturation, in this order. update() sets
 * targets, and process() ramps to them from `lastValues`, where the previous block ended. A new
 * layout is prepared in the idle path and crossfaded. Both paths read the same phase, which moves
 * on after they have played.
 */
#include "engine/modules/phaser_hilbert.h"

#include "engine/dsp/design.h"
#include "engine/dsp/rotor.h"
#include "engine/modules/phaser_feedback.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace kqv::pi::phase1 {
namespace {

using namespace param;
using dsp::Float4;

// Indices into `parameters`, so the order must match its rows.
enum Parameter {
    rate,
    depth,
    feedbackLevel,
    feedbackColour,
    phaseMix,
    phaseOffset,
    phaseSet,
    hold,
    bandHz,
    bandQ,
    direction,
    monoMix,
    stereoMix,
    chainDelay,
    chainCoef
};
// In the order of the choices of the stereo phase mix, whose value is cast to these numbers.
enum StereoMode { spatMix, spatSeparate, biMono };

constexpr double glide = 0.01, longestChainSeconds = 0.001;
constexpr double chainGlide = 0.04;   // stages that are added faster are audible as steps
constexpr double fillSeconds = 0.05;  // what the finest splitter needs for its lowest tones

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "S\nSpd\nSpeed", "Hz", logarithmic(0.01, 100.0), 2.0, plain("%7.3f") },
    { "D\nDpt\nDepth", "", choice("4\n8\n16\n32"), 0.0, chosenText() },
    { "F\nFdbk\nFdbk Lvl\nFdbk Level\nFeedback Level", "%", saturatingBelowOne(), 0.0, percent("%5.1f"), 0, glide },
    { "C\nCol\nFdbk Col\nFdbk Color\nFeedback Color", "%", linear(0.0, 1.0), 0.0, times(360.0, "%3.0f"), 0, glide },
    { "M\nMix\nPh Mix\nPhase Mix", "%", sShaped(0.0, 1.0), 0.5, percent("%5.1f"), 0, glide },
    { "PO\nPh.Ofs\nOffset\nPhase Offset", "%", linear(-1.0, 1.0), 0.0, times(360.0, "%+5.0f"), 0, glide },
    { "P\nPh.Set\nPhase Set", "°", linear(0.0, 1.0), 0.0, times(360.0, "%3.0f"), 0, glide },
    { "H\nHold", "", choice("Off\nOn"), 0.0, chosenText() },
    { "F\nFreq\nBPF F\nBPF Freq\nBand-Pass Filter Cutoff Frequency", "Hz", logarithmic(40.0, 10240.0), 640.0,
      plain("%6.0f"), 0, glide },
    { "Q\nBPF Q\nBPF Selectivity\nBand-Pass Filter Selectivity", "", logarithmic(0.1, 10.0), 0.1, plain("%4.1f"), 0,
      glide },
    { "Direction\nDir\nD", "", choice("Down\nUp"), 0.0, chosenText() },
    { "Mono phase mix\nMono mix\nMono\nM", "", choice("Left\nMixed"), 0.0, chosenText() },
    { "Stereo phase mix\nStereo mix\nStereo\nS", "", choice("Spat mix\nSpat sep\nBi-mono"), 0.0, chosenText() },
    { "All-pass delay\nAllP delay\nAP delay\nAP dly\nD", "us", linear(0.0, longestChainSeconds), 0.0,
      times(1e6, "%4.0f"), 0, chainGlide },
    { "All-pass coefficient\nAll-pass coef\nAllP coef\nAP coef\nC", "", linear(-0.5, 0.5), -0.5, plain("%+5.2f"), 0,
      glide },
};

constexpr ModuleIdentity identity{ "phaser1", "Phaser HT", "modulation", parameters };

template <class Pair>
void setCoefs(Pair& splitters, const double* coefs) {
    for (auto& splitter : splitters) splitter.set_coefs(coefs);
}

/// Limits the output: softly below 0, sooner above.
Float4 saturated(Float4 x) noexcept {
    // Both halves are parabolas that become level exactly at their limits, so the curve has no
    // corner there: -5 gives -5 + 2.5 = -2.5, and 2 gives 2 - 1 = 1. Larger inputs stay at these
    // values.
    const Float4 t = dsp::limited(x, Float4(-5.0f), Float4(2.0f)), zero(0.0f);
    const Float4 below = min(t, zero), above = max(t, zero);
    return t + Float4(0.1f) * below * below - Float4(0.25f) * above * above;
}

}  // namespace

PhaserDesc::PhaserDesc() : ModuleDesc(identity) {}

Phaser::Phaser(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Phaser::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    using dsp::halfband::design;
    for (Path& path : paths) {
        // From these frequencies on the splitters leave no mirror image, at any rate.
        setCoefs(std::get<0>(path.splitters), design<4>(441.0 / sampleRate).data());
        setCoefs(std::get<1>(path.splitters), design<8>(44.1 / sampleRate).data());
        setCoefs(std::get<2>(path.splitters), design<16>(2.2 / sampleRate).data());
        setCoefs(std::get<3>(path.splitters), design<32>(2.2 / sampleRate).data());
        // One place for the chain's input and one for each stage of the longest delay, so that
        // process() needn't allocate: 44.1 samples at 44100 Hz take 45 stages and 46 places.
        path.chain.assign(static_cast<std::size_t>(std::ceil(longestChainSeconds * sampleRate)) + 1, {});
    }
    for (auto& buffer : buffers) buffer.resize(static_cast<std::size_t>(maxBlockLength));
}

void Phaser::update(Groups) noexcept {
    const auto now = [this](int parameter) { return static_cast<float>(value(parameter)); };
    // Hold stops the oscillator but keeps its phase. The sign gives the direction, so the speed
    // can be negative.
    speed = isOn(hold) ? 0.0 : value(rate) / sampleRate * (isOn(direction) ? -1.0 : 1.0);
    const double samples = value(chainDelay) * sampleRate;
    // A delay of 2.25 samples takes 3 stages, the last with a share of 0.25. The 0.001 keeps a
    // rounding error above a whole number from adding a stage: 2.0005 still gives 2, and the limit
    // of 1 below then makes the last one complete.
    const int stages = std::max(0, static_cast<int>(std::ceil(samples - 0.001)));
    const double share = std::min(1.0, samples - (stages - 1));  // of the last stage; 0 lets the sound pass
    // The band-pass is off at the lowest Q, 0.1, and on from 0.101; as its share is ramped like
    // the rest, this fades as well. The coefficient of the last stage goes from 1 for a share of 0
    // to the common one for a share of 1: 0.625 for -0.5 and 0.25.
    values = { now(feedbackLevel),
               now(phaseMix),
               value(bandQ) >= 0.101 ? 1.0f : 0.0f,
               value(phaseOffset) + value(phaseSet),
               value(feedbackColour),
               stages,
               now(chainCoef),
               static_cast<float>((value(chainCoef) - 1.0) * share + 1.0) };
    const int mode = static_cast<int>(value(stereoMix));
    // Outside Bi-mono the mono mix has no effect, so it is held at false; otherwise changing it
    // would start a crossfade between equal sounds.
    wanted = { static_cast<int>(value(depth)), mode, mode == biMono && isOn(monoMix) };
    const double q = value(bandQ), k = dsp::prewarp(value(bandHz), sampleRate);
    // A band-pass with a gain of 1 at its centre for any Q. Both paths are tuned, so that the idle
    // one is ready when a layout changes.
    for (Path& path : paths) path.band.tune({ 0.0, 1.0 / q, 0.0, 1.0, 1.0 / q, 1.0 }, k);
}

// Empties the splitters of all depths, as the caller may choose another depth afterwards. The
// layout stays as it is.
void Phaser::Path::clear() noexcept {
    std::apply(
        [](auto&... each) { (std::ranges::for_each(each, [](auto& splitter) { splitter.clear_buffers(); }), ...); },
        splitters);
    std::ranges::fill(chain, Float4());
    feedback = {};
    band.clear_buffers();
}

void Phaser::clear() noexcept {
    clearSound();
    phase = 0.0;
}

// Leaves the phase alone, unlike clear(), so that do_listen() can drop the sound without
// disturbing the movement. With nothing left to hear, both paths can take the wanted layout
// without a fade.
void Phaser::clearSound() noexcept {
    for (Path& path : paths) {
        path.clear();
        path.layout = wanted;
    }
    fadePosition = 0;
}

template <class Pair>
void Phaser::playWith(Pair& splitters, Path& path, const Block& block, float* const* wet) noexcept {
    // A change of the offset is spread over the block as extra speed: 0.25 turns in 100 samples
    // add 0.0025 per sample. At the end the oscillator stands at the new phase plus the new
    // offset, where the next block starts.
    const double n = block.n, offsetSpeed = speed + (values.offset - lastValues.offset) / n;
    const double start = phase + lastValues.offset;
    dsp::Rotor oscillator(start, offsetSpeed),
        coloured(start + lastValues.colour, offsetSpeed + (values.colour - lastValues.colour) / n);
    const Float4 perSample(1.0f / static_cast<float>(block.n));
    const auto ramp = [&perSample](float from, float to) {
        return std::pair(Float4(from), Float4(to - from) * perSample);
    };
    auto [gain, gainStep] = ramp(lastValues.feedback, values.feedback);
    auto [bandShare, bandStep] = ramp(lastValues.bandShare, values.bandShare);
    auto [coef, coefStep] = ramp(lastValues.coef, values.coef);
    // A stage that has just joined lets the sound pass; one that was already complete starts like the others.
    const float lastStart = values.stages == lastValues.stages  ? lastValues.lastCoef
                            : values.stages > lastValues.stages ? 1.0f
                                                                : lastValues.coef;
    auto [lastCoef, lastStep] = ramp(lastStart, values.lastCoef);
    const auto stages = static_cast<std::size_t>(values.stages);
    // A joining stage starts with a coefficient of 1 and gives input + previous input - previous
    // output. With its previous output set equal to its previous input, the input comes out
    // unchanged, so the stage enters without a click.
    for (auto i = static_cast<std::size_t>(lastValues.stages) + 1; i <= stages; ++i) path.chain[i] = path.chain[i - 1];

    const bool hearsBoth = path.layout.stereoMode == spatMix, isBiMono = path.layout.stereoMode == biMono;
    path.band.begin(block.n, block.isSteady);
    // The loop works on copies of the filter and the feedback, which must be written back after
    // it, or the next block would start from old states.
    dsp::iir::StateVariable band = path.band;
    Float4* const chain = path.chain.data();
    Float4 feedback = path.feedback;
    dsp::runBothSides(wet, block.in, block.n, [&](Float4 x) {
        // Swaps left and right and averages, so both voices get the same mono sound.
        if (hearsBoth) x = (x + dsp::pick<1, 0, 6, 7>(x, x)) * Float4(0.5f);
        Float4 u = x + feedback, previous = chain[0];
        chain[0] = u;
        for (std::size_t i = 1; i <= stages; ++i) {
            const Float4 last = chain[i], c = i == stages ? lastCoef : coef;
            chain[i] = u = c * u + (previous - c * last);
            previous = last;
        }
        float leading[2], lagging[2];
        splitters[0].process_sample(leading[0], lagging[0], u.lanes[0]);
        splitters[1].process_sample(leading[1], lagging[1], u.lanes[1]);
        const float cosine = static_cast<float>(oscillator.cosine()), sine = static_cast<float>(oscillator.sine());
        // As cos p cos q + sin p sin q = cos(p - q), a + b moves all frequencies one way, and a -
        // b moves them the other way by the same amount.
        const Float4 a = Float4(leading[0], leading[1], 0.0f, 0.0f) * Float4(cosine);
        const Float4 b = Float4(lagging[0], lagging[1], 0.0f, 0.0f) * Float4(sine);

        // Stays between -1 and 1 at any gain, and enters the chain with the next sample.
        feedback = heldFeedback((Float4(static_cast<float>(coloured.cosine())) * b + x + a) * gain);

        Float4 both = dsp::pick<0, 1, 4, 5>(a + b, a - b);  // first outputs left and right, then the second ones
        both = saturated(both + (band.process_sample(both) - both) * bandShare);
        const Float4 second = dsp::pick<2, 3, 4, 5>(both, both);
        oscillator.next();
        coloured.next();
        gain = gain + gainStep;
        bandShare = bandShare + bandStep;
        coef = coef + coefStep;
        lastCoef = lastCoef + lastStep;
        // Bi-mono adds two outputs on each side in either case: the first and the second one when
        // mixed, else the first one twice.
        if (isBiMono) return both + (path.layout.isMixed ? second : both);
        return dsp::pick<0, 1, 4, 5>(dsp::mergeLanes(1, 1, second, both), both);
    });
    path.band = band;
    path.feedback = feedback;
}

void Phaser::playPath(Path& path, const Block& block, float* const* wet) noexcept {
    // The depth is the index of the choice, from 0 for 4 coefficients to 3 for 32. Each case
    // compiles its own loop for its splitters.
    switch (path.layout.depth) {
        case 0:
            return playWith(std::get<0>(path.splitters), path, block, wet);
        case 1:
            return playWith(std::get<1>(path.splitters), path, block, wet);
        case 2:
            return playWith(std::get<2>(path.splitters), path, block, wet);
        default:
            return playWith(std::get<3>(path.splitters), path, block, wet);
    }
}

void Phaser::process(const Block& block) noexcept {
    hasSound = true;
    // A steady block starts at its targets instead of ramping and, unless a crossfade is running,
    // takes a new layout at once.
    if (block.isSteady) {
        lastValues = values;
        if (fadePosition == 0) paths[static_cast<std::size_t>(current)].layout = wanted;
    }
    Path &heard = paths[static_cast<std::size_t>(current)], &next = paths[static_cast<std::size_t>(1 - current)];
    // One crossfade at a time: a layout that changes meanwhile waits until the paths have been
    // exchanged. The position starts at 1 because 0 means that none is running.
    if (fadePosition == 0 && !(heard.layout == wanted)) {
        next.clear();
        next.layout = wanted;
        fadePosition = 1;
    }
    float* const wet[] = { buffers[0].data(), buffers[1].data() };
    playPath(heard, block, wet);
    if (fadePosition > 0) {
        float* const fresh[] = { buffers[2].data(), buffers[3].data() };
        playPath(next, block, fresh);
        // At 44100 Hz the new path plays unheard for 2205 samples, then fades in over 441: at
        // position 2426 its share is about 0.5. Until then its splitters are still filling, and
        // their output would be wrong.
        const double fill = fillSeconds * sampleRate, fade = glide * sampleRate;
        for (int side : { 0, 1 })
            for (int i = 0; i < block.n; ++i) {
                const float share = static_cast<float>(std::clamp((fadePosition + i - fill) / fade, 0.0, 1.0));
                wet[side][i] += (fresh[side][i] - wet[side][i]) * share;
            }
        fadePosition += block.n;
        if (fadePosition > fill + fade) {
            current = 1 - current;
            fadePosition = 0;
        }
    }
    const float mixStep = (values.mix - lastValues.mix) / static_cast<float>(block.n);
    for (int side : { 0, 1 })
        for (int i = 0; i < block.n; ++i) {
            const float mix = lastValues.mix + mixStep * static_cast<float>(i), dry = block.in[side][i];
            block.out[side][i] = dry * (1.0f - mix) + wet[side][i] * mix;
        }
    // Comes after both paths have played, since they must start from the same phase to stay in
    // step during a crossfade.
    phase += block.n * speed;
    // Keeps the phase from 0 up to 1 in both directions: 1.2 becomes 0.2, and -0.2 becomes 0.8.
    phase -= std::floor(phase);
    lastValues = values;
}

void Phaser::do_listen(const float* const*, int n) noexcept {
    events.request_steady();
    // Clears once, at the first block without playing; later ones find nothing to clear. The phase
    // runs on, so the notches are where they would have been.
    if (std::exchange(hasSound, false)) clearSound();
    phase += n * speed;
    phase -= std::floor(phase);
}

}  // namespace kqv::pi::phase1
