/*
 * Replaces the sound with pulses timed by its pitch. For each block, process() filters the input
 * into one pitch signal per side, lets a Detector list that signal's threshold crossings, and has
 * the oscillators add waves started by them to the output. A high-pass then removes the offset,
 * and a gain drawn from the input and output levels shapes the loudness. Detector counts, phases
 * and filter states carry over between blocks. update() relies on the rate that prepare() stores.
 */
#include "engine/modules/disto_pwm2.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::distpwm2 {
namespace {

using namespace param;
using dsp::Float4;

// Indices into parameters[], so both must keep the same order. From firstOscillator on, the rows
// repeat in threes: the oscillator with index 2 has its type, level and frequency at 12, 13 and
// 14.
enum Parameter {
    preFilterChoice,
    detection,
    detectionThreshold,
    densityShare,
    sustainLevel,
    gateLevel,
    firstOscillator
};
enum OscillatorParameter { pulseType, pulseLevel, pulseHz, perOscillator };
// The group numbers in the rows: oscillator i belongs to group 2 + i.
enum Group { detectionGroup, dynamicsGroup, firstOscillatorGroup };

constexpr ParamRow typeOf(const char* labels, int group) {
    return { labels, "", choice("Rect\nRamp\nCycle\nSine\nSaw"), 0.0, chosenText(), group };
}
constexpr ParamRow levelOf(const char* labels, double initial, int group) {
    return { labels, "dB", square(0.0, 1.0), initial, decibels("%+5.1f"), group };
}
constexpr ParamRow frequencyOf(const char* labels, int group) {
    return { labels, "Hz", logSegments(10, 20.0, 20480.0), 2000.0, plain("%7.1f"), group };
}

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Pre-filter\nFilter\nFlt", "", choice("Weak\nMild\nStrong"), 1.0, chosenText(), detectionGroup },
    { "Detection method\nDetection\nDetect\nDet", "", choice("0-X\nPeak"), 0.0, chosenText(), detectionGroup },
    { "Detection threshold\nThreshold\nThresh\nThr", "dB", logSegments(4, 0.000001, 0.0001), 0.0001, decibels("%+4.0f"),
      detectionGroup },
    { "Density\nDens", "%", linear(0.0, 1.0), 1.0, percent("%5.1f"), dynamicsGroup, 0.01 },
    { "Sustain level\nSustain lvl\nSustain\nSust\nSus", "dB", logSegments(7, 0.0, 1.0), 0.0, decibels("%+5.1f"),
      dynamicsGroup, 0.01 },
    { "Gate level\nGate lvl\nGate\nGat", "dB", logSegments(8, 0.0001, 0.1), 0.0001, decibels("%+6.1f"), dynamicsGroup,
      0.01 },
    typeOf("Standard pulse type\nStd pulse T\nStd pulse\nStPT", 2),
    levelOf("Standard level\nStd level\nStd lvl\nStL", 1.0, 2),
    frequencyOf("Standard pulse frequency\nStd pulse freq\nStd P freq\nStd PF\nStPF", 2),
    typeOf("Double pulse type\nDbl pulse T\nDbl pulse\nDbPT", 3),
    levelOf("Double level\nDbl level\nDbl lvl\nDbL", 0.0, 3),
    frequencyOf("Double pulse frequency\nDbl pulse freq\nDbl P freq\nDbl PF\nDbPF", 3),
    typeOf("Sub 1 pulse type\nSub1 pulse T\nSub1 pulse\nS1PT", 4),
    levelOf("Sub 1 level\nSub1 level\nSub1 lvl\nS1L", 0.0, 4),
    frequencyOf("Sub 1 pulse frequency\nSub1 pulse freq\nSub1 P freq\nSub1 PF\nS1PF", 4),
    typeOf("Sub 2 pulse type\nSub2 pulse T\nSub2 pulse\nS2PT", 5),
    levelOf("Sub 2 level\nSub2 level\nSub2 lvl\nS2L", 0.0, 5),
    frequencyOf("Sub 2 pulse frequency\nSub2 pulse freq\nSub2 P freq\nSub2 PF\nS2PF", 5),
};

constexpr ModuleIdentity identity{ "distpwm2",
                                   "Pulse Width Modulation distortion 2\nPWM distortion 2\nPWM disto 2\nPWM dis2",
                                   "distortion\nsynth\nsubharmonic", parameters };

constexpr float height = 0.125f;
// A cycle has two crossings, a rise and a fall, so 2 makes one pulse per cycle and 8 makes one in
// four cycles.
constexpr int crossingsPerPulse[] = { 2, 1, 4, 8 };

/// From 0 to 1 with flat ends.
float smoothStep(float t) noexcept {
    // Slope and curvature are 0 at both ends, so pieces joined there show no corner. For t = 0.5
    // it gives 0.125 * 4 = 0.5.
    return t * t * t * (t * (6.0f * t - 15.0f) + 10.0f);
}

