#include "engine/effects/sound_file.h"

#include "engine/dsp/files.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <mutex>
#include <new>

namespace tovex {
namespace {

bool write(juce::MemoryBlock& file, std::span<const float* const> channels, int samples, double sampleRate) {
    const int count = static_cast<int>(channels.size());
    auto stream = std::make_unique<juce::MemoryOutputStream>(file, false);
    stream->preallocate(static_cast<std::size_t>(samples) * channels.size() * sizeof(float) + 1024);
    std::unique_ptr<juce::AudioFormatWriter> writer(juce::WavAudioFormat().createWriterFor(
        stream.get(), sampleRate, juce::AudioChannelSet::canonicalChannelSet(count), 32, {}, 0));
    if (writer == nullptr) return false;
    stream.release();  // the writer's now, which completes the header when it ends
    return writer->writeFromFloatArrays(channels.data(), count, samples);
}

/// One at a time: many that fill a disk together would all stop half way, though there was room for some.
bool fill(const juce::File& file, const juce::MemoryBlock& content) {
    static std::mutex order;
    const std::lock_guard lock(order);
    constexpr int tries = 5, pauseMs = 50;
    for (int i = 0; i < tries; ++i) {
        if (replaceFile(file, content)) return true;
        // Another host may have met the end of the disk at the same moment, and given its part back.
        juce::Thread::sleep(pauseMs);
        if (file.getBytesFreeOnVolume() < static_cast<juce::int64>(content.getSize())) break;
    }
    return false;
}

}  // namespace

bool saveSound(const juce::File& wanted, std::span<const float* const> channels, int samples,
               double sampleRate) noexcept {
    try {
        juce::MemoryBlock content;
        if (!write(content, channels, samples, sampleRate)) return false;
        wanted.getParentDirectory().createDirectory();
        const auto file = claimFile(wanted);
        if (file == juce::File()) return false;
        if (fill(file, content)) return true;
        file.deleteFile();
    } catch (const std::bad_alloc&) {  // on a thread of ours it would end the host
    }
    return false;
}

}  // namespace tovex
