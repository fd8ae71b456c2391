/*
 * Bends a block of samples in place with the curve that the caller picks. Some curves are plain
 * functions of one sample, run by shape(), and others come from the shared set in curves. The slew
 * limit, the ball, the limiter, the attractor and the walker remember earlier samples, and their
 * state moves on only while their type is chosen. set_sample_freq() scales what depends on the
 * rate and clears that state, so it has to come before process().
 */
#include "engine/modules/wave_shaper.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

namespace kqv::pi {
namespace {

/// A number's sign, power of two and fraction.
struct Parts {
    std::uint32_t sign, exponent, mantissa;

    // 1.5 has exponent 127 and mantissa 0x400000, half of the 2^23 steps up to the next power of
    // two.
    explicit Parts(float x) noexcept {
        const auto bits = std::bit_cast<std::uint32_t>(x);
        sign = bits & 0x80000000u;
        exponent = bits >> 23 & 0xffu;
        mantissa = bits & 0x7fffffu;
    }
    // Nothing is masked here: an exponent above 255 or a mantissa of 2^23 or more would spill into
    // its neighbour.
    float joined() const noexcept { return std::bit_cast<float>(sign | exponent << 23 | mantissa); }
};

// clang-format off
using Function = float (*)(float);
constexpr Function asym1 = [](float x) {
    // Both halves reach slope zero where the clamp begins, at u = 1 and u = -1. The ends are about
    // 0.689 and -0.7.
    const float u = std::clamp(x + 0.2f, -1.0f, 1.0f), square = u * u, fourth = square * square;
    return u - 0.2f + (u < 0.0f ? 0.5f * square : -fourth * fourth * u * (1.0f / 9.0f));
};
constexpr Function prog3 = [](float x) { return x / (1.0f + std::abs(x)); };
constexpr Function sudden = [](float x) {
    // Up to 0.5 r is 1 and x passes unchanged. An input of 1 gives 1 * 0.5 * 1.5 = 0.75, and large
    // ones approach 1.
    const float r = 0.5f / std::max(std::abs(x), 0.5f);
    return x * r * (2.0f - r);
};
constexpr Function hardclip = [](float x) { return std::clamp(x, -1.0f, 1.0f); };
constexpr Function bitcrush = [](float x) {
    // The sum lies between 2^21 and 2^22, where floats are 0.25 apart, so 0.3 becomes 0.25 and 0.4
    // becomes 0.5. A compiler that may reorder float sums would cancel the step.
    constexpr float quarters = 0.25f * 12582912.0f;  // leaves no room for smaller parts
    return (std::clamp(x, -1.0f, 1.0f) + quarters) - quarters;
};
/// Straight between powers of four.
constexpr Function squareRoot = [](float x) {
    const auto size = std::bit_cast<std::uint32_t>(std::abs(x)), sign = std::bit_cast<std::uint32_t>(x) & 0x80000000u;
    // Halving the bits halves the exponent, and the constant restores its offset: 4 gives exactly
    // 2, while 2 gives 1.5. Zero and the tiniest numbers are caught first, as they would not come
    // out as zero.
    return size >> 23 < 2u ? 0.0f : std::bit_cast<float>(sign | (size / 2u + (127u << 22)));
};
constexpr Function belt = [](float x) {
    Parts parts(x);
    if (parts.exponent < 2u) return 0.0f;
    // The fraction stays whole while the exponent is halved, so the output drops at powers of
    // four: just below 4 it is almost 2, and at 4 it is 1.
    parts.exponent = parts.exponent / 2u + 63u;
    return parts.joined();
};
// The sign flips with every other power of two: 1 gives -0.5, but 2 gives 1.
constexpr Function badMood = [](float x) { return Parts(x).exponent % 2u != 0u ? -belt(x) : belt(x); };
constexpr Function light1 = [](float x) {
    Parts parts(x);
    const std::uint32_t share = parts.mantissa >> 8;
    // Squares the fraction, so 1.5 becomes 1.25. With 15 bits, the square fits into 32 and the
    // result into 23.
    parts.mantissa = share * share >> 7;
    return parts.joined();
};
constexpr Function light2 = [](float x) {
    Parts parts(x);
    const std::uint32_t share = parts.mantissa >> 8, bow = share - (share * share >> 15);
    // Flattens the middle between powers of two: 1.5 becomes about 1.08. The factor must not grow:
    // at a fraction of 1/3 the subtraction already takes 0.995 of the mantissa, and below zero it
    // would wrap.
    parts.mantissa -= 215u * (bow * bow >> 12);
    return parts.joined();
};
constexpr Function light3 = [](float x) {
    Parts parts(x);
    // Rounds towards zero to a power of two: 3 becomes 2.
    parts.mantissa = 0u;
    return parts.joined();
};
// clang-format on

template <class Shape>
void shape(float* samples, int n, Shape function) noexcept {
    for (int i = 0; i < n; ++i) samples[i] = function(samples[i]);
}

}  // namespace

void WaveShaper::set_sample_freq(float sampleFreq) noexcept {
    limiter.set_sample_freq(static_cast<double>(sampleFreq));
    attractor.set_sample_freq(sampleFreq);
    walker.set_sample_freq(sampleFreq);
    slewStep = 628.31854f / sampleFreq;  // a sine of 100 Hz at full level just passes
    // Speed is counted per sample, so gravity, its change per sample, goes with the square of the
    // rate.
    ball.gravity = 2500000.0f / (sampleFreq * sampleFreq);
    ball.fastest = 2000.0f / sampleFreq;
    clear_buffers();
}

void WaveShaper::clear_buffers() noexcept {
    limiter.clear_buffers();
    attractor.clear_buffers();
    walker.clear_buffers();
    slewOutput = 0.0f;
    ball.position = ball.speed = ball.lastInput = 0.0f;
}

/// A ball falls onto the signal, is thrown up where that rises, and bounces with half its speed.
float WaveShaper::bounced(float x) noexcept {
    constexpr float highest = 20.0f;
    ball.position += ball.speed;
    const float rise = x - ball.lastInput;
    ball.lastInput = x;
    const bool isBelow = x > ball.position, isAbove = ball.position > x + highest;
    float limit = ball.fastest;
    if (isBelow || isAbove) {
        ball.position = isBelow ? x : x + highest;
        // The ball bounces relative to the signal: falling at -0.04 onto a level one, it leaves at
        // 0.02 before gravity. A steep rise lifts the speed limit, so the ball can keep up.
        ball.speed = rise + 0.5f * (rise - ball.speed);
        limit = std::max(limit, rise);
    }
    ball.speed = std::min(limit, ball.speed - ball.gravity);
    return ball.position;
}

void WaveShaper::process(Type type, float* samples, int n) noexcept {
    using cdsp::ShaperBag;
    const auto curve = [&](ShaperBag::Curve which) { curves[which].process_block(samples, samples, n); };
    switch (type) {
        case arcsinh:
            return curve(ShaperBag::asinh);
        case arcsinhScaled:
            return curve(ShaperBag::asinhScaled);
        case asym1:
            // Inside the class the bare name means the enumerator, so the function needs its
            // namespace.
            return shape(samples, n, pi::asym1);
        case prog1:
            return curve(ShaperBag::progClipper1);
        case prog2:
            return curve(ShaperBag::progClipper2);
        case prog3:
            return shape(samples, n, pi::prog3);
        case sudden:
            return shape(samples, n, pi::sudden);
        case hardclip:
            return shape(samples, n, pi::hardclip);
        case puncher1:
            return curve(ShaperBag::puncherB1);
        case puncher2:
            return curve(ShaperBag::puncherB2);
        case puncher3:
            return curve(ShaperBag::puncherA);
        case overshoot:
            return curve(ShaperBag::overshootAsym);
        case bitcrush:
            return shape(samples, n, pi::bitcrush);
        case slewRate:
            return shape(samples, n, [this](float x) {
                return slewOutput = std::clamp(x, slewOutput - slewStep, slewOutput + slewStep);
            });
        case lopsided:
            return curve(ShaperBag::lopsided);
        case porridge:
            return limiter.process_block(samples, samples, n);
        case smartE1:
            return curve(ShaperBag::smartE1);
        case smartE2:
            return curve(ShaperBag::smartE2);
        case attract:
            return attractor.process_block(samples, samples, n);
        case randomWalk:
            curve(ShaperBag::atan);
            return walker.process_block(samples, samples, n);
        case squareRoot:
            return shape(samples, n, pi::squareRoot);
        case belt:
            return shape(samples, n, pi::belt);
        case badMood:
            return shape(samples, n, pi::badMood);
        case bounce:
            shape(samples, n, [this](float x) { return bounced(x); });
            // The ball can be up to 20 above the signal, so the curve has to come after it.
            return curve(ShaperBag::tanh);
        case light1:
            return shape(samples, n, pi::light1);
        case light2:
            return shape(samples, n, pi::light2);
        case light3:
            return shape(samples, n, pi::light3);
        case tanh:
            return curve(ShaperBag::tanh);
        case tanhLinear:
            return curve(ShaperBag::tanhLinear);
        case breakLinear:
            return curve(ShaperBag::breakLinear);
        case asym2:
            return curve(ShaperBag::asym2);
        case typeCount:
            break;
    }
}

}  // namespace kqv::pi
