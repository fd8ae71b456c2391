/*
 * Collects input of any slice length into pieces, lets the detector judge each full one, and
 * chains the pieces of a sound in the pool until it ends. `listen` fills a piece, `hear` decides
 * whether it begins, continues or ends a sound, `keepPiece` appends it, and `finishSound` fades
 * the sound and puts it into the free slot, or drops it. The worker reads the same pool for files
 * and measurements, so deleted pieces wait in `stillRead` while it reads. `listen` and `rest` both
 * call `goOnEditing`, which frees those pieces and moves a pending sort forward.
 */
#include "engine/effects/onset_recorder.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tovex {
namespace {

// The gain of a fading frame is its distance from the sound's end times 0.02: the fade-in runs
// from 0 to 0.98 over frames 0 to 49, the fade-out down from 0.96 to 0.
constexpr int fadeInFrames = 50, fadeOutFrames = 49;
constexpr float fadeStep = 0.02f;

float peakOf(const float* left, const float* right, int begin, int end) noexcept {
    float peak = 0.0f;
    for (int i = begin; i < end; ++i) peak = std::max({ peak, std::abs(left[i]), std::abs(right[i]) });
    return peak;
}

}  // namespace

// ------------------------------------------------------------------------------------------------ recording

void OnsetRecorder::setSampleRate(double newSampleRate) noexcept {
    if (newSampleRate == sampleRate) return;
    // Has to come before the new rate is stored, because `finishSound` writes the current rate
    // into the sound.
    stop();
    sampleRate = newSampleRate;
}

void OnsetRecorder::stop() noexcept {
    // `isLooping` is cleared only afterwards, since the sound that ends here still takes its loop
    // mark from it.
    endHere();
    isLooping = false;
    detector.clear();
}

void OnsetRecorder::rest() noexcept {
    stop();
    goOnEditing();
}

/// Takes over what the worker has finished since the last slice.
void OnsetRecorder::goOnEditing() noexcept {
    if (!worker.isReading()) pool.free(stillRead);
    continueSorting();
}

/// Ends the sound that is being recorded here: it gets all input so far, and no more.
void OnsetRecorder::endHere() noexcept {
    if (isCapturing && heardFrames > 0) {
        // The piece is appended whole, so zeros replace what an earlier piece left behind the last
        // input. Only `heardFrames` count towards the length.
        for (float* side : heard) std::fill(side + heardFrames, side + pieceFrames, 0.0f);
        keepPiece(heardFrames);
    }
    finishSound();
    heardFrames = 0;
}

void OnsetRecorder::listen(const float* left, const float* right, int n, const Settings& settings) noexcept {
    goOnEditing();
    isStereo = settings.isStereo;
    if (settings.isRecording) (void)pool.expectSound();
    // A loop begins with this slice and not within a piece, or it would be too long for the song.
    const bool mustLoop = settings.isRecording && settings.isLoop;
    // A change of loop mode ends the sound as well, and `endHere` still sees the old `isLooping`.
    // Input that was waiting for a full piece is used up or discarded, so a loop starts with an
    // empty piece.
    if ((isCapturing && !settings.isRecording) || mustLoop != isLooping) endHere();
    isLooping = mustLoop;
    for (int done = 0; done < n;) {
        const int count = std::min(n - done, pieceFrames - heardFrames);
        std::copy_n(left + done, count, heard[0] + heardFrames);
        std::copy_n((settings.isStereo ? right : left) + done, count, heard[1] + heardFrames);
        done += count;
        heardFrames += count;
        // The incomplete piece stays in `heard`, and the next slice continues it.
        if (heardFrames < pieceFrames) return;
        hear(settings);
        heardFrames = 0;
    }
}

