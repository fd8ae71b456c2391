// The two sides of a rotation: what shifts frequencies and turns phases.
#pragma once

#include <complex>
#include <numbers>

namespace kqv::dsp {

/// Without the checks for infinity that std::complex makes.
template <class Number>
std::complex<Number> product(std::complex<Number> a, std::complex<Number> b) noexcept {
    return { a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real() };
}

inline std::complex<double> turned(double turns) noexcept {
    return std::polar(1.0, 2.0 * std::numbers::pi * turns);
}

/// Cosine and sine of an angle, sample by sample, without a trigonometric call for each. Its speed moves evenly. One is
/// made for each block, so that rounding never adds up.
class Rotor {
public:
    /// All in turns: the first angle, how far it moves in the first sample, and how much this grows with each.
    Rotor(double start, double speed, double acceleration = 0.0) noexcept
        : position(phasor(start)), rotation(phasor(speed)), change(phasor(acceleration)) {}

    double cosine() const noexcept { return position.re; }
    double sine() const noexcept { return position.im; }
    void next() noexcept {
        position = position * rotation;
        rotation = rotation * change;
    }

private:
    struct Phasor {  // gcc keeps a std::complex in memory, which costs a phaser a tenth of its time
        double re, im;
        friend Phasor operator*(Phasor a, Phasor b) noexcept {
            return { a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re };
        }
    };
    static Phasor phasor(double turns) noexcept {
        const std::complex<double> place = turned(turns);
        return { place.real(), place.imag() };
    }
    Phasor position, rotation, change;
};

}  // namespace kqv::dsp
