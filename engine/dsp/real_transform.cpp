/*
 * Turns real samples into a spectrum and back through two complex transforms, each a quarter as
 * long as the signal. Forward, takeHalf must have filled both halves before giveSpectrum joins
 * them; back, takeSpectrum fills both before giveHalf is called for either. Only `halves` carries
 * data from one step to the next, so a forward and a backward run can't overlap in one object.
 * Each step overwrites `work`.
 */
#include "engine/dsp/real_transform.h"

#include "engine/dsp/rotor.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <bit>

namespace kqv::dsp {

RealTransform::RealTransform(int length)
    : pairs(length / 2),
      quarter(length / 4),
      transform(std::make_unique<juce::dsp::FFT>(std::countr_zero(static_cast<unsigned>(quarter)))),
      work(static_cast<std::size_t>(pairs)) {
    for (auto& half : halves) half.resize(static_cast<std::size_t>(quarter));
    for (int k = 0; k < pairs; ++k) turns.push_back(static_cast<Complex>(turned(-static_cast<double>(k) / length)));
}

// Stays in this file because the header only declares juce::dsp::FFT, and deleting it needs the
// full type.
RealTransform::~RealTransform() = default;

void RealTransform::takeHalf(const float* samples, int half) noexcept {
    Complex* const in = work.data();
    for (int i = 0; i < quarter; ++i) in[i] = { samples[4 * i + 2 * half], samples[4 * i + 2 * half + 1] };
    transform->perform(in, halves[static_cast<std::size_t>(half)].data(), false);
}

void RealTransform::giveSpectrum(Complex* bins, int count) noexcept {
    const Complex *const even = halves[0].data(), *const odd = halves[1].data(), *const turn = turns.data();
    Complex* const both = work.data();
    for (int k = 0; k < quarter; ++k) {
        const Complex second = product(odd[k], turn[2 * k]);
        both[k] = even[k] + second;
        both[k + quarter] = even[k] - second;
    }
    // A real signal's spectrum mirrors itself, so the samples of each pair can be separated again.
    for (int k = 1; k < count; ++k) {
        // `count` may be at most `pairs`: `both` and `turn` end there.
        const Complex mirror = std::conj(both[pairs - k]), second = product(both[k] - mirror, turn[k]);
        bins[k] = 0.5f * (both[k] + mirror + Complex(second.imag(), -second.real()));
    }
}

void RealTransform::takeSpectrum(const Complex* bins, int count) noexcept {
    const Complex* const turn = turns.data();
    Complex* const both = work.data();
    std::fill_n(both, pairs, Complex());
    for (int k = 1; k < count; ++k) {
        // A bin and its mirror image, each with the two samples of a pair.
        const Complex first = bins[k], second = product(first, std::conj(turn[k]));
        // Adds instead of assigning: beyond k = pairs / 2, bins land where mirror images of lower
        // bins already are, and at pairs / 2 both sums go to the same place.
        both[k] += Complex(first.real() - second.imag(), first.imag() + second.real());
        both[pairs - k] += Complex(first.real() + second.imag(), second.real() - first.imag());
    }
    for (int k = 0; k < quarter; ++k) {
        const Complex a = both[k], b = both[k + quarter];
        halves[0][static_cast<std::size_t>(k)] = a + b;
        halves[1][static_cast<std::size_t>(k)] = product(a - b, std::conj(turn[2 * k]));
    }
}

void RealTransform::giveHalf(float* samples, int half) noexcept {
    Complex* const out = work.data();
    transform->perform(halves[static_cast<std::size_t>(half)].data(), out, true);
    // JUCE's inverse divides by its own length. The factor 4 that remains comes from takeSpectrum,
    // which doubles once when it rebuilds the pairs and once more in a + b and a - b.
    for (int i = 0; i < quarter; ++i) {
        samples[4 * i + 2 * half] = 0.25f * out[i].real();
        samples[4 * i + 2 * half + 1] = 0.25f * out[i].imag();
    }
}

}  // namespace kqv::dsp
