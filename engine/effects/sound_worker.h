// Reads the recorder's sounds outside the audio thread, to write files and to measure what takes long.
#pragma once

#include "engine/dsp/toolbox/waiting.h"
#include "engine/effects/sound_pool.h"

#include <juce_core/juce_core.h>

#include <array>
#include <atomic>

namespace tovex {

using SoundTable = std::array<RecordedSound, 128>;

struct ExportFormat {
    bool isAiff = true, has24Bits = false, isStereo = true;
};

class SoundWorker : private juce::Thread {
public:
    enum SaveState { idle, saving, saved, failed };
    enum class Measure { loudness, note };

    explicit SoundWorker(const SoundPool& newPool);
    ~SoundWorker() override;  // waits until every requested file is complete

    /// Some sounds may still be read: their pieces must stay. [audio]
    bool isReading() const noexcept;

    SaveState saveState() const noexcept { return state.load(std::memory_order_acquire); }
    /// Writes a file for each selected sound that isn't written yet. Not while it is saving. [audio]
    void save(const SoundTable& sounds, ExportFormat newFormat) noexcept;
    /// After a failure: whether this one has its file. [audio]
    bool hasWritten(const RecordedSound& sound) const noexcept;
    void forgetFailure() noexcept;  // [audio]
    /// Opens the folder of the last files, once they are complete. [audio]
    void showFolder() noexcept;

    /// Measures what isn't known of the sounds yet. Not while the last result is waiting. [audio]
    void measure(const SoundTable& sounds, Measure newMeasure) noexcept;
    bool isMeasuring() const noexcept { return measureState.load(std::memory_order_acquire) == asked; }
    /// The sounds as they were, now measured. [audio]
    const SoundTable& measured() const noexcept { return toMeasure; }

private:
    enum MeasureState { free, asked };

    void run() override;
    void measureAll() noexcept;
    void saveAll() noexcept;
    SaveState saveSelected();

    const SoundPool& pool;
    SoundTable toSave, toMeasure;
    ExportFormat format;
    Measure wanted = Measure::loudness;
    juce::String folder;  // of the last export
    std::atomic<SaveState> state{ idle };
    std::atomic<MeasureState> measureState{ free };
    std::atomic<bool> mustShow{ false }, isClosing{ false };
    Bell bell;
};

}  // namespace tovex
