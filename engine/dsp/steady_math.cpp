#include "engine/dsp/steady_math.h"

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

}  // namespace

double atan2(double y, double x) noexcept {
    using std::numbers::pi;
    const double across = std::abs(x), up = std::abs(y);
    if (across == 0.0 && up == 0.0) return 0.0;
    double angle = up <= across ? atanOfSlope(up / across) : pi / 2.0 - atanOfSlope(across / up);
    if (x < 0.0) angle = pi - angle;
    return y < 0.0 ? -angle : angle;
}

}  // namespace tovex::steady
