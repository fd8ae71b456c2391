// What a listener would notice, in figures.
#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace tovex {

/// Loudness of the whole sound in LUFS: K-weighted, without gates.
double loudnessOf(const juce::AudioBuffer<float>& sound, double sampleRate);
double peakDbOf(const juce::AudioBuffer<float>& sound);

/// How differently two sounds of one length sound: the mean difference in dB over 20 bands from 50 Hz to 16 kHz and
/// frames of 50 ms, both channels. What lies 60 dB below the louder sound's strongest band doesn't count.
double differenceDb(const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b, double sampleRate);

/// How far the level moves against the dry sound, in dB: from the 5th to the 95th percentile of frames of 20 ms. Frames
/// 50 dB below the loudest don't count.
double movementDb(const juce::AudioBuffer<float>& dry, const juce::AudioBuffer<float>& sound, double sampleRate);

}  // namespace tovex
