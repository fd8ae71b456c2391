/*
 * Turns four oscillators into the delay curves of one side's voices. move() walks through a block
 * in steps of `stepLength` samples, which may run on into the next block; as a step starts,
 * beginStep() advances the oscillators in use and leads their voices to the new delays in a
 * straight line, or by a crossfade if that line is too steep. delayOf() turns an oscillator's
 * value into seconds with the warp that set_wf_type() prepares.
 */
#include "engine/modules/flancho_channel.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::flancho {
namespace {

constexpr int fadeSamples = 256;
constexpr double fastestReading = 4.0;  // times the normal speed, forwards or backwards; beyond it a voice crossfades
constexpr double gainSeconds = 0.01;

double wrapped(double turns) noexcept {
    return turns - std::floor(turns);
}

/// Bends softly towards its ends.
double bent(double x) noexcept {
    constexpr double knee = 1.0625;
    return knee * x / (std::abs(x) + knee);
}

}  // namespace

void FlanchoLine::prepare(double newSampleRate, bool newIsFine) {
    rate = newSampleRate;
    isFine = newIsFine;
    longest = FlanchoChn::longestSeconds * rate;
    constexpr int fastest = 4;  // samples of the line for each of a slice
    // A later voice reads past up to 4 × 64 newer samples in addition to its own delay, so the
    // line must be that much longer than the longest delay.
    line.prepare(static_cast<int>(longest) + fastest * FlanchoChn::maxBlock);
}

FlanchoChn::FlanchoChn(double newChannelOffset) : channelOffset(newChannelOffset) {
    set_wf_type(WfType::sine, 0.0);
}

void FlanchoChn::set_sample_freq(double newSampleFreq) {
    sampleFreq = newSampleFreq;
    for (Sweep& sweep : sweeps) sweep.lfo.set_sample_freq(sampleFreq);
    set_period(period);
}

void FlanchoChn::set_period(double seconds) noexcept {
    period = seconds;
    for (Sweep& sweep : sweeps) sweep.lfo.set_period(period);
    // Aims at 64 steps per period: at 44100 Hz, 10 Hz give 4410 / 64 = 69 samples, 1 Hz the limit
    // of 256, and 1000 Hz the limit of 2. A step under way keeps its old length.
    stepLength = std::clamp(static_cast<int>(std::lround(period * sampleFreq / 64.0)), 2, 256);
}

void FlanchoChn::set_wf_type(WfType newType, double newShape) noexcept {
    using Type = dsp::ctrl::lfo::LfoModule::Type;
    struct Wave {
        Type type;
        bool isInverted;
        double chaos;
    };
    constexpr Wave waves[] = { { Type::sine, false, 0.0 },     { Type::variSlope, false, 0.0 },
                               { Type::parabola, false, 0.0 }, { Type::parabola, true, 0.0 },
                               { Type::saw, false, 0.0 },      { Type::saw, true, 0.0 },
                               { Type::sine, false, 0.3125 } };
    type = newType;
    shape = newShape;
    const Wave& wave = waves[static_cast<int>(type)];
    for (Sweep& sweep : sweeps) {
        sweep.lfo.set_type(wave.type);
        sweep.lfo.set_sign(wave.isInverted);
        sweep.lfo.set_chaos(wave.chaos);
        sweep.lfo.set_variation(0, (shape + 1.0) / 2.0);  // the triangle's peak; other waveforms ignore it
    }
    // The modulation dwells near its top, or near its bottom.
    const auto reach = [](double x) { return (x * 0.875 * x + 0.125) * x * 16.984375 + 0.015625; };
    // reach() runs from 1/64 to 17, so `high` stays above `low` and the divisor above 0.
    const double high = reach(std::max(0.0, shape)), low = -reach(std::max(0.0, -shape));
    const double inputScale = (high - low) / 2.0, outputScale = 2.0 / (bent(high) - bent(low));
    // Maps -1 to -1 and 1 to 1 for every shape and bends what lies between: with a shape of 1, the
    // middle value 0 ends at about 0.89.
    warp = { inputScale, low + inputScale, outputScale, -1.0 - outputScale * bent(low) };
}

double FlanchoChn::phaseOf(int voice) const noexcept {
    // Voice 0 gets the bare offset, since 2 turns wrap to 0; the others lie 0.43, 0.02 and 0.73
    // turns further.
    return wrapped(channelOffset + 2.0 * std::pow(5.0 / 7.0, voice));
}

