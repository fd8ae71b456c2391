/*
 * Reduces sound buffers to single figures in dB. Loudness sends each channel through a fresh pair
 * of recursive filters and adds up the power, and the peak is read straight from the samples. The
 * difference between two sounds compares band spectra channel by channel, while movement compares
 * the power of short frames before and after processing. No state survives a call. Small constants
 * inside the logarithms keep silence finite.
 */
#include "tools/host/measure.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace tovex {
namespace {

// The coefficients are already divided by the leading feedback term, so process has no division.
// Aggregate initialisation with five values leaves the history at zero.
struct Biquad {
    double b0, b1, b2, a1, a2, x1 = 0.0, x2 = 0.0, y1 = 0.0, y2 = 0.0;

    double process(double x) {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        // std::exchange returns the old value, so x2 receives the previous x1 while x1 takes the
        // new input. This must come after y is computed, which still needs the old history.
        x2 = std::exchange(x1, x);
        y2 = std::exchange(y1, y);
        return y;
    }
};

/// The two filters of the K-weighting curve, for any sample rate: a shelf for the head and a highpass for the ear.
std::array<Biquad, 2> kWeighting(double rate) {
    // The tangent pre-warps the corner for the bilinear transform: 1682 Hz at 48 kHz gives about
    // 0.1105. The rate must exceed twice the corner frequency, or the tangent is no longer
    // positive and finite.
    const auto design = [rate](double hz, double q) { return std::pair(std::tan(std::numbers::pi * hz / rate), q); };
    const auto [k, q] = design(1681.974450955533, 0.7071752369554196);
    // vh is the shelf's gain at the top of the spectrum, about 1.585 or 4 dB; at 0 Hz the shelf's
    // gain is 1.
    const double vh = std::pow(10.0, 3.999843853973347 / 20.0), vb = std::pow(vh, 0.4996667741545416),
                 n = 1.0 + k / q + k * k;
    const Biquad shelf{ (vh + vb * k / q + k * k) / n, 2.0 * (k * k - vh) / n, (vh - vb * k / q + k * k) / n,
                        2.0 * (k * k - 1.0) / n, (1.0 - k / q + k * k) / n };
    const auto [h, p] = design(38.13547087602444, 0.5003270373238773);
    const double m = 1.0 + h / p + h * h;
    // The numerator 1, -2, 1 cancels a constant offset completely. It isn't divided by m, so the
    // gain at the very top is m, about 1.005 at 48 kHz.
    return { shelf, Biquad{ 1.0, -2.0, 1.0, 2.0 * (h * h - 1.0) / m, (1.0 - h / p + h * h) / m } };
}

constexpr int bands = 20;
using Frame = std::array<double, bands>;

/// Band levels in dB, frame by frame.
std::vector<Frame> spectrogram(const float* samples, int count, double rate) {
    // At 48 kHz, 4096 samples last 85 ms and a step is 2400 samples, so neighbouring frames
    // overlap. Fewer than 4096 samples give no frame at all.
    constexpr int order = 12, size = 1 << order;
    juce::dsp::FFT fft(order);
    juce::dsp::WindowingFunction<float> window(size, juce::dsp::WindowingFunction<float>::hann, false);
    std::vector<Frame> frames;
    // The transform works in place and needs room for twice its size.
    std::vector<float> buffer(2 * size);
    const int step = static_cast<int>(rate * 0.05);
    for (int start = 0; start + size <= count; start += step) {
        std::copy_n(samples + start, size, buffer.begin());
        window.multiplyWithWindowingTable(buffer.data(), size);
        fft.performFrequencyOnlyForwardTransform(buffer.data());
        Frame& frame = frames.emplace_back();
        for (int band = 0; band < bands; ++band) {
            // The edges are spaced evenly in pitch, each about 1.334 times the one before: 50 Hz,
            // 66.7 Hz, 89 Hz and so on up to 16 kHz.
            const auto edge = [](int i) { return 50.0 * std::pow(16000.0 / 50.0, static_cast<double>(i) / bands); };
            // Low bands can be narrower than a bin, so each gets at least one. At 48 kHz band 0
            // runs from 4.27 to 5.69, truncated to 4 and 5, and so holds bin 4 alone.
            const int low = static_cast<int>(edge(band) * size / rate),
                      high = std::max(low + 1, static_cast<int>(edge(band + 1) * size / rate));
            // An empty band ends up at -120 dB instead of minus infinity.
            double power = 1e-12;
            for (int bin = low; bin < high; ++bin)
                power +=
                    static_cast<double>(buffer[static_cast<std::size_t>(bin)]) * buffer[static_cast<std::size_t>(bin)];
            frame[static_cast<std::size_t>(band)] = 10.0 * std::log10(power);
        }
    }
    return frames;
}

}  // namespace

