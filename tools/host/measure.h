// Measures what a listener would notice.
#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace tovex {

/// Loudness of the whole sound in LUFS: K-weighted, ungated.
double loudnessOf(const juce::AudioBuffer<float>& sound, double sampleRate);
double peakDbOf(const juce::AudioBuffer<float>& sound);

/// How different two sounds of the same length are: the mean difference in dB over 20 bands from 50 Hz to 16 kHz and
/// frames of 50 ms, in both channels. Anything 60 dB below the strongest band of the louder sound is ignored.
double differenceDb(const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b, double sampleRate);

/// How far the level moves relative to the dry sound, in dB: from the 5th to the 95th percentile of frames of 20 ms.
/// Frames 50 dB below the loudest are ignored.
double movementDb(const juce::AudioBuffer<float>& dry, const juce::AudioBuffer<float>& sound, double sampleRate);

}  // namespace tovex