void FlanchoChn::set_nbr_voices(int n, bool isSubtracted) noexcept {
    // How far the first oscillator has gone from its place in phaseOf(); a joining voice is put as
    // far beyond its own.
    const double step = sweeps[0].lfo.get_phase() - phaseOf(0);
    // Lowers each voice as their number grows: 1.0 for one, 0.82 for two, 0.63 for four.
    const float level = std::sqrt(2.0f / static_cast<float>(n + 1)) * (isSubtracted ? -1.0f : 1.0f);
    for (int i = 0; i < maxVoices; ++i) {
        Sweep& sweep = sweeps[static_cast<std::size_t>(i)];
        sweep.target = i < n ? level : 0.0f;
        if (i == 0 || i >= n || sweep.gain != 0.0f) continue;
        sweep.lfo.set_phase(wrapped(step + phaseOf(i)));
        sweep.now = delayOf(sweep);
        sweep.slope = 0.0;
        sweep.fadeLeft = 0;
    }
}

void FlanchoChn::set_phase(double turns) noexcept {
    startPhase = turns;
    // A full turn would wrap to the same place as none, so it stops just short.
    for (int i = 0; i < maxVoices; ++i)
        sweeps[static_cast<std::size_t>(i)].lfo.set_phase(wrapped(phaseOf(i) + std::min(0.999, turns)));
}

void FlanchoChn::clear_buffers() noexcept {
    for (Sweep& sweep : sweeps) sweep.lfo.clear_buffers();
    set_phase(startPhase);
    stepLeft = 0;
    settle();
}

void FlanchoChn::settle() noexcept {
    for (Sweep& sweep : sweeps) {
        sweep.now = delayOf(sweep);
        sweep.slope = 0.0;
        sweep.fadeLeft = 0;
        sweep.gain = sweep.target;
    }
}

double FlanchoChn::delayOf(const Sweep& sweep) const noexcept {
    const double value = sweep.lfo.get_val();
    const double swing = type == WfType::triangle
                             ? value
                             : warp.outputScale * bent(warp.inputScale * value + warp.inputOffset) + warp.outputOffset;
    return std::clamp((swing * depth + 1.0) * baseDelay, 0.0, longestSeconds);
}

void FlanchoChn::beginStep() noexcept {
    stepLeft = stepLength;
    for (std::size_t i = 0; i < sweeps.size(); ++i) {
        Sweep& sweep = sweeps[i];
        // A silent voice stands still; set_nbr_voices() places it afresh when it joins.
        if (i > 0 && sweep.gain == 0.0f && sweep.target == 0.0f) continue;
        sweep.lfo.tick(stepLength);
        sweep.slope = 0.0;
        if (sweep.fadeLeft > 0) continue;  // the next step checks again
        const double target = delayOf(sweep), slope = (target - sweep.now) / stepLength;
        // `slope * sampleFreq` is the delay's change in samples per sample: falling by 3 reads at
        // 4 times the speed, rising by 5 at 4 times backwards. Anything steeper jumps and fades.
        if (std::abs(1.0 - slope * sampleFreq) <= fastestReading) {
            sweep.slope = slope;
        } else {
            sweep.old = sweep.now;
            sweep.now = target;
            sweep.fadeLeft = fadeSamples;
        }
    }
}

// `nbr_spl` must be from 1 to `maxBlock`: the voices' arrays hold no more, and the gain step
// divides by it. The next call overwrites the result.
const std::array<FlanchoChn::Voice, FlanchoChn::maxVoices>& FlanchoChn::move(int nbr_spl) noexcept {
    const float gainWay = static_cast<float>(nbr_spl / (gainSeconds * sampleFreq));
    for (std::size_t i = 0; i < sweeps.size(); ++i) {
        Sweep& sweep = sweeps[i];
        const float gain = std::clamp(sweep.target, sweep.gain - gainWay, sweep.gain + gainWay);
        voices[i].isHeard = i == 0 || gain != 0.0f || sweep.gain != 0.0f;
        voices[i].isFading = false;
        voices[i].gain = sweep.gain;
        voices[i].gainStep = (gain - sweep.gain) / static_cast<float>(nbr_spl);
        sweep.gain = gain;
    }
    for (int done = 0, count = 0; done < nbr_spl; done += count) {
        if (stepLeft == 0) beginStep();
        count = std::min(stepLeft, nbr_spl - done);
        stepLeft -= count;
        for (std::size_t v = 0; v < sweeps.size(); ++v) {
            Sweep& sweep = sweeps[v];
            Voice& voice = voices[v];
            if (!voice.isHeard) continue;
            voice.isFading = voice.isFading || sweep.fadeLeft > 0;
            for (int i = 0; i < count; ++i) {
                const auto at = static_cast<std::size_t>(done + i);
                voice.delay[at] = sweep.now + sweep.slope * i;
                voice.slope[at] = sweep.slope;
                voice.oldDelay[at] = sweep.old;
                // Starts at 0 with 256 samples left and is 1 where no fade runs, so one block may
                // hold both.
                voice.share[at] = 1.0f - static_cast<float>(std::max(0, sweep.fadeLeft - i)) / fadeSamples;
            }
            sweep.now += sweep.slope * count;
            sweep.fadeLeft = std::max(0, sweep.fadeLeft - count);
        }
    }
    return voices;
}

}  // namespace kqv::pi::flancho
