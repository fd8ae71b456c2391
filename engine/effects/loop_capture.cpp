#include "engine/effects/loop_capture.h"

#include <algorithm>
#include <cmath>

namespace tovex {

LoopCapture::LoopCapture(Start newStart) : startsAt(newStart) {
    for (auto& line : history) line.resize(2 * historyLength);
    for (Loop& loop : loops)
        for (auto& line : loop.samples) line.resize(longestLoop);
}

void LoopCapture::set_Samplerate(double newSampleRate) noexcept {
    sampleRate = newSampleRate;
    outputOffset.prepare(sampleRate, 10.0);
    outputOffset.start({});
    for (auto& line : history) std::ranges::fill(line, 0.0f);
    for (Loop& loop : loops) loop.length = 0;
    writeIndex = samplesToRenewal = current = leavingLeft = 0;
    player = {};
}

void LoopCapture::append(const float* left, const float* right, int n) noexcept {
    const float* const input[] = { left, right };
    newest = n;
    for (int done = 0, count = 0; done < n; done += count) {
        count = std::min(n - done, historyLength - writeIndex);
        for (int side : { 0, 1 }) {
            float* const line = history[static_cast<size_t>(side)].data() + writeIndex;
            for (int i = 0; i < count; ++i) line[i] = finiteOr(input[side][done + i], 0.0f);
        }
        writeIndex = (writeIndex + count) % historyLength;
    }
    for (const auto& line : history) fetchForWriting(line.data() + writeIndex, line.data() + historyLength);
}

/// A stretch of up to 65536 samples in one piece. `start` may lie before the beginning of the ring. Where the stretch
/// crosses the ring's end, the rest is copied there: cheaper than storing each sample twice, since loops are rarely
/// cut.
const float* LoopCapture::recent(int side, int start, int count) noexcept {
    float* const ring = history[static_cast<size_t>(side)].data();
    const int first = start & (historyLength - 1);
    if (const int beyond = first + count - historyLength; beyond > 0) std::copy_n(ring, beyond, ring + historyLength);
    return ring + first;
}

/// A place shortly before `start` where the left channel rises through zero. Otherwise `start`; the seam then hides the
/// step.
int LoopCapture::risingEdgeBefore(int start) const noexcept {
    const auto isBelowZero = [this](int i) { return history[0][static_cast<size_t>(i & (historyLength - 1))] < 0.0f; };
    for (int back = searchStep; back < searchSamples; back += searchStep) {
        if (!isBelowZero(start - back) || isBelowZero(start - back + searchStep)) continue;
        int edge = start - back + 1;
        while (isBelowZero(edge)) ++edge;
        return edge;
    }
    return start;
}

void LoopCapture::FLUX_Trig(double frequencyHz, int offset, float weight) noexcept {
    const double loopsPerSecond = frequencyHz / 2.0;
    if (!(loopsPerSecond >= 1.0)) return;
    const bool isNew = weight >= 1.0f;
    if (isNew) {
        if (player.crossfade != 0.0f && player.crossfade != 1.0f) return;
        current = 1 - current;
        loops[static_cast<size_t>(current)].length =
            static_cast<int>(std::clamp<double>(sampleRate / loopsPerSecond, shortestLoop, longestLoop));
        std::fill_n(player.position[current], 2, 0.0);
    }
    Loop& loop = loops[static_cast<size_t>(current)];
    if (loop.length == 0) return;

    const int seam = loop.length > 39 ? loop.length / 8 : 4;
    const int back =
        std::min(newest - offset + 2 * loop.length, historyLength - seam - searchSamples - maxSliceSamples);
    const int first = startsAt == Start::risingEdge ? risingEdgeBefore(writeIndex - back) : writeIndex - back;
    const float kept = 1.0f - weight;
    for (int side : { 0, 1 }) {
        float* const samples = loop.samples[static_cast<size_t>(side)].data();
        const float* const fresh = recent(side, first, loop.length);
        const int body = loop.length - seam;
        for (int i = 0; i < body; ++i) samples[i] = samples[i] * kept + fresh[i] * weight;
        // The end fades into what came just before the start, so that the loop closes without a step.
        const float* const before = recent(side, first - seam, seam);
        for (int i = 0; i < seam; ++i) {
            const float share = static_cast<float>(i + 1) / static_cast<float>(seam);
            const float closing = before[i] * share + fresh[body + i] * (1.0f - share);
            samples[body + i] = samples[body + i] * kept + closing * weight;
        }
    }
    findGain(loop);
}

void LoopCapture::findGain(Loop& loop) const noexcept {
    if (startsAt == Start::risingEdge) return;  // its owners don't use evenness
    constexpr float quietest = 0.01f;           // the hiss of a pause mustn't play at full scale
    float peak = quietest;
    for (const auto& line : loop.samples)
        for (int i = 0; i < loop.length; ++i) peak = std::max(peak, std::abs(line[static_cast<size_t>(i)]));
    loop.gain = 1.0f / peak;
}

void LoopCapture::replay(Player& state, StereoCopy& output, int n, const Playing& playing) const noexcept {
    float* const channels[] = { output.left, output.right };
    const double ratios[] = { playing.leftRatio, playing.rightRatio };
    const float target = static_cast<float>(current);
    if (state.evenness < 0.0f) state.evenness = playing.evenness;
    const float evennessStep = (playing.evenness - state.evenness) / static_cast<float>(n);
    float crossfade = state.crossfade;
    for (int side : { 0, 1 }) {
        crossfade = state.crossfade;
        // At sample rates below 7 kHz the highest notes would need more than a whole turn, and leave the loop.
        const double wanted = std::min(1.0, playing.frequencyHz / 2.0 * ratios[side] / sampleRate);
        double& turns = state.turnsPerSample[side];
        if (turns == 0.0) turns = wanted;
        const double turnsStep = (wanted - turns) / n;
        float evenness = state.evenness;
        for (int i = 0; i < n; ++i) {
            turns += turnsStep;
            evenness += evennessStep;
            float sample = 0.0f;
            for (size_t slot : { size_t(0), size_t(1) }) {
                const float share = slot == 1 ? crossfade : 1.0f - crossfade;
                const float gain = share * (1.0f + (loops[slot].gain - 1.0f) * evenness);
                const int length = loops[slot].length;
                if (gain == 0.0f || length == 0) continue;
                double& position = state.position[slot][side];
                const float* const samples = loops[slot].samples[static_cast<size_t>(side)].data();
                const int index = static_cast<int>(position), next = index + 1 < length ? index + 1 : 0;
                const float fraction = static_cast<float>(position - index);
                sample += gain * ((1.0f - fraction) * samples[index] + fraction * samples[next]);
                position += turns * length;
                if (position >= length) position -= length;
            }
            channels[side][i] = sample;
            crossfade = moved(crossfade, target, playing.fadeStep);
        }
        turns = wanted;
    }
    state.crossfade = crossfade;
    state.evenness = playing.evenness;
}

void LoopCapture::process(float* left, float* right, int n, const Playing& playing) noexcept {
    // Each renewal blends in sound from one interval later, which colours the loop like a comb filter. So the interval
    // depends neither on the length of the slices nor much on the sample rate.
    const int renewalInterval = maxSliceSamples * std::max(1, static_cast<int>(sampleRate / 44100.0));
    StereoCopy output;
    for (int done = 0, count = 0; done < n; done += count) {
        const bool isTriggered = done == playing.triggerSample, isRenewalDue = samplesToRenewal <= 0;
        const int sliceSample = newest - playing.after - n + done;
        if (isRenewalDue) samplesToRenewal += renewalInterval;
        if (isTriggered) {
            FLUX_Trig(playing.frequencyHz, sliceSample, 1.0f);
        } else if (isRenewalDue && playing.renewal > 0.0f && loops[static_cast<size_t>(current)].length > 0) {
            // Fresh sound enters the whole loop at once, also under the playing position. The loop as it was fades out,
            // or there would be a step.
            Player playedBefore = player;
            replay(playedBefore, leaving, maxSliceSamples, playing);
            leavingLeft = maxSliceSamples;
            FLUX_Trig(playing.frequencyHz, sliceSample, playing.renewal);
        }
        count = std::min(n - done, samplesToRenewal);
        if (playing.triggerSample > done) count = std::min(count, playing.triggerSample - done);
        samplesToRenewal -= count;

        replay(player, output, count, playing);
        for (int i = 0; i < count && leavingLeft > 0; ++i) {
            const int at = maxSliceSamples - leavingLeft--;
            const float share = static_cast<float>(leavingLeft) / maxSliceSamples;
            output.left[i] += (leaving.left[at] - output.left[i]) * share;
            output.right[i] += (leaving.right[at] - output.right[i]) * share;
        }
        std::copy_n(output.left, count, left + done);
        std::copy_n(output.right, count, right + done);
    }
    float* const sides[] = { left, right };
    kqv::dsp::OutputOffset running = outputOffset;  // the compiler can't keep members in registers
    kqv::dsp::runBothSides(sides, sides, n, [&](kqv::dsp::Float4 x) { return running.process_sample(x); });
    outputOffset = running;
}

}  // namespace tovex
