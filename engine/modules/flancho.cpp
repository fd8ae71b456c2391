/*
 * Mixes each side of the input with up to four delayed copies whose delays swing with the
 * channels' oscillators; the first copy also goes back into the line. For each block, process()
 * sets the levels to reach, moves both channels once, then plays the plain path, the fast path or
 * both from the same voices, whose delays are in seconds and so fit either rate. Levels run from
 * `lastLevels` to `target` within a block. The count in `fastPosition` decides which path is heard
 * during a changeover.
 */
#include "engine/modules/flancho.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::flancho {
namespace {

using namespace param;

enum Parameter {
    speed,
    depth,
    delay,
    feedback,
    waveform,
    shape,
    voiceCount,
    phaseSet,
    phaseMix,
    mixMode,
    oversampling
};
// update() acts on the voice and phase groups only when they changed: set_phase() puts the
// oscillators back to their start, which must not happen when only the delay is turned.
enum Group { soundGroup, voiceGroup, phaseGroup };

constexpr double glide = 0.01;
constexpr MapPoint speedPoints[] = { { 0.0, 0.01 }, { 0.75, 10.0, true }, { 1.0, 1000.0, true } };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Speed", "Hz", piecewise(speedPoints, 0.01, 1000.0), 0.5, plain("%7.3f") },
    { "D\nDpt\nDepth", "%", linear(0.0, 1.0), 0.5, times(100.0, "%5.2f"), soundGroup, glide },
    { "D\nDly\nDelay", "ms", logarithmic(0.0002, 0.04), 0.004, milliseconds("%5.2f") },
    { "F\nFdbk\nFeedback", "%", saturatingBipolar(), 0.0, percent("%+6.1f"), soundGroup, glide },
    { "T\nWf.T\nWaveform\nWaveform type", "", choice("Sine\nTriangle\nParabola\nInv.para\nRamp up\nRamp down\nRandom"),
      0.0, chosenText() },
    { "S\nWf.S\nShape\nWaveform shape", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f") },
    { "#\nVc#\nNumber of voices", "", integer(1, 4), 1.0, plain("%1.0f"), voiceGroup },
    { "P\nPh.Set\nPhase set", "°", linear(0.0, 1.0), 0.0, times(360.0, "%3.0f"), phaseGroup },
    { "M\nMix", "%", sShaped(0.0, 1.0), 0.5, percent("%5.1f"), soundGroup, glide },
    { "M\nMix\nMix Mode", "", choice("Add\nSub"), 0.0, chosenText(), voiceGroup },
    { "O\nOvr\nOvrspl\nOversamp\nOversampling\nOversampling rate", "", choice("×1\n×4"), 0.0, chosenText() },
};

constexpr ModuleIdentity identity{ "flancho", "FlanCho", "modulation", parameters, 1, 2 };

constexpr int fastFactor = 4;

}  // namespace

FlanchoDesc::FlanchoDesc() : ModuleDesc(identity) {}

Flancho::Flancho(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {
    // Designed once and shared by all instances. The sizes 3 and 8 must match the template
    // arguments of both resamplers.
    static const auto coefs42 = dsp::halfband::design<3>(0.225513);
    static const auto coefs21 = dsp::halfband::design<8>(0.0159287);
    upsampler.set_coefs(coefs42.data(), coefs21.data());
    downsampler.set_coefs(coefs42.data(), coefs21.data());
}

void Flancho::Path::prepare(double sampleRate, int newSamplesPerStep) {
    samplesPerStep = newSamplesPerStep;
    for (FlanchoLine& line : lines) line.prepare(sampleRate * samplesPerStep, samplesPerStep == 1);
    filterCoef = static_cast<float>(1.0 / (1.0 + dsp::prewarp(80.0, sampleRate * samplesPerStep)));
    for (dsp::dyn::LimiterRms& limiter : limiters) {
        limiter.set_sample_freq(sampleRate * samplesPerStep);
        limiter.set_time(0.005);
    }
}

void Flancho::Path::clear() noexcept {
    for (FlanchoLine& line : lines) line.clear_buffers();
    for (dsp::dyn::LimiterRms& limiter : limiters) limiter.clear_buffers();
    lowStates = {};
    filterShare = 0.0f;
    backShare = 1.0f;
}

void Flancho::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    for (FlanchoChn& channel : channels) channel.set_sample_freq(sampleRate);
    plain.prepare(sampleRate, 1);
    fast.prepare(sampleRate, fastFactor);
    fastEntry.takeTime(glide * sampleRate * fastFactor);
    for (auto* buffers : { &fastIn, &fastOut })
        for (auto& buffer : *buffers) buffer.resize(static_cast<std::size_t>(fastFactor * maxBlockLength));
    for (auto& buffer : fadeOut) buffer.resize(static_cast<std::size_t>(maxBlockLength));
}

