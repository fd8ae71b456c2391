/*
 * Reads each side's echoes from its delay line, filters them, blends the sides for ping-pong, then
 * writes them back with the new input and mixes them with the dry sound. `update` only sets
 * targets for the levels; `process` moves towards them from `lastLevels` in a straight line over
 * each block. `repeat` is the loop itself, shared by `process` and `do_listen`. While only
 * listening, `loopShare` first fades the feedback to zero, then the lines record the plain input;
 * `process` raises it again.
 */
#include "engine/modules/delay.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::dly1 {
namespace {

using namespace param;

enum Parameter {
    inputMix,
    delayMix,
    timeLeft,
    feedbackLeft,
    filterLeft,
    link,
    timeRight,
    feedbackRight,
    filterRight,
    pingPong
};

// The longest time is also the length given to the lines, so the whole range of the time controls
// fits.
constexpr double shortestSeconds = 0.015625, longestSeconds = 4.0;  // the shortest is longer than a slice at any rate
constexpr double levelSeconds = 0.005, toneSeconds = 0.01, loopSeconds = 0.01;

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "MixI\nMix In\nInput mix\nInput mix level", "dB", pseudoLog(0.0, 10.0), 1.0, decibels("%+5.1f"), 0,
      levelSeconds },
    { "MixD\nMix Dly\nDelay mix\nDelay mix level", "dB", pseudoLog(0.0, 10.0), 0.5, decibels("%+5.1f"), 0,
      levelSeconds },
    { "TL\nTime L\nTime Left", "ms", logarithmic(shortestSeconds, longestSeconds), 0.375, milliseconds("%6.1f") },
    { "FbkL\nFdbk L\nFeedback L\nFeedback Left", "%", linear(0.0, 1.0), 0.5, times(100.0, "%5.1f"), 0, levelSeconds },
    { "FltL\nFilter L\nFilter Left", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f"), 0, toneSeconds },
    { "Link\nChn Link\nChannel Link", "", choice("Off\nOn"), 1.0, chosenText() },
    { "TR\nTime R\nTime Right", "ms", logarithmic(shortestSeconds, longestSeconds), 0.375, milliseconds("%6.1f") },
    { "FbkR\nFdbk R\nFeedback R\nFeedback Right", "%", linear(0.0, 1.0), 0.5, times(100.0, "%5.1f"), 0, levelSeconds },
    { "FltR\nFilter R\nFilter Right", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f"), 0, toneSeconds },
    { "PP\nPiPo\nPing-pong\nPing-pong feedback", "%", sShaped(0.0, 1.0), 0.0, percent("%5.1f"), 0, levelSeconds },
};

constexpr ModuleIdentity identity{ "delay1", "Delay", "delay", parameters, 1, 2 };

/// One knob for both corners: to the left it darkens the repeats, to the right it thins them, in the middle it leaves
/// them unchanged.
void tuneTone(dsp::iir::BandLimits& tone, double position, double sampleRate) noexcept {
    constexpr double rest = 0.1, lowestHz = 5.0, firstHz = 20.0, lastHz = 20480.0;
    const double open = 0.48 * sampleRate, fourth = position * position * position * position;
    // Flattens the middle of the knob and still reaches 1 at its end: position 0.5 gives about
    // 0.27, which puts the lower corner near 72 Hz, and -0.5 puts the upper one near 5.7 kHz.
    const double bent = 0.5 * position * (1.0 + fourth);
    const auto corner = [](double octaves) { return firstHz * std::exp2(octaves); };
    // Outside the middle zone the corner moves through ten octaves, from 20 to 20480 Hz. Inside
    // it, the corner glides on to its open position, so the pieces meet without a jump.
    if (bent < -rest)
        tone.tune(lowestHz, corner(10.0 * (bent + 1.0) / (1.0 - rest)), sampleRate);
    else if (bent < 0.0)
        tone.tune(lowestHz, lastHz + (bent + rest) / rest * (open - lastHz), sampleRate);
    else if (bent < rest)
        tone.tune(lowestHz + (firstHz - lowestHz) * bent / rest, open, sampleRate);
    else
        tone.tune(corner(10.0 * (bent - rest) / (1.0 - rest)), open, sampleRate);
}

}  // namespace

DelayDesc::DelayDesc() : ModuleDesc(identity) {}
Delay::Delay(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Delay::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    // Must have its size before the readers get its address below. They share it with `repeat`,
    // which fills it only after both have finished reading.
    scratch.resize(static_cast<std::size_t>(maxBlockLength));
    for (Side& side : sides) {
        side.echo.resize(static_cast<std::size_t>(maxBlockLength));
        side.line.set_interpolator(interpolator);
        side.line.set_sample_freq(sampleRate);
        side.line.set_max_delay_time(longestSeconds);
        side.reader.set_delay_line(side.line);
        side.reader.set_tmp_buf(scratch.data(), maxBlockLength);
        side.reader.set_crossfade(256);
        side.limiter.set_sample_freq(sampleRate);
        side.limiter.set_time(0.005);
    }
}

void Delay::update(Groups) noexcept {
    const auto level = [this](int parameter) { return static_cast<float>(value(parameter)); };
    // With the link on, the right side takes time, feedback and filter from the left controls, and
    // its own are ignored.
    const bool isLinked = isOn(link);
    levels = { { level(feedbackLeft), level(isLinked ? feedbackLeft : feedbackRight) },
               level(pingPong),
               level(inputMix),
               level(delayMix) };
    tuneTone(tones[0], value(filterLeft), sampleRate);
    tuneTone(tones[1], value(isLinked ? filterLeft : filterRight), sampleRate);
    sides[0].reader.set_delay_time(value(timeLeft), 0);
    sides[1].reader.set_delay_time(value(isLinked ? timeLeft : timeRight), 0);
}

