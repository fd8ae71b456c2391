// Four floats side by side, for recursive filters: each sample waits for the one before, so that only other filters can
// fill the lanes. Plain loops need none of this, the compiler vectorises them by itself.
#pragma once

#include <array>
#include <cstddef>
#include <cstring>
#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace kqv::dsp {

struct Float4 {
    using Lanes __attribute__((vector_size(16))) = float;  // SSE on a PC, NEON on ARM
    Lanes lanes{};

    Float4() noexcept = default;
    Float4(Lanes raw) noexcept : lanes(raw) {}
    explicit Float4(float all) noexcept : lanes{ all, all, all, all } {}
    Float4(float a, float b, float c, float d) noexcept : lanes{ a, b, c, d } {}

    static Float4 load(const float* from) noexcept {
        Float4 loaded;
        std::memcpy(&loaded.lanes, from, sizeof loaded.lanes);
        return loaded;
    }
    void store(float* to) const noexcept { std::memcpy(to, &lanes, sizeof lanes); }

    friend Float4 operator-(Float4 a) noexcept { return -a.lanes; }
    friend Float4 operator+(Float4 a, Float4 b) noexcept { return a.lanes + b.lanes; }
    friend Float4 operator-(Float4 a, Float4 b) noexcept { return a.lanes - b.lanes; }
    friend Float4 operator*(Float4 a, Float4 b) noexcept { return a.lanes * b.lanes; }
    friend Float4 operator/(Float4 a, Float4 b) noexcept { return a.lanes / b.lanes; }
};

/// Lane by lane. Where b is NaN, so is the result.
inline Float4 min(Float4 a, Float4 b) noexcept {
#ifdef __SSE__  // one instruction; gcc turns the comparison into four where it can't follow its operands
    return _mm_min_ps(a.lanes, b.lanes);
#else
    return a.lanes < b.lanes ? a.lanes : b.lanes;
#endif
}
inline Float4 max(Float4 a, Float4 b) noexcept {
#ifdef __SSE__
    return _mm_max_ps(a.lanes, b.lanes);
#else
    return a.lanes > b.lanes ? a.lanes : b.lanes;
#endif
}
inline Float4 abs(Float4 x) noexcept {
    return max(x, -x);
}
inline Float4 limited(Float4 x, Float4 lowest, Float4 highest) noexcept {
    return min(max(x, lowest), highest);
}

/// The four numbered lanes: 0 to 3 are those of `low`, 4 to 7 those of `high`. Two are taken from each.
template <int first, int second, int third, int fourth>
inline Float4 pick(Float4 low, Float4 high) noexcept {
    static_assert(first < 4 && second < 4 && third >= 4 && fourth >= 4);
    return __builtin_shufflevector(low.lanes, high.lanes, first, second, third, fourth);
}

/// Swaps the lower pair and the upper one.
inline Float4 swapped(Float4 x) noexcept {
    return pick<2, 3, 4, 5>(x, x);
}

/// { x, lanes 0 to 2 of `lanes` }: how a sample enters a row of filters that feed each other.
inline Float4 shiftIn(float x, Float4 lanes) noexcept {
    return __builtin_shufflevector(Float4(x).lanes, lanes.lanes, 0, 4, 5, 6);
}

inline float firstLane(Float4 x) noexcept {
    return x.lanes[0];
}

inline float lastLane(Float4 x) noexcept {
    return x.lanes[3];
}

/// Lanes `first` to `last` of `inside`, the others of `outside`.
inline Float4 mergeLanes(int first, int last, Float4 inside, Float4 outside) noexcept {
    using Lane __attribute__((vector_size(16))) = int;
    constexpr Lane lane{ 0, 1, 2, 3 };
    return ((lane >= first) & (lane <= last)) ? inside.lanes : outside.lanes;
}

inline float laneSum(Float4 x) noexcept {
    const Float4 pairs = x + pick<2, 3, 4, 5>(x, x);
    return firstLane(pairs + pick<1, 1, 5, 5>(pairs, pairs));
}

/// Left and right side by side, which costs as much as one of them: `next` takes each sample in lanes 0 and 1 and
/// returns what becomes of it. `out` may be `in`.
template <typename Next>
inline void runBothSides(float* const* out, const float* const* in, int length, Next next) noexcept {
    const float *const left = in[0], *const right = in[1];
    float *const leftOut = out[0], *const rightOut = out[1];
    for (int i = 0; i < length; ++i) {
        const Float4 y = next(Float4(left[i], right[i], 0.0f, 0.0f));
        leftOut[i] = y.lanes[0];
        rightOut[i] = y.lanes[1];
    }
}

/// Runs four filters in series, one in each lane, without delay: lane j works on the sample j steps behind lane 0, and
/// waits before the block has reached it and after it has left. `state[0]` holds each lane's last output. `next(state,
/// input)` returns the state after one sample. `dst` may be `src`.
template <std::size_t stateSize, typename Next>
void runInSeries(std::array<Float4, stateSize>& state, float* dst, const float* src, int length, Next next) noexcept {
    auto now = state;  // the compiler can't keep references in registers while it writes to floats
    const auto stepSomeLanes = [&](int step) {
        const auto after = next(now, shiftIn(step < length ? src[step] : 0.0f, now[0]));
        for (std::size_t i = 0; i < stateSize; ++i) now[i] = mergeLanes(step - length + 1, step, after[i], now[i]);
    };
    int step = 0;
    for (; step < 3; ++step) stepSomeLanes(step);
    for (; step < length; ++step) {
        now = next(now, shiftIn(src[step], now[0]));
        dst[step - 3] = lastLane(now[0]);
    }
    for (; step < length + 3; ++step) {
        stepSomeLanes(step);
        dst[step - 3] = lastLane(now[0]);
    }
    state = now;
}

}  // namespace kqv::dsp
