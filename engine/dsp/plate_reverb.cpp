/*
 * Makes a stereo reverb from a loop of two halves, each a moving all-pass, a delay, two filters, a
 * second moving all-pass and another delay. The right input enters the first half and the left
 * input the second, which also gets the first half's output; its own output returns through a
 * limiter and a short ring. The sound is picked up at taps along both halves, then diffused and
 * filtered. Setters store targets, and process_block cuts each block into pieces short enough for
 * the shortest moving delay. set_sample_freq has to come first, since it sizes the lines.
 */
#include "engine/dsp/plate_reverb.h"

#include "engine/dsp/design.h"
#include "engine/dsp/simd.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace kqv::dsp::spat {
namespace {

/// Weights of four neighbouring samples for each of 64 places between the second and the third. Made while the plug-in
/// loads, since the audio thread would be the first to use them.
const std::array<Float4, 64> interpolation = [] {
    // Cubic weights that add up to 1. Place 0 gives { 0, 0, 1, 0 }, the third sample alone; place
    // 32 gives { -0.0625, 0.5625, 0.5625, -0.0625 }. Higher places move towards the second sample,
    // which is older, so the place is the fraction of the delay.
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
// Taps 0 to 3 read the opposite half and 4 to 6 the half's own lines; pickUp ties each position to
// a line and a sign.
constexpr std::array<HalfLengths, 2> halfLengths{ {
    { 672, 4453, 1800, 3720, { 266, 2974, 1913, 1996, 1990, 187, 1066 } },
    { 908, 4217, 2656, 3163, { 353, 3627, 1228, 2673, 2111, 335, 121 } },
} };

// The ring for the way back is read before the piece is written to it, so a piece mustn't be
// longer than this. takeLengths subtracts it from the last delay to keep the loop's length.
constexpr int loopDelay = 64;
constexpr double shortestSeconds = 0.001, widestSeconds = 0.03, driftSeconds = 0.005;  // of the moving lines
constexpr double lengthFadeSeconds = 0.02, rampFadeSeconds = 0.015, flushSeconds = 0.005;
constexpr double longestRampFade = 0.5;  // of a ramp's phase, that is a quarter of the ramp
constexpr double subsonicHz = 5.0;

}  // namespace

// The ring's sample rate is set to 1 so that its delay time counts in samples. The ring has just
// been cleared, so its whole length counts as written.
void PlateLine::set_max_len(int max_len) {
    constexpr int neighbours = 3;  // an interpolated read starts two samples early and ends one late
    ring.set_sample_freq(1.0);
    ring.set_max_delay_time(max_len);
    ring.set_margins(maxBlock, neighbours);
    ring.update_buffer_size();
    ring.clear_buffers();
    writePos = 0;
    written = ring.get_len();
}

// Silences `count` samples, the first of which lies `age` samples behind the write position. The
// write position itself stays, and a stretch longer than the constant array is done in parts.
void PlateLine::zero(int age, int count) noexcept {
    constexpr float silence[2 * maxBlock + 8] = {};
    for (int done = 0; done < count;) {
        const int part = std::min(count - done, static_cast<int>(std::size(silence)));
        ring.write_block((writePos - age + done) & ring.get_mask(), silence, part);
        done += part;
    }
}

void PlateLine::write(const float* src, int nbr_spl) noexcept {
    writePos = ring.write_block(writePos, src, nbr_spl);
    // Capped at the ring's length, so the count can't overflow however long the line runs.
    written = std::min(written + nbr_spl, ring.get_len());
}

// Has to follow the write of the same block: the write position is then already past the block,
// hence the extra nbr_spl. With 32 samples and a delay of 266, reading starts 298 samples back.
void PlateLine::mixTap(float* dst, int nbr_spl, int delay, float level) noexcept {
    silenceOld(nbr_spl + delay, nbr_spl);
    ring.mix_block(dst, writePos - nbr_spl - delay, nbr_spl, level);
}

// Writing before reading lets the delay be shorter than the block, even 0, and lets dst and src be
// the same memory.
void PlainDelay::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    write(src, nbr_spl);
    silenceOld(nbr_spl + delay, nbr_spl);
    ring.read_block(dst, writePos - nbr_spl - delay, nbr_spl);
}

