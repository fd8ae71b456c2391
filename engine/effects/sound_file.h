// Recorded sound as a file of its own.
#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <functional>

namespace juce {
class AudioFormatWriter;
}

namespace tovex {

struct SoundFormat {
    double sampleRate = 44100.0;
    int channels = 2, bits = 32;  // 32 = floating point
    bool isAiff = false;          // else WAV
};
enum class SaveError { none, noMemory, noRight, noRoom };

/// Writes a file under a free name: `wanted`, or the first "wanted (2)" that nobody has. Makes its folder. `write`
/// hands the frames over. After an error nothing is left behind. [not the audio thread]
[[nodiscard]] SaveError saveSound(const juce::File& wanted, const SoundFormat& format, std::int64_t frames,
                                  const std::function<bool(juce::AudioFormatWriter&)>& write) noexcept;

/// Saves what a killed process has left of its recordings in this folder, and names it to the user. Others may still
/// write there, so a file counts only after ten minutes. [not the audio thread]
void recoverSounds(const juce::File& folder) noexcept;

/// Tells the user which recordings have no file, and why. [not the audio thread]
void tellUnsaved(const juce::String& which, SaveError why, const juce::File& folder) noexcept;

}  // namespace tovex
