// Four floats side by side, for recursive filters: each sample waits for the one before, so that only other filters can
// fill the lanes. Plain loops need none of this, the compiler vectorises them by itself.
#pragma once

#include <array>
#include <cstddef>

#if defined(__SSE2__) || defined(_M_X64)
#include <emmintrin.h>
#define KQV_SSE 1
#else
#define KQV_SSE 0
#endif

namespace kqv::dsp {

#if KQV_SSE

struct Float4 {
    __m128 lanes = _mm_setzero_ps();

    Float4() noexcept = default;
    Float4(__m128 raw) noexcept : lanes(raw) {}
    explicit Float4(float all) noexcept : lanes(_mm_set1_ps(all)) {}
    Float4(float a, float b, float c, float d) noexcept : lanes(_mm_setr_ps(a, b, c, d)) {}

    static Float4 load(const float* from) noexcept { return _mm_loadu_ps(from); }
    void store(float* to) const noexcept { _mm_storeu_ps(to, lanes); }

    friend Float4 operator+(Float4 a, Float4 b) noexcept { return _mm_add_ps(a.lanes, b.lanes); }
    friend Float4 operator-(Float4 a, Float4 b) noexcept { return _mm_sub_ps(a.lanes, b.lanes); }
    friend Float4 operator*(Float4 a, Float4 b) noexcept { return _mm_mul_ps(a.lanes, b.lanes); }
};

/// { a, b, c, d } as numbered: lanes 0 to 3 are those of `low`, 4 to 7 those of `high`; two are taken from each.
template <int first, int second, int third, int fourth>
inline Float4 pick(Float4 low, Float4 high) noexcept {
    static_assert(first < 4 && second < 4 && third >= 4 && fourth >= 4);
    return _mm_shuffle_ps(low.lanes, high.lanes, _MM_SHUFFLE(fourth - 4, third - 4, second, first));
}

/// { x, lanes 0 to 2 of `lanes` }: how a sample enters a row of filters that feed each other.
inline Float4 shiftIn(float x, Float4 lanes) noexcept {
    return _mm_move_ss(_mm_shuffle_ps(lanes.lanes, lanes.lanes, _MM_SHUFFLE(2, 1, 0, 0)), _mm_set_ss(x));
}

inline float firstLane(Float4 x) noexcept {
    return _mm_cvtss_f32(x.lanes);
}

inline float lastLane(Float4 x) noexcept {
    return _mm_cvtss_f32(_mm_shuffle_ps(x.lanes, x.lanes, 0xff));
}

/// Lanes `first` to `last` of `inside`, the others of `outside`.
inline Float4 mergeLanes(int first, int last, Float4 inside, Float4 outside) noexcept {
    const __m128i lane = _mm_setr_epi32(0, 1, 2, 3);
    const __m128 mask = _mm_castsi128_ps(_mm_andnot_si128(_mm_cmplt_epi32(lane, _mm_set1_epi32(first)),
                                                          _mm_cmplt_epi32(lane, _mm_set1_epi32(last + 1))));
    return _mm_or_ps(_mm_and_ps(mask, inside.lanes), _mm_andnot_ps(mask, outside.lanes));
}

#else

struct Float4 {
    float lanes[4] = {};

    Float4() noexcept = default;
    explicit Float4(float all) noexcept : lanes{ all, all, all, all } {}
    Float4(float a, float b, float c, float d) noexcept : lanes{ a, b, c, d } {}

    static Float4 load(const float* from) noexcept { return { from[0], from[1], from[2], from[3] }; }
    void store(float* to) const noexcept {
        for (int i = 0; i < 4; ++i) to[i] = lanes[i];
    }

    friend Float4 operator+(Float4 a, Float4 b) noexcept {
        for (int i = 0; i < 4; ++i) a.lanes[i] += b.lanes[i];
        return a;
    }
    friend Float4 operator-(Float4 a, Float4 b) noexcept {
        for (int i = 0; i < 4; ++i) a.lanes[i] -= b.lanes[i];
        return a;
    }
    friend Float4 operator*(Float4 a, Float4 b) noexcept {
        for (int i = 0; i < 4; ++i) a.lanes[i] *= b.lanes[i];
        return a;
    }
};

template <int first, int second, int third, int fourth>
inline Float4 pick(Float4 low, Float4 high) noexcept {
    static_assert(first < 4 && second < 4 && third >= 4 && fourth >= 4);
    return { low.lanes[first], low.lanes[second], high.lanes[third - 4], high.lanes[fourth - 4] };
}

inline Float4 shiftIn(float x, Float4 lanes) noexcept {
    return { x, lanes.lanes[0], lanes.lanes[1], lanes.lanes[2] };
}

inline float firstLane(Float4 x) noexcept {
    return x.lanes[0];
}

inline float lastLane(Float4 x) noexcept {
    return x.lanes[3];
}

inline Float4 mergeLanes(int first, int last, Float4 inside, Float4 outside) noexcept {
    for (int i = first < 0 ? 0 : first; i <= last && i < 4; ++i) outside.lanes[i] = inside.lanes[i];
    return outside;
}

#endif

inline float laneSum(Float4 x) noexcept {
    const Float4 pairs = x + pick<2, 3, 4, 5>(x, x);
    return firstLane(pairs + pick<1, 1, 5, 5>(pairs, pairs));
}

/// Runs four filters in series, one in each lane, without delay: lane j works on the sample j steps behind lane 0, and
/// waits while the block hasn't reached it or has left it. `state[0]` holds each lane's last output. `next(state,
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
