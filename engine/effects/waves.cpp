/*
 * Computes one cycle of any wave as 1024 samples, either from a formula or from a drawing made of
 * curve segments. `singleCycleWave` looks up the table row, and a null formula there selects the
 * drawing, which `shapeOf` turns into a closed shape first. Both ways sample the cycle at x = i /
 * 1024, so x = 1 is left out as the start of the next cycle. Rows marked as scaled are then
 * brought to a peak of 1 in a second pass. A row's place in the table is its index, so moving a
 * row changes which wave a caller gets.
 */
#include "engine/effects/waves.h"

#include "engine/shapes/shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace tovex {
namespace {

/// Start and inner point of a segment, in the units of KELO_SHAPE_Store::add_segment_abcdef. Each segment ends where
/// the next one starts, the last one on the first level.
struct DrawnPoint {
    // In the tables x starts at 0 and rises towards 64, where the cycle ends, and y lies within
    // 0..100000. Two points may share an x, but none may go back.
    double x, y, cx, cy;
};

// clang-format off
constexpr DrawnPoint saw4[] = {  // "Saw 4"
    { 0.0, 50000, 23499, 79491 }, { 37.813633, 96201, 50000, 50000 }, { 39.094025, 92765, 50000, 50000 },
    { 39.723057, 98562, 50000, 50000 }, { 40.55639, 0, 40285, 0 }, { 41.19798, 7501, 28191, 100000 },
    { 42.48197, 4621, 54086, 23160 },
};
// Like the other drawings, this one starts close to the middle level of 50000, so the cycle begins
// and ends near silence.
constexpr DrawnPoint saw5[] = {  // "Saw 5"
    { 0.0, 50167, 40659, 74354 }, { 41.311966, 93306, 45195, 57520 }, { 41.888855, 99178, 36319, 50000 },
    { 42.226257, 93609, 50000, 50000 }, { 42.813156, 98872, 50000, 50000 }, { 43.293186, 94585, 50000, 50000 },
    { 43.9771, 98297, 50000, 50000 }, { 44.58309, 1547, 66987, 77849 },
};
constexpr DrawnPoint saw6[] = {  // "Saw 6"
    { 0.0, 50167, 98262, 100000 }, { 32.649536, 100000, 31395, 0 }, { 33.84307, 4711, 50000, 50000 },
    { 34.4125, 8609, 50000, 50000 }, { 35.167274, 5097, 38864, 87260 }, { 36.282215, 1447, 26193, 1863 },
    { 45.12582, 17490, 50000, 50000 }, { 46.98023, 17575, 50000, 50000 },
};
constexpr DrawnPoint saw7[] = {  // "Saw 7"
    { 0.0, 49832, 50000, 50000 }, { 39.861794, 1489, 49842, 100000 }, { 41.78614, 76479, 10431, 0 },
};
constexpr DrawnPoint square4[] = {  // "Squ 4"
    { 0.0, 49715, 50000, 50000 }, { 0.4051566, 1960, 50000, 50000 }, { 0.7667515, 9873, 50000, 50000 },
    { 1.2331039, 924, 50000, 50000 }, { 1.8045249, 8289, 50000, 50000 }, { 2.485639, 4482, 52058, 71724 },
    { 31.741936, 26028, 7536, 59845 }, { 32.405155, 98039, 50000, 50000 }, { 32.76675, 90126, 50000, 50000 },
    { 33.233105, 99075, 50000, 50000 }, { 33.804523, 91710, 50000, 50000 }, { 34.485638, 95517, 33649, 79216 },
    { 63.421432, 62746, 50000, 50000 },
};
// Two points share x = 31.870144, so the curve jumps there from 72946 to 2198.
constexpr DrawnPoint square5[] = {  // "Squ 5"
    { 0.0, 49715, 8537, 100000 }, { 1.8672225, 98013, 35085, 0 }, { 5.221287, 94990, 29578, 45670 },
    { 31.183342, 69693, 50000, 50000 }, { 31.870144, 72946, 50000, 50000 }, { 31.870144, 2198, 50000, 50000 },
    { 32.41002, 4526, 51976, 83336 }, { 62.871593, 26864, 50000, 50000 }, { 63.125057, 23568, 50000, 50000 },
    { 63.39843, 27305, 50000, 50000 }, { 63.792095, 25329, 50000, 50000 },
};
constexpr DrawnPoint square6[] = {  // "Squ 6"
    { 0.0, 49715, 50000, 50000 }, { 0.9190078, 80566, 61916, 100000 }, { 5.1373076, 97603, 50000, 50000 },
    { 28.346214, 97045, 70211, 0 }, { 31.501057, 44577, 23877, 22717 }, { 31.954197, 12844, 50000, 50000 },
    { 32.308693, 16270, 8490, 93716 }, { 33.96655, 2156, 50000, 50000 }, { 41.905296, 4172, 43276, 3 },
    { 44.16622, 1598, 50000, 50000 }, { 59.350838, 3696, 77753, 66 },
};
constexpr DrawnPoint square7[] = {  // "Squ 7"
    { 0.0, 49715, 24024, 100000 }, { 3.1857727, 97816, 50000, 50000 }, { 30.234869, 97045, 62031, 0 },
    { 31.6731, 9470, 5900, 100000 }, { 37.206917, 3274, 50683, 0 }, { 60.91594, 4760, 83010, 2366 },
};
// What follows draws one cycle over x = 0..1.

double sine(double x) { return std::sin(2.0 * std::numbers::pi * x); }
// Starts at the bottom, unlike the sine: -1 at x = 0, 0 at 0.25, 1 at 0.5 and back down.
double triangle(double x) { return x <= 0.5 ? 4.0 * x - 1.0 : 3.0 - 4.0 * x; }
// The last sample is x = 1023/1024, which gives about 0.998, and the next cycle drops to -1.
double saw(double x) { return 2.0 * x - 1.0; }
// A quarter of an ellipse from -1 up to 1, flat at first and steep at the end: x = 0.6 gives 1 - 2
// * 0.8 = -0.6. An x above 1 would take the root of a negative number.
double rise(double x) { return 1.0 - 2.0 * std::sqrt(1.0 - x * x); }
// The upper half of an ellipse: `saw` moves the centre to x = 0.5, where the result is 1, and both
// ends lie at -1.
double ellipse(double x) { return 2.0 * std::sqrt(1.0 - saw(x) * saw(x)) - 1.0; }
// A width of 1/256 leaves 4 of the 1024 samples high.
double pulse(double x, double width) { return x < width ? 1.0 : -1.0; }
// The factors in the table are multiples of 0.5, so each sine is zero at both ends of the cycle
// and the product joins up without a step. The product can stay well below 1: factors 1, 0.5 and
// 0.5 peak at about 0.65, near x = 1/3. That's why these rows are scaled.
double threeSines(double x, double a, double b, double c) { return sine(a * x) * sine(b * x) * sine(c * x); }

// And these bend a wave: towards the bottom, towards the top, folded.
double lowered(double y) { return 2.0 * std::pow((y + 1.0) / 2.0, 4.0) - 1.0; }
// The input must not be below -1, as a fractional power of a negative number is NaN. A level of 0
// rises to about 0.68, while -1 and 1 stay in place.
double raised(double y) { return 2.0 * std::pow((y + 1.0) / 2.0, 0.25) - 1.0; }
// Both extremes go to the top and 0 goes to the bottom, so `saw` becomes a valley: 1, -1, then 1
// again.
double squared(double y) { return 2.0 * y * y - 1.0; }
double rooted(double y) { return 2.0 * std::sqrt(std::abs(y)) - 1.0; }
// clang-format on

struct Wave {
    // Null for a drawn wave, which then needs points in `drawing`.
    double (*formula)(double x);
    std::span<const DrawnPoint> drawing = {};
    bool isScaled = false;  // to a peak of 1
};

// clang-format off
constexpr Wave waves[] = {
    { sine },                                                                     // "Sin 1"
    { [](double x) { return lowered(sine(x)); } },                                // "Sin 2"
    { [](double x) { return raised(sine(x)); } },                                 // "Sin 3"
    { triangle },                                                                 // "Tri 1"
    { [](double x) { return lowered(triangle(x)); } },                            // "Tri 2"
    { [](double x) { return raised(triangle(x)); } },                             // "Tri 3"
    { [](double x) { return threeSines(x, 1.0, 0.5, 0.5); }, {}, true },          // "FM 1"
    { [](double x) { return threeSines(x, 2.0, 1.0, 0.5); }, {}, true },          // "FM 2"
    { [](double x) { return threeSines(x, 2.5, 0.5, 0.5); }, {}, true },          // "FM 3"
    { [](double x) { return threeSines(x, 1.0, 1.5, 1.5); }, {}, true },          // "FM 4"
    { [](double x) { return threeSines(x, 1.0, 2.5, 2.5); }, {}, true },          // "FM 5"
    { [](double x) { return threeSines(x, 1.5, 2.0, 2.0); }, {}, true },          // "FM 6"
    { [](double x) { return threeSines(x, 2.5, 1.5, 0.5); }, {}, true },          // "FM 7"
    { [](double x) { return threeSines(x, 3.5, 1.5, 0.5); }, {}, true },          // "FM 8"
    { [](double x) { return threeSines(x, 4.0, 1.5, 0.5); }, {}, true },          // "FM 9"
    { rise },                                                                     // "Log 1"
    { [](double x) { return lowered(rise(x)); } },                                // "Log 2"
    { [](double x) { return rooted(rise(x)); } },                                 // "Log 3"
    { ellipse },                                                                  // "Ell 1"
    { [](double x) { return lowered(ellipse(x)); } },                             // "Ell 2"
    { [](double x) { return squared(ellipse(x)); } },                             // "Ell 3"
    { saw },                                                                      // "Saw 1"
    { [](double x) { return squared(saw(x)); } },                                 // "Saw 2"
    { [](double x) { return raised(saw(x)); } },                                  // "Saw 3"
    { nullptr, saw4 }, { nullptr, saw5 }, { nullptr, saw6 }, { nullptr, saw7 },
    { [](double x) { return pulse(x, 1.0 / 2.0); } },                             // "Squ 1"
    { [](double x) { return pulse(x, 1.0 / 4.0); } },                             // "Squ 2"
    { [](double x) { return pulse(x, 1.0 / 8.0); } },                             // "Squ 3"
    { nullptr, square4 }, { nullptr, square5 }, { nullptr, square6 }, { nullptr, square7 },
    { [](double x) { return pulse(x, 1.0 / 16.0); } },                            // "Pul 1"
    { [](double x) { return pulse(x, 1.0 / 32.0); } },                            // "Pul 2"
    { [](double x) { return pulse(x, 1.0 / 64.0); } },                            // "Pul 3"
    { [](double x) { return pulse(x, 1.0 / 256.0); } },                           // "Pul 4"
};
// clang-format on
static_assert(std::size(waves) == waveCount);

KELO_SHAPE_Store shapeOf(std::span<const DrawnPoint> points) {
    KELO_SHAPE_Store shape;
    for (size_t i = 0; i < points.size(); ++i) {
        const DrawnPoint& from = points[i];
        // The last segment runs to x = 64 at the first point's level, which closes the cycle. For
        // `saw7` that's from (41.78614, 76479) to (64, 49832).
        const double endX = i + 1 < points.size() ? points[i + 1].x : 64.0;
        const double endY = i + 1 < points.size() ? points[i + 1].y : points[0].y;
        shape.add_segment_abcdef(from.x, from.y, from.cx, from.cy, endX, endY);
    }
    return shape;
}

}  // namespace

