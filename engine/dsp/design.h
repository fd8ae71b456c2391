// From a musician's units to what a filter's loop needs, and the two approximations that loops use for octaves and
// levels. All filters are designed here, so that one limit keeps all of them stable.
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace kqv::dsp {

/// No filter is tuned above this share of the sample rate: at one half the bilinear transform has a pole, and beyond it
/// the filter would run away. A control at 20 kHz reaches this at host rates below 41 kHz.
constexpr double highestTurns = 0.49;

/// A frequency in turns per sample, limited to what a filter can follow. NaN counts as too high.
inline double designTurns(double frequencyHz, double sampleRate) noexcept {
    const double turns = frequencyHz / sampleRate;
    return turns < highestTurns ? std::max(turns, 1e-7) : highestTurns;
}

/// Bilinear transform factor: s = k (z - 1) / (z + 1) puts an analogue corner of 1 rad/s at the given frequency.
inline double prewarp(double frequencyHz, double sampleRate) noexcept {
    return 1.0 / std::tan(std::numbers::pi * designTurns(frequencyHz, sampleRate));
}

/// The same by a short series, for filters that are retuned while they sound. Within 1 % up to 0.4 of the sample rate.
inline float fastPrewarp(float frequencyHz, float sampleRate) noexcept {
    const float turns = static_cast<float>(designTurns(frequencyHz, sampleRate)), square = turns * turns;
    return (0.31830987f - square * (1.0471976f + 0.86128545f * square)) / turns;
}

/// H(s) = (b0 + b1 s + b2 s^2) / (a0 + a1 s + a2 s^2), its corner at 1 rad/s.
struct AnalogueFilter {
    double b0, b1, b2, a0, a1, a2;
};

constexpr double squareRoot2 = std::numbers::sqrt2;
constexpr AnalogueFilter butterworthLowpass{ 1, 0, 0, 1, squareRoot2, 1 };
constexpr AnalogueFilter butterworthHighpass{ 0, 0, 1, 1, squareRoot2, 1 };
constexpr AnalogueFilter firstOrderLowpass{ 1, 0, 0, 1, 1, 0 };
constexpr AnalogueFilter firstOrderHighpass{ 0, 1, 0, 1, 1, 0 };

/// y = b0 x + b1 x[-1] + b2 x[-2] - a1 y[-1] - a2 y[-2]. By default it passes the signal unchanged.
struct BiquadCoefs {
    float b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
};

/// y = b0 x + b1 x[-1] - a1 y[-1]
struct OnePoleCoefs {
    float b0 = 1, b1 = 0, a1 = 0;
};

/// Maps an analogue filter to the sample rate; k comes from prewarp() or fastPrewarp().
inline BiquadCoefs bilinear(const AnalogueFilter& s, double k) noexcept {
    const double square = k * k, scale = 1.0 / (s.a0 + s.a1 * k + s.a2 * square);
    const auto part = [scale](double value) { return static_cast<float>(value * scale); };
    return { part(s.b0 + s.b1 * k + s.b2 * square), part(2.0 * (s.b0 - s.b2 * square)),
             part(s.b0 - s.b1 * k + s.b2 * square), part(2.0 * (s.a0 - s.a2 * square)),
             part(s.a0 - s.a1 * k + s.a2 * square) };
}

/// The same for a filter of first order; b2 and a2 are not read.
inline OnePoleCoefs bilinearFirstOrder(const AnalogueFilter& s, double k) noexcept {
    const double scale = 1.0 / (s.a0 + s.a1 * k);
    const auto part = [scale](double value) { return static_cast<float>(value * scale); };
    return { part(s.b0 + s.b1 * k), part(s.b0 - s.b1 * k), part(s.a0 - s.a1 * k) };
}

/// Two sections of first order in one of second order.
inline BiquadCoefs inSeries(const OnePoleCoefs& one, const OnePoleCoefs& two) noexcept {
    return { one.b0 * two.b0, one.b0 * two.b1 + one.b1 * two.b0, one.b1 * two.b1, one.a1 + two.a1, one.a1 * two.a1 };
}

/// The share of its distance to the input that a follower covers in one sample, for a time constant in seconds.
inline float followerCoef(double seconds, double sampleRate) noexcept {
    return static_cast<float>(std::min(1.0, 1.0 / (seconds * sampleRate + 0.501)));
}

/// Largest whole number not above `value`, for |value| below 2^31. Loops that call it are still vectorised.
inline int fastFloor(float value) noexcept {
    const int whole = static_cast<int>(value);
    return whole - (static_cast<float>(whole) > value ? 1 : 0);
}

/// 2^octaves within 0.35 % (6 cents), exact at whole octaves. Limited to 126 octaves each way; NaN gives the lowest
/// value.
inline float fastExp2(float octaves) noexcept {
    const float limited = std::max(-126.0f, std::min(octaves, 126.0f));
    const int whole = fastFloor(limited);
    const float rest = limited - static_cast<float>(whole);
    const float mantissa = (rest * (1.0f / 3.0f) + 2.0f / 3.0f) * rest + 1.0f;
    return std::bit_cast<float>(std::bit_cast<std::int32_t>(mantissa) + whole * (1 << 23));
}

/// log2 within 0.01, exact at powers of two. Zero, negative values and NaN count as 1e-8.
inline float fastLog2(float value) noexcept {
    const std::int32_t bits = std::bit_cast<std::int32_t>(value > 0.0f ? value : 1e-8f);
    const int exponent = (bits >> 23) - 127;
    const float mantissa = std::bit_cast<float>((bits & 0x7fffff) | 0x3f800000);
    return static_cast<float>(exponent) + ((2.0f - mantissa * (1.0f / 3.0f)) * mantissa - 5.0f / 3.0f);
}

}  // namespace kqv::dsp
