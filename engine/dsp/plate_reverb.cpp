#include "engine/dsp/plate_reverb.h"

#include "engine/dsp/design.h"
#include "engine/dsp/simd.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace kqv::dsp::spat {
namespace {

/// Weights of four neighbouring samples for each of 64 places between the second and the third. Made while the plug-in
/// loads, since the audio thread would be the first to ask.
const std::array<Float4, 64> interpolation = [] {
    std::array<Float4, 64> weights;
    for (int i = 0; i < 64; ++i) {
        const float b = 1.0f - static_cast<float>(i) / 64.0f, b2 = b * b, b3 = b2 * b;
        weights[static_cast<std::size_t>(i)] = { -0.5f * b3 + b2 - 0.5f * b, 1.5f * b3 - 2.5f * b2 + 1.0f,
                                                 -1.5f * b3 + 2.0f * b2 + 0.5f * b, 0.5f * b3 - 0.5f * b2 };
    }
    return weights;
}();

// Lengths in samples of a plate at 29761 Hz.
constexpr double plateRate = 29761.0;
constexpr std::array<double, 4> diffuserLengths{ 142, 107, 379, 277 };
struct HalfLengths {
    double firstAllPass, firstDelay, secondAllPass, secondDelay;
    std::array<int, 7> taps;
};
constexpr std::array<HalfLengths, 2> halfLengths{ {
    { 672, 4453, 1800, 3720, { 266, 2974, 1913, 1996, 1990, 187, 1066 } },
    { 908, 4217, 2656, 3163, { 353, 3627, 1228, 2673, 2111, 335, 121 } },
} };

constexpr int loopDelay = 64;
constexpr double shortestSeconds = 0.001, widestSeconds = 0.03, driftSeconds = 0.005;  // of the moving lines

}  // namespace

void PlateLine::set_max_len(int max_len) {
    constexpr int neighbours = 3;  // an interpolated read starts two samples early and ends one late
    ring.set_sample_freq(1.0);
    ring.set_max_delay_time(max_len);
    ring.set_margins(maxBlock, neighbours);
    ring.update_buffer_size();
    clear_buffers();
}

void PlateLine::clear_buffers() noexcept {
    ring.clear_buffers();
    writePos = 0;
}

void PlainDelay::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    writePos = ring.write_block(writePos, src, nbr_spl);
    ring.read_block(dst, writePos - nbr_spl - delay, nbr_spl);
}

void DelayAllPass::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    float old[maxBlock + 3], delayed[maxBlock];
    ring.read_block(old, writePos - (fixedDelay >> 6) - 2, nbr_spl + 3);
    alignas(16) float weights[4];
    interpolation[static_cast<std::size_t>(fixedDelay & 63)].store(weights);
    for (int i = 0; i < nbr_spl; ++i)
        delayed[i] = weights[0] * old[i] + weights[1] * old[i + 1] + weights[2] * old[i + 2] + weights[3] * old[i + 3];
    write(dst, src, delayed, nbr_spl);
}

void DelayAllPass::process_block_var_dly(float* dst, const float* src, const int* dly_arr, int nbr_spl) noexcept {
    float delayed[maxBlock];
    const float* const samples = ring.get_buffer();
    for (int i = 0; i < nbr_spl; ++i) {
        const int first = (writePos + i - (dly_arr[i] >> 6) - 2) & ring.get_mask();
        delayed[i] = laneSum(Float4::load(samples + first) * interpolation[static_cast<std::size_t>(dly_arr[i] & 63)]);
    }
    write(dst, src, delayed, nbr_spl);
}

void DelayAllPass::write(float* dst, const float* src, const float* delayed, int nbr_spl) noexcept {
    float entering[maxBlock];
    for (int i = 0; i < nbr_spl; ++i) {
        entering[i] = src[i] - gain * delayed[i];
        dst[i] = delayed[i] + gain * entering[i];
    }
    writePos = ring.write_block(writePos, entering, nbr_spl);
}

void ReverbDattorro::BandFilter::process_block(float* samples, int nbr_spl) noexcept {
    float s1 = bandState, s2 = lowState;
    const FilterSpec f = spec;
    for (int i = 0; i < nbr_spl; ++i) {
        const float x = samples[i], high = x - s2;
        const float bandStep = f.bandFromBand * s1 + f.bandFromHigh * high;
        const float lowStep = f.bandFromHigh * s1 + f.lowFromHigh * high;
        samples[i] = f.direct * x + f.band * (s1 + bandStep);
        s1 += 2.0f * bandStep;
        s2 += 2.0f * lowStep;
    }
    bandState = s1;
    lowState = s2;
}

