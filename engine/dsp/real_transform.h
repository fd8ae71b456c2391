// The Fourier transform of real samples, and its inverse, in steps that can be spread over several slices: a long
// transform would take up most of one.
#pragma once

#include <array>
#include <complex>
#include <memory>
#include <vector>

namespace juce::dsp {
class FFT;
}

namespace kqv::dsp {

class RealTransform {
public:
    using Complex = std::complex<float>;

    /// A power of two, 16 or more.
    explicit RealTransform(int length);
    ~RealTransform();

    /// Forward: half 0, half 1, then the spectrum, whose bins count from 0 to half of the length. `bins` takes the
    /// first ones; bin 0 isn't written.
    void takeHalf(const float* samples, int half) noexcept;
    void giveSpectrum(Complex* bins, int count) noexcept;

    /// Back: the spectrum, then half 0 and half 1, each of which gives every other pair of samples. Bins that `bins`
    /// doesn't hold are 0, and so is bin 0.
    void takeSpectrum(const Complex* bins, int count) noexcept;
    void giveHalf(float* samples, int half) noexcept;

private:
    // Pairs of samples count as complex numbers. Even and odd pairs are transformed apart.
    int pairs, quarter;
    std::unique_ptr<juce::dsp::FFT> transform;  // of a half. It holds a lock, so it isn't shared
    std::vector<Complex> turns;                 // one for each pair: e^(-2 pi i k / length)
    std::array<std::vector<Complex>, 2> halves;
    std::vector<Complex> work;
};

}  // namespace kqv::dsp
