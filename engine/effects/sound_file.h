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
    bool isAiff = false;          // otherwise WAV
};
enum class SaveError { none, noMemory, noRight, noRoom };

/// Writes a file under a free name: `wanted`, or the first "wanted (2)" that is free. Creates its folder. `write`
/// passes the frames to the writer. After an error nothing is left behind. [not the audio thread]
[[nodiscard]] SaveError saveSound(const juce::File& wanted, const SoundFormat& format, std::int64_t frames,
                                  const std::function<bool(juce::AudioFormatWriter&)>& write) noexcept;

/// Recovers the recordings that a killed process has left in this folder, and lists them to the user. Other processes
/// may still be writing there, so a file counts only after ten minutes. [not the audio thread]
void recoverSounds(const juce::File& folder) noexcept;

/// Tells the user which recordings have no file, and why. [not the audio thread]
void tellUnsaved(const juce::String& which, SaveError why, const juce::File& folder) noexcept;

}  // namespace tovex