void PlainDelay::process_block_fade(float* dst, const float* src, int oldDelay, const float* weight,
                                    int nbr_spl) noexcept {
    float old[maxBlock];
    process_block(dst, src, nbr_spl);
    // The block is already in the line, so the second read needs no second write. Weight 0 gives
    // the old delay and 1 the new one.
    silenceOld(nbr_spl + oldDelay, nbr_spl);
    ring.read_block(old, writePos - nbr_spl - oldDelay, nbr_spl);
    for (int i = 0; i < nbr_spl; ++i) dst[i] = old[i] + (dst[i] - old[i]) * weight[i];
}

void DelayAllPass::process_block(float* dst, const float* src, BlockGlide::Ramp gain, int nbr_spl) noexcept {
    float old[maxBlock + 3], delayed[maxBlock];
    // Delays carry six fractional bits: 6416 is 100 whole samples and place 16, that is 100.25
    // samples. The block is read before it is written, so the whole part must exceed nbr_spl,
    // because the interpolation also looks one sample ahead.
    const int age = (fixedDelay >> 6) + 2;
    silenceOld(age, nbr_spl + 3);
    ring.read_block(old, writePos - age, nbr_spl + 3);
    alignas(16) float weights[4];
    interpolation[static_cast<std::size_t>(fixedDelay & 63)].store(weights);
    for (int i = 0; i < nbr_spl; ++i)
        delayed[i] = weights[0] * old[i] + weights[1] * old[i + 1] + weights[2] * old[i + 2] + weights[3] * old[i + 3];
    write_block(dst, src, delayed, gain, nbr_spl);
}

// Like the fixed read, but with a delay in 64ths of a sample for each output sample. It doesn't
// advance the line; write_block has to follow with the same count. nbr_spl must be at least 1, as
// the extremes are dereferenced.
void DelayAllPass::read_var_dly(float* dst, const int* dly_arr, int nbr_spl) noexcept {
    const auto [shortest, longest] = std::minmax_element(dly_arr, dly_arr + nbr_spl);
    const int oldest = (*longest >> 6) + 2;
    silenceOld(oldest, oldest - (*shortest >> 6) + nbr_spl + 2);
    const float* const samples = ring.get_buffer();
    for (int i = 0; i < nbr_spl; ++i) {
        // Only the first index is wrapped. The four samples loaded from there may run up to three
        // past the ring's end, which the margin set in set_max_len covers.
        const int first = (writePos + i - (dly_arr[i] >> 6) - 2) & ring.get_mask();
        dst[i] = laneSum(Float4::load(samples + first) * interpolation[static_cast<std::size_t>(dly_arr[i] & 63)]);
    }
}

void DelayAllPass::write_block(float* dst, const float* src, const float* delayed, BlockGlide::Ramp gain,
                               int nbr_spl) noexcept {
    float entering[maxBlock];
    for (int i = 0; i < nbr_spl; ++i) {
        const float g = gain.at(i);
        entering[i] = src[i] - g * delayed[i];
        dst[i] = delayed[i] + g * entering[i];
    }
    write(entering, nbr_spl);
}

