/*
 * Exports and measures recorded sounds on one low-priority thread. A request copies the sound
 * table, sets a state with release order and rings the bell; the thread works through the copy
 * once it sees that state, then stores another. Until then the copy belongs to the thread, and the
 * pieces in the pool, which are not copied, have to stay. A measurement can also run between two
 * files of an export.
 */
#include "engine/effects/sound_worker.h"

#include "engine/dsp/toolbox/file_manager.h"
#include "engine/dsp/toolbox/notes.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/effects/sound_file.h"
#include "engine/effects/sound_keys.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <algorithm>
#include <cmath>
#include <new>
#include <vector>

namespace tovex {
namespace {

template <class Combine>
std::vector<float> combined(const SoundPool& pool, const RecordedSound& sound, Combine combine) {
    std::vector<float> result;
    result.reserve(static_cast<std::size_t>(sound.length));
    forFrames(pool, sound, 0, sound.length, [&](const float* left, const float* right, int count) {
        for (int i = 0; i < count; ++i) result.push_back(combine(left[i], right[i]));
    });
    return result;
}

/// The frames that a file gets, without the silence around them. A loop keeps its length, or it would drift from the
/// song.
struct Range {
    std::int64_t begin, end;
};
// Cuts the front at the first frame that reaches `inaudible`, but the back only after the last
// frame that isn't exactly zero, so a faint fade survives. With 1000 frames, audible from 300 and
// nonzero up to 700, the result is 300 to 701. A mono file holds the left side alone, so only that
// side counts.
Range framesToSave(const SoundPool& pool, const RecordedSound& sound, bool isStereo) noexcept {
    if (sound.isLoop) return { 0, sound.length };
    constexpr float inaudible = 0.00001f;
    constexpr std::int64_t shortestTail = 10, shortest = 12;
    std::int64_t begin = -1, end = 0, frame = 0;
    forFrames(pool, sound, 0, sound.length, [&](const float* left, const float* right, int count) {
        for (int i = 0; i < count; ++i, ++frame) {
            const float level = isStereo ? std::max(std::abs(left[i]), std::abs(right[i])) : std::abs(left[i]);
            if (level != 0.0f) end = frame + 1;
            if (begin < 0 && level >= inaudible) begin = frame;
        }
    });
    end = std::min(sound.length, std::max(end, shortestTail));
    if (begin < 0) begin = end;
    // A click at the very end is widened backwards: 699 to 701 becomes 689 to 701. Complete
    // silence of 1000 frames gives 0 to 10, below the shortest length that saveSelected writes.
    return { std::max<std::int64_t>(0, std::min(begin, end - shortest)), end };
}

juce::String nameOf(const RecordedSound& sound, int slot, const juce::Time& time) {
    const juce::String number(slot + 1);
    if (sound.note < 0) return "DUV Slot " + number;
    const juce::String note =
        noteNames[static_cast<std::size_t>(sound.note % 12)] + juce::String(sound.note / 12 + lowestOctave);
    return "Slot " + number + " - " + note + " - " + juce::String(time.getYear()) + " " +
           juce::String(time.getMonth() + 1) + " " + juce::String(time.getDayOfMonth()) + " - " +
           juce::String(time.getHours()) + " " + juce::String(time.getMinutes()) + " " +
           juce::String(time.getSeconds());
}

}  // namespace

SoundWorker::SoundWorker(const SoundPool& newPool) : juce::Thread("Sound recorder"), pool(newPool) {
    startThread(juce::Thread::Priority::low);
}

SoundWorker::~SoundWorker() {
    // Set before the bell, so that the woken thread finds it and makes its round the last. The
    // timeout of -1 below waits without limit, since that round still finishes a requested export.
    isClosing.store(true, std::memory_order_release);
    bell.ring();
    stopThread(-1);
}

bool SoundWorker::hasWritten(const RecordedSound& sound) const noexcept {
    // While saving, the thread still changes these marks, so the state is checked first. Sounds
    // are matched by number, as their slots may have changed since. One too short for a file
    // counts as written too.
    return saveState() == failed && std::ranges::any_of(toSave, [&](const RecordedSound& known) {
               return known.isWritten && known.number == sound.number;
           });
}

void SoundWorker::forgetFailure() noexcept {
    if (saveState() == failed) state.store(idle, std::memory_order_relaxed);
}

bool SoundWorker::isReading() const noexcept {
    return saveState() == saving || isMeasuring();
}

void SoundWorker::save(const SoundTable& sounds, ExportFormat newFormat) noexcept {
    toSave = sounds;
    format = newFormat;
    state.store(saving, std::memory_order_release);
    bell.ring();
}

void SoundWorker::showFolder() noexcept {
    mustShow.store(true, std::memory_order_release);
    bell.ring();
}

void SoundWorker::measure(const SoundTable& sounds, Measure newMeasure) noexcept {
    toMeasure = sounds;
    wanted = newMeasure;
    measureState.store(asked, std::memory_order_release);
    bell.ring();
}

void SoundWorker::run() {
    for (;;) {
        bell.wait();
        const bool isLastRound = isClosing.load(std::memory_order_acquire);  // read before the work: no more follows
        measureAll();
        saveAll();
        if (isLastRound) return;
        // The exchange takes the request even if no export has named a folder yet; it then lapses.
        if (mustShow.exchange(false, std::memory_order_acq_rel) && juce::File::isAbsolutePath(folder))
            openFolder(folder);
    }
}

void SoundWorker::measureAll() noexcept {
    if (!isMeasuring()) return;
    for (RecordedSound& sound : toMeasure) {
        if (!sound.exists() || isClosing.load(std::memory_order_relaxed)) continue;
        try {
            if (wanted == Measure::loudness && sound.loudness < 0.0f)
                sound.loudness = loudnessOf(combined(
                    pool, sound, [](float left, float right) { return std::max(std::abs(left), std::abs(right)); }));
            if (wanted == Measure::note && sound.note < 0)
                sound.note =
                    noteOf(combined(pool, sound, [](float left, float right) { return 0.5f * (left + right); }),
                           sound.sampleRate);
        } catch (const std::bad_alloc&) {  // it is sorted after the others
        }
    }
    measureState.store(free, std::memory_order_release);
}

void SoundWorker::saveAll() noexcept {
    if (saveState() != saving) return;
    // Stays `failed` if memory runs out halfway; the files finished by then keep their marks in
    // `toSave`, where hasWritten finds them.
    SaveState result = failed;
    try {
        result = saveSelected();
    } catch (const std::bad_alloc&) {
        tellUnsaved("No sound was saved.", SaveError::noMemory, juce::File());
    }
    // Dropped before the new state is visible: a call to showFolder that follows the failure would
    // otherwise be wiped out with the older one.
    if (result == failed) mustShow.store(false, std::memory_order_relaxed);
    state.store(result, std::memory_order_release);
}

SoundWorker::SaveState SoundWorker::saveSelected() {
    // Read once, so that the sounds of one export share a folder and a time in their names. On 5
    // March at 14:07 the folder is "DUV 5 Mar-14h7m", as minutes get no leading zero.
    const juce::Time time = juce::Time::getCurrentTime();
    static constexpr const char* months[] = { "Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                              "Jul", "Aug", "Sep", "Oct", "Nov", "Dec" };
    const juce::File target = Paths::exportFolder().getChildFile(
        "DUV " + juce::String(time.getDayOfMonth()) + " " + months[time.getMonth()] + "-" +
        juce::String(time.getHours()) + "h" + juce::String(time.getMinutes()) + "m");
    juce::StringArray unsaved;
    SaveError lastError = SaveError::none;
    for (std::size_t slot = 0; slot < toSave.size(); ++slot) {
        RecordedSound& sound = toSave[slot];
        if (!sound.exists() || !sound.isSelected || sound.isWritten) continue;
        measureAll();  // a sort needn't wait for the disk
        const auto [begin, end] = framesToSave(pool, sound, format.isStereo);
        constexpr std::int64_t shortest = 12;
        // Fewer than 12 frames, as from a silent sound, get no file. The mark keeps that from
        // counting as a failure.
        sound.isWritten = end - begin < shortest;
        if (sound.isWritten) continue;
        const auto write = [&, from = begin, to = end](juce::AudioFormatWriter& writer) {
            bool isWritten = true;
            forFrames(pool, sound, from, to, [&](const float* left, const float* right, int count) {
                // A stretch never crosses a piece, so it fits. The gain goes to this copy, as the
                // pool keeps the sound as recorded.
                float scaled[2][SoundPool::pieceFrames];
                for (int i = 0; i < count; ++i) {
                    scaled[0][i] = left[i] * sound.gain;
                    scaled[1][i] = right[i] * sound.gain;
                }
                const float* const channels[] = { scaled[0], scaled[1] };
                // After one failed write the later stretches are passed over, and the false result
                // reaches saveSound.
                isWritten = isWritten && writer.writeFromFloatArrays(channels, format.isStereo ? 2 : 1, count);
            });
            return isWritten;
        };
        const SoundFormat kind{ sound.sampleRate, format.isStereo ? 2 : 1, format.has24Bits ? 24 : 16, format.isAiff };
        const auto file = juce::File(target.getFullPathName() + juce::File::getSeparatorString() +
                                     nameOf(sound, static_cast<int>(slot), time) + (format.isAiff ? ".aif" : ".wav"));
        const SaveError error = saveSound(file, kind, end - begin, write);
        sound.isWritten = error == SaveError::none;
        if (sound.isWritten) continue;
        lastError = error;
        unsaved.add(juce::String(static_cast<int>(slot) + 1));
    }
    folder = target.getFullPathName();
    if (unsaved.isEmpty()) return saved;
    // Failures in table places 0 and 4 are told as "Slots 1, 5", with the reason of the later one
    // alone.
    tellUnsaved((unsaved.size() == 1 ? "Slot " : "Slots ") + unsaved.joinIntoString(", ") +
                    ". The recorder still has them: press Export again.",
                lastError, target);
    return failed;
}

}  // namespace tovex
