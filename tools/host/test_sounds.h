// Test sounds: a drum loop, a pad, a voice and a flute, synthesised and always the same. Each peaks at -6 dBFS.
#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace tovex {

enum class TestSound { drums, pad, voice, flute };

/// Stereo. The drums play sixteen steps per bar at `bpm`.
juce::AudioBuffer<float> makeTestSound(TestSound sound, double seconds, double sampleRate, double bpm = 120.0);

}  // namespace tovex
