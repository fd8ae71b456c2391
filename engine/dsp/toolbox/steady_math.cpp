#include "engine/dsp/toolbox/steady_math.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace tovex::steady {
namespace {

/// For 0 to 1.
double atanOfSlope(double slope) noexcept {
    // Each halving of the angle brings the series closer to its centre. After two, the angle is below pi / 16 and the
    // first term left out below 1e-16.
    for (int halvings = 0; halvings < 2; ++halvings) slope /= 1.0 + std::sqrt(1.0 + slope * slope);
    const double square = slope * slope;
    double sum = 0.0;
    for (int n = 21; n > 0; n -= 2) sum = 1.0 / n - square * sum;
    return 4.0 * slope * sum;
}

/// For 0.5 to 1: log m = 2 (z + z^3 / 3 + z^5 / 5 ...) with z = (m - 1) / (m + 1).
double logOfMantissa(double mantissa) noexcept {
    const double z = (mantissa - 1.0) / (mantissa + 1.0), square = z * z;
    double sum = 0.0;
    for (int n = 33; n > 0; n -= 2) sum = 1.0 / n + square * sum;
    return 2.0 * z * sum;
}

/// For -0.7 to 0.
double expOfSmall(double x) noexcept {
    double sum = 1.0;
    for (int n = 18; n > 0; --n) sum = 1.0 + x / n * sum;
    return sum;
}

}  // namespace

double atan2(double y, double x) noexcept {
    using std::numbers::pi;
    const double across = std::abs(x), up = std::abs(y);
    if (across == 0.0 && up == 0.0) return 0.0;
    double angle = up <= across ? atanOfSlope(up / across) : pi / 2.0 - atanOfSlope(across / up);
    if (x < 0.0) angle = pi - angle;
    return y < 0.0 ? -angle : angle;
}

double sinPi(double x) noexcept {
    x -= 2.0 * std::floor(0.5 * x);  // 0 .. 2
    const double sign = x < 1.0 ? 1.0 : -1.0;
    if (x >= 1.0) x -= 1.0;
    if (x > 0.5) x = 1.0 - x;
    const double angle = std::numbers::pi * x, square = angle * angle;
    double sum = 1.0;
    for (int n = 20; n > 0; n -= 2) sum = 1.0 - square / (n * (n + 1)) * sum;
    return sign * angle * sum;
}

double tanPi(double x) noexcept {
    return sinPi(x) / sinPi(0.5 - x);
}

double pow(double base, double exponent) noexcept {
    if (!(base > 0.0)) return 0.0;
    int power = 0;
    const double mantissa = std::frexp(base, &power);
    const double logarithm = exponent * (logOfMantissa(mantissa) + power * std::numbers::ln2);
    const double whole = std::ceil(logarithm / std::numbers::ln2);
    return std::ldexp(expOfSmall(logarithm - whole * std::numbers::ln2), static_cast<int>(std::max(whole, -2000.0)));
}

}  // namespace tovex::steady
