// Half-band filters made of two chains of all-pass sections: steep, cheap and without audible ripple. Their delay
// differs between frequencies, so a dry signal can't be mixed back in without colouring it.
#pragma once

#include <array>

#include "engine/dsp/simd.h"

namespace kqv::dsp {
namespace halfband {

class PolyphaseIir2Designer {
public:
    /// Coefficients of the steepest filter with `nbr_coefs` sections. `transition` is the width between pass band and
    /// stop band as a share of the sample rate, above 0 and below 0.5. They lie between 0 and 1 and rise with the
    /// index.
    static void compute_coefs_spec_order_tbw(double* coef_arr, int nbr_coefs, double transition);
};

/// The same as an array, so that modules can keep it in a `static const` table: `design<8>(0.01)`.
template <int nbr_coefs>
std::array<double, nbr_coefs> design(double transition) {
    std::array<double, nbr_coefs> coefs{};
    PolyphaseIir2Designer::compute_coefs_spec_order_tbw(coefs.data(), nbr_coefs, transition);
    return coefs;
}

/// Turns one signal into two of equal level that stay 90 degrees apart from `transition` to 0.5 - `transition` of the
/// sample rate. NC is a multiple of 4. Both branches of the filter and both halves of each branch run side by side; the
/// second half starts with the first one's output of two samples ago.
template <int NC>
class PhaseHalfPiSse {
public:
    void set_coefs(const double* coef_arr) noexcept;
    void clear_buffers() noexcept;

    void process_sample(float& out_0, float& out_1, float in) noexcept;
    /// `out_0` leads `out_1` by 90 degrees. Both outputs may be the input's memory, but not each other's.
    void process_block(float* out_0, float* out_1, const float* in, int nbr_spl) noexcept;

private:
    static_assert(NC % 4 == 0);
    static constexpr int stageCount = NC / 4;

    // The sections look two samples back, so even and odd samples never meet: each has its own bank.
    struct Bank {
        std::array<Float4, stageCount + 1> memory;  // the input vector, then each stage's output
        Float4 process(Float4 input, const std::array<Float4, stageCount>& coefs) noexcept;
    };

    std::array<Float4, stageCount> coefs;
    std::array<Bank, 2> banks;
    float previousInput = 0.0f;
    int phase = 0;
};

extern template class PhaseHalfPiSse<4>;
extern template class PhaseHalfPiSse<8>;
extern template class PhaseHalfPiSse<16>;
extern template class PhaseHalfPiSse<32>;

}  // namespace halfband

namespace iir {

/// First-order all-pass sections in series, four such chains side by side. A half-band filter has one section fewer in
/// its second chain when `coefCount` is odd: lanes 2 and 3 then skip the last one.
template <int coefCount>
class HalfbandLanes {
public:
    /// Lanes 0 and 1 take the even coefficients, lanes 2 and 3 the odd ones.
    void set_coefs(const double* coef_arr) noexcept {
        for (std::size_t i = 0; i < sectionCount; ++i) {
            const float even = static_cast<float>(coef_arr[2 * i]);
            const float odd = 2 * i + 1 < coefCount ? static_cast<float>(coef_arr[2 * i + 1]) : 0.0f;
            coefs[i] = { even, even, odd, odd };
        }
    }
    void clear_buffers() noexcept { memory = {}; }

    Float4 process(Float4 x) noexcept {
        for (std::size_t i = 0; i < sectionCount; ++i) {
            Float4 y = (x - memory[i + 1]) * coefs[i] + memory[i];
            if (coefCount % 2 == 1 && i + 1 == sectionCount) y = pick<0, 1, 6, 7>(y, x);
            memory[i] = x;
            x = y;
        }
        memory[sectionCount] = x;
        return x;
    }
    /// Two samples in a row. Each section's second output is computed directly from the one before both, so that each
    /// call waits for the previous one for only a product and a sum.
    void processTwo(Float4& early, Float4& late) noexcept {
        Float4 before = memory[0];
        memory[0] = late;
        for (std::size_t i = 0; i < sectionCount; ++i) {
            const Float4 coef = coefs[i], last = memory[i + 1], input = early * coef + before;
            Float4 first = input - coef * last, second = (late * coef + early - coef * input) + coef * coef * last;
            memory[i + 1] = second;
            if (coefCount % 2 == 1 && i + 1 == sectionCount) {  // what lanes 2 and 3 remember here is never used
                first = pick<0, 1, 6, 7>(first, early);
                second = pick<0, 1, 6, 7>(second, late);
            }
            before = last;
            early = first;
            late = second;
        }
    }

private:
    static constexpr int sectionCount = (coefCount + 1) / 2;
    std::array<Float4, sectionCount> coefs;
    std::array<Float4, sectionCount + 1> memory;  // the chain's last input, then each section's last output
};

/// Both halves of a 4x oversampler hold two channels. NC42 coefficients serve the step between 4 and 2 times the rate,
/// NC21 the one between 2 times and the rate itself.
template <int NC42, int NC21>
class Resampler4x {
public:
    void set_coefs(const double* coef_42, const double* coef_21) noexcept {
        lanes42.set_coefs(coef_42);
        lanes21.set_coefs(coef_21);
    }
    void clear_buffers() noexcept {
        lanes42.clear_buffers();
        lanes21.clear_buffers();
    }

protected:
    HalfbandLanes<NC42> lanes42;
    HalfbandLanes<NC21> lanes21;
};

/// Each input sample becomes four. Both channels cost as much as one.
template <int NC42, int NC21>
class Upsampler4xSimd : public Resampler4x<NC42, NC21> {
public:
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;
    void process_block(float* dst_l, float* dst_r, const float* src_l, const float* src_r, int nbr_spl) noexcept;
};

/// Four input samples become one; `nbr_spl` counts the output. Output and input may share their memory.
template <int NC42, int NC21>
class Downsampler4xSimd : public Resampler4x<NC42, NC21> {
public:
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;
    void process_block(float* dst_l, float* dst_r, const float* src_l, const float* src_r, int nbr_spl) noexcept;
};

extern template class Upsampler4xSimd<3, 8>;
extern template class Downsampler4xSimd<3, 8>;

}  // namespace iir
}  // namespace kqv::dsp