void Flancho::update(Groups changed) noexcept {
    levels = { static_cast<float>(value(feedback)), static_cast<float>(value(phaseMix)) };
    isOversampling = isOn(oversampling);
    for (std::size_t i : { 0, 1 }) {
        FlanchoChn& channel = channels[i];
        channel.set_period(1.0 / value(speed));
        // Side 1 swings three quarters as far: 4 ms at a depth of 50 % sweep 2 to 6 ms on side 0
        // and 2.5 to 5.5 ms on side 1.
        channel.set_delay(value(delay), value(depth) * (i == 0 ? 1.0 : 0.75));
        channel.set_wf_type(static_cast<WfType>(static_cast<int>(value(waveform))), value(shape));
        if (changed[voiceGroup]) channel.set_nbr_voices(static_cast<int>(value(voiceCount)), isOn(mixMode));
        if (changed[phaseGroup]) channel.set_phase(value(phaseSet));
    }
}

void Flancho::clear() noexcept {
    for (FlanchoChn& channel : channels) channel.clear_buffers();
    plain.clear();
    fast.clear();
    upsampler.clear_buffers();
    downsampler.clear_buffers();
    fastPosition = 0;
    loopShare = 1.0f;
}

void Flancho::play(Path& path, std::size_t side, const Voices& voices, float* out, const float* in, int n) noexcept {
    if (path.samplesPerStep == 1)
        playSteps<1>(path, side, voices, out, in, n);
    else
        playSteps<fastFactor>(path, side, voices, out, in, n);
}

template <int perStep>
void Flancho::playSteps(Path& path, std::size_t side, const Voices& voices, float* out, const float* in,
                        int n) noexcept {
    // The line is out of the path until the last statement puts it back, so nothing may return
    // early or read `path.lines[side]` in between.
    FlanchoLine line = std::move(path.lines[side]);
    const int total = n * perStep;
    const double shortest = line.shortestSamples(), longest = line.longestSamples(), lineRate = line.sampleRate();
    // `i` counts the line's samples: at four per step, i = 6 lies at step 1, halfway to step 2.
    // `back` tells how many samples were written since that moment.
    const auto heard = [&](const FlanchoChn::Voice& voice, int i, int back) {
        const auto step = static_cast<std::size_t>(i / perStep);
        const double between = static_cast<double>(i % perStep) / perStep;
        const auto read = [&](double delay) {
            return line.read(std::clamp(delay * lineRate, shortest, longest), back);
        };
        const float fresh = read(voice.delay[step] + voice.slope[step] * between);
        if (!voice.isFading) return fresh;
        const float old = read(voice.oldDelay[step]);
        return old + (fresh - old) * voice.share[step];
    };
    const float perSample = 1.0f / static_cast<float>(total);
    // 64 samples at 44100 Hz add 64 / 441 = 0.145, so a share of 0 is back at 1 after seven
    // blocks.
    const float backShare = std::min(1.0f, path.backShare + static_cast<float>(total / (glide * lineRate)));
    const float feedbackStart = lastLevels.feedback * path.backShare,
                feedbackStep = (target.feedback * backShare - feedbackStart) * perSample,
                mixStep = (target.mix - lastLevels.mix) * perSample;

    // Loops of a few samples would hold an offset for ever.
    const double room = std::floor(std::max(shortest, channels[side].shortestDelay() * lineRate)) - (shortest - 1.0);
    // Turns the low-cut on when the first voice comes below 5 samples on the fine line, or below 4
    // on the other: 4.8 fine samples give floor(4.8) - 3 = 1, but 5.2 give 2.
    const float filterTarget = room <= 1.0 ? 1.0f : 0.0f;
    const float filterStep = static_cast<float>(1.0 / (glide * lineRate));
    float filterShare = path.filterShare, lowState = path.lowStates[side];
    dsp::dyn::LimiterRms limiter = path.limiters[side];

    for (int i = 0; i < total; ++i) {  // the first voice, which feeds the line
        // The echo is part of what gets written, so it must be read first.
        const float echo = heard(voices[0], i, 0);
        const float back = limiter.process_sample(echo * (feedbackStart + feedbackStep * static_cast<float>(i)));
        // The low-pass runs even while `filterShare` is 0, so its state fits the signal when the
        // low-cut fades in.
        const float low = lowState + path.filterCoef * (back - lowState);
        lowState = low + low - lowState;
        filterShare = std::clamp(filterTarget, filterShare - filterStep, filterShare + filterStep);
        line.write(in[i] + back - low * filterShare);
        out[i] = echo * (voices[0].gain + voices[0].gainStep * static_cast<float>(i) / static_cast<float>(perStep));
    }
    // The other voices only read, so they can wait until the whole block is written. `total - i`
    // steps back over the samples newer than moment i, which gives them the same view of the line
    // as the first voice had.
    for (std::size_t v = 1; v < voices.size(); ++v) {
        if (!voices[v].isHeard) continue;
        for (int i = 0; i < total; ++i)
            out[i] += heard(voices[v], i, total - i) *
                      (voices[v].gain + voices[v].gainStep * static_cast<float>(i) / static_cast<float>(perStep));
    }
    // Needs the dry input again after `out` was filled, so the two must not share memory.
    for (int i = 0; i < total; ++i)
        out[i] = in[i] + (out[i] - in[i]) * (lastLevels.mix + mixStep * static_cast<float>(i));

    path.lowStates[side] = lowState;
    path.limiters[side] = limiter;
    // Both sides start from the same stored shares, so these may move on only once side 1 is done;
    // it must be played last.
    if (side == 1) {
        path.filterShare = filterShare;
        path.backShare = backShare;
    }
    path.lines[side] = std::move(line);
}

