// Functions that give the same bits on every machine. The standard library's differ between systems in the last bit,
// and what is composed from a number must never change. These are made of + - * / and square root alone, which every
// processor rounds alike.
#pragma once

namespace tovex::steady {

/// Radians, from -pi to pi; 0 for the zero vector.
double atan2(double y, double x) noexcept;

}  // namespace tovex::steady
