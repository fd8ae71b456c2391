#include "engine/dsp/oversampler.h"

#include <cmath>
#include <numbers>

namespace kqv::dsp {

double Oversampler::delaySamples(double sampleRate) const noexcept {
    // The chain with the even coefficients, whose output leads; each section looks two of its samples back.
    const auto chainDelay = [](const auto& coefs, double turns) {
        const double cosine = std::cos(4.0 * std::numbers::pi * turns);
        double delay = 0.0;
        for (std::size_t i = 0; i < coefs.size(); i += 2)
            delay += 2.0 * (1.0 - coefs[i] * coefs[i]) / (1.0 + coefs[i] * coefs[i] + 2.0 * coefs[i] * cosine);
        return delay;
    };
    const double turns = 1000.0 / sampleRate;
    return 2.0 * (chainDelay(filters.coefs21, turns / 2.0) / 2.0 + chainDelay(filters.coefs42, turns / 4.0) / 4.0);
}

}  // namespace kqv::dsp