void OnsetRecorder::hear(const Settings& settings) noexcept {
    // A level of 2 lies above any trigger and gate from 0 to 1, so a loop is captured from its
    // first piece and never ends by level.
    constexpr OnsetDetector::Onset wholeLoop{ .frame = 0, .left = 2.0f, .right = 2.0f, .threshold = 0.0f };
    const OnsetDetector::Onset onset = isLooping ? wholeLoop : detector.listen(heard[0], heard[1], settings);
    if (!settings.isRecording) return finishSound();

    const float level = std::max(onset.left, onset.right);
    if (!isInEvent) {
        if (level <= onset.threshold) return;
        isInEvent = true;
        // While `isCapturing` is still set, this event continues a short sound, whose offset into
        // its first piece must stay.
        if (!isCapturing) current.offset = onset.frame;
    } else if (level < settings.gate) {
        // A sound that is over within one piece is continued by the next one.
        if (!isCapturing || current.length > pieceFrames) return finishSound();
        isInEvent = isMissed = false;
        return;
    }
    // Nothing more is kept of a missed sound. The flag falls when the level drops below the gate,
    // so recording resumes with a new onset and not in the middle of this one.
    if (isMissed) return;
    // Pieces since the onset are already in the chain, so a sound that reaches the trigger late
    // keeps its lead-up.
    if (level > settings.trigger) isCapturing = true;
    if (freeSlot >= 0) return keepPiece(pieceFrames);
    finishSound();
    // Set after `finishSound`, which clears both.
    isInEvent = isMissed = true;
}

void OnsetRecorder::keepPiece(int frames) noexcept {
    const int before = current.chain.last;
    if (!pool.append(current.chain, heard[0], heard[1])) {
        // The pool is full: what was captured so far is kept as a sound of its own, and the rest
        // counts as missed.
        finishSound();
        isInEvent = isMissed = true;
        return;
    }
    pieceBefore = before;
    const int begin = current.length == 0 ? current.offset : 0;
    // Frames of this piece that the fade-in will still change. If the first piece holds only 20
    // frames of the sound, all 20 are left out here, and 30 of the next.
    const auto fading = static_cast<int>(std::clamp<std::int64_t>(fadeInFrames - current.length, 0, frames - begin));
    // The peaks move along by one piece. Only a piece with two others behind it enters `bodyPeak`,
    // because the fade-out can reach into the last two, which `finishSound` measures again.
    bodyPeak = std::max(bodyPeak, std::exchange(peakBefore, lastPeak));
    lastPeak = peakOf(heard[0], heard[1], begin + fading, frames);
    current.length += frames - begin;
}

/// Keeps the sound that has just ended, or drops it when it never reached the trigger.
void OnsetRecorder::finishSound() noexcept {
    isInEvent = isMissed = false;
    if (!std::exchange(isCapturing, false) || freeSlot < 0 || current.length == 0) {
        drop(current.chain);
        current = {};
        bodyPeak = peakBefore = lastPeak = 0.0f;
        return;
    }
    // Both ends fade, so that no file begins or ends with a click.
    const int head = current.chain.first;
    // In mono the detector may have put the onset on a zero crossing. Such a sound starts without
    // a click, and its attack is left unfaded.
    const bool startsAtZero =
        !isStereo && pool.left(head)[current.offset] == 0.0f && pool.right(head)[current.offset] == 0.0f;
    float peak = bodyPeak;
    int frame = 0;
    // `frame` counts on across pieces, so the fade isn't interrupted when the sound begins near
    // the end of its first piece.
    forFrames(pool, current, 0, std::min<std::int64_t>(current.length, fadeInFrames),
              [&](float* left, float* right, int count) {
                  for (int i = 0; i < count && !startsAtZero; ++i, ++frame) {
                      left[i] *= fadeStep * static_cast<float>(frame);
                      right[i] *= fadeStep * static_cast<float>(frame);
                  }
                  peak = std::max(peak, peakOf(left, right, 0, count));
              });
    // Frames used in the last piece, from 1 to `pieceFrames`. Subtracting 1 before the remainder
    // and adding it afterwards makes a full piece count as full and not as 0.
    const int used = static_cast<int>((current.offset + current.length - 1) % pieceFrames) + 1;
    const int first = current.chain.count == 1 ? current.offset : 0;
    const int last = current.chain.last;
    for (int i = 0; i < std::min<std::int64_t>(fadeOutFrames, current.length); ++i) {
        // The last piece may be shorter than the fade.
        const int piece = i < used ? last : pieceBefore, at = (used - 1 - i + pieceFrames) % pieceFrames;
        pool.left(piece)[at] *= fadeStep * static_cast<float>(i);
        pool.right(piece)[at] *= fadeStep * static_cast<float>(i);
    }
    current.peak = std::max(peak, peakOf(pool.left(last), pool.right(last), first, used));
    if (pieceBefore >= 0) {
        // With two pieces the one before is also the first, and what precedes the offset isn't
        // part of the sound.
        const int begin = current.chain.count == 2 ? current.offset : 0;
        current.peak =
            std::max(current.peak, peakOf(pool.left(pieceBefore), pool.right(pieceBefore), begin, pieceFrames));
    }
    current.number = ++soundCount;
    current.sampleRate = sampleRate;
    current.isLoop = isLooping;
    // The table now owns the chain, and `current` is empty for the next sound.
    sounds[static_cast<std::size_t>(freeSlot)] = std::exchange(current, {});
    findFreeSlot(freeSlot + 1);
    bodyPeak = peakBefore = lastPeak = 0.0f;
}