/// A round wave of period 2 that starts at 1.
float swing(float t) noexcept {
    const float way = t - 2.0f * std::floor(0.5f * t);
    return way < 1.0f ? 1.0f - 2.0f * smoothStep(way) : 2.0f * smoothStep(way - 1.0f) - 1.0f;
}

}  // namespace

DistoPwm2Desc::DistoPwm2Desc() : ModuleDesc(identity) {}
DistoPwm2::DistoPwm2(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void DistoPwm2::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    inputFilter.tune(dsp::butterworthLowpass, dsp::prewarp(1500.0, sampleRate));
    outputFilter.tune(dsp::firstOrderHighpass, dsp::prewarp(30.0, sampleRate));
    for (Oscillator& oscillator : oscillators) oscillator.level = dsp::Glide(4410);
    inputLevel.set_sample_freq(sampleRate);
    outputLevel.set_sample_freq(sampleRate);
}

void DistoPwm2::update(Groups changed) noexcept {
    if (changed[detectionGroup]) {
        // Keeps only the fundamental: from 5 Hz up to 500 or 50 Hz in first-order slopes.
        constexpr double cornersHz[] = { 0.0, 500.0, 50.0 };
        const double cornerHz = cornersHz[std::lround(value(preFilterChoice))], ratio = cornerHz / 5.0;
        // Equal numerator and denominator pass the sound unchanged. Otherwise the poles lie at 5
        // Hz and at the corner: 500 Hz makes the ratio 100 and the peak gain 100 / 101.
        if (cornerHz == 0.0)
            preFilter.tune({ 1.0, 2.0, 1.0, 1.0, 2.0, 1.0 }, dsp::prewarp(500.0, sampleRate));
        else
            preFilter.tune({ 0.0, ratio, 0.0, 1.0, 1.0 + ratio, ratio }, dsp::prewarp(cornerHz, sampleRate));
        threshold = static_cast<float>(value(detectionThreshold));
    }
    if (changed[dynamicsGroup]) {
        density.to(static_cast<float>(value(densityShare)));
        sustain = static_cast<float>(value(sustainLevel));
        gate = static_cast<float>(value(gateLevel));
    }
    for (std::size_t i = 0; i < oscillators.size(); ++i) {
        if (!changed[firstOscillatorGroup + i]) continue;
        const int first = firstOscillator + perOscillator * static_cast<int>(i);
        oscillators[i].wave = static_cast<Wave>(std::lround(value(first + pulseType)));
        // The pulse length comes from the parameter, not from the pitch: 2000 Hz at a rate of
        // 44100 gives 11.025 samples.
        oscillators[i].halfPeriod = static_cast<float>(0.5 * sampleRate / value(first + pulseHz));
        oscillators[i].level.keepUpWith(static_cast<float>(value(first + pulseLevel)));
    }
}

void DistoPwm2::clear() noexcept {
    preFilter.clear_buffers();
    inputFilter.clear_buffers();
    for (Detector& detector : detectors) detector = {};
    for (Oscillator& oscillator : oscillators) oscillator.phase.fill(Oscillator::idle);
    inputLevel.clear_buffers();
    outputLevel.clear_buffers();
    // outputFilter isn't cleared above, because this flag makes process() settle it on the first
    // output instead.
    isFresh = true;
}

// Rises and falls take turns: an even count waits for +threshold, an odd one for -threshold, so
// ripple within that gap adds no crossings. A sample gives at most one, so `found` is large enough
// while n stays within maxBlock. The count runs on across blocks, and its wrap at 2^32 keeps the
// pulse pattern, since that is a multiple of 8.
void DistoPwm2::Detector::find(const float* samples, int n, float threshold) noexcept {
    foundCount = 0;
    for (int i = 0; i < n; ++i) {
        const float sign = count % 2 == 0 ? 1.0f : -1.0f, x = sign * samples[i];
        if (x >= threshold) {
            // Linear interpolation: a step from 0.05 to 0.25 with threshold 0.1 crossed it 0.15 /
            // 0.2 = 0.75 of a sample ago. When the threshold has just been lowered, `last` may
            // already lie beyond it and push the quotient out of range, hence the clamp.
            const float fraction = (x - threshold) / (x - sign * last);
            found[static_cast<std::size_t>(foundCount++)] = { i, count++, std::clamp(fraction, 0.0f, 0.99999f) };
        }
        last = samples[i];
    }
}

