// The two sides of a rotation: what shifts frequencies and turns phases.
#pragma once

#include <cmath>
#include <numbers>

namespace kqv::dsp {

/// Cosine and sine of an angle, sample by sample, without a trigonometric call for each. Its speed moves evenly. One is
/// made for each block, so that rounding never adds up.
class Rotor {
public:
    /// All in turns: the first angle, how far it goes in the first sample, and how much this grows with each.
    Rotor(double start, double speed, double acceleration = 0.0) noexcept
        : position(turned(start)), rotation(turned(speed)), change(turned(acceleration)) {}

    double cosine() const noexcept { return position.re; }
    double sine() const noexcept { return position.im; }
    void next() noexcept {
        position = position * rotation;
        rotation = rotation * change;
    }

private:
    struct Phasor {  // without the checks for infinity of std::complex
        double re, im;
        friend Phasor operator*(Phasor a, Phasor b) noexcept {
            return { a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re };
        }
    };
    static Phasor turned(double turns) noexcept {
        const double angle = 2.0 * std::numbers::pi * turns;
        return { std::cos(angle), std::sin(angle) };
    }
    Phasor position, rotation, change;
};

}  // namespace kqv::dsp
