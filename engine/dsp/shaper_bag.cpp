/*
 * Turns the formulas of the distortion curves into tables of cubic pieces. Each row pairs a
 * formula with its input range and its number of pieces per unit, and the ShaperBag constructor
 * builds one FncFiniteAsym from each. These formulas run only while the tables are built; playing
 * reads the pieces. The order of the rows matters, because a curve is later found by its position.
 */
#include "engine/dsp/shaper_bag.h"

#include <cmath>
#include <iterator>
#include <numbers>

namespace kqv {
namespace dsp::shape {

// A constant piece comes before `min`, hence the - 1 in `first`. For tanh, from -8 to 8 with 4
// pieces per unit, `first` is -33: an input of 0.3 has the place 1.2 and falls into piece 34 at t
// = 0.2.
FncFiniteAsym::FncFiniteAsym(Function function, int min, int max, int resolution)
    : first(static_cast<float>(min * resolution - 1)),
      last(static_cast<float>(max * resolution)),
      piecesPerUnit(static_cast<float>(resolution)) {
    // Slopes are measured to both sides of a point, so `function` must also be defined slightly
    // below `min` and above `max`.
    const double width = 1.0 / resolution, nearby = width / 2048.0;
    const auto rise = [&](double x) {  // over one piece, if the curve continued straight
        return (function(x + nearby) - function(x - nearby)) / (2.0 * nearby) * width;
    };
    const auto add = [this](double c0, double c1, double c2, double c3) {
        pieces.push_back(
            { static_cast<float>(c0), static_cast<float>(c1), static_cast<float>(c2), static_cast<float>(c3) });
    };

    add(function(min), 0.0, 0.0, 0.0);
    for (int i = 0; i < (max - min) * resolution;
         ++i) {  // the cubic with the function's values and slopes at both ends
        const double x0 = min + i * width, x1 = min + (i + 1) * width;
        const double step = function(x1) - function(x0), start = rise(x0), end = rise(x1);
        // At t = 1 these add up to function(x0) + step, with the slope `end`. The next piece
        // starts with both, so no kink appears between them.
        add(function(x0), start, 3.0 * step - 2.0 * start - end, start + end - 2.0 * step);
    }
    add(function(max), 0.0, 0.0, 0.0);
}

}  // namespace dsp::shape

namespace pi::cdsp {
namespace {

constexpr double pi = std::numbers::pi;

double sign(double x) {
    return x < 0.0 ? -1.0 : 1.0;
}
double softClip(double x) {
    return std::atan(x * pi / 2.0) * 2.0 / pi;
}

/// `share` of a slow clipper on top of a fast one, sloped 1 at 0, minus a fold around it.
double progClipper(double x, double share, double width, double fold) {
    const double slope = 1.0 / (1.0 - share) - 1.0 / width, twice = 2.0 * x;
    return (1.0 - share) * softClip(slope * x) + share * std::tanh(x / width) -
           fold * twice * twice * twice / std::pow(1.0 + std::abs(twice), 5.0);
}

/// A sine over the logarithm of the input. `bend` puts one of its peaks at an input of 20.
double puncher(double x, double bend) {
    // log(21) is about 3.045. The bend of 0.1799 makes that a phase of 1.5 pi, where the sine is
    // -1; 0.5189 makes it 2.5 pi, where it is 1. Either way the curve is flat where the constant
    // piece takes over.
    const double phase = std::log(1.0 + std::min(std::abs(x), 20.0));
    return sign(x) * std::sin(phase * (1.0 + bend * phase));
}

double smartE(double x, double start, double gain) {
    const double size = std::abs(x);
    // The divisor has no zero as long as (start - 1)² stays below 4 x gain: for a start of -0.86,
    // 3.46 against 4 or 8. A negative `start` turns the sign around for sizes below -start.
    return gain * x * (size + start) / (gain * x * x + (start - 1.0) * size + 1.0);
}

/// The input itself up to `limit`, then `curve`, without a kink.
double linearStart(double x, double limit, double (*curve)(double)) {
    // Up to `limit` the curve gets 0, so it must return 0 there and have a slope of 1. With tanh
    // and a limit of 0.5, an input of 1 gives 0.5 + 0.5 x tanh(1), about 0.88.
    const double straight = std::clamp(x, -limit, limit);
    return straight + (1.0 - limit) * curve((x - straight) / (1.0 - limit));
}

struct CurveRow {
    ShaperBag::Curve curve;
    dsp::shape::FncFiniteAsym::Function function;
    int min, max, resolution;
};

constexpr CurveRow rows[] = {
    { ShaperBag::tanh, [](double x) { return std::tanh(x); }, -8, 8, 4 },
    { ShaperBag::atan, softClip, -20, 20, 2 },
    { ShaperBag::asinh, [](double x) { return std::asinh(x); }, -256, 256, 1 },
    { ShaperBag::asinhScaled, [](double x) { return std::asinh(4.0 * x) / 4.0; }, -20, 20, 2 },
    { ShaperBag::progClipper1, [](double x) { return progClipper(x, 0.5, 4.0, 2.0); }, -20, 20, 2 },
    { ShaperBag::progClipper2, [](double x) { return progClipper(x, 0.75, 10.0, 0.0); }, -20, 20, 2 },
    { ShaperBag::puncherB1, [](double x) { return puncher(x, 0.17993802056541064); }, -20, 20, 2 },
    { ShaperBag::puncherB2, [](double x) { return puncher(x, 0.5188691934443852); }, -20, 20, 2 },
    { ShaperBag::puncherA, [](double x) { return std::sin(std::clamp(x, -2.5 * pi, 2.5 * pi)); }, -8, 8, 4 },
    { ShaperBag::overshootAsym,
      [](double x) {
          // The constant 1 - exp(-1) brings the curve to 0 at an input of 0. It also lifts the
          // positive side above its final 1: an input of 2 gives about 1.13.
          const double up = std::exp(x - 1.0), down = std::exp(-x);
          return (up - down + 1.0 - std::exp(-1.0)) / (up + down);
      },
      -8, 8, 4 },
    { ShaperBag::lopsided, [](double x) { return sign(x) * std::abs(1.0 - std::exp(-std::abs(x)) * std::cos(x)); }, -8,
      8, 4 },
    { ShaperBag::smartE1, [](double x) { return smartE(x, -0.86, 1.0); }, -16, 16, 4 },
    { ShaperBag::smartE2, [](double x) { return smartE(x, -0.86, 2.0); }, -8, 8, 4 },
    { ShaperBag::tanhLinear, [](double x) { return linearStart(x, 0.5, [](double u) { return std::tanh(u); }); }, -8, 8,
      4 },
    { ShaperBag::breakLinear,
      [](double x) {
          return linearStart(x, 0.75, [](double u) { return (u / (1.0 + std::abs(u)) + std::tanh(u)) / 2.0; });
      },
      -8, 8, 4 },
    { ShaperBag::asym2,
      [](double x) {
          const double u = x * 2.0 / 3.0, rise = std::exp(2.0 * u);
          return (rise - std::exp(-u * std::exp(-0.75 * std::sqrt(std::abs(u))))) / (rise + 1.0);
      },
      -256, 8, 2 },
};

}  // namespace

ShaperBag::ShaperBag() {
    // This checks the number of rows alone. Their order must follow the enum, since operator[]
    // takes the enum value as the index.
    static_assert(std::size(rows) == curveCount);
    for (const CurveRow& row : rows) curves.emplace_back(row.function, row.min, row.max, row.resolution);
}

const ShaperBag& ShaperBag::use() {
    static const ShaperBag& bag = *new ShaperBag;  // never destroyed: a host may end by exit() while it still plays
    return bag;
}

}  // namespace pi::cdsp
}  // namespace kqv
