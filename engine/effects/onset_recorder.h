// Cuts its input into single sounds and keeps up to 128 of them, to be chosen, sorted and written to files. Recording
// continues during edits and exports.
#pragma once

#include "engine/effects/onset_detector.h"
#include "engine/effects/sound_worker.h"

namespace tovex {

enum class SoundKey { peak, loudness, length, date, note };

class OnsetRecorder {
public:
    struct Settings : OnsetDetector::Settings {
        bool isRecording = false;
        bool isLoop = false;  // one sound from Record on to Record off, however quiet it gets
    };

    /// The sound that is being recorded ends here, and keeps its rate. Not on the audio thread.
    void setSampleRate(double newSampleRate) noexcept;
    void listen(const float* left, const float* right, int n, const Settings& settings) noexcept;
    /// Replaces `listen` while nothing is recorded; the buttons keep working. [audio] once a slice
    void rest() noexcept;

    void reset() noexcept;
    void selectAll(bool isSelected) noexcept;
    void invertSelection() noexcept;
    void normaliseSelected() noexcept;
    void removeSelected() noexcept;
    /// The largest first, except for dates and notes. Loudness and notes take a moment to measure.
    void sort(SoundKey key, bool isInverted) noexcept;
    /// Writes the selected sounds, or all; after a failure those that are missing. False when there are none.
    bool save(ExportFormat format) noexcept;
    void showFolder() noexcept { worker.showFolder(); }
    SoundWorker::SaveState saveState() const noexcept { return worker.saveState(); }

private:
    static constexpr int pieceFrames = SoundPool::pieceFrames;

    void stop() noexcept;
    void hear(const Settings& settings) noexcept;
    void keepPiece(int frames) noexcept;
    void endHere() noexcept;
    void finishSound() noexcept;
    void drop(PieceChain& chain) noexcept;
    void findFreeSlot(int first) noexcept;
    void goOnEditing() noexcept;
    void continueSorting() noexcept;
    void sortNow(SoundKey key, bool isInverted) noexcept;
    bool isAnySelected() const noexcept;
    template <class Choice>
    void choose(Choice isChosen) noexcept;

    SoundPool pool;
    SoundTable sounds;
    RecordedSound current;  // includes the lead-up to a sound until the trigger decides
    int pieceBefore = -1;   // its last piece but one
    PieceChain stillRead;   // deleted, but perhaps on its way to a file
    OnsetDetector detector;
    float heard[2][pieceFrames] = {};
    int heardFrames = 0, freeSlot = 0;  // -1 = all slots are taken
    std::int64_t soundCount = 0;
    double sampleRate = 44100.0;
    float bodyPeak = 0.0f;                     // of what can't fade any more
    float peakBefore = 0.0f, lastPeak = 0.0f;  // of the last two pieces
    bool isInEvent = false, isCapturing = false, isStereo = true;
    bool isMissed = false;  // there was no room for this sound, or for the rest of it
    bool isLooping = false;
    bool isSelectedByExport = false;  // which counts for Delete, but not for the next export
    enum class Sorting { none, waits, measures } sorting = Sorting::none;
    SoundKey sortKey = SoundKey::peak;
    bool isSortInverted = false;
    SoundWorker worker{ pool };  // destroyed before what it reads
};

}  // namespace tovex
