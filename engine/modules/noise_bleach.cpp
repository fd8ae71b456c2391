/*
 * Splits stereo sound with a tree of seven crossovers into eight bands, measures the power of each
 * band, and adds the bands up again with gains that depend on how that power compares with a
 * threshold. For each block, process() keeps a fixed order: split() fills `bands`, the followers
 * take in their power, findGains() sets the glides, and the mixing loop applies them. Two
 * neighbouring bands share one Float4, hence the halved indices and the lanes picked by `% 2 * 2`.
 * A caller's GateControl brings settings in and carries results out.
 */
#include "engine/modules/noise_bleach.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::nzbl {
namespace {

using namespace param;
using dsp::Float4;

// The band levels follow the global one without a gap, so that `firstLevel + band` finds them; the
// rows of `parameters` have to keep this order.
enum Parameter { globalLevel, firstLevel };

constexpr MapPoint globalPoints[] = { { 0.0, 1e-7 }, { 0.75, 1e-4, true }, { 1.0, 1.0, true } };
// A band's lowest level is 0, which makes its threshold 0 whatever the global level is; the global
// level itself never gets below 1e-7.
constexpr MapPoint bandPoints[] = { { 0.0, 0.0 }, { 0.25, 1.0 / 256.0 }, { 1.0, 16.0, true } };

constexpr ParamRow bandLevel(const char* labels, int number) {
    return { labels, "dB", piecewise(bandPoints, 0.0, 16.0), 0.0, decibels("%+6.1f"), 0, 0.0, number };
}

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display
    { "Global level\nGlob level\nGlob lvl\nGLvl", "dB", piecewise(globalPoints, 1e-7, 1.0), 1e-5, decibels("%+6.1f") },
    bandLevel("Band 20-125 level\nLevel 20-125\nLvl 20-125\n20-125\nB%dL", 1),
    bandLevel("Band 125-250 level\nLevel 125-250\nLvl 125-250\n125-250\nB%dL", 2),
    bandLevel("Band 250-500 level\nLevel 250-500\nLvl 250-500\n250-500\nB%dL", 3),
    bandLevel("Band 500-1k level\nLevel 500-1k\nLvl 500-1k\n500-1k\nB%dL", 4),
    bandLevel("Band 1k-2k level\nLevel 1k-2k\nLvl 1k-2k\n1k-2k\nB%dL", 5),
    bandLevel("Band 2k-4k level\nLevel 2k-4k\nLvl 2k-4k\n2k-4k\nB%dL", 6),
    bandLevel("Band 4k-8k level\nLevel 4k-8k\nLvl 4k-8k\n4k-8k\nB%dL", 7),
    bandLevel("Band 8k-20k level\nLevel 8k-20k\nLvl 8k-20k\n8k-20k\nB%dL", 8),
};

constexpr ModuleIdentity identity{ "noisebleach", "Viziz everur\nNoise bl\nNoisBl",
                                   "noise-reduction\ndyn:gate/expander\nmultiband", parameters };

// The first entry is no crossover and only sets the times of the lowest follower; the other seven
// are the splits.
constexpr double edgesHz[] = { 30.0, 125.0, 250.0, 500.0, 1000.0, 2000.0, 4000.0, 8000.0 };  // each band's lower one
constexpr double damping = dsp::Crossover::directDamping;
// A full fade takes 1000 samples, about 23 ms at 44.1 kHz.
constexpr float fadeStep = 0.001f;  // of solo, removed part and depth, for each sample

// The numerator is the denominator with its middle sign turned, so every frequency keeps its level
// and only the phase moves.
constexpr dsp::AnalogueFilter allPass{ 1.0, -damping, 1.0, 1.0, damping, 1.0 };

using dsp::swapped;

float lane(Float4 x, int index) noexcept {
    return x.lanes[index];
}

}  // namespace

