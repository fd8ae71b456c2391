#include "engine/dsp/halfband.h"

#include <cmath>
#include <numbers>

namespace kqv::dsp {
namespace halfband {
namespace {

/// Sum of (-1)^m q^power(m) wave(m), from `first` until the terms vanish. q is below 1, so this takes a few steps.
template <typename Power, typename Wave>
double alternatingSeries(double q, int first, Power power, Wave wave) {
    double sum = 0.0, term = 1.0;
    for (int m = first; std::abs(term) > 1e-100; ++m) {
        term = std::pow(q, power(m)) * wave(m) * (m % 2 == 0 ? 1.0 : -1.0);
        sum += term;
    }
    return sum;
}

}  // namespace

void PolyphaseIir2Designer::compute_coefs_spec_order_tbw(double* coef_arr, int nbr_coefs, double transition) {
    // k is the selectivity of the elliptic filter, q its nome.
    const double tangent = std::tan((1.0 - 2.0 * transition) * std::numbers::pi / 4.0);
    const double k = tangent * tangent;
    const double root = std::pow(1.0 - k * k, 0.25);
    const double e = 0.5 * (1.0 - root) / (1.0 + root), e4 = std::pow(e, 4);
    const double q = e * (1.0 + e4 * (2.0 + e4 * (15.0 + 150.0 * e4)));

    const int order = 2 * nbr_coefs + 1;
    for (int i = 0; i < nbr_coefs; ++i) {
        const double angle = std::numbers::pi * (i + 1) / order;
        const auto sine = [angle](int m) { return std::sin((2 * m + 1) * angle); };
        const auto cosine = [angle](int m) { return std::cos(2 * m * angle); };
        const double numerator = alternatingSeries(
            q, 0, [](int m) { return m * (m + 1); }, sine);
        const double denominator = 0.5 + alternatingSeries(
                                             q, 1, [](int m) { return m * m; }, cosine);
        const double ratio = numerator * std::pow(q, 0.25) / denominator, w = ratio * ratio;
        const double x = std::sqrt((1.0 - w * k) * (1.0 - w / k)) / (1.0 + w);
        coef_arr[i] = (1.0 - x) / (1.0 + x);
    }
}

template <int NC>
void PhaseHalfPiSse<NC>::set_coefs(const double* coef_arr) noexcept {
    for (auto& stage : coefs) {
        const auto lane = [coef_arr](int i) { return static_cast<float>(coef_arr[i]); };
        stage = { lane(3), lane(2), lane(1), lane(0) };
        coef_arr += 4;
    }
}

template <int NC>
void PhaseHalfPiSse<NC>::clear_buffers() noexcept {
    banks = {};
    previousInput = 0.0f;
    phase = 0;
}

template <int NC>
Float4 PhaseHalfPiSse<NC>::Bank::process(Float4 input, const std::array<Float4, stageCount>& stages) noexcept {
    for (std::size_t i = 0; i < stageCount; ++i) {
        const Float4 output = (input + memory[i + 1]) * stages[i] - memory[i];
        memory[i] = input;
        input = output;
    }
    memory[stageCount] = input;
    return input;
}

template <int NC>
void PhaseHalfPiSse<NC>::process_sample(float& out_0, float& out_1, float in) noexcept {
    process_block(&out_0, &out_1, &in, 1);
}

template <int NC>
void PhaseHalfPiSse<NC>::process_block(float* out_0, float* out_1, const float* in, int nbr_spl) noexcept {
    auto state = banks;  // the compiler can't keep members in registers while it writes to floats
    float previous = previousInput;
    for (int i = 0; i < nbr_spl; ++i) {
        auto& bank = state[static_cast<std::size_t>(phase)];
        const float x = in[i];
        const Float4 output =
            bank.process(pick<2, 3, 4, 5>(bank.memory[stageCount], { previous, x, 0.0f, 0.0f }), coefs);
        alignas(16) float lanes[4];
        output.store(lanes);
        out_0[i] = lanes[1];
        out_1[i] = lanes[0];
        previous = x;
        phase ^= 1;
    }
    banks = state;
    previousInput = previous;
}

template class PhaseHalfPiSse<4>;
template class PhaseHalfPiSse<8>;
template class PhaseHalfPiSse<16>;
template class PhaseHalfPiSse<32>;

}  // namespace halfband

namespace iir {
namespace {

// Vectors hold { left, right, left, right }: the first pair belongs to the even chain and to the earlier output sample
// of an upsampler, the second pair to the odd chain and to the later one.
Float4 firstPairTwice(Float4 x) noexcept {
    return pick<0, 1, 4, 5>(x, x);
}
Float4 secondPairTwice(Float4 x) noexcept {
    return pick<2, 3, 6, 7>(x, x);
}

/// A downsampler's output: half the sum of both chains, in the first pair.
Float4 chainMean(Float4 x) noexcept {
    return (x + pick<2, 3, 4, 5>(x, x)) * Float4(0.5f);
}

}  // namespace

template <int NC42, int NC21>
void Upsampler4xSimd<NC42, NC21>::process_block(float* dst_l, float* dst_r, const float* src_l, const float* src_r,
                                                int nbr_spl) noexcept {
    auto to2x = this->lanes21;  // copies, since the compiler can't keep members in registers while it writes to floats
    auto to4x = this->lanes42;
    for (int i = 0; i < nbr_spl; ++i, dst_l += 4, dst_r += 4) {
        const Float4 twice = to2x.process({ src_l[i], src_r[i], src_l[i], src_r[i] });
        Float4 early = firstPairTwice(twice), late = secondPairTwice(twice);
        to4x.processTwo(early, late);
        pick<0, 2, 4, 6>(early, late).store(dst_l);
        pick<1, 3, 5, 7>(early, late).store(dst_r);
    }
    this->lanes21 = to2x;
    this->lanes42 = to4x;
}

template <int NC42, int NC21>
void Downsampler4xSimd<NC42, NC21>::process_block(float* dst_l, float* dst_r, const float* src_l, const float* src_r,
                                                  int nbr_spl) noexcept {
    auto to2x = this->lanes42;
    auto to1x = this->lanes21;
    for (int i = 0; i < nbr_spl; ++i, src_l += 4, src_r += 4) {
        // The even chain takes the later sample of each pair.
        const Float4 left = Float4::load(src_l), right = Float4::load(src_r);
        const Float4 odds = pick<1, 3, 5, 7>(left, right), evens = pick<0, 2, 4, 6>(left, right);
        Float4 early = pick<0, 2, 4, 6>(odds, evens), late = pick<1, 3, 5, 7>(odds, evens);
        to2x.processTwo(early, late);
        alignas(16) float output[4];
        chainMean(to1x.process(pick<0, 1, 4, 5>(chainMean(late), chainMean(early)))).store(output);
        dst_l[i] = output[0];
        dst_r[i] = output[1];
    }
    this->lanes42 = to2x;
    this->lanes21 = to1x;
}

template <int NC42, int NC21>
void Upsampler4xSimd<NC42, NC21>::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    process_block(dst, dst, src, src, nbr_spl);
}

template <int NC42, int NC21>
void Downsampler4xSimd<NC42, NC21>::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    process_block(dst, dst, src, src, nbr_spl);
}

template class Upsampler4xSimd<3, 8>;
template class Downsampler4xSimd<3, 8>;

}  // namespace iir
}  // namespace kqv::dsp