template <typename Action>
void ReverbDattorro::forEachMovingLine(Action action) noexcept {
    int number = 0;
    for (Half& half : halves)
        for (MovingLine* line : { &half.first, &half.second }) action(*line, number++);
}

void ReverbDattorro::set_sample_freq(double sample_freq) {
    sampleRate = sample_freq;
    freezeCoef = followerCoef(0.01, sampleRate);
    // No line may be read before it is written, however its delay moves.
    longestPiece = std::clamp(static_cast<int>(shortestSeconds * sampleRate) - 3, 1, PlateLine::maxBlock);

    const auto samples = [this](double atPlateRate) { return atPlateRate / plateRate * sampleRate; };
    for (std::size_t i = 0; i < halves.size(); ++i) {
        Half& half = halves[i];
        const HalfLengths& lengths = halfLengths[i];
        for (std::size_t k = 0; k < half.diffusers.size(); ++k) {
            half.diffusers[k].set_max_len(static_cast<int>(samples(diffuserLengths[k])) + 1);
            half.diffusers[k].set_delay(samples(diffuserLengths[k]));
        }
        half.first.modulation.nominal = samples(lengths.firstAllPass);
        half.second.modulation.nominal = samples(lengths.secondAllPass);
        half.firstLength = samples(lengths.firstDelay);
        half.secondLength = samples(lengths.secondDelay);
        constexpr double largestSize = 4.0;
        half.firstDelay.set_max_len(static_cast<int>(std::ceil(largestSize * half.firstLength)));
        half.secondDelay.set_max_len(static_cast<int>(std::ceil(largestSize * half.secondLength)));
        for (MovingLine* line : { &half.first, &half.second }) {
            line->modulation.longest = static_cast<int>(
                std::ceil(largestSize * line->modulation.nominal + (widestSeconds + driftSeconds) * sampleRate));
            line->allPass.set_max_len(line->modulation.longest + PlateLine::maxBlock);
        }
        for (std::size_t k = 0; k < half.taps.size(); ++k)
            half.taps[k] = static_cast<int>(std::lround(samples(lengths.taps[k])));
    }

    set_room_size(roomSize);
    set_pitch_shift(pitchCents, isPitchSpread);
    set_input_diffusion(inputDiffusion);
    set_tank_diffusion(tankDiffusion);
    set_input_filter(inputFilter.low, inputFilter.high);
    set_tank_filter(tankFilter.low, tankFilter.high);
    clear_buffers();
}

void ReverbDattorro::clear_buffers() noexcept {
    flush_tank();
    randomState = { 0x0123456789abcdef, 0xb50a4f93e82d71c6 };
    const int period = static_cast<int>(std::lround(sampleRate));
    forEachMovingLine([period](MovingLine& line, int number) {
        line.modulation.phase = -1.0 + 0.5 * number;
        line.modulation.position = period * number / 4;
        line.modulation.drift = line.modulation.driftStep = 0.0;
    });
    freezeLevel = isFrozen ? 1.0 : 0.0;
}

void ReverbDattorro::flush_tank() noexcept {
    for (Half& half : halves) {
        for (MovingLine* line : { &half.first, &half.second }) line->allPass.clear_buffers();
        half.firstDelay.clear_buffers();
        half.secondDelay.clear_buffers();
        for (DelayAllPass& diffuser : half.diffusers) diffuser.clear_buffers();
        for (BandFilter* filter : { &half.loopFilter, &half.outputFilter }) filter->bandState = filter->lowState = 0.0f;
    }
    loop = {};
    loopPos = 0;
}

void ReverbDattorro::set_freeze(bool isOn) noexcept {
    isFrozen = isOn;
    for (Half& half : halves) half.loopFilter.spec = isOn ? FilterSpec{} : tankFilter;
}

void ReverbDattorro::set_room_size(float size) noexcept {
    roomSize = size;
    forEachMovingLine([size](MovingLine& line, int) { line.modulation.centre = line.modulation.nominal * size; });
    for (Half& half : halves) {
        half.firstDelay.set_delay(static_cast<int>(std::lround(half.firstLength * size)));
        half.secondDelay.set_delay(static_cast<int>(std::lround(half.secondLength * size)));
    }
    // The way back to the first half takes its time from the last delay.
    halves[1].secondDelay.set_delay(
        std::max(0, static_cast<int>(std::lround(halves[1].secondLength * size)) - loopDelay));
}