void Flancho::playFast(const Block& block, const std::array<const Voices*, 2>& voices, float* const* out) noexcept {
    upsampler.process_block(fastIn[0].data(), fastIn[1].data(), block.in[0], block.in[1], block.n);
    // The path starts in the middle of the sound; fading its input keeps a hard edge out of the
    // empty line, where feedback would repeat it.
    for (int i = 0; i < fastFactor * block.n && !fastEntry.isOver(); ++i) {
        const float level = fastEntry.next();
        for (auto& in : fastIn) in[static_cast<std::size_t>(i)] *= level;
    }
    for (std::size_t side : { 0, 1 })
        play(fast, side, *voices[side], fastOut[side].data(), fastIn[side].data(), block.n);
    downsampler.process_block(out[0], out[1], fastOut[0].data(), fastOut[1].data(), block.n);
}

// Moves `loopShare` on, so it may be called only once per block. The mix is not scaled.
Flancho::Levels Flancho::levelsAfter(int n, bool isHeard) noexcept {
    const float way = static_cast<float>(n / (glide * sampleRate));
    loopShare = std::clamp(isHeard ? 1.0f : 0.0f, loopShare - way, loopShare + way);
    return { levels.feedback * loopShare, levels.mix };
}

void Flancho::process(const Block& block) noexcept {
    target = levelsAfter(block.n, true);
    if (block.isSteady) {
        lastLevels = target;
        for (FlanchoChn& channel : channels) channel.settle();
    }
    // Advances the oscillators, so it happens once per block even if both paths play.
    const std::array<const Voices*, 2> voices{ &channels[0].move(block.n), &channels[1].move(block.n) };

    // The fast path starts with an empty line. It runs silently until the longest voice has sound to play, then takes
    // over; on the way back it keeps playing until it has faded out.
    const double fade = glide * sampleRate, fill = FlanchoChn::longestSeconds * sampleRate;
    // The cast cuts off the fraction; one more makes sure that the share has reached 1 at `full`.
    // At 44100 Hz that is 3528 samples to fill and 441 to fade, 3970 in all.
    const int full = static_cast<int>(fill + fade) + 1;
    const int start = fastPosition;
    if (isOversampling) {
        if (start == 0) {
            fast.clear();
            upsampler.clear_buffers();
            downsampler.clear_buffers();
            fastEntry.restart();
        }
        fastPosition = std::min(full, start + block.n);
    } else if (start > 0) {
        // Up to `fill` nothing of the path was heard, so it can stop at once. Above that it counts
        // down: from 3970 with 64 samples per block, the seventh block arrives below 3528 and ends
        // the path.
        fastPosition = start > fill ? std::max(0, start - block.n) : 0;
        if (fastPosition <= fill) fastPosition = 0;
    }
    const auto shareAt = [&](int i) {
        const double position = isOversampling ? start + i : start - i;
        return static_cast<float>(std::clamp((position - fill) / fade, 0.0, 1.0));
    };

    // Full at both ends of the block, so only the fast path is heard. The plain line still takes
    // the input, to have sound ready for the way back, but gets no feedback; `backShare` = 0 lets
    // that fade in later.
    if (start == full && fastPosition == full) {
        plain.backShare = 0.0f;
        for (std::size_t side : { 0, 1 })
            for (int i = 0; i < block.n; ++i) plain.lines[side].write(block.in[side][i]);
        playFast(block, voices, block.out);
    } else {
        for (std::size_t side : { 0, 1 }) play(plain, side, *voices[side], block.out[side], block.in[side], block.n);
        if (start > 0 || fastPosition > 0) {
            float* const fresh[] = { fadeOut[0].data(), fadeOut[1].data() };
            playFast(block, voices, fresh);
            for (int side : { 0, 1 })
                for (int i = 0; i < block.n; ++i)
                    block.out[side][i] += (fresh[side][i] - block.out[side][i]) * shareAt(i);
        }
    }
    lastLevels = target;
}

void Flancho::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    // Taken before levelsAfter() lowers the share, so that the block in which the feedback reaches
    // 0 is still played with its ramp.
    const bool goesRound = loopShare > 0.0f;
    target = levelsAfter(n, false);
    for (std::size_t side : { 0, 1 }) {
        const Voices& voices = channels[side].move(n);
        if (goesRound)
            play(plain, side, voices, fadeOut[side].data(), in[side], n);
        else
            for (int i = 0; i < n; ++i) plain.lines[side].write(in[side][i]);
    }
    lastLevels = target;
    fastPosition = 0;
}

}  // namespace kqv::pi::flancho
