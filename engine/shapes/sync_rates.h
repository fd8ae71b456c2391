// What a Rate control means: each position 0..1 is a period, which depends on the sync type.
#pragma once

#include <array>

namespace tovex {

inline constexpr int rateSteps = 25;  // of the control, under bar sync

/// Bars of one cycle by these steps, and cycles of one bar.
inline constexpr std::array<double, rateSteps> mult_values{
    4.0,        3.0,        2.5,        2.0,        5.0 / 3.0,  1.5,        4.0 / 3.0,  1.0,       0.75,
    2.0 / 3.0,  0.5,        1.0 / 3.0,  0.25,       0.2,        1.0 / 6.0,  1.0 / 7.0,  1.0 / 8.0, 1.0 / 9.0,
    1.0 / 10.0, 1.0 / 11.0, 1.0 / 12.0, 1.0 / 13.0, 1.0 / 14.0, 1.0 / 15.0, 1.0 / 16.0,
};
inline constexpr std::array<double, rateSteps> mult_values_INV{
    0.25, 1.0 / 3.0, 0.4, 0.5, 0.6, 2.0 / 3.0, 0.75, 1.0,  4.0 / 3.0, 1.5,  2.0,  3.0,  4.0,
    5.0,  6.0,       7.0, 8.0, 9.0, 10.0,      11.0, 12.0, 13.0,      14.0, 15.0, 16.0,
};

/// The period in seconds. `sync` is an SG_SYNC type.
double periodOfRate(float rate, int sync, double barSeconds) noexcept;
/// The position whose period is nearest. Under bar sync and MIDISHOT that is a number of bars, never 1/16.
float rateOfPeriod(double seconds, int sync, double barSeconds) noexcept;

}  // namespace tovex