void Delay::clear() noexcept {
    for (Side& side : sides) {
        side.line.clear_buffers();
        side.reader.clear_buffers();
        side.limiter.clear_buffers();
    }
    for (auto& tone : tones) tone.clear_buffers();
    // Full feedback at once does no harm here, as the lines are empty.
    loopShare = 1.0f;
}

// Leaves the repeats in each side's `echo`. `step` is the change per sample, starting from
// `lastLevels`, which the caller updates afterwards. The tones must have begun their block before
// the call.
void Delay::repeat(const float* const* in, int n, const Levels& step) noexcept {
    for (std::size_t i : { 0, 1 }) {
        float* const echo = sides[i].echo.data();
        // Reads the whole slice before any of it is written, which works only because no delay is
        // shorter than a slice.
        sides[i].reader.read_data(echo, n, 0);
    }
    float *const left = sides[0].echo.data(), *const right = sides[1].echo.data();
    auto leftTone = tones[0], rightTone = tones[1];  // side by side: each waits for its own last sample
    for (int k = 0; k < n; ++k) {
        left[k] = dsp::firstLane(leftTone.process_sample(dsp::Float4(left[k])));
        right[k] = dsp::firstLane(rightTone.process_sample(dsp::Float4(right[k])));
    }
    // Without this the filters would lose their memory after each slice.
    tones = { leftTone, rightTone };
    for (int k = 0; k < n; ++k) {
        // 0 keeps the sides, 1 exchanges them, and 0.5 gives both the same mean.
        const float swap = lastLevels.pingPong + step.pingPong * static_cast<float>(k), l = left[k], r = right[k];
        left[k] = l + swap * (r - l);
        right[k] = r + swap * (l - r);
    }
    for (std::size_t i : { 0, 1 }) {
        for (int k = 0; k < n; ++k) {
            // Feedback gain and limiter act only on what returns to the line. The echo that is
            // heard keeps its level, and the new input isn't limited.
            const float gain = lastLevels.feedback[i] + step.feedback[i] * static_cast<float>(k);
            scratch[static_cast<std::size_t>(k)] =
                in[i][k] + sides[i].limiter.process_sample(sides[i].echo[static_cast<std::size_t>(k)] * gain);
        }
        sides[i].line.write_block(scratch.data(), n);
    }
}

void Delay::process(const Block& block) noexcept {
    const float perSample = 1.0f / static_cast<float>(block.n);
    // Blocks of 64 samples at 44.1 kHz add 0.145 each, so the feedback is back in full after
    // seven.
    loopShare = std::min(1.0f, loopShare + static_cast<float>(block.n / (loopSeconds * sampleRate)));
    Levels target = levels;
    for (float& feedback : target.feedback) feedback *= loopShare;
    // Starts at the targets, which makes all steps zero. The lines aren't cleared, so the sound
    // recorded while listening is still there.
    if (block.isSteady) {
        lastLevels = target;
        for (Side& side : sides) side.reader.clear_buffers();
    }
    for (auto& tone : tones) tone.begin(block.n, block.isSteady);
    // The ramp would reach its target at sample n, which is the first of the next block, so blocks
    // join without a repeated value.
    const Levels step{ { (target.feedback[0] - lastLevels.feedback[0]) * perSample,
                         (target.feedback[1] - lastLevels.feedback[1]) * perSample },
                       (target.pingPong - lastLevels.pingPong) * perSample,
                       (target.input - lastLevels.input) * perSample,
                       (target.delayed - lastLevels.delayed) * perSample };
    repeat(block.in, block.n, step);
    for (std::size_t i : { 0, 1 })
        for (int k = 0; k < block.n; ++k)
            block.out[i][k] = block.in[i][k] * (lastLevels.input + step.input * static_cast<float>(k)) +
                              sides[i].echo[static_cast<std::size_t>(k)] *
                                  (lastLevels.delayed + step.delayed * static_cast<float>(k));
    lastLevels = target;
}

void Delay::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    if (loopShare > 0.0f) {  // the feedback fades out of the line without a step
        const float before = loopShare;
        // At 44.1 kHz a first slice of 64 samples lowers the share from 1 to 0.855, and a feedback
        // of 0.5 to 0.427.
        loopShare = std::max(0.0f, loopShare - static_cast<float>(n / (loopSeconds * sampleRate)));
        for (auto& tone : tones) tone.begin(n, false);
        // The other steps stay zero, so ping-pong holds its last value during the fade.
        Levels step;
        for (std::size_t i : { 0, 1 })
            step.feedback[i] = lastLevels.feedback[i] * (loopShare / before - 1.0f) / static_cast<float>(n);
        repeat(in, n, step);
        // Only now, since `repeat` starts its ramp from the old value.
        for (std::size_t i : { 0, 1 }) lastLevels.feedback[i] *= loopShare / before;
        if (loopShare > 0.0f) return;
        // Reached once, when the fade ends: later slices skip this branch, so limiter and filters
        // start empty when the delay returns.
        for (Side& side : sides) side.limiter.clear_buffers();
        for (auto& tone : tones) tone.clear_buffers();
        return;
    }
    // Without feedback, old repeats aren't written again and the lines hold only the recent input.
    for (std::size_t i : { 0, 1 }) sides[i].line.write_block(in[i], n);
}

}  // namespace kqv::pi::dly1
