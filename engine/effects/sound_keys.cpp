#include "engine/effects/sound_keys.h"

#include "engine/dsp/interpolators.h"
#include "engine/dsp/toolbox/notes.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr int order = 17, size = 1 << order;

/// The mean magnitudes of up to eight stretches of the sound.
std::vector<float> spectrumOf(const std::vector<float>& mono) {
    constexpr std::size_t most = 8;
    const std::size_t length = mono.size(), count = std::clamp<std::size_t>(length / size, 1, most);
    juce::dsp::FFT transform(order);
    std::vector<float> sum(size / 2), data(2 * size);
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t begin = count > 1 ? (length - size) / (count - 1) * i : 0;
        std::ranges::fill(data, 0.0f);
        std::copy_n(mono.begin() + static_cast<std::ptrdiff_t>(begin), std::min<std::size_t>(size, length - begin),
                    data.begin());
        transform.performFrequencyOnlyForwardTransform(data.data(), true);
        for (std::size_t bin = 0; bin < sum.size(); ++bin) sum[bin] += data[bin];
    }
    return sum;
}

/// How much the sound differs from itself one period of the note later; little when that is its pitch.
float differenceAt(const std::vector<float>& mono, double sampleRate, int note) noexcept {
    constexpr std::size_t hop = 10;
    const double period = sampleRate / NOTE_TO_FREQ[static_cast<std::size_t>(note)];
    const auto whole = static_cast<std::size_t>(period);
    const float fraction = static_cast<float>(period - static_cast<double>(whole));
    // Reading between samples is never exact. Without a floor that alone would choose between octaves.
    constexpr double floor = 0.02;
    double sum = 0.0;
    int count = 0;
    for (std::size_t i = 1; i + whole + 2 < mono.size(); i += hop, ++count) {
        const float later = kqv::dsp::rspl::CurveHermite43::at(&mono[i + whole - 1], fraction);
        sum += std::abs(mono[i] - later) + floor * std::abs(mono[i]);
    }
    return count > 0 ? static_cast<float>(sum / count) : 0.0f;
}

}  // namespace

float loudnessOf(std::span<const float> magnitudes) noexcept {
    constexpr std::size_t hop = 5, window = 49;
    double sum = 0.0;
    int count = 0;
    for (std::size_t i = 0; i + window < magnitudes.size(); i += hop, ++count)
        sum += *std::max_element(magnitudes.begin() + static_cast<std::ptrdiff_t>(i) + 1,
                                 magnitudes.begin() + static_cast<std::ptrdiff_t>(i + window) + 1);
    return count > 0 ? static_cast<float>(sum / count) : 0.0f;
}

int noteOf(const std::vector<float>& mono, double sampleRate) {
    const std::vector<float> spectrum = spectrumOf(mono);
    const float half = 0.5f * *std::max_element(spectrum.begin() + 1, spectrum.end());
    std::size_t bin = 1;  // a constant offset is no note
    while (spectrum[bin] < half) ++bin;
    while (bin + 1 < spectrum.size() && spectrum[bin + 1] > spectrum[bin]) ++bin;
    const double frequency = static_cast<double>(bin + 1) * sampleRate / size;

    const auto above = std::ranges::lower_bound(NOTE_TO_FREQ, frequency);
    int note = std::min(127, static_cast<int>(above - NOTE_TO_FREQ.begin()));
    const auto distance = [&](int n) { return std::abs(NOTE_TO_FREQ[static_cast<std::size_t>(n)] - frequency); };
    if (note > 0 && distance(note - 1) < distance(note)) --note;

    const int next = (note + 1) % 128;
    if (differenceAt(mono, sampleRate, next) < differenceAt(mono, sampleRate, note)) note = next;
    constexpr float octavePenalty = 1.5f;  // every period of a note is one of the octave below as well
    if (note >= 12 && differenceAt(mono, sampleRate, note - 12) * octavePenalty < differenceAt(mono, sampleRate, note))
        note -= 12;
    return note;
}

}  // namespace tovex