void ReverbDattorro::set_pitch_shift(float cents, bool isSpread) noexcept {
    pitchCents = cents;
    isPitchSpread = isSpread;
    // A delay that grows by one sample per sample stands still, one that shrinks by one plays an octave higher. The
    // ramp covers half a second's worth, or less and more often.
    const double octaves = cents / 1200.0 / (isSpread ? 4.0 : 1.0);
    const double wanted = (1.0 - std::exp2(octaves)) * sampleRate / 2.0, widest = widestSeconds * sampleRate;
    excursion = std::clamp(wanted, -widest, widest);
    const double speed = std::max(1.0, std::abs(wanted) / widest);
    forEachMovingLine([&](MovingLine& line, int number) {
        line.modulation.phaseStep = isSpread || number == 3 ? 2.0 * speed / sampleRate : 0.0;
    });
}

void ReverbDattorro::set_input_diffusion(float amount) noexcept {
    inputDiffusion = amount;
    constexpr std::array<float, 4> coefs{ 0.7f, 0.7f, 0.5f, 0.5f };
    for (Half& half : halves)
        for (std::size_t i = 0; i < coefs.size(); ++i) half.diffusers[i].set_coef(coefs[i] * amount);
}

void ReverbDattorro::set_tank_diffusion(float amount) noexcept {
    tankDiffusion = amount;
    for (Half& half : halves) {
        half.first.allPass.set_coef(-0.75f * amount);
        half.second.allPass.set_coef(0.625f * amount);
    }
}

void ReverbDattorro::set_input_filter(float lowHz, float highHz) noexcept {
    inputFilter = compute_filter_coef(lowHz, highHz);
    for (Half& half : halves) half.outputFilter.spec = inputFilter;
}

void ReverbDattorro::set_tank_filter(float lowHz, float highHz) noexcept {
    tankFilter = compute_filter_coef(lowHz, highHz);
    for (Half& half : halves) half.loopFilter.spec = tankFilter;
}

ReverbDattorro::FilterSpec ReverbDattorro::compute_filter_coef(float low, float high) const noexcept {
    FilterSpec spec{ low, high };
    if (!(high > 0.0f)) return spec;
    // A high-pass and a low-pass of first order as one filter, tuned to the middle between their corners. Corners that
    // have passed each other leave a gap instead of a band.
    const double lowCorner = 1.0 / prewarp(low, sampleRate), highCorner = 1.0 / prewarp(high, sampleRate);
    const double middle = std::sqrt(lowCorner * highCorner), lowWidth = middle / lowCorner,
                 highWidth = middle / highCorner;
    const double damping = lowWidth + highWidth, angle = std::atan(middle);
    const double sine = std::sin(angle), sineOfTwice = std::sin(2.0 * angle);
    const double scale = 1.0 / (2.0 + damping * sineOfTwice);
    spec.bandFromHigh = static_cast<float>(sineOfTwice * scale);
    spec.bandFromBand = static_cast<float>((-2.0 * sine * sine - damping * sineOfTwice) * scale);
    spec.lowFromHigh = static_cast<float>(2.0 * sine * sine * scale);
    const bool isBand = high >= low;
    spec.direct = isBand ? 0.0f : 1.0f;
    spec.band = static_cast<float>(isBand ? lowWidth : lowWidth - highWidth);
    return spec;
}

double ReverbDattorro::nextRandom() noexcept {
    auto& [s0, s1] = randomState;
    const std::uint64_t result = s0 + s1;
    s1 ^= s0;
    s0 = std::rotl(s0, 24) ^ s1 ^ (s1 << 16);
    s1 = std::rotl(s1, 37);
    return static_cast<double>(result) * 0x1p-63 - 1.0;
}

void ReverbDattorro::process_modulation_block(int* dly_arr, ModDlyState& state, int nbr_spl) noexcept {
    const int period = static_cast<int>(std::lround(sampleRate));
    const double shortest = shortestSeconds * sampleRate, widestDrift = driftSeconds * sampleRate;
    for (int i = 0; i < nbr_spl; ++i) {
        if (state.position == 0) state.driftStep = (nextRandom() - state.drift) / period;
        const double delay = state.centre + excursion * state.phase + widestDrift * state.drift;
        dly_arr[i] = static_cast<int>(64.0 * std::clamp(delay, shortest, static_cast<double>(state.longest)));
        state.phase += state.phaseStep;
        if (state.phase >= 1.0) state.phase -= 2.0;
        state.drift += state.driftStep;
        if (++state.position >= period) state.position = 0;
    }
}

