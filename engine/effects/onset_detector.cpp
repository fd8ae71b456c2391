/*
 * Follows an envelope for each side over 256 frames at a time and reports the first frame that
 * lifts one of them above a threshold. `listen` lets both envelopes fall once per call, then
 * raises them with each sample, to which `changes` adds the distance between successive spectra
 * when the spectrum is heard. The envelopes last from call to call, so the pieces have to arrive
 * in order, and `clear` makes the next one start from silence.
 */
#include "engine/effects/onset_detector.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace tovex {

OnsetDetector::OnsetDetector() : halfTransform(std::make_unique<juce::dsp::FFT>(6)) {
    for (std::size_t i = 0; i < turns.size(); ++i)
        turns[i] = std::polar(1.0f, -2.0f * std::numbers::pi_v<float> * static_cast<float>(i) / size);
}

OnsetDetector::~OnsetDetector() = default;

/// The highest bin is real, like the lowest, and is stored as the lowest one's imaginary part.
void OnsetDetector::transform(const float* mono, Spectrum& spectrum) noexcept {
    Spectrum pairs, both;
    for (std::size_t i = 0; i < pairs.size(); ++i) pairs[i] = { mono[2 * i], mono[2 * i + 1] };
    halfTransform->perform(pairs.data(), both.data(), false);
    for (std::size_t i = 1; i < both.size(); ++i) {
        // The half-size transform yields E + iO, where E and O are the spectra of the even and the
        // odd samples. Both belong to real signals, so the mirrored bin separates them.
        const Bin mirror = std::conj(both[both.size() - i]);
        const Bin even = 0.5f * (both[i] + mirror), difference = 0.5f * (both[i] - mirror);
        const Bin odd{ difference.imag(), -difference.real() }, turn = turns[i];
        spectrum[i] = { even.real() + odd.real() * turn.real() - odd.imag() * turn.imag(),
                        even.imag() + odd.real() * turn.imag() + odd.imag() * turn.real() };
    }
    spectrum[0] = { both[0].real() + both[0].imag(), both[0].real() - both[0].imag() };
    if (spectrum[16].real() == 0.0f) spectrum[16].real(spectrum[17].real());
}

std::array<float, OnsetDetector::transforms - 1> OnsetDetector::changes(const float* leftFrames,
                                                                        const float* rightFrames) noexcept {
    constexpr int hop = 8;
    float mono[frames];
    for (int i = 0; i < frames; ++i) mono[i] = 0.5f * (leftFrames[i] + rightFrames[i]);
    std::array<float, transforms - 1> sums{};
    Spectrum spectra[2];
    transform(mono, spectra[0]);
    // Two spectra take turns as old and new. The last transform starts at frame 120 and ends
    // before 248, within the piece.
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const Spectrum& before = spectra[i % 2];
        Spectrum& now = spectra[(i + 1) % 2];
        transform(mono + (i + 1) * hop, now);
        for (std::size_t bin = 0; bin < now.size(); ++bin) {
            const float real = now[bin].real() - before[bin].real(), imaginary = now[bin].imag() - before[bin].imag();
            sums[i] += std::sqrt(real * real + imaginary * imaginary);
        }
    }
    return sums;
}

auto OnsetDetector::listen(float* leftFrames, float* rightFrames, const Settings& settings) noexcept -> Onset {
    const float slowness = (1.0f - settings.decay) * 2.0f;
    const float fall = settings.hearsSpectrum ? (slowness + 0.015f) * 0.0768f
                                              : (slowness + 0.05f) * (0.1f + std::max(left, right)) * 0.02048f;
    const float threshold = settings.hearsSpectrum ? settings.gate : 0.5f * (settings.gate + settings.trigger);
    left = std::max(0.0f, left - fall);
    right = std::max(0.0f, right - fall);

    std::array<float, transforms - 1> flux{};
    if (settings.hearsSpectrum) flux = changes(leftFrames, rightFrames);
    const float scale = settings.hearsSpectrum ? 0.01f : 1.0f;
    int first = -1;
    for (int i = 0; i < frames; ++i) {
        // Each of the 15 changes serves 17 frames. Frame 255 would get index 15, which the
        // remainder keeps within the array.
        const float change = flux[static_cast<std::size_t>(i / 17) % flux.size()];
        left = std::max(left, (std::abs(leftFrames[i]) + change) * scale);
        right = std::max(right, (std::abs(rightFrames[i]) + change) * scale);
        if (first < 0 && std::max(left, right) > threshold) first = i;
    }
    // In mono the left side stands for both. Without a crossing between frame 2 and the onset, the
    // onset stays where it was.
    if (!settings.isStereo && first > 1) {
        for (int i = first; i >= 2; --i) {
            const float before = leftFrames[i - 1], now = leftFrames[i];
            if (before * now > 0.0f || (before == 0.0f && now == 0.0f)) continue;
            leftFrames[i] = rightFrames[i] = 0.0f;
            first = i;
            break;
        }
    }
    // Limited only after the comparison, so that a peak above 1 doesn't prolong the fall in later
    // calls.
    left = std::min(1.0f, left);
    right = std::min(1.0f, right);
    return { std::max(first, 0), left, right, threshold };
}

}  // namespace tovex
