// The few numeric rules that must be the same everywhere: which step a control is on, what a damaged number becomes,
// and how a thread treats denormals.
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#if defined(__SSE__) || defined(_M_X64)
#include <immintrin.h>
#endif

namespace tovex {

/// The nearest of `steps` positions, 0 .. steps - 1, for a control position 0..1. NaN and fewer than two steps give 0.
/// Halves round up, except the few that single precision puts below the edge (0.5 of 100 steps is 49). The half step is
/// added before the multiplication everywhere, so that texts, host choices and the sound always agree on the step.
inline int quantize_01(float x, int steps) noexcept {
    if (!(x > 0.0f) || steps < 2) return 0;
    if (x >= 1.0f) return steps - 1;
    const float last = static_cast<float>(steps - 1);
    return std::min(static_cast<int>((x + 0.5f / last) * last), steps - 1);
}

/// The position of a control on one of its steps: the inverse of quantize_01. A single step is at the end of the
/// travel.
inline float positionOfStep(int step, int steps) noexcept {
    return step >= steps - 1 ? 1.0f : static_cast<float>(step) * (1.0f / static_cast<float>(steps - 1));
}

/// `value`, or `fallback` when it is NaN or infinite.
template <typename Real>
inline Real finiteOr(Real value, Real fallback) noexcept {
    return std::isfinite(value) ? value : fallback;
}

/// Limits to 0..1; NaN gives 0.
template <typename Real>
inline Real clamp01(Real value) noexcept {
    return value > Real(0) ? std::min(value, Real(1)) : Real(0);
}

/// True when every sample lies below 2^`exponent`; NaN and infinity never do. An exponent that is too large carries
/// into the sign bit: integer steps, so the compiler tests several samples at a time.
template <int exponent>
inline bool allBelowPowerOf2(const float* samples, int count) noexcept {
    constexpr std::uint32_t toTheSign = static_cast<std::uint32_t>(256 - 127 - exponent) << 23;
    std::uint32_t carried = 0;
    for (int i = 0; i < count; ++i) carried |= (std::bit_cast<std::uint32_t>(samples[i]) & 0x7f800000u) + toTheSign;
    return carried >> 31 == 0;
}

inline bool allFinite(const float* samples, int count) noexcept {
    return allBelowPowerOf2<128>(samples, count);
}

/// False for anything that can't be sound: NaN, infinity, and values 120 dB above full scale, as in uninitialised
/// memory.
inline bool isSound(const float* samples, int count) noexcept {
    return allBelowPowerOf2<20>(samples, count);
}

/// Flushes denormals to zero while it lives. Each thread that processes audio holds one: a decaying filter would
/// otherwise run up to a hundred times slower in silence.
class FlushToZero {
public:
#if defined(__SSE__) || defined(_M_X64)
    FlushToZero() noexcept : saved(_mm_getcsr()) {
        _mm_setcsr(saved | 0x8040u);
    }  // flush-to-zero, denormals-are-zero
    ~FlushToZero() {
        _mm_setcsr(saved);
    }

private:
    unsigned saved;
#elif defined(__aarch64__)
    FlushToZero() noexcept {
        asm volatile("mrs %0, fpcr" : "=r"(saved));
        asm volatile("msr fpcr, %0" : : "r"(saved | (1u << 24)));
    }
    ~FlushToZero() {
        asm volatile("msr fpcr, %0" : : "r"(saved));
    }

private:
    std::uint64_t saved;
#else
    FlushToZero() noexcept = default;
    ~FlushToZero() {}
#endif
public:
    FlushToZero(const FlushToZero&) = delete;
    FlushToZero& operator=(const FlushToZero&) = delete;
};

}  // namespace tovex