// Channel powers are added, not averaged, so the same signal in two channels measures 3 dB more
// than in one.
double loudnessOf(const juce::AudioBuffer<float>& sound, double sampleRate) {
    double power = 0.0;
    for (int channel = 0; channel < sound.getNumChannels(); ++channel) {
        // The filters remember past samples, so each channel starts with new ones.
        auto filters = kWeighting(sampleRate);
        for (int i = 0; i < sound.getNumSamples(); ++i) {
            const double weighted =
                filters[1].process(filters[0].process(static_cast<double>(sound.getSample(channel, i))));
            power += weighted * weighted;
        }
    }
    // Silence and an empty buffer both give about -150.7, because the divisor is at least 1 and
    // the logarithm never sees 0.
    return -0.691 + 10.0 * std::log10(power / std::max(1, sound.getNumSamples()) + 1e-15);
}

double peakDbOf(const juce::AudioBuffer<float>& sound) {
    // This is the largest absolute sample of all channels: 1.0 gives 0 dB, and silence gives -150.
    return static_cast<double>(juce::Decibels::gainToDecibels(sound.getMagnitude(0, sound.getNumSamples()), -150.0f));
}

double differenceDb(const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b, double sampleRate) {
    double sum = 0.0;
    std::int64_t count = 0;
    for (int channel = 0; channel < std::min(a.getNumChannels(), b.getNumChannels()); ++channel) {
        const int samples = std::min(a.getNumSamples(), b.getNumSamples());
        const auto first = spectrogram(a.getReadPointer(channel), samples, sampleRate);
        const auto second = spectrogram(b.getReadPointer(channel), samples, sampleRate);
        // This starts below the -120 dB that spectrogram returns at the least, so any frame
        // replaces it.
        double loudest = -200.0;
        for (const auto* const frames : { &first, &second })
            for (const Frame& frame : *frames)
                loudest = std::max(loudest, *std::max_element(frame.begin(), frame.end()));
        // The floor is set per channel, from the louder of the two sounds.
        const double floor = loudest - 60.0;
        for (std::size_t i = 0; i < first.size(); ++i)
            for (std::size_t band = 0; band < bands; ++band) {
                // A band counts as soon as one side reaches the floor. With a floor of -20, levels
                // of 10 and -50 count as a difference of 30, since the lower one is raised to the
                // floor first.
                if (first[i][band] < floor && second[i][band] < floor) continue;
                sum += std::abs(std::max(floor, first[i][band]) - std::max(floor, second[i][band]));
                ++count;
            }
    }
    // Sounds too short for a single frame compare as 0.
    return count > 0 ? sum / static_cast<double>(count) : 0.0;
}

double movementDb(const juce::AudioBuffer<float>& dry, const juce::AudioBuffer<float>& sound, double sampleRate) {
    const int length = static_cast<int>(0.02 * sampleRate),
              samples = std::min(dry.getNumSamples(), sound.getNumSamples());
    // Squaring the RMS gives the mean power of a channel, and the channels are added. The tiny
    // start value keeps the division and the logarithm below finite.
    const auto powerOf = [length](const juce::AudioBuffer<float>& buffer, int start) {
        double power = 1e-12;
        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            power += std::pow(static_cast<double>(buffer.getRMSLevel(channel, start, length)), 2.0);
        return power;
    };
    // The loudest dry frame has to be known before quiet frames can be left out, hence two passes.
    // A remainder shorter than a frame is ignored.
    double loudest = 0.0;
    for (int start = 0; start + length <= samples; start += length) loudest = std::max(loudest, powerOf(dry, start));
    std::vector<double> levels;
    for (int start = 0; start + length <= samples; start += length)
        if (const double power = powerOf(dry, start); power > 1e-5 * loudest)
            levels.push_back(10.0 * std::log10(powerOf(sound, start) / power));
    if (levels.empty()) return 0.0;
    std::sort(levels.begin(), levels.end());
    const auto percentile = [&](double share) {
        // The index is rounded down: with 10 levels, the shares 0.95 and 0.05 pick the entries 8
        // and 0. The levels must be sorted and not empty.
        return levels[static_cast<std::size_t>(share * static_cast<double>(levels.size() - 1))];
    };
    // A constant gain shifts both percentiles alike and cancels out.
    return percentile(0.95) - percentile(0.05);
}

}  // namespace tovex
