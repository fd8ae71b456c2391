// Four floats side by side, for recursive filters: each sample waits for the one before, so that only other filters can
// fill the lanes. Plain loops need none of this, the compiler vectorises them by itself.
#pragma once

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

#endif

}  // namespace kqv::dsp
