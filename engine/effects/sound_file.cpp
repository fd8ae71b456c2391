#include "engine/effects/sound_file.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/notices.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <algorithm>
#include <mutex>
#include <new>

namespace tovex {
namespace {

bool encode(juce::MemoryBlock& file, const SoundFormat& format, std::int64_t frames,
            const std::function<bool(juce::AudioFormatWriter&)>& write) {
    auto stream = std::make_unique<juce::MemoryOutputStream>(file, false);
    stream->preallocate(static_cast<std::size_t>(frames * format.channels * (format.bits / 8)) + 1024);
    const auto layout = juce::AudioChannelSet::canonicalChannelSet(format.channels);
    const auto make = [&](juce::AudioFormat&& type) {
        return type.createWriterFor(stream.get(), format.sampleRate, layout, format.bits, {}, 0);
    };
    const std::unique_ptr<juce::AudioFormatWriter> writer(format.isAiff ? make(juce::AiffAudioFormat())
                                                                        : make(juce::WavAudioFormat()));
    if (writer == nullptr) return false;
    stream.release();  // owned by the writer now, which completes the header when it is destroyed
    return write(*writer);
}

/// One at a time: many that fill a disk together would all stop half way, though there was room for some.
bool fill(const juce::File& file, const juce::MemoryBlock& content) {
    static std::mutex order;
    const std::lock_guard lock(order);
    constexpr int tries = 5, pauseMs = 50;
    for (int i = 0; i < tries; ++i) {
        if (replaceFile(file, content)) return true;
        // Another host may have filled the disk at the same moment, and freed its part since.
        juce::Thread::sleep(pauseMs);
        if (file.getBytesFreeOnVolume() < static_cast<juce::int64>(content.getSize())) break;
    }
    return false;
}

/// The end is missing: the header promises more than there is, and the rest reads as silence.
int framesWithSound(const juce::AudioBuffer<float>& sound) {
    int frames = sound.getNumSamples();
    constexpr int step = 256;
    while (frames > 0 && sound.getMagnitude(std::max(0, frames - step), std::min(step, frames)) == 0.0f) frames -= step;
    return std::max(0, frames);
}

/// False while the sound has no other file.
bool recover(const juce::File& part, const juce::File& folder) {
    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    const std::unique_ptr<juce::AudioFormatReader> reader(formats.createReaderFor(part.createInputStream()));
    // A damaged header can promise any number of channels, or a negative length, and the reader would never come back.
    if (reader == nullptr || reader->numChannels > 2 || reader->lengthInSamples < 0) return true;
    const auto frameBytes = reader->numChannels * (reader->bitsPerSample / 8);
    if (frameBytes == 0) return true;
    juce::AudioBuffer<float> sound(static_cast<int>(reader->numChannels),
                                   static_cast<int>(std::min(reader->lengthInSamples, part.getSize() / frameBytes)));
    reader->read(&sound, 0, sound.getNumSamples(), 0, true, true);
    const int frames = framesWithSound(sound);
    if (frames == 0) return true;
    const bool isAiff = reader->getFormatName().startsWith("AIFF");
    const juce::File file = folder.getChildFile(isAiff ? "Recovered Recording.aif" : "Recovered Recording.wav");
    const SoundFormat format{ reader->sampleRate, sound.getNumChannels(), static_cast<int>(reader->bitsPerSample),
                              isAiff };
    const auto write = [&](juce::AudioFormatWriter& writer) {
        return writer.writeFromFloatArrays(sound.getArrayOfReadPointers(), sound.getNumChannels(), frames);
    };
    if (saveSound(file, format, frames, write) != SaveError::none) return false;
    addNotice("Recording Recovered", "The program ended while it was being saved, so its end may be missing:\n" +
                                         file.getFileNameWithoutExtension() + "\n" + folder.getFullPathName());
    return true;
}

}  // namespace

SaveError saveSound(const juce::File& wanted, const SoundFormat& format, std::int64_t frames,
                    const std::function<bool(juce::AudioFormatWriter&)>& write) noexcept {
    try {
        juce::MemoryBlock content;
        if (!encode(content, format, frames, write)) return SaveError::noMemory;
        wanted.getParentDirectory().createDirectory();
        const auto file = claimFile(wanted);
        if (file == juce::File()) return SaveError::noRight;
        if (fill(file, content)) return SaveError::none;
        file.deleteFile();
        return SaveError::noRoom;
    } catch (const std::bad_alloc&) {  // on a thread of our own it would end the host
        return SaveError::noMemory;
    }
}

void recoverSounds(const juce::File& folder) noexcept {
    juce::InterProcessLock onlyOne("ZARN Tovex recordings " + juce::SystemStats::getLogonName());
    if (!onlyOne.enter(0)) return;
    try {
        for (const juce::File& part : abandonedFiles(folder))
            if (recover(part, folder)) part.deleteFile();
        // The empty files that had reserved their names.
        for (const juce::File& file : entriesOf(folder)) {
            const auto name = file.getFileName();
            const bool isOurs = file.hasFileExtension("wav;aif") &&
                                (name.startsWithIgnoreCase("FREEZE #") || name.containsIgnoreCase("Slot "));
            if (isOurs && file.existsAsFile() && file.getSize() == 0 && isAbandoned(file)) file.deleteFile();
        }
    } catch (const std::bad_alloc&) {  // the next start tries again
    }
}

void tellUnsaved(const juce::String& which, SaveError why, const juce::File& folder) noexcept {
    const auto reason = why == SaveError::noMemory  ? "There isn't enough memory."
                        : why == SaveError::noRight ? "The folder is missing, or nothing may be written there."
                                                    : "The disk is full.";
    try {
        addNotice("Couldn't Save Recording", which + "\n" + reason + "\n" + folder.getFullPathName());
    } catch (const std::bad_alloc&) {  // then there is no memory for the notice either
    }
}

}  // namespace tovex
