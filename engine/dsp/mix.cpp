/*
 * Scales, copies, mixes and routes blocks of float samples. Given a start and an end gain, a
 * function moves linearly between them over the block; several first check whether the two are
 * equal and then use the constant-gain version with its shortcuts. Many two-channel functions
 * simply run the one-channel version twice, one channel after the other. A length of 0 does
 * nothing, but it must not be negative, because clearing and plain copying turn it into an
 * unsigned byte count.
 */
#include "engine/dsp/mix.h"

#include <algorithm>
#include <cstring>

// Every kernel is one expression per sample, given to a loop with a constant gain or with a ramp. The compiler turns
// each of these loops into SIMD code.
namespace kqv::dsp::mix::Align {
namespace {

template <class Sample>
void each(int n, Sample sample) noexcept {
    for (int i = 0; i < n; ++i) sample(i);
}

template <class Sample>
void ramp(int n, float start, float end, Sample sample) noexcept {
    // The end value itself is not reached: 0 to 1 over 4 samples gives 0, 0.25, 0.5, 0.75, and a
    // next block that starts at 1 continues the line. Computing each value from i, not by adding
    // up, keeps rounding errors from growing.
    const float step = (end - start) / static_cast<float>(n);
    for (int i = 0; i < n; ++i) sample(i, start + step * static_cast<float>(i));
}

std::size_t bytes(int n) noexcept {
    return static_cast<std::size_t>(n) * sizeof(float);
}

}  // namespace

void clear(float* d, int n) noexcept {
    std::memset(d, 0, bytes(n));
}
void fill(float* d, int n, float value) noexcept {
    std::fill_n(d, n, value);
}

void scale_1_v(float* d, int n, float gain) noexcept {
    if (gain == 1.0f) return;
    // Clearing yields zeros even where the block holds infinity or NaN, which a product with 0
    // would not.
    if (gain == 0.0f) return clear(d, n);
    each(n, [=](int i) { d[i] *= gain; });
}
void scale_1_vlr(float* d, int n, float start, float end) noexcept {
    ramp(n, start, end, [=](int i, float gain) { d[i] *= gain; });
}
void scale_1_vlrauto(float* d, int n, float start, float end) noexcept {
    start == end ? scale_1_v(d, n, start) : scale_1_vlr(d, n, start, end);
}
void scale_2_v(float* d1, float* d2, int n, float gain) noexcept {
    scale_1_v(d1, n, gain);
    scale_1_v(d2, n, gain);
}
void scale_2_vlr(float* d1, float* d2, int n, float start, float end) noexcept {
    scale_1_vlr(d1, n, start, end);
    scale_1_vlr(d2, n, start, end);
}

void copy_1_1(float* d, const float* s, int n) noexcept {
    // memmove, so the two blocks may overlap.
    std::memmove(d, s, bytes(n));
}
void copy_1_1_v(float* d, const float* s, int n, float gain) noexcept {
    if (gain == 1.0f) return copy_1_1(d, s, n);
    if (gain == 0.0f) return clear(d, n);
    each(n, [=](int i) { d[i] = s[i] * gain; });
}
void copy_1_1_vlr(float* d, const float* s, int n, float start, float end) noexcept {
    ramp(n, start, end, [=](int i, float gain) { d[i] = s[i] * gain; });
}
void copy_1_1_vlrauto(float* d, const float* s, int n, float start, float end) noexcept {
    start == end ? copy_1_1_v(d, s, n, start) : copy_1_1_vlr(d, s, n, start, end);
}
void copy_2_1(float* d, const float* s1, const float* s2, int n) noexcept {
    each(n, [=](int i) { d[i] = s1[i] + s2[i]; });
}
void copy_2_2_v(float* d1, float* d2, const float* s1, const float* s2, int n, float gain) noexcept {
    // d1 is complete before s2 is read, so d1 must not share memory with s2. This rules out
    // swapping two channels in place.
    copy_1_1_v(d1, s1, n, gain);
    copy_1_1_v(d2, s2, n, gain);
}
void copy_2_2_vlrauto(float* d1, float* d2, const float* s1, const float* s2, int n, float start, float end) noexcept {
    copy_1_1_vlrauto(d1, s1, n, start, end);
    copy_1_1_vlrauto(d2, s2, n, start, end);
}
void copy_xfade_2_1_vlrauto(float* d, const float* s1, const float* s2, int n, float start, float end) noexcept {
    // Position 0 gives s1 and 1 gives s2, up to rounding; 0.25 mixes three parts of s1 with one of
    // s2. Equal ends need no branch, as the step is then 0.
    ramp(n, start, end, [=](int i, float position) { d[i] = s1[i] + (s2[i] - s1[i]) * position; });
}
void copy_mat_2_2_vlrauto(float* d1, float* d2, const float* s1, const float* s2, int n, const StereoLevel& start,
                          const StereoLevel& end) noexcept {
    const float scale = 1.0f / static_cast<float>(n);
    const auto gain = [scale](float from, float to, int i) {
        return from + (to - from) * scale * static_cast<float>(i);
    };
    each(n, [=](int i) {
        // Both inputs are read before either output is written, so the outputs may be the input
        // blocks themselves. `l_r` is the left input's gain into the right output.
        const float left = s1[i], right = s2[i];
        d1[i] = left * gain(start.l_l, end.l_l, i) + right * gain(start.r_l, end.r_l, i);
        d2[i] = left * gain(start.l_r, end.l_r, i) + right * gain(start.r_r, end.r_r, i);
    });
}
void copy_2_2i(float* d, const float* s1, const float* s2, int n) noexcept {
    // d needs room for 2 * n floats and must not overlap the sources: if d were s1, writing d[1]
    // would destroy s1[1] before its turn.
    each(n, [=](int i) {
        d[2 * i] = s1[i];
        d[2 * i + 1] = s2[i];
    });
}
void copy_2i_2(float* d1, float* d2, const float* s, int n) noexcept {
    // d1 may be s itself, because each write to index i comes after the read of index 2 * i.
    each(n, [=](int i) {
        d1[i] = s[2 * i];
        d2[i] = s[2 * i + 1];
    });
}

void mix_1_1(float* d, const float* s, int n) noexcept {
    each(n, [=](int i) { d[i] += s[i]; });
}
void mix_1_1_v(float* d, const float* s, int n, float gain) noexcept {
    // A gain of 0 leaves d as it is.
    if (gain != 0.0f) each(n, [=](int i) { d[i] += s[i] * gain; });
}
void mix_1_1_vlrauto(float* d, const float* s, int n, float start, float end) noexcept {
    if (start == end) return mix_1_1_v(d, s, n, start);
    ramp(n, start, end, [=](int i, float gain) { d[i] += s[i] * gain; });
}
void mix_2_1(float* d, const float* s1, const float* s2, int n) noexcept {
    each(n, [=](int i) { d[i] += s1[i] + s2[i]; });
}
void mix_2_1_vlrauto(float* d, const float* s1, const float* s2, int n, float start, float end) noexcept {
    // Only silence is skipped; any other constant gain runs through the ramp with a step of 0.
    if (start == end && start == 0.0f) return;
    ramp(n, start, end, [=](int i, float gain) { d[i] += (s1[i] + s2[i]) * gain; });
}
void mix_2_2(float* d1, float* d2, const float* s1, const float* s2, int n) noexcept {
    mix_1_1(d1, s1, n);
    mix_1_1(d2, s2, n);
}
void mix_2_2_vlrauto(float* d1, float* d2, const float* s1, const float* s2, int n, float start, float end) noexcept {
    mix_1_1_vlrauto(d1, s1, n, start, end);
    mix_1_1_vlrauto(d2, s2, n, start, end);
}
void mix_mat_2_2_v(float* d1, float* d2, const float* s1, const float* s2, int n, const StereoLevel& level) noexcept {
    // The lambda holds its own copy of `level`, so writing the outputs cannot change the gains
    // midway.
    each(n, [=](int i) {
        const float left = s1[i], right = s2[i];
        d1[i] += left * level.l_l + right * level.r_l;
        d2[i] += left * level.l_r + right * level.r_r;
    });
}

void mult_1_1(float* d, const float* s1, const float* s2, int n) noexcept {
    each(n, [=](int i) { d[i] = s1[i] * s2[i]; });
}
void add_sub_ip_2_2(float* d1, float* d2, int n) noexcept {
    each(n, [=](int i) {
        // Both values are saved before d1 is overwritten. Running this twice returns the inputs
        // doubled: (a + b) + (a - b) = 2a.
        const float a = d1[i], b = d2[i];
        d1[i] = a + b;
        d2[i] = a - b;
    });
}
void sum_square_n_1(float* d, const float* const* sources, int n, int sourceCount, float initial) noexcept {
    sum_square_n_1_v(d, sources, n, sourceCount, initial, 1.0f);
}
void sum_square_n_1_v(float* d, const float* const* sources, int n, int sourceCount, float initial,
                      float gain) noexcept {
    // The gain applies to `initial` too: initial 1, gain 0.5 and samples 3 and 4 give 0.5 + 4.5 +
    // 8 = 13. This overwrites d before the sources are read, so d must not be one of them. Without
    // sources, this is already the result.
    fill(d, n, initial * gain);
    for (int source = 0; source < sourceCount; ++source)
        each(n, [=, s = sources[source]](int i) { d[i] += s[i] * s[i] * gain; });
}

}  // namespace kqv::dsp::mix::Align