// A two-pole high-pass that works in place. `scale` solves the feedback within one sample in
// closed form, so there is no extra sample of delay in it. A constant input ends up entirely in
// the second state, and the output goes to 0.
void ReverbDattorro::SubsonicFilter::process_block(float* samples, float tuning, int nbr_spl) noexcept {
    constexpr float damping = static_cast<float>(squareRoot2);
    const float scale = 1.0f / (1.0f + tuning * (tuning + damping));
    float s1 = bandState, s2 = lowState;
    for (int i = 0; i < nbr_spl; ++i) {
        const float high = (samples[i] - (tuning + damping) * s1 - s2) * scale;
        const float band = tuning * high + s1, low = tuning * band + s2;
        s1 = tuning * high + band;
        s2 = tuning * band + low;
        samples[i] = high;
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

// Converts the plate's lengths to the sample rate, sizes every line and clears all. The 672
// samples of the first all-pass become about 1083.8 at 48 kHz.
void ReverbDattorro::set_sample_freq(double sample_freq) {
    sampleRate = sample_freq;
    freezeCoef = followerCoef(0.01, sampleRate);
    loopLimiter.set_sample_freq(sampleRate);
    loopLimiter.set_time(0.005);
    subsonicTuning = static_cast<float>(1.0 / prewarp(subsonicHz, sampleRate));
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
        half.first.nominal = samples(lengths.firstAllPass);
        half.second.nominal = samples(lengths.secondAllPass);
        half.firstDelay.nominal = samples(lengths.firstDelay);
        half.secondDelay.nominal = samples(lengths.secondDelay);
        // Lines are reserved for a size of up to 4, so `wanted.size` must not exceed it.
        constexpr double largestSize = 4.0;
        for (TankDelay* delay : { &half.firstDelay, &half.secondDelay })
            delay->line.set_max_len(static_cast<int>(std::ceil(largestSize * delay->nominal)));
        for (MovingLine* line : { &half.first, &half.second }) {
            // While a ramp is faded in, it is read ahead of its own start, so its excursion can
            // grow by half: 0.03 s * 1.5 + 0.005 s of drift = 0.05 s.
            const double widest = widestSeconds * (1.0 + longestRampFade) + driftSeconds;
            line->longest = static_cast<int>(std::ceil(largestSize * line->nominal + widest * sampleRate));
            line->allPass.set_max_len(line->longest + PlateLine::maxBlock);
        }
        // Taps follow the sample rate but not the size.
        for (std::size_t k = 0; k < half.taps.size(); ++k)
            half.taps[k] = static_cast<int>(std::lround(samples(lengths.taps[k])));
    }
    tuneFilters();
    clear_buffers();
}

// Puts everything that changes with time back to fixed values, random state included, so the same
// input and settings give the same movement again. The four ramps start at phases -1, -0.5, 0 and
// 0.5, and the drifts a quarter of a second apart, so the lines don't turn together.
void ReverbDattorro::clear_buffers() noexcept {
    emptyTank();
    isFlushing = false;
    tailLevel = entryLevel = 1.0f;
    randomState = { 0x0123456789abcdef, 0xb50a4f93e82d71c6 };
    const int period = static_cast<int>(std::lround(sampleRate));
    forEachMovingLine([period](MovingLine& line, int number) {
        line.ramp.phase = -1.0 + 0.5 * number;
        line.ramp.random = 0x9e3779b9u * static_cast<std::uint32_t>(number);
        line.position = period * number / 4;
        line.drift = line.driftStep = 0.0;
    });
    freezeLevel = isFrozen ? 1.0 : 0.0;
    filterLevel = isLoopFiltered ? 1.0 : 0.0;
    isEmpty = true;
}

// Empties only what holds sound. Ramps, drifts and gains run on, so it can be used in the middle
// of a block.
void ReverbDattorro::emptyTank() noexcept {
    for (Half& half : halves) {
        for (MovingLine* line : { &half.first, &half.second }) line->allPass.clear_buffers();
        for (TankDelay* delay : { &half.firstDelay, &half.secondDelay }) delay->line.clear_buffers();
        for (DelayAllPass& diffuser : half.diffusers) diffuser.clear_buffers();
        half.loopFilter.clear_buffers();
        half.subsonic = {};
    }
    outputFilter.clear_buffers();
    loop = {};
    loopPos = 0;
    loopLimiter.clear_buffers();
}

// Only asks for it: processPiece fades the output within 5 ms and then empties the tank. An empty
// tank has nothing to fade.
void ReverbDattorro::flush_tank() noexcept {
    if (!isEmpty) isFlushing = true;
}

// A frozen loop circulates without the filter, which would otherwise wear the sound down at each
// turn. set_tank_filter switches it on again, even while frozen, so the order of the two calls
// matters.
void ReverbDattorro::set_freeze(bool isOn) noexcept {
    isFrozen = isOn;
    isLoopFiltered = !isOn;
}

/// Applies the lengths in `wanted`. Phases run on.
void ReverbDattorro::takeLengths() noexcept {
    current = wanted;
    for (Half& half : halves)
        for (TankDelay* delay : { &half.firstDelay, &half.secondDelay }) {
            // The path back to the first half already provides part of the last delay.
            const int shorter = delay == &halves[1].secondDelay ? loopDelay : 0;
            // Kept for the crossfade, in which both delays are read from the same line.
            delay->oldDelay = delay->line.get_delay();
            delay->line.set_delay(std::max(0, static_cast<int>(std::lround(delay->nominal * current.size)) - shorter));
        }
    // A delay that grows by one sample per sample freezes the sound, one that shrinks by one plays an octave higher.
    // The ramp covers half a second's worth, or less and more often.
    const double octaves = current.pitchCents / 1200.0 / (current.isPitchSpread ? 4.0 : 1.0);
    const double excursion = (1.0 - std::exp2(octaves)) * sampleRate / 2.0, widest = widestSeconds * sampleRate;
    const double speed = std::max(1.0, std::abs(excursion) / widest);
    forEachMovingLine([&](MovingLine& line, int number) {
        line.oldRamp = line.ramp;
        line.ramp.centre = line.nominal * current.size;
        line.ramp.excursion = std::clamp(excursion, -widest, widest);
        line.ramp.phaseStep = current.isPitchSpread || number == 3 ? 2.0 * speed / sampleRate : 0.0;
    });
}

void ReverbDattorro::startLengthFade() noexcept {
    takeLengths();
    fadePosition = 0;
    fadeLength = static_cast<int>(lengthFadeSeconds * sampleRate);
}

// Despite its name, it sets the diffusers behind the taps: the first gain belongs to the first two
// of each side, the second to the last two.
void ReverbDattorro::set_input_diffusion(float amount) noexcept {
    outputDiffusion[0].set(0.7f * amount);
    outputDiffusion[1].set(0.5f * amount);
}

void ReverbDattorro::set_tank_diffusion(float amount) noexcept {
    firstDiffusion.set(-0.75f * amount);
    secondDiffusion.set(0.625f * amount);
}

/// Without corners both filters pass everything. Corners that have passed each other leave a gap instead of a band.
void ReverbDattorro::tuneFilters() noexcept {
    // A band from 200 to 5000 Hz passes 0 as the last argument; 5000 to 200 Hz, or an upper corner
    // of 0, passes 1.
    const auto tune = [this](iir::BandLimits& filter, const std::array<float, 2>& band) {
        filter.tune(band[0], band[1], sampleRate, band[1] > 0.0f && band[1] >= band[0] ? 0.0 : 1.0);
    };
    for (Half& half : halves) tune(half.loopFilter, loopBand);
    tune(outputFilter, outputBand);
}

// Acts on the sum of the taps, not on what enters the tank.
void ReverbDattorro::set_input_filter(float lowHz, float highHz) noexcept {
    outputBand = { lowHz, highHz };
    tuneFilters();
}

void ReverbDattorro::set_tank_filter(float lowHz, float highHz) noexcept {
    loopBand = { lowHz, highHz };
    tuneFilters();
    isLoopFiltered = true;
}

// The sum wraps at 64 bits by design of the generator; scaling by 2^-63 and subtracting 1 maps it
// to the range from -1 to 1. A state of two zeros would stay there forever, so the seeds must not
// both be 0.
double ReverbDattorro::nextRandom() noexcept {
    auto& [s0, s1] = randomState;
    const std::uint64_t result = s0 + s1;
    s1 ^= s0;
    s0 = std::rotl(s0, 24) ^ s1 ^ (s1 << 16);
    s1 = std::rotl(s1, 37);
    return static_cast<double>(result) * 0x1p-63 - 1.0;
}

/// Reads the line along one ramp. During its last part, the place where the next ramp starts is faded in.
void ReverbDattorro::readRamp(MovingLine& line, Ramp& ramp, const float* drift, float* dst, int nbr_spl) noexcept {
    // From here on delays count in 64ths of a sample, as read_var_dly expects; `drift` arrives in
    // that unit. The clamp keeps reads behind the write position and within the reserved length.
    const double shortest = 64.0 * shortestSeconds * sampleRate, longest = 64.0 * line.longest;
    const double centre = 64.0 * ramp.centre, excursion = 64.0 * ramp.excursion;
    const auto delayAt = [&](double phase, int i) {
        return static_cast<int>(std::clamp(centre + excursion * phase + drift[i], shortest, longest));
    };
    const double wayBack = ramp.wayBack();
    int delays[PlateLine::maxBlock] = {};
    const double end = ramp.phase + ramp.phaseStep * nbr_spl;
    for (int i = 0; i < nbr_spl; ++i) {
        const double phase = ramp.phase + ramp.phaseStep * i;
        // A phase past 1 already belongs to the next ramp, although the ramp itself is moved only
        // at the end of the piece.
        delays[i] = delayAt(phase < 1.0 ? phase : phase - wayBack, i);
    }
    line.allPass.read_var_dly(dst, delays, nbr_spl);

    // At the slowest speed the fade covers 0.03 of the phase, so it starts at 0.97. Faster ramps
    // need a larger part for the same 15 ms, up to the limit.
    const double fadePhase = std::min(longestRampFade, ramp.phaseStep * rampFadeSeconds * sampleRate);
    if (excursion != 0.0 && ramp.phaseStep > 0.0 && end > 1.0 - fadePhase) {
        float fresh[PlateLine::maxBlock];
        for (int i = 0; i < nbr_spl; ++i) delays[i] = delayAt(ramp.phase + ramp.phaseStep * i - wayBack, i);
        line.allPass.read_var_dly(fresh, delays, nbr_spl);
        for (int i = 0; i < nbr_spl; ++i) {
            const double phase = ramp.phase + ramp.phaseStep * i;
            // Past the turn, `dst` was itself read from the next ramp, so nothing is left to fade.
            const double share = phase < 1.0 ? (phase - (1.0 - fadePhase)) / fadePhase : 0.0;
            dst[i] += (fresh[i] - dst[i]) * static_cast<float>(std::max(0.0, share));
        }
    }
    ramp.phase = end;
    if (end >= 1.0) ramp.jumpBack();
}

void ReverbDattorro::processMoving(MovingLine& line, float* samples, BlockGlide::Ramp gain,
                                   const Piece& piece) noexcept {
    const int period = static_cast<int>(std::lround(sampleRate));
    const double widestDrift = 64.0 * driftSeconds * sampleRate;
    float drift[PlateLine::maxBlock], delayed[PlateLine::maxBlock], old[PlateLine::maxBlock];
    for (int i = 0; i < piece.length; ++i) {
        // Once a second the line picks a new random target and heads for it in a straight line.
        // The drift reaches at most 5 ms either way, 240 samples at 48 kHz.
        if (line.position == 0) line.driftStep = (nextRandom() - line.drift) / period;
        drift[i] = static_cast<float>(widestDrift * line.drift);
        line.drift += line.driftStep;
        if (++line.position >= period) line.position = 0;
    }
    readRamp(line, line.ramp, drift, delayed, piece.length);
    // During a change of length the old ramp keeps moving with the same drift, so the two readings
    // differ by the lengths alone. Both have to be done before write_block advances the line.
    if (piece.newShare != nullptr) {
        readRamp(line, line.oldRamp, drift, old, piece.length);
        for (int i = 0; i < piece.length; ++i) delayed[i] = old[i] + (delayed[i] - old[i]) * piece.newShare[i];
    }
    line.allPass.write_block(samples, samples, delayed, gain, piece.length);
}

void ReverbDattorro::processDelay(TankDelay& delay, float* samples, const Piece& piece) noexcept {
    if (piece.newShare == nullptr)
        delay.line.process_block(samples, samples, piece.length);
    else
        delay.line.process_block_fade(samples, samples, delay.oldDelay, piece.newShare, piece.length);
}

// Works in place. The loop gain is applied twice in each half, so a decay of 0.5 leaves 0.25 after
// one half and 0.0625 after a full turn. When frozen, the gain reaches 1 and the level holds.
void ReverbDattorro::processHalf(Half& half, float* samples, const Piece& piece) noexcept {
    const int n = piece.length;
    processMoving(half.first, samples, piece.firstDiffusion, piece);
    processDelay(half.firstDelay, samples, piece);
    half.subsonic.process_block(samples, subsonicTuning, n);
    iir::BandLimits filter = half.loopFilter;
    for (int i = 0; i < n; ++i) {
        const float x = samples[i], filtered = firstLane(filter.process_sample(Float4(x)));
        samples[i] = (x + (filtered - x) * piece.filterShare.at(i)) * piece.loopGain.at(i);
    }
    half.loopFilter = filter;
    processMoving(half.second, samples, piece.secondDiffusion, piece);
    processDelay(half.secondDelay, samples, piece);
    for (int i = 0; i < n; ++i) samples[i] *= piece.loopGain.at(i);
}

// Both halves must have been processed for this piece, as each tap counts back from the end of it.
// Own lines are subtracted; of the other half's, only the all-pass is.
void ReverbDattorro::pickUp(float* out, Half& own, Half& other, int nbr_spl) noexcept {
    const auto& taps = own.taps;
    std::fill_n(out, nbr_spl, 0.0f);
    other.firstDelay.line.mixTap(out, nbr_spl, taps[0], 1.0f);
    other.firstDelay.line.mixTap(out, nbr_spl, taps[1], 1.0f);
    other.second.allPass.mixTap(out, nbr_spl, taps[2], -1.0f);
    other.secondDelay.line.mixTap(out, nbr_spl, taps[3], 1.0f);
    own.secondDelay.line.mixTap(out, nbr_spl, taps[4], -1.0f);
    own.second.allPass.mixTap(out, nbr_spl, taps[5], -1.0f);
    own.firstDelay.line.mixTap(out, nbr_spl, taps[6], -1.0f);
}

void ReverbDattorro::processPiece(float* out_l, float* out_r, const float* in_l, const float* in_r, int nbr_spl,
                                  int left) noexcept {
    // The gain at the start of the piece, taken before the levels move on. gainStep leads from it
    // to the new value, so freezing or refilling makes no step in the input.
    const float inputGain = static_cast<float>(1.0 - freezeLevel) * entryLevel;
    // The power makes the glide independent of how the block was cut: two pieces of 20 samples
    // move it as far as one of 40.
    const double share = 1.0 - std::pow(1.0 - freezeCoef, nbr_spl);
    freezeLevel += ((isFrozen ? 1.0 : 0.0) - freezeLevel) * share;
    filterLevel += ((isLoopFiltered ? 1.0 : 0.0) - filterLevel) * share;
    loopGain.set(static_cast<float>(decay + (1.0 - decay) * freezeLevel));
    filterShare.set(static_cast<float>(filterLevel));
    const float flushStep = static_cast<float>(nbr_spl / (flushSeconds * sampleRate));
    entryLevel = std::min(1.0f, entryLevel + flushStep);
    const float gainStep =
        (static_cast<float>(1.0 - freezeLevel) * entryLevel - inputGain) / static_cast<float>(nbr_spl);
    constexpr int loopMask = 127;

    float newShare[PlateLine::maxBlock];
    const bool isFading = fadePosition < fadeLength;
    if (isFading) {
        for (int i = 0; i < nbr_spl; ++i)
            newShare[i] = std::min(1.0f, static_cast<float>(fadePosition + i) / static_cast<float>(fadeLength));
        fadePosition += nbr_spl;
    }
    // The first two values get a new target in each piece and so are given its length. The
    // diffusion gains change only from outside and are given all that is left of the block.
    const Piece piece{ nbr_spl,
                       loopGain.next(nbr_spl, nbr_spl),
                       filterShare.next(nbr_spl, nbr_spl),
                       firstDiffusion.next(nbr_spl, left),
                       secondDiffusion.next(nbr_spl, left),
                       { outputDiffusion[0].next(nbr_spl, left), outputDiffusion[1].next(nbr_spl, left) },
                       isFading ? newShare : nullptr };

    float first[PlateLine::maxBlock], second[PlateLine::maxBlock];
    for (int i = 0; i < nbr_spl; ++i) {
        const float gain = inputGain + gainStep * static_cast<float>(i);
        // The second half's output comes back from 64 samples ago, through the ring.
        first[i] = in_r[i] * gain + loop[static_cast<std::size_t>((loopPos + i - loopDelay) & loopMask)];
        second[i] = in_l[i] * gain;
    }
    processHalf(halves[0], first, piece);
    for (int i = 0; i < nbr_spl; ++i) second[i] += first[i];
    processHalf(halves[1], second, piece);
    for (int i = 0; i < nbr_spl; ++i)
        loop[static_cast<std::size_t>((loopPos + i) & loopMask)] = loopLimiter.process_sample(second[i]);
    loopPos = (loopPos + nbr_spl) & loopMask;

    // Both inputs have been consumed by now, so the outputs may overwrite them.
    pickUp(out_l, halves[0], halves[1], nbr_spl);
    pickUp(out_r, halves[1], halves[0], nbr_spl);
    float* const out[] = { out_l, out_r };
    for (std::size_t side : { 0, 1 })
        for (std::size_t i = 0; i < halves[side].diffusers.size(); ++i)
            halves[side].diffusers[i].process_block(out[side], out[side], piece.outputDiffusion[i / 2], nbr_spl);
    iir::BandLimits filter = outputFilter;
    runBothSides(out, out, nbr_spl, [&filter](Float4 x) { return filter.process_sample(x); });
    outputFilter = filter;
    if (!isFlushing) return;
    for (int i = 0; i < nbr_spl; ++i) {
        // Counting from i + 1 makes the last sample end exactly at the level from which the next
        // piece goes on.
        const float level =
            std::max(0.0f, tailLevel - flushStep * static_cast<float>(i + 1) / static_cast<float>(nbr_spl));
        out_l[i] *= level;
        out_r[i] *= level;
    }
    tailLevel -= flushStep;
    if (tailLevel > 0.0f) return;
    emptyTank();
    isFlushing = false;
    tailLevel = 1.0f;
    entryLevel = 0.0f;  // the echoes of a continuing sound mustn't start with a step
}

// The first block after a clear takes all settings at once, as there is no sound that a jump could
// disturb. Later blocks glide or fade.
void ReverbDattorro::process_block(float* out_l, float* out_r, const float* in_l, const float* in_r,
                                   int nbr_spl) noexcept {
    const bool isFresh = std::exchange(isEmpty, false);
    if (isFresh) {
        loopGain.set(isFrozen ? 1.0f : decay);
        filterShare.set(isLoopFiltered ? 1.0f : 0.0f);
        takeLengths();
        fadePosition = fadeLength = 0;
        for (BlockGlide* value :
             { &loopGain, &filterShare, &firstDiffusion, &secondDiffusion, &outputDiffusion[0], &outputDiffusion[1] })
            value->jump();
    } else if (fadePosition >= fadeLength && !(wanted == current)) {
        // Changes made during a running fade wait for its end; `wanted` is compared again in each
        // block, so the latest lengths win.
        startLengthFade();
    }
    for (Half& half : halves) half.loopFilter.begin(nbr_spl, isFresh);
    outputFilter.begin(nbr_spl, isFresh);
    const int pieceCount = (nbr_spl + longestPiece - 1) / longestPiece;  // of equal length
    for (int piece = 0, start = 0; piece < pieceCount; ++piece) {
        // Computed from the whole block, so rounding doesn't add up: 100 samples with pieces of at
        // most 45 end at 33, 66 and 100. An empty block has no pieces.
        const int end = nbr_spl * (piece + 1) / pieceCount;
        processPiece(out_l + start, out_r + start, in_l + start, in_r + start, end - start, nbr_spl - start);
        start = end;
    }
}

}  // namespace kqv::dsp::spat
