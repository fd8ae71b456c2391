/*
 * Loads plug-ins and moves sound between files and buffers. A plug-in goes to JUCE's VST3 host or
 * to the VST2 loader depending on its extension, and the two sound readers share one helper that
 * opens the file anew for each call. Failure is reported through the return value: null, false, 0
 * or an empty buffer.
 */
#include "tools/host/plugin_file.h"

#include <juce_audio_formats/juce_audio_formats.h>

#if TOVEX_HOST_VST2
#include "tools/host/vst2_plugin.h"
#endif

namespace tovex {

std::unique_ptr<juce::AudioProcessor> openPluginFile(const juce::File& file, double sampleRate, int blockSize,
                                                     juce::String& error) {
    // A folder passes this test too, as a VST3 bundle may be one.
    if (!file.exists()) {
        error = "There is no file " + file.getFullPathName();
        return nullptr;
    }
    // Any other extension is treated as VST2. That loader isn't given the sample rate or the block
    // size.
    if (!file.hasFileExtension("vst3")) {
#if TOVEX_HOST_VST2
        return Vst2Plugin::open(file, error);
#else
        error = "This host was built without VST2";
        return nullptr;
#endif
    }
#if JUCE_WINDOWS  // where JUCE expects the library itself, not the bundle's folder
    // A bundle folder Name.vst3 becomes Name.vst3/Contents/x86_64-win/Name.vst3; a plain file is
    // used as it is.
    const auto library =
        file.isDirectory() ? file.getChildFile("Contents/x86_64-win").getChildFile(file.getFileName()) : file;
#else
    const auto& library = file;
#endif
    juce::VST3PluginFormat format;
    // The array owns the descriptions, so the first one stays valid until the instance has been
    // created. If a file holds several plug-ins, the others are ignored.
    juce::OwnedArray<juce::PluginDescription> found;
    format.findAllTypesForFile(found, library.getFullPathName());
    if (found.isEmpty()) {
        error = "No plug-in answers in " + file.getFullPathName();
        return nullptr;
    }
    return format.createInstanceFromDescription(*found.getFirst(), sampleRate, blockSize, error);
}

bool writeWav(const juce::File& file, const juce::AudioBuffer<float>& sound, double sampleRate) {
    file.deleteFile();  // JUCE's stream would append
    auto stream = std::make_unique<juce::FileOutputStream>(file);
    if (stream->failedToOpen()) return false;
    const std::unique_ptr<juce::AudioFormatWriter> writer(
        juce::WavAudioFormat().createWriterFor(stream.get(), sampleRate, static_cast<unsigned>(sound.getNumChannels()),
                                               32, {}, 0));  // floats, so that peaks above full scale aren't clipped
    // The writer takes the stream only if it could be created. Until then the unique_ptr keeps it,
    // so this return closes the file.
    if (writer == nullptr) return false;
    auto* const written = stream.release();  // the writer owns it now
    // The order matters: flushing pushes out what is still buffered, and only then does the
    // stream's status show whether all of it reached the file. The raw pointer is valid as long as
    // the writer lives.
    return writer->writeFromAudioSampleBuffer(sound, 0, sound.getNumSamples()) && writer->flush() &&
           written->getStatus().wasOk();
}

namespace {

// The reader owns its stream and doesn't need the format manager once it exists.
std::unique_ptr<juce::AudioFormatReader> openSound(const juce::File& file) {
    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    return std::unique_ptr<juce::AudioFormatReader>(formats.createReaderFor(file));
}

}  // namespace

double sampleRateOf(const juce::File& file) {
    const auto reader = openSound(file);
    return reader != nullptr ? reader->sampleRate : 0.0;
}

juce::AudioBuffer<float> readSound(const juce::File& file, double sampleRate) {
    const auto reader = openSound(file);
    // The limit keeps the length within an int and the stereo buffer within 4 GB.
    if (reader == nullptr || reader->lengthInSamples <= 0 || reader->lengthInSamples > 500'000'000) return {};
    juce::AudioBuffer<float> stored(2, static_cast<int>(reader->lengthInSamples));
    // With both channel flags set, a mono file fills both channels.
    reader->read(&stored, 0, stored.getNumSamples(), 0, true, true);
    if (reader->sampleRate == sampleRate) return stored;

    // This is the number of stored samples per output sample: from 96 kHz to 48 kHz it is 2, which
    // halves the length.
    const double ratio = reader->sampleRate / sampleRate;
    juce::AudioBuffer<float> sound(2, static_cast<int>(stored.getNumSamples() / ratio));
    for (int channel = 0; channel < 2; ++channel) {
        // The interpolator keeps a history, so the channels can't share one.
        juce::WindowedSincInterpolator interpolator;
        interpolator.process(ratio, stored.getReadPointer(channel), sound.getWritePointer(channel),
                             sound.getNumSamples(), stored.getNumSamples(), 0);
    }
    return sound;
}

}  // namespace tovex