/// The wave without its edges, for pulses that have started.
float DistoPwm2::Oscillator::at(float samples) const noexcept {
    // Time in half periods. Sine and saw repeat every 2 and fade in a straight line to 0 at u =
    // 50, after 25 periods. For saw, u = 2.5 gives -0.5 * 0.95 = -0.475.
    const float u = samples / halfPeriod;
    switch (wave) {
        case rect:
            return u < 1.0f ? 1.0f : -1.0f;
        case ramp:
            return u < 2.0f ? u - 1.0f : -1.0f;
        case cycle:
            if (u >= 2.0f) return 0.0f;
            if (u < 0.5f) return smoothStep(2.0f * u);
            return u < 1.5f ? 1.0f - 2.0f * smoothStep(u - 0.5f) : smoothStep(2.0f * (u - 1.5f)) - 1.0f;
        case sine:
            return (u < 0.5f ? smoothStep(2.0f * u) : swing(u - 0.5f)) * std::max(0.0f, 1.0f - 0.02f * u);
        case saw:
            return (u - 2.0f * std::floor(0.5f * u) - 1.0f) * std::max(0.0f, 1.0f - 0.02f * u);
    }
    return 0.0f;
}

void DistoPwm2::Oscillator::play(float* out, int n, int side, const Detector& detector, int perPulse,
                                 dsp::Ramp gain) noexcept {
    float& since = phase[static_cast<std::size_t>(side)];
    const unsigned period = static_cast<unsigned>(perPulse);
    for (int i = 0, next = 0; i < n; ++i) {
        float y;
        bool isTriggered = false;
        for (; next < detector.foundCount && detector.found[static_cast<std::size_t>(next)].sample == i; ++next) {
            const Crossing& crossing = detector.found[static_cast<std::size_t>(next)];
            // Picks one crossing in `period`: for 2 the counts 0, 2, 4, which are rises; for 4 the
            // counts 1, 5, 9 and for 8 the counts 3, 11, 19, which are falls.
            if (crossing.count % period != (period - 1) / 2) continue;
            since = crossing.fraction;
            isTriggered = true;
        }
        if (wave == rect) {
            // Edges lie between samples: the sample that holds one is a mixture of both levels.
            const float beyond = since - halfPeriod;
            // A pulse that began 0.75 of a sample ago gives 2 * 0.75 - 1 = 0.5. One that ended
            // 0.25 ago gives 1 - 2 * 0.25 = 0.5.
            y = isTriggered ? 2.0f * since - 1.0f : beyond >= 1.0f ? -1.0f : 1.0f;
            if (beyond >= 0.0f && beyond < 1.0f) y -= 2.0f * beyond;
        } else {
            y = at(since);
        }
        out[i] += y * height * gain.next();
        // Without the cap a long wait would reach 2^24, where adding 1 no longer changes a float.
        since = std::min(since + 1.0f, idle);
    }
}

void DistoPwm2::process(const Block& block) noexcept {
    const int n = block.n;
    float left[maxBlock], right[maxBlock];
    float* const pitch[] = { left, right };
    preFilter.begin(n, block.isSteady);
    inputFilter.begin(n, block.isSteady);
    auto first = preFilter, second = inputFilter;
    dsp::runBothSides(pitch, block.in, n, [&](Float4 x) { return second.process_sample(first.process_sample(x)); });
    preFilter = first;
    inputFilter = second;

    for (std::size_t side : { 0u, 1u }) {
        detectors[side].find(pitch[side], n, threshold);
        std::fill_n(block.out[side], n, 0.0f);
    }
    for (std::size_t i = 0; i < oscillators.size(); ++i) {
        Oscillator& oscillator = oscillators[i];
        const dsp::Ramp gain = oscillator.level.over(n, block.isSteady);
        // A level of 0 with a step still has to play, as it is about to rise. The glide is
        // advanced before this test, so skipping doesn't hold it up.
        if (gain.value == 0.0f && gain.step == 0.0f) continue;
        for (int side : { 0, 1 })
            oscillator.play(block.out[side], n, side, detectors[static_cast<std::size_t>(side)], crossingsPerPulse[i],
                            gain);
    }

    // The level between pulses isn't 0, but counts as silence.
    if (isFresh) outputFilter.settle({ block.out[0][0], block.out[1][0], 0.0f, 0.0f });
    outputFilter.begin(n, block.isSteady);
    auto output = outputFilter;
    dsp::runBothSides(block.out, block.out, n, [&](Float4 x) { return output.process_sample(x); });
    outputFilter = output;

    const PieceLevels before = inputLevel.follow(block.in, n), after = outputLevel.follow(block.out, n);
    const dsp::Ramp kept = density.over(n, isFresh);
    followGain(block.out, n, outputGain, isFresh, [&](std::size_t piece, float end) {
        const float gain = restoringGain(before[piece], after[piece], sustain, kept.value + kept.step * end);
        const float level = std::sqrt(before[piece]);
        // Below the gate the gain falls with the eighth power: half the gate level gives 1 / 256,
        // about -48 dB. At the gate the factor is 1, so there is no jump.
        return level < gate ? gain * std::pow(level / gate, 8.0f) : gain;
    });
    isFresh = false;
}

}  // namespace kqv::pi::distpwm2