void OnsetRecorder::drop(PieceChain& chain) noexcept {
    // The worker may still be reading these pieces, so they must not be used again yet.
    // `goOnEditing` frees them once it has finished.
    if (worker.isReading())
        pool.join(stillRead, chain);
    else
        pool.free(chain);
}

/// The next one from `first` on, otherwise the first of all.
void OnsetRecorder::findFreeSlot(int first) noexcept {
    const auto isFree = [](const RecordedSound& sound) { return !sound.exists(); };
    auto found = std::find_if(sounds.begin() + first, sounds.end(), isFree);
    if (found == sounds.end()) found = std::ranges::find_if(sounds, isFree);
    freeSlot = found != sounds.end() ? static_cast<int>(found - sounds.begin()) : -1;
}

// ------------------------------------------------------------------------------------------------ editing

void OnsetRecorder::reset() noexcept {
    // Makes `finishSound` drop the current sound instead of keeping it. `soundCount` runs on, so
    // numbers stay unique.
    isCapturing = false;
    finishSound();
    for (RecordedSound& sound : sounds) drop(sound.chain);
    sounds.fill({});
    heardFrames = freeSlot = 0;
    sorting = Sorting::none;
    detector.clear();
}

/// The player has changed the selection: the next export writes all of it.
template <class Choice>
void OnsetRecorder::choose(Choice isChosen) noexcept {
    worker.forgetFailure();
    isSelectedByExport = false;
    for (RecordedSound& sound : sounds) sound.isSelected = isChosen(sound);
}

void OnsetRecorder::selectAll(bool isSelected) noexcept {
    choose([=](const RecordedSound&) { return isSelected; });
}

void OnsetRecorder::invertSelection() noexcept {
    choose([](const RecordedSound& sound) { return !sound.isSelected; });
}

bool OnsetRecorder::isAnySelected() const noexcept {
    // `choose` marks empty slots too, so the mark alone doesn't prove that there is a sound.
    return std::ranges::any_of(sounds, [](const RecordedSound& s) { return s.exists() && s.isSelected; });
}

void OnsetRecorder::normaliseSelected() noexcept {
    constexpr float inaudible = 0.001f;
    // Only the gain changes, not the samples: a peak of 0.25 gives a gain of 4. Near silence is
    // left alone, which also avoids a division by 0.
    for (RecordedSound& sound : sounds)
        if (sound.isSelected && sound.peak > inaudible) sound.gain = 1.0f / sound.peak;
}

void OnsetRecorder::removeSelected() noexcept {
    for (RecordedSound& sound : sounds) {
        if (!sound.exists() || !sound.isSelected) continue;
        drop(sound.chain);
        sound = {};
    }
    // Needed even if nothing was free before: it ends the state of -1 in which new sounds are
    // missed.
    findFreeSlot(0);
}