NoiseBleachDesc::NoiseBleachDesc() : ModuleDesc(identity) {}
NoiseBleach::NoiseBleach(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {
    // The header gives this array no starting value; 1 means that a band is fully heard.
    soloFades.fill(1.0f);
}

// `lowHz` goes to the lower half of a split, in lanes 0 and 1. It is the higher frequency of the
// two, because the lower half lacks the phase of a crossover further up.
void NoiseBleach::Compensation::tune(double lowHz, double highHz, double sampleRate) noexcept {
    section.tune(allPass, dsp::prewarp(lowHz, sampleRate), 0, 1);
    section.tune(allPass, dsp::prewarp(highHz, sampleRate), 2, 3);
    section.begin(1, true);
}

void NoiseBleach::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    first.tune(1000.0, sampleRate);
    // These tunings are set nowhere else, so one begin() for each filter is enough, and process()
    // needs none.
    first.begin(1, true);
    second[0].tune(250.0, sampleRate);
    second[1].tune(4000.0, sampleRate);
    for (std::size_t i = 0; i < third.size(); ++i) third[i].tune(edgesHz[2 * i + 1], sampleRate);
    for (auto& crossover : second) crossover.begin(1, true);
    for (auto& crossover : third) crossover.begin(1, true);
    // Bands below 1 kHz miss the splits at 2, 8 and 4 kHz, those above it the splits at 125, 500
    // and 250 Hz. Without these all-passes the bands would be added with different phases and
    // partly cancel.
    behindFirst[0].tune(2000.0, 125.0, sampleRate);
    behindFirst[1].tune(8000.0, 500.0, sampleRate);
    behindFirst[2].tune(4000.0, 250.0, sampleRate);
    // The same one level down: below 250 Hz the split at 500 Hz is missing, above it the one at
    // 125 Hz. Around 4 kHz it is 8 and 2 kHz.
    behindSecond[0].tune(500.0, 125.0, sampleRate);
    behindSecond[1].tune(8000.0, 2000.0, sampleRate);
    for (std::size_t i = 0; i < followers.size(); ++i) {
        followers[i].setTimes(edgesHz[2 * i], sampleRate, 0, 1);
        followers[i].setTimes(edgesHz[2 * i + 1], sampleRate, 2, 3);
        // Sized here so that process() needn't allocate; no block may be longer than
        // `maxBlockLength`.
        bands[i].assign(static_cast<std::size_t>(maxBlockLength), Pair());
    }
}

/// The delay of all seven crossovers together, at 700 Hz.
int NoiseBleach::latencySamples() const noexcept {
    const double half = std::tan(std::numbers::pi * 700.0 / sampleRate);
    double delay = 0.0;
    for (int i = 1; i < bandCount; ++i) {
        const double k = dsp::prewarp(edgesHz[i], sampleRate), s = half * k, square = s * s;
        // The group delay of one all-pass: its phase is twice an arc tangent of damping * s / (1 -
        // s * s), and s changes by k * (1 + half * half) / 2 for each radian per sample. The 2 and
        // the 1/2 cancel.
        delay += damping * (1.0 + square) / ((1.0 - square) * (1.0 - square) + damping * damping * square) * k *
                 (1.0 + half * half);
    }
    return static_cast<int>(std::lround(delay));
}

void NoiseBleach::update(Groups) noexcept {
    const double global = value(globalLevel);
    // Every threshold contains the global level, so all are renewed whichever group has changed.
    // They are powers, compared with mean squares in findGains().
    for (int i = 0; i < bandCount; ++i)
        thresholds[static_cast<std::size_t>(i)] = static_cast<float>(global * value(firstLevel + i));
}

void NoiseBleach::clear() noexcept {
    first.clear_buffers();
    for (auto* crossovers :
         { second.data(), second.data() + 1, third.data(), third.data() + 1, third.data() + 2, third.data() + 3 })
        crossovers->clear_buffers();
    for (auto& compensation : behindFirst) compensation.section.clear_buffers();
    for (auto& compensation : behindSecond) compensation.section.clear_buffers();
    for (std::size_t i = 0; i < followers.size(); ++i) {
        // The followers start at the thresholds, so these have to be up to date before clear()
        // runs.
        const float low = thresholds[2 * i], high = thresholds[2 * i + 1];
        followers[i].open({ low, low, high, high });
    }
}

void NoiseBleach::split(const Block& block) noexcept {
    // Every crossover doubles the level.
    const Float4 scale(0.125f);
    for (std::size_t i = 0; i < static_cast<std::size_t>(block.n); ++i) {
        // The stereo input goes into the first two lanes; the low part comes back there and the
        // high part in lanes 2 and 3. Three crossovers in a row, each doubling, make the scale
        // 1/8.
        Float4 x = first.process_sample(Float4(block.in[0][i], block.in[1][i], 0.0f, 0.0f) * scale);
        for (auto& compensation : behindFirst) x = compensation.section.process_sample(x);
        const Float4 low = behindSecond[0].section.process_sample(second[0].process_sample(x));
        // swapped() brings the high pair to the front lanes, where the next crossover takes its
        // input.
        const Float4 high = behindSecond[1].section.process_sample(second[1].process_sample(swapped(x)));
        bands[0][i] = third[0].process_sample(low);
        bands[1][i] = third[1].process_sample(swapped(low));
        bands[2][i] = third[2].process_sample(high);
        bands[3][i] = third[3].process_sample(swapped(high));
    }
}