// The index isn't checked and has to be within 0..38.
std::array<float, waveLength> singleCycleWave(int index) {
    const Wave& wave = waves[index];
    // A formula wave has no points, so its shape stays empty and isn't asked for values.
    KELO_SHAPE_Store shape = shapeOf(wave.drawing);
    fast_Bezier curves;
    std::array<float, waveLength> samples;
    for (int i = 0; i < waveLength; ++i) {
        const double x = static_cast<double>(i) / waveLength;
        float& sample = samples[static_cast<size_t>(i)];
        if (wave.formula != nullptr) {
            sample = static_cast<float>(wave.formula(x));
        } else {  // the drawing's middle is silence, and small values get smaller
            const float y = 2.0f * shape.get_value_at_X_Position(static_cast<float>(x), &curves) - 1.0f;
            // Multiplying by the magnitude squares the level but keeps its sign: 0.5 becomes 0.25
            // and -0.5 becomes -0.25.
            sample = std::clamp(y, -1.0f, 1.0f) * std::abs(y);
        }
    }
    if (wave.isScaled) {
        // Compares magnitudes, so a deep trough counts as the peak too: with extremes of -0.8 and
        // 0.6, all samples are divided by 0.8.
        const auto louder = [](float a, float b) { return std::abs(a) < std::abs(b); };
        const float peak = std::abs(*std::max_element(samples.begin(), samples.end(), louder));
        for (float& sample : samples) sample /= peak;
    }
    return samples;
}

}  // namespace tovex
