// Functions that give the same bits on every machine. The standard library's differ between systems in the last bit,
// and what is composed from a number must never change. These use only + - * / and square root, which every processor
// rounds alike.
#pragma once

namespace tovex::steady {

/// Radians, from -pi to pi; 0 for the zero vector.
double atan2(double y, double x) noexcept;
/// The sine of pi times x.
double sinPi(double x) noexcept;
/// The tangent of pi times x, for -0.5 < x < 0.5.
double tanPi(double x) noexcept;
/// For a base from 0 to 1 and an exponent above 0.
double pow(double base, double exponent) noexcept;

}  // namespace tovex::steady
