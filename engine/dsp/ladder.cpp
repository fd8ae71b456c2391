/*
 * Turns cutoff and resonance into the coefficients that the header's per-sample code reads. `init`
 * sets the rate and the upper limits and empties the memory; `set_param` relies on that rate and
 * limit, so it comes afterwards. It leaves the memory alone, so the coefficients can change while
 * sound is running.
 */
#include "engine/dsp/ladder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::dsp::va {

void MoogLadderDAngelo::init(double sample_freq, double max_mod_freq) noexcept {
    sampleRate = sample_freq;
    highestHz = max_mod_freq;
    const double highest = std::tan(std::numbers::pi * highestHz / sampleRate);
    highestWarpedCutoff = Float4(static_cast<float>(highest));
    highestStageGain = Float4(static_cast<float>(highest / (1.0 + highest)));
    clear_buffers();
}

void MoogLadderDAngelo::set_param(double cutoff, double resonance) noexcept {
    const auto lanes = [](double value) { return Float4(static_cast<float>(value)); };
    // Resonance must not be negative, or the root becomes NaN. The tuning below is 1 at resonance
    // 0 and at 1, where the root is sqrt(2), and higher in between.
    const double feedback = 4.0 * resonance, root = std::sqrt(std::sqrt(feedback));
    // The loop pulls the resonance below the stages' corner, so these are tuned higher.
    const double tuning = 1.0 / std::sqrt((root - std::numbers::sqrt2) * root + 1.0);
    const double x = std::numbers::pi * std::min(cutoff, highestHz) / sampleRate;
    const double g = std::tan(x) * tuning, slope = (g * g + 1.0) * x * std::numbers::ln2;  // per octave
    const double q = 1.0 / (1.0 + g), G = g * q, b = (g - 1.0) * q;
    warpedCutoff = lanes(g);
    warpedCutoffSlope = lanes(slope);
    stageGain = lanes(G);
    // q * q is the derivative of G = g / (1 + g), which turns the slope of g into that of G.
    stageGainSlope = lanes(slope * q * q);

    // With g = 1 and resonance 1, G is 0.5, loopGain is 4 / 16 = 0.25 and inputGain is -0.8.
    const double loopGain = feedback * G * G * G * G;
    inputGain = lanes(-1.0 / (1.0 + loopGain));
    constexpr double binomial[] = { 4.0, 6.0, 4.0, 1.0 };
    double power = 1.0;
    loopInput[3] = lanes(-loopGain);
    for (std::size_t i = 0; i < 4; ++i) {
        power *= b;
        if (i < 3) loopInput[i] = lanes(-binomial[i] * loopGain);
        loopOutput[i] = lanes(-feedback * binomial[i] * (loopGain + power));
    }
}

}  // namespace kqv::dsp::va
