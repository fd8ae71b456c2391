// Opens a built plug-in from its file: VST3 through JUCE's host, VST2 through a small loader of our own.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>

namespace tovex {

/// Null, with the reason in `error`, when it can't be opened. [message thread]
std::unique_ptr<juce::AudioProcessor> openPluginFile(const juce::File& file, double sampleRate, int blockSize,
                                                     juce::String& error);

/// Writes the sound as a WAV file of floats. False when the disk didn't take it.
bool writeWav(const juce::File& file, const juce::AudioBuffer<float>& sound, double sampleRate);
/// Of a sound file, in Hz. 0 when it isn't one.
double sampleRateOf(const juce::File& file);
/// Reads a sound file, brought to `sampleRate`; empty when it isn't one.
juce::AudioBuffer<float> readSound(const juce::File& file, double sampleRate);

/// What a person would see in the window of this native handle, child windows of the plug-in included.
juce::Image photographWindow(void* nativeHandle);

/// Before JUCE begins: its windows need names that otherwise only a window manager gives to the screen.
void prepareScreen();

/// Files that are dropped on this window from other programs go to the plug-in's window within it. False while there is
/// none yet.
bool passDropsOn(void* nativeHandle);

}  // namespace tovex