void ReverbDattorro::processHalf(Half& half, float* samples, int nbr_spl, float loopGain) noexcept {
    int delays[PlateLine::maxBlock];
    process_modulation_block(delays, half.first.modulation, nbr_spl);
    half.first.allPass.process_block_var_dly(samples, samples, delays, nbr_spl);
    half.firstDelay.process_block(samples, samples, nbr_spl);
    half.loopFilter.process_block(samples, nbr_spl);
    for (int i = 0; i < nbr_spl; ++i) samples[i] *= loopGain;
    process_modulation_block(delays, half.second.modulation, nbr_spl);
    half.second.allPass.process_block_var_dly(samples, samples, delays, nbr_spl);
    half.secondDelay.process_block(samples, samples, nbr_spl);
    for (int i = 0; i < nbr_spl; ++i) samples[i] *= loopGain;
}

void ReverbDattorro::pickUp(float* out, const Half& own, const Half& other, int nbr_spl) const noexcept {
    const auto& taps = own.taps;
    std::fill_n(out, nbr_spl, 0.0f);
    other.firstDelay.mixTap(out, nbr_spl, taps[0], 1.0f);
    other.firstDelay.mixTap(out, nbr_spl, taps[1], 1.0f);
    other.second.allPass.mixTap(out, nbr_spl, taps[2], -1.0f);
    other.secondDelay.mixTap(out, nbr_spl, taps[3], 1.0f);
    own.secondDelay.mixTap(out, nbr_spl, taps[4], -1.0f);
    own.second.allPass.mixTap(out, nbr_spl, taps[5], -1.0f);
    own.firstDelay.mixTap(out, nbr_spl, taps[6], -1.0f);
}

void ReverbDattorro::processPiece(float* out_l, float* out_r, const float* in_l, const float* in_r,
                                  int nbr_spl) noexcept {
    const float inputGain = static_cast<float>(1.0 - freezeLevel);
    freezeLevel += ((isFrozen ? 1.0 : 0.0) - freezeLevel) * (1.0 - std::pow(1.0 - freezeCoef, nbr_spl));
    const float gainStep = (static_cast<float>(1.0 - freezeLevel) - inputGain) / static_cast<float>(nbr_spl);
    const float loopGain = isFrozen ? 1.0f : decay;
    constexpr int loopMask = 127;

    float first[PlateLine::maxBlock], second[PlateLine::maxBlock];
    for (int i = 0; i < nbr_spl; ++i) {
        const float gain = inputGain + gainStep * static_cast<float>(i);
        first[i] = in_r[i] * gain + loop[static_cast<std::size_t>((loopPos + i - loopDelay) & loopMask)];
        second[i] = in_l[i] * gain;
    }
    processHalf(halves[0], first, nbr_spl, loopGain);
    for (int i = 0; i < nbr_spl; ++i) second[i] += first[i];
    processHalf(halves[1], second, nbr_spl, loopGain);
    for (int i = 0; i < nbr_spl; ++i) loop[static_cast<std::size_t>((loopPos + i) & loopMask)] = second[i];
    loopPos = (loopPos + nbr_spl) & loopMask;

    pickUp(out_l, halves[0], halves[1], nbr_spl);
    pickUp(out_r, halves[1], halves[0], nbr_spl);
    for (auto [half, out] : { std::pair(&halves[0], out_l), std::pair(&halves[1], out_r) }) {
        for (DelayAllPass& diffuser : half->diffusers) diffuser.process_block(out, out, nbr_spl);
        half->outputFilter.process_block(out, nbr_spl);
    }
}

void ReverbDattorro::process_block(float* out_l, float* out_r, const float* in_l, const float* in_r,
                                   int nbr_spl) noexcept {
    const int pieceCount = (nbr_spl + longestPiece - 1) / longestPiece;  // of equal length
    for (int piece = 0, start = 0; piece < pieceCount; ++piece) {
        const int end = nbr_spl * (piece + 1) / pieceCount;
        processPiece(out_l + start, out_r + start, in_l + start, in_r + start, end - start);
        start = end;
    }
}

}  // namespace kqv::dsp::spat
