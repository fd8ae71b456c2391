// Sines, and how loud a frequency is in a signal: what most measurements of sound need.
#pragma once

#include <cmath>
#include <complex>
#include <numbers>
#include <span>
#include <vector>

namespace tovex::test {

inline std::vector<float> sine(double frequencyHz, double sampleRate, int length, double gain = 1.0) {
    std::vector<float> samples(static_cast<std::size_t>(length));
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<float>(
            gain * std::sin(2.0 * std::numbers::pi * frequencyHz * static_cast<double>(i) / sampleRate));
    return samples;
}

/// Amplitude and phase of one frequency: a sine of amplitude 1 gives magnitude 1. The window keeps tones that are more
/// than eight periods of the signal's length away below -110 dB.
inline std::complex<double> toneAt(std::span<const float> samples, double frequencyHz, double sampleRate) {
    constexpr double window[] = { 0.35875, -0.48829, 0.14128, -0.01168 };  // four-term Blackman-Harris
    const double turn = 2.0 * std::numbers::pi / static_cast<double>(samples.size());
    const double step = 2.0 * std::numbers::pi * frequencyHz / sampleRate;
    std::complex<double> sum = 0.0;
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const double x = static_cast<double>(i);
        double weight = 0.0;
        for (int k = 0; k < 4; ++k) weight += window[k] * std::cos(k * turn * x);
        sum += weight * static_cast<double>(samples[i]) * std::polar(1.0, -step * x);
    }
    return sum * 2.0 / (window[0] * static_cast<double>(samples.size()));
}

inline double toDb(double gain) {
    return 20.0 * std::log10(std::max(gain, 1e-10));
}

inline double levelDb(std::span<const float> samples, double frequencyHz, double sampleRate) {
    return toDb(std::abs(toneAt(samples, frequencyHz, sampleRate)));
}

/// The exact frequency of a tone near `hz`, from how far its phase turns between the signal's halves.
inline double pitchNear(std::span<const float> samples, double hz, double sampleRate) {
    const auto half = samples.size() / 2;
    const double turn =
        std::arg(toneAt(samples.subspan(half), hz, sampleRate) / toneAt(samples.first(half), hz, sampleRate));
    const double seconds = static_cast<double>(half) / sampleRate;
    return hz + std::remainder(turn / (2.0 * std::numbers::pi) - hz * seconds, 1.0) / seconds;
}

inline double cents(double hz, double referenceHz) {
    return 1200.0 * std::log2(hz / referenceHz);
}

/// Root of the mean square, in decibels.
inline double rmsDb(std::span<const float> samples) {
    double sum = 0.0;
    for (float x : samples) sum += static_cast<double>(x) * static_cast<double>(x);
    return 10.0 * std::log10(std::max(sum / static_cast<double>(samples.size()), 1e-20));
}

}  // namespace tovex::test
