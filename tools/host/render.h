// Plays sound through a processor as a DAW does: blocks of any size, a transport that plays, stops, jumps and loops,
// automation, MIDI, real time or bounce.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <functional>
#include <vector>

namespace tovex {

struct TransportMove {
    enum What { play, stop, jump, tempo, loop, bypass };
    double seconds;  // of rendered sound
    What what;
    double value = 0.0;    // beat to jump to, bpm, beat where the loop starts, or 1 = bypassed
    double loopEnd = 0.0;  // beat
};

struct ParameterMove {
    double seconds;
    int index;
    float value;  // 0..1
};

struct MidiMove {
    double seconds;
    juce::MidiMessage message;
};

struct RenderSettings {
    double sampleRate = 48000.0;
    std::vector<int> blockSizes{ 512 };  // used in turn
    int announcedBlockSize = 0;          // 0 = the largest of them
    bool isOffline = true;
    bool inRealTime = false;  // wait between the blocks as a sound device does
    double bpm = 120.0;
    int numerator = 4, denominator = 4;
    bool hasPlayHead = true, startsPlaying = true;
    std::vector<TransportMove> transport;  // this and the next two are sorted by time
    std::vector<ParameterMove> automation;
    std::vector<MidiMove> midi;
    std::function<void(double seconds)> beforeBlock;  // for anything that the lists can't express
    const std::atomic<bool>* mustEnd = nullptr;       // lets another thread end it early
};

struct Rendered {
    juce::AudioBuffer<float> sound;
    std::vector<juce::MidiMessage> midi;  // time stamps in samples from the start
    std::vector<double> blockCpuSeconds;  // the thread's own CPU time, whatever else the machine is doing
    std::vector<int> blockSamples;

    /// The share of one core: CPU time divided by the time played.
    double load(double sampleRate) const;
    /// The same for the worst block.
    double worstLoad(double sampleRate) const;
};

/// Prepares the processor for the channels of `input` in and two out (or what it accepts), plays, and releases it.
Rendered render(juce::AudioProcessor& processor, const juce::AudioBuffer<float>& input, const RenderSettings& settings);

}  // namespace tovex
