#include "engine/dsp/filters.h"

#include <algorithm>

namespace kqv::dsp {
namespace iir {

void Biquad::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    Biquad local = *this;  // the compiler can't keep members in registers while it writes to floats
    for (int i = 0; i < nbr_spl; ++i) dst[i] = local.process_sample(src[i]);
    memory = local.memory;
}

// No tuning lets the energy in `band` and `low` grow by itself, nor does any mixture of two: a glide from one tuning to
// another is as stable as its ends.
void StateVariable::tune(const AnalogueFilter& s, double k, int firstLane, int lastLane) noexcept {
    const double g = std::sqrt(s.a0 / s.a2) / k, damping = s.a1 / std::sqrt(s.a0 * s.a2);
    const double scale = 2.0 / (1.0 + g * (g + damping));
    const double band1 = s.b1 / std::sqrt(s.a0 * s.a2) - damping * s.b2 / s.a2, low1 = s.b0 / s.a0 - s.b2 / s.a2;
    // The gain of what rings is applied at the input. At the output, a resonance that is turned down would release the
    // energy that it has stored.
    const double gain = std::hypot(band1, low1), share = gain > 0.0 ? 0.5 / gain : 0.0;
    tuning.set({ g * scale, -g * (g + damping) * scale, g * g * scale, gain, s.b2 / s.a2, band1 * share, low1 * share },
               firstLane, lastLane);
}

void StateVariable::process_in_series(Float4* samples, int length) noexcept {
    StateVariable running = *this;  // the compiler can't keep members in registers while it writes to floats
    // The second filter runs a sample behind: it waits for the first one at the start, and finishes alone.
    Float4 last = running.process_sample(samples[0]);
    running.band = mergeLanes(0, 1, running.band, band);
    running.low = mergeLanes(0, 1, running.low, low);
    for (int i = 1; i < length; ++i) {
        last = running.process_sample(pick<0, 1, 4, 5>(samples[i], last));
        samples[i - 1] = swapped(last);
    }
    const Float4 firstBand = running.band, firstLow = running.low;
    samples[length - 1] = swapped(running.step(swapped(last), running.tuning.present()));
    running.band = mergeLanes(0, 1, firstBand, running.band);
    running.low = mergeLanes(0, 1, firstLow, running.low);
    *this = running;
}

void BandLimits::tune(double lowHz, double highHz, double sampleRate, double gap) noexcept {
    const auto share = [sampleRate](double hz) { return hz > 0.0 ? 1.0 / (1.0 + prewarp(hz, sampleRate)) : 0.0; };
    tuning.set({ share(lowHz), share(highHz), gap });
}

void Biquad4Simd::set_coefs(int lane, const BiquadCoefs& c) noexcept {
    const auto set = [lane](Float4& lanes, float value) { lanes = mergeLanes(lane, lane, Float4(value), lanes); };
    set(coefs.b0, c.b0);
    set(coefs.b1, c.b1);
    set(coefs.b2, c.b2);
    set(coefs.a1, c.a1);
    set(coefs.a2, c.a2);
}

Biquad4Simd::Memory Biquad4Simd::Lanes::next(const Memory& last, Float4 x) const noexcept {
    const auto& [y1, y2, x1, x2] = last;
    // x and y1 come from the step before, so they are added last.
    const Float4 y = (b1 * x1 + b2 * x2 - a2 * y2) + (b0 * x - a1 * y1);
    return { y, y1, x, x1 };
}

void Biquad4Simd::process_block_serial_immediate(float* dst, const float* src, int nbr_spl) noexcept {
    runInSeries(memory, dst, src, nbr_spl,
                [lanes = coefs](const Memory& last, Float4 input) { return lanes.next(last, input); });
}

void Biquad4Simd::process_block_2x2_latency(float* dst, const float* src, int nbr_frames) noexcept {
    const Lanes lanes = coefs;
    Memory now = memory;
    for (int i = 0; i < 2 * nbr_frames; i += 2) {
        now = lanes.next(now, pick<0, 1, 4, 5>({ src[i], src[i + 1], 0.0f, 0.0f }, now[0]));
        alignas(16) float output[4];
        now[0].store(output);
        dst[i] = output[2];
        dst[i + 1] = output[3];
    }
    memory = now;
}

}  // namespace iir

namespace dyn {

void LimiterRms::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    constexpr int pieceLength = 256;
    float squares[pieceLength];  // followed first, so that the roots and divisions run several at a time
    for (int start = 0; start < nbr_spl; start += pieceLength) {
        const int length = std::min(pieceLength, nbr_spl - start);
        float square = meanSquare;
        for (int i = 0; i < length; ++i) {
            const float x = src[start + i];
            squares[i] = square += (x * x - square) * coef;
        }
        meanSquare = square;
        for (int i = 0; i < length; ++i) dst[start + i] = limited(src[start + i], squares[i]);
    }
}

}  // namespace dyn
}  // namespace kqv::dsp