/// Finds each band's gain at the end of this block.
void NoiseBleach::findGains(GateControl& control, int n) noexcept {
    // The depth may move by `fadeStep` for each sample, so by at most 0.064 in a block of 64,
    // however far the caller's value jumps.
    depth =
        std::clamp(control.depth, depth - fadeStep * static_cast<float>(n), depth + fadeStep * static_cast<float>(n));
    for (int i = 0; i < bandCount; ++i) {
        // Noise on one side mustn't open the gate for the other side.
        const Float4 power = followers[static_cast<std::size_t>(i / 2)].meanSquare;
        const float linked = 0.5f * (lane(power, i % 2 * 2) + lane(power, i % 2 * 2 + 1));
        const std::size_t band = static_cast<std::size_t>(i);
        const float open = 1.0f - gate::shutShare(linked, thresholds[band]);
        // The fourth power makes the gate steeper: half open gives a gain of 0.0625.
        control.gateGain[band] = open * open * open * open;
        // Still a plain mean square; process() turns it into a meter position after mixing.
        control.meter[band] = linked;
    }
    PerBand own;
    // Finished for all bands before any link is applied, so that links read unlinked gains. Two
    // bands can then link to each other, and the order of the bands doesn't matter.
    for (std::size_t i = 0; i < own.size(); ++i) own[i] = depth * control.gateGain[i] + (1.0f - depth);
    for (std::size_t i = 0; i < own.size(); ++i) {
        const float source = control.linkSource[i], amount = control.linkAmount[i];
        float gain = own[i];
        if (depth > 0.0f && source >= 0.0f && source < static_cast<float>(bandCount) && amount != 0.5f) {
            const float other = own[static_cast<std::size_t>(source)];
            // Five stops at amounts 0, 0.25, 0.5, 0.75 and 1, with straight lines between them.
            // With a gain of 0.2, another of 0.6 and an amount of 0.625, the position is 2.5,
            // halfway from 0.2 to 0.6, which gives 0.4. The last stop is doubled because amount 1
            // reads stops 4 and 5.
            const float stops[] = { 1.0f - other, std::min(gain, other), gain, std::max(gain, other), other, other };
            const float position = 4.0f * std::clamp(amount, 0.0f, 1.0f);
            const int stop = static_cast<int>(position);
            gain = stops[stop] + (stops[stop + 1] - stops[stop]) * (position - static_cast<float>(stop));
        }
        // The caller sees the gain with depth and links, but before `isOpen` and the inversion.
        control.gain[i] = gain;
        if (control.isOpen[i] == 1.0f) gain = 1.0f;
        gains[i].to(control.isInverted == 1.0f ? 1.0f - gain : gain);
    }
}

float NoiseBleach::meterOf(int band, float meanSquare) const noexcept {
    // Music has less in the high bands, whose meters would hardly move.
    constexpr float bends[] = { 0.9f, 0.8f, 0.8f, 0.7f, 0.6f, 0.45f, 0.4f, 0.35f };
    // The scale of the first band's level serves all bands, since they share it. Clamping has to
    // precede the power, which has no real result for a negative base. A position of 0.25 becomes
    // about 0.29 in the lowest band and 0.62 in the highest.
    const double position =
        desc.parameters().get_param(piapi::ParamCateg::global, firstLevel).conv_nat_to_nrm(double{ meanSquare });
    return std::pow(static_cast<float>(std::clamp(position, 0.0, 1.0)), bends[band]);
}

