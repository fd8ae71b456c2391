// Block kernels: copy, add, scale, fade. Names read operation_sources_destinations, a call takes destinations first,
// then sources, then the number of samples, then gains. A kernel may work in place.
//
// `_v` takes a constant gain: 0 writes silence or adds nothing, even where the source isn't finite. `_vlr` takes a gain
// that runs from `start` towards `end`, which belongs to the first sample of the next block. `_vlrauto` is the first
// while both gains are equal, otherwise the second.
#pragma once

namespace kqv::dsp {

/// Gains from each input to each output.
struct StereoLevel {
    float l_l = 1.0f, l_r = 0.0f, r_l = 0.0f, r_r = 1.0f;
    bool operator==(const StereoLevel&) const = default;
};

namespace mix::Align {

void clear(float* d, int n) noexcept;
void fill(float* d, int n, float value) noexcept;

void scale_1_v(float* d, int n, float gain) noexcept;
void scale_1_vlr(float* d, int n, float start, float end) noexcept;
void scale_1_vlrauto(float* d, int n, float start, float end) noexcept;
void scale_2_v(float* d1, float* d2, int n, float gain) noexcept;
void scale_2_vlr(float* d1, float* d2, int n, float start, float end) noexcept;

void copy_1_1(float* d, const float* s, int n) noexcept;
void copy_1_1_v(float* d, const float* s, int n, float gain) noexcept;
void copy_1_1_vlr(float* d, const float* s, int n, float start, float end) noexcept;
void copy_1_1_vlrauto(float* d, const float* s, int n, float start, float end) noexcept;
void copy_2_1(float* d, const float* s1, const float* s2, int n) noexcept;  // the sum
void copy_2_2_v(float* d1, float* d2, const float* s1, const float* s2, int n, float gain) noexcept;
void copy_2_2_vlrauto(float* d1, float* d2, const float* s1, const float* s2, int n, float start, float end) noexcept;
/// s1 + (s2 - s1) * position
void copy_xfade_2_1_vlrauto(float* d, const float* s1, const float* s2, int n, float start, float end) noexcept;
void copy_mat_2_2_vlrauto(float* d1, float* d2, const float* s1, const float* s2, int n, const StereoLevel& start,
                          const StereoLevel& end) noexcept;
void copy_2_2i(float* d, const float* s1, const float* s2, int n) noexcept;  // interleaved
void copy_2i_2(float* d1, float* d2, const float* s, int n) noexcept;

void mix_1_1(float* d, const float* s, int n) noexcept;
void mix_1_1_v(float* d, const float* s, int n, float gain) noexcept;
void mix_1_1_vlrauto(float* d, const float* s, int n, float start, float end) noexcept;
void mix_2_1(float* d, const float* s1, const float* s2, int n) noexcept;
void mix_2_1_vlrauto(float* d, const float* s1, const float* s2, int n, float start, float end) noexcept;
void mix_2_2(float* d1, float* d2, const float* s1, const float* s2, int n) noexcept;
void mix_2_2_vlrauto(float* d1, float* d2, const float* s1, const float* s2, int n, float start, float end) noexcept;
void mix_mat_2_2_v(float* d1, float* d2, const float* s1, const float* s2, int n, const StereoLevel& level) noexcept;

void mult_1_1(float* d, const float* s1, const float* s2, int n) noexcept;
void add_sub_ip_2_2(float* d1, float* d2, int n) noexcept;  // sum and difference
/// initial + the sum of the sources' squares
void sum_square_n_1(float* d, const float* const* sources, int n, int sourceCount, float initial) noexcept;
void sum_square_n_1_v(float* d, const float* const* sources, int n, int sourceCount, float initial,
                      float gain) noexcept;

}  // namespace mix::Align
}  // namespace kqv::dsp