bool OnsetRecorder::save(ExportFormat format) noexcept {
    if (std::ranges::none_of(sounds, &RecordedSound::exists)) return false;
    // A selection made by an export is renewed each time, so sounds recorded since the last one
    // are included.
    if (isSelectedByExport || !isAnySelected()) {
        isSelectedByExport = true;
        for (RecordedSound& sound : sounds) sound.isSelected = true;
    }
    for (RecordedSound& sound : sounds) sound.isWritten = worker.hasWritten(sound);
    const auto isMissing = [](const RecordedSound& s) { return s.exists() && s.isSelected && !s.isWritten; };
    // If nothing selected is missing, the marks are cleared and the whole selection is written
    // again.
    if (std::ranges::none_of(sounds, isMissing))
        for (RecordedSound& sound : sounds) sound.isWritten = false;
    worker.save(sounds, format);
    return true;
}

// ------------------------------------------------------------------------------------------------ sorting

void OnsetRecorder::sort(SoundKey key, bool isInverted) noexcept {
    sorting = Sorting::none;  // only the latest request counts
    if (key != SoundKey::loudness && key != SoundKey::note) return sortNow(key, isInverted);
    sortKey = key;
    isSortInverted = isInverted;
    sorting = Sorting::waits;
    continueSorting();
}

void OnsetRecorder::continueSorting() noexcept {
    // Runs from `waits` through `measures` to `none`, one step per call. A request made during a
    // measurement waits for its end and then starts its own, so the older results are never
    // applied.
    if (sorting == Sorting::none || worker.isMeasuring()) return;
    if (sorting == Sorting::waits) {
        worker.measure(sounds, sortKey == SoundKey::note ? SoundWorker::Measure::note : SoundWorker::Measure::loudness);
        sorting = Sorting::measures;
        return;
    }
    for (const RecordedSound& measured : worker.measured()) {
        // Sounds may have moved or gone since the measurement began, so they are matched by number
        // and not by slot.
        const auto same = [&](const RecordedSound& sound) { return sound.number == measured.number; };
        const auto found = measured.exists() ? std::ranges::find_if(sounds, same) : sounds.end();
        if (found == sounds.end()) continue;  // deleted meanwhile
        found->loudness = measured.loudness;
        found->note = measured.note;
    }
    sorting = Sorting::none;
    sortNow(sortKey, isSortInverted);
}

/// Sounds that were recorded while the others were being measured are placed after them.
void OnsetRecorder::sortNow(SoundKey key, bool isInverted) noexcept {
    const auto valueOf = [key](const RecordedSound& sound) -> double {
        switch (key) {
            case SoundKey::peak:
                return sound.peak * sound.gain;
            case SoundKey::loudness:
                return sound.loudness * sound.gain;
            case SoundKey::length:
                return static_cast<double>(sound.length);
            case SoundKey::date:
                return static_cast<double>(sound.number);
            default:
                return sound.note;
        }
    };
    // A negative value marks a sound that hasn't been measured.
    const auto isMeasured = [&](const RecordedSound& sound) { return valueOf(sound) >= 0.0; };
    SoundTable sorted;
    int count = 0;
    const auto add = [&](bool measured, bool isReversed) {
        const int first = count;
        for (const RecordedSound& sound : sounds) {
            if (!sound.exists() || isMeasured(sound) != measured) continue;
            int place = count++;
            // Inserts the sound behind those of equal or greater value, so equal ones keep their
            // order. Unmeasured sounds are simply appended.
            for (; measured && place > first; --place) {
                const RecordedSound& before = sorted[static_cast<std::size_t>(place - 1)];
                if (valueOf(before) >= valueOf(sound)) break;
                sorted[static_cast<std::size_t>(place)] = before;
            }
            sorted[static_cast<std::size_t>(place)] = sound;
        }
        if (isReversed) std::reverse(sorted.begin() + first, sorted.begin() + count);
    };
    // The insertion puts the largest first, so dates and notes are reversed to run upwards, unless
    // inverted. Unmeasured sounds follow in either case.
    add(true, (key == SoundKey::date || key == SoundKey::note) != isInverted);
    add(false, false);
    // This closes the gaps between the sounds, so the old `freeSlot` may now be occupied and has
    // to be found again.
    sounds = sorted;
    findFreeSlot(0);
}

}  // namespace tovex