void NoiseBleach::process(const Block& block) noexcept {
    split(block);
    for (std::size_t i = 0; i < followers.size(); ++i) {
        Float4 sum;
        for (int s = 0; s < block.n; ++s)
            sum = sum + bands[i][static_cast<std::size_t>(s)] * bands[i][static_cast<std::size_t>(s)];
        followers[i].follow(sum, block.n);
    }

    GateControl ownControl;
    const bool isAsked = block.outputs > controlOutput;
    // Output 20 isn't sound: its pointer has to lead to a GateControl. Without it, a fresh one
    // with the defaults serves this block.
    GateControl& control = isAsked ? *reinterpret_cast<GateControl*>(block.out[controlOutput]) : ownControl;
    // Has to come before findGains(), whose limit on the change of depth then has no effect.
    if (block.isSteady) depth = control.depth;
    findGains(control, block.n);

    // At depth 0 the gate does nothing, and solo is ignored too.
    const bool isSolo = depth > 0.0f && std::ranges::find(control.isSolo, 1.0f) != control.isSolo.end();
    const auto isMuted = [&](std::size_t band) { return isSolo && control.isSolo[band] != 1.0f; };
    if (block.isSteady) {
        for (std::size_t band = 0; band < soloFades.size(); ++band) soloFades[band] = isMuted(band) ? 0.0f : 1.0f;
        removedFade = isSolo ? 0.0f : 1.0f;
    }
    // The removed part stays faded out during solo and until the last band is back at full level.
    const bool isFading = isSolo || std::ranges::any_of(soloFades, [](float fade) { return fade < 1.0f; });
    const bool givesRemoved =
        isAsked && control.givesRemoved == 1.0f && block.out[2] != nullptr && block.out[3] != nullptr;
    for (int side : { 0, 1 }) {
        // split() has already read the whole input, so clearing the outputs can't destroy it.
        std::fill_n(block.out[side], block.n, 0.0f);
        if (givesRemoved) std::fill_n(block.out[2 + side], block.n, 0.0f);
    }

    const float removedStep = isFading ? -fadeStep : fadeStep;
    for (std::size_t pair = 0; pair < bands.size(); ++pair) {
        const std::size_t low = 2 * pair, high = low + 1;
        const dsp::Ramp lowGain = gains[low].over(block.n, block.isSteady);
        const dsp::Ramp highGain = gains[high].over(block.n, block.isSteady);
        const auto lanes = [](float ofLow, float ofHigh) { return Float4(ofLow, ofLow, ofHigh, ofHigh); };
        const auto stepOf = [&](std::size_t band) { return isMuted(band) ? -fadeStep : fadeStep; };
        Float4 gain = lanes(lowGain.value, highGain.value), fade = lanes(soloFades[low], soloFades[high]);
        const Float4 gainStep = lanes(lowGain.step, highGain.step), soloStep = lanes(stepOf(low), stepOf(high));
        const Float4 silent(0.0f), full(1.0f);
        // Each pair starts from the same value, so that all bands fade alike; the member itself
        // moves on once, after the loop.
        float removed = removedFade;
        for (int i = 0; i < block.n; ++i) {
            const Float4 x = bands[pair][static_cast<std::size_t>(i)];
            // Stepping before use lets the last sample of the block get the ramp's end.
            gain = gain + gainStep;
            // Adding the swapped lanes joins the lower and the higher band for each side.
            const Float4 heard = x * gain * fade, both = heard + swapped(heard);
            block.out[0][i] += lane(both, 0);
            block.out[1][i] += lane(both, 1);
            fade = dsp::limited(fade + soloStep, silent, full);
            if (!givesRemoved) continue;
            const Float4 taken = x * (full - gain) * Float4(removed), bothTaken = taken + swapped(taken);
            block.out[2][i] += lane(bothTaken, 0);
            block.out[3][i] += lane(bothTaken, 1);
            removed = std::clamp(removed + removedStep, 0.0f, 1.0f);
        }
        soloFades[low] = lane(fade, 0);
        soloFades[high] = lane(fade, 2);
    }
    if (givesRemoved) removedFade = std::clamp(removedFade + removedStep * static_cast<float>(block.n), 0.0f, 1.0f);

    if (!isAsked) return;
    for (int i = 0; i < bandCount; ++i) {
        const std::size_t band = static_cast<std::size_t>(i);
        control.meter[band] = meterOf(i, control.meter[band]);
        // A band that solo has silenced completely is shown as shut.
        if (soloFades[band] == 0.0f) control.gain[band] = control.gateGain[band] = 0.0f;
    }
    if (control.isMonitoring != 0.0f && control.monitorBand >= 0.0f &&
        control.monitorBand < static_cast<float>(bandCount)) {
        const int band = static_cast<int>(control.monitorBand);
        for (int side : { 0, 1 }) {
            // Left bands are on outputs 4 to 11, right ones on 12 to 19, just below the control.
            // Band 3 on the right is output 15, from lane 3 of the second pair. A null output is
            // skipped.
            float* const out = block.out[4 + bandCount * side + band];
            for (int i = 0; i < block.n && out != nullptr; ++i)
                out[i] =
                    lane(bands[static_cast<std::size_t>(band / 2)][static_cast<std::size_t>(i)], band % 2 * 2 + side);
        }
    }
}

}  // namespace kqv::pi::nzbl
