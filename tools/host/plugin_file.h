// Opens a built plug-in from its file: VST3 through JUCE's host, VST2 through a small loader of our own.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>

namespace tovex {

/// Null, with the reason in `error`, if it can't be opened. [message thread]
std::unique_ptr<juce::AudioProcessor> openPluginFile(const juce::File& file, double sampleRate, int blockSize,
                                                     juce::String& error);

/// Writes the sound as a WAV file of floats. False if it couldn't be written.
bool writeWav(const juce::File& file, const juce::AudioBuffer<float>& sound, double sampleRate);
/// The sample rate of a sound file in Hz, or 0 if it isn't one.
double sampleRateOf(const juce::File& file);
/// Reads a sound file and resamples it to `sampleRate`; empty if it isn't one.
juce::AudioBuffer<float> readSound(const juce::File& file, double sampleRate);

/// A picture of the window with this native handle as it looks on the screen, including the plug-in's child windows.
juce::Image photographWindow(void* nativeHandle);

/// Call before JUCE starts: its windows need atoms that otherwise only a window manager would create.
void prepareScreen();

/// Passes files that are dropped on this window to the plug-in's window inside it. False while there is none yet.
bool passDropsOn(void* nativeHandle);

}  // namespace tovex
