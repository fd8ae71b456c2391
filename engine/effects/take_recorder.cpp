#include "engine/effects/take_recorder.h"

#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/effects/sound_file.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace tovex {
namespace {

constexpr double longestSeconds = 60.0, tapeSeconds = 90.0;
constexpr std::int64_t shortestSamples = 100;  // anything shorter was a slip of the finger

/// With the silence before the first sample, which keeps the file in time with the bar.
std::int64_t longestOf(const Take& take) noexcept {
    return static_cast<std::int64_t>(longestSeconds * take.sampleRate) - take.silence;
}

/// Samples of the slope from silence to a sound that was already there, or back: a step would click.
std::int64_t slopeOf(const Take& take) noexcept {
    constexpr double seconds = 0.001;
    return static_cast<std::int64_t>(seconds * take.sampleRate);
}

bool writeTo(juce::AudioFormatWriter& writer, const Take& take, int frames) {
    static constexpr std::array<float, 4096> nothing{};
    const float* const silent[] = { nothing.data(), nothing.data() };
    const float* const sound[] = { take.left.get(), take.right.get() };
    // It rises within the silence: no attack is softened, and a take from the bar line on can be looped.
    const auto slope = frames > 0 ? std::min(take.silence, slopeOf(take)) : 0;
    for (auto left = take.silence - slope; left > 0; left -= std::ssize(nothing))
        if (!writer.writeFromFloatArrays(silent, 2, static_cast<int>(std::min(left, std::ssize(nothing)))))
            return false;
    for (std::int64_t i = 1; i <= slope; ++i) {
        const float rise = static_cast<float>(i) / static_cast<float>(slope + 1);
        const float left = rise * *sound[0], right = rise * *sound[1];
        const float* const frame[] = { &left, &right };
        if (!writer.writeFromFloatArrays(frame, 2, 1)) return false;
    }
    return writer.writeFromFloatArrays(sound, 2, frames);
}

juce::String nameOf(const Take& take) {
    const auto stamp = juce::Time::currentTimeMillis() % 1000000;
    return juce::translate("FREEZE #") + juce::String(stamp) + juce::translate(" - BAR ") + juce::String(take.bar + 1) +
           juce::translate(".wav");
}

}  // namespace

// ------------------------------------------------------------------------------------------------ to the disk

WR_Export_Class::WR_Export_Class() : juce::Thread("WR_Export_to_Destop") {
    unsaved.reserve(mostTakes);
    // Without a thread no take is accepted, and a recorder keeps its first take until it closes.
    if (!startThread(juce::Thread::Priority::low)) isClosing = true;
}

WR_Export_Class::~WR_Export_Class() {
    isClosing.store(true, std::memory_order_release);
    bell.ring();
    stopThread(-1);
}

bool WR_Export_Class::write(Take& take) noexcept {
    if (isClosing.load(std::memory_order_relaxed) || !finished.push(take)) return false;
    take = Take();
    bell.ring();
    return true;
}

void WR_Export_Class::writeNow(Take& take) noexcept {
    if (!write(take)) (void)save(take, Chance::last);
}

void WR_Export_Class::tellMissed() noexcept {
    mustTellMissed.store(true, std::memory_order_release);
    bell.ring();
}

void WR_Export_Class::run() {
    constexpr int betweenTriesMs = 2000;
    for (;;) {
        unsaved.empty() ? bell.wait() : bell.wait(betweenTriesMs);
        const bool isLastRound = isClosing.load(std::memory_order_acquire);  // read before the work: no more follows
        if (mustTellMissed.exchange(false, std::memory_order_acq_rel))
            addNotice("Couldn't Start Recording",
                      "There isn't enough memory for another take. It begins as soon as there is.");
        saveAll(isLastRound);
        if (isLastRound) return;
    }
}

void WR_Export_Class::saveAll(bool isLastRound) noexcept {
    std::erase_if(unsaved, [=](Take& take) { return save(take, isLastRound ? Chance::last : Chance::again); });
    Take take;
    while ((isLastRound || unsaved.size() < mostTakes) && finished.pop(take))
        if (!save(take, isLastRound ? Chance::last : Chance::first)) unsaved.push_back(std::move(take));
}

/// False when the take has no file.
bool WR_Export_Class::save(Take& take, Chance chance) noexcept {
    if (take.silence + take.length <= shortestSamples) return true;
    const auto sound = static_cast<int>(std::clamp<std::int64_t>(longestOf(take) - 1, 0, take.length));
    const std::int64_t frames = take.silence + sound;
    const juce::File folder = Paths::exportFolder();
    // A failed attempt takes the last free space from other programs for a moment, and its file flickers on the
    // desktop.
    constexpr int frameBytes = 2 * sizeof(float);
    if (chance == Chance::again && !(folder.hasWriteAccess() && folder.getBytesFreeOnVolume() > frames * frameBytes))
        return false;

    if (take.name.isEmpty()) take.name = nameOf(take);
    const SaveError error = saveSound(folder.getChildFile(take.name), { .sampleRate = take.fileRate }, frames,
                                      [&](juce::AudioFormatWriter& writer) { return writeTo(writer, take, sound); });
    if (error == SaveError::none) return true;
    if (chance == Chance::first)
        tellUnsaved("What you record waits in memory, and is saved as soon as that is possible.", error, folder);
    if (chance == Chance::last)
        tellUnsaved(take.name + "\nThe plug-in has closed, and the recording is lost.", error, folder);
    return false;
}

// ------------------------------------------------------------------------------------------------ from the sound

TakeRecorder::~TakeRecorder() {
    keep();
}

void TakeRecorder::prepare(double newSampleRate) {
    if (newSampleRate == sampleRate) return;
    keep();
    sampleRate = newSampleRate;
    take = Take();
    for (Tape& tape : tapes) tape = { SparePages(static_cast<std::size_t>(tapeSeconds * newSampleRate)), {} };
}

/// What has been recorded so far becomes a take. [not the audio thread]
void TakeRecorder::keep() noexcept {
    if (isCapturing || isFinished) exporter.writeNow(take);
    isCapturing = isFinished = false;
}

void TakeRecorder::deliver() noexcept {
    if (isFinished && exporter.write(take)) isFinished = false;
}

/// Whether a recording can begin in this slice.
bool TakeRecorder::hasMemory() noexcept {
    if (isFinished) return false;  // the disk is far behind
    bool isReady = true;
    for (std::size_t side : { 0u, 1u }) {
        Tape& tape = tapes[side];
        if (static_cast<double>(tape.rest.size()) < longestSeconds * sampleRate) {
            if (tape.rest.get() != nullptr) take.usedUp[side] = std::move(tape.rest);
            tape.rest = tape.spare.take();
        }
        isReady = tape.rest.reach(0) && isReady;
    }
    return isReady;
}

void TakeRecorder::record(const SliceAudio& audio, ParamPair gain, bool isArmed, bool isGateOpen) noexcept {
    followBar(audio.info != nullptr ? *audio.info : TransportInfo(), audio.n);
    if (!isArmed || !isGateOpen || isCapturing) {
        missedSamples = 0;
    } else if (hasMemory()) {
        start();
    } else {
        const auto patience = static_cast<std::int64_t>(0.05 * sampleRate), missedBefore = missedSamples;
        missedSamples += audio.n;
        if (missedBefore < patience && missedSamples >= patience) exporter.tellMissed();
    }
    if (!isCapturing) return;
    if (!take.isInSong && audio.info != nullptr && audio.info->isPlaying && !audio.info->isFree) joinSong();
    const auto place = static_cast<std::size_t>(take.length);
    const int count =
        isArmed ? static_cast<int>(std::clamp<std::int64_t>(longestOf(take) - take.length, 0, audio.n)) : 0;
    const bool hasRoom = count <= 0 || (take.left.reach(place) && take.right.reach(place));
    if (isArmed && hasRoom) {
        append(audio.left, gain, count, take.left, leftStep);
        append(audio.right, gain, count, take.right, rightStep);
        take.length += count;
        isCut = false;
    }
    if (!isGateOpen || !hasRoom) {
        fadeOut();
        for (Tape& tape : tapes) tape.rest = tape.rest.from(static_cast<std::size_t>(take.length));
        isCapturing = false;
        isFinished = true;
    }
}

/// A step in the sound becomes a slope: it is removed at first, and returns within 5 ms.
void TakeRecorder::append(const float* sound, ParamPair gain, int count, RecordingPages& side, float& step) noexcept {
    constexpr float fall = 0.98f, inaudible = 1e-6f;
    float* const end = side.get() + take.length;
    for (int i = 0; i < count; ++i) end[i] = finiteOr(sound[i] * gain.at(i), 0.0f);
    if (isCut && count > 0) step = take.length > 0 ? end[-1] - end[0] : 0.0f;
    for (int i = 0; i < count && step != 0.0f; ++i) {
        end[i] += step;
        step = std::abs(step) > inaudible ? step * fall : 0.0f;
    }
}

/// Hardly shortens what was caught: the take also holds the slice in which the gate has closed.
void TakeRecorder::fadeOut() noexcept {
    const auto slope = std::min(take.length, slopeOf(take));
    for (const RecordingPages* side : { &take.left, &take.right })
        for (std::int64_t i = 0; i < slope; ++i)
            side->get()[take.length - 1 - i] *= static_cast<float>(i) / static_cast<float>(slope);
}

/// When the bar began. The tempo may have changed since.
void TakeRecorder::followBar(const TransportInfo& info, int samples) noexcept {
    constexpr double roundingBeats = 0.002;  // of the positions that hosts report
    const double barBeats = 4.0 * std::clamp(info.numerator, 1, 64) / std::clamp(info.denominator, 1, 64);
    const double seconds = std::clamp(finiteOr(info.seconds, 0.0), -1e9, 1e9);
    const double beatsBySeconds = seconds * info.bpm / 60.0;
    // Unless the tempo has changed, the seconds tell the place to the sample.
    const double songBeats = std::clamp(finiteOr(info.ppq, 0.0), -1e9, 1e9);
    const double beats = std::abs(songBeats - beatsBySeconds) < roundingBeats ? beatsBySeconds : songBeats;
    // After a change of meter only the host knows where its bars lie. Some report a bar line ahead, or none.
    const double fromBarLine = beats - finiteOr(info.ppqOfBarStart, 0.0);
    const double place = fromBarLine > -roundingBeats ? fromBarLine : beats;
    const double beatsIntoBar = place - std::floor((place + roundingBeats) / barBeats) * barBeats;

    constexpr double roundingSeconds = 0.001;
    const bool goesOn = std::abs(seconds - bar.nextSeconds) < roundingSeconds && beatsIntoBar > bar.beatsInto;
    if (!goesOn) bar.startSeconds = seconds - beatsIntoBar * 60.0 / info.bpm;
    bar.nextSeconds = seconds + samples / sampleRate;
    bar.beatsInto = beatsIntoBar;
    bar.speedup = info.speedup;
    bar.secondsInto = seconds - bar.startSeconds;
    bar.length = barBeats * 60.0 / info.bpm;
    bar.number = static_cast<std::int64_t>(std::floor((beats + roundingBeats) / barBeats));
}

void TakeRecorder::start() noexcept {
    take.left = tapes[0].rest.from(0);
    take.right = tapes[1].rest.from(0);
    take.sampleRate = sampleRate;
    take.fileRate = std::round(sampleRate / bar.speedup);
    take.bar = bar.number;
    take.silence = std::llround(std::clamp(bar.secondsInto, 0.0, longestSeconds) * sampleRate);
    take.isInSong = false;
    leftStep = rightStep = 0.0f;
    isCapturing = true;
}

/// A take that began while the song stood gets the silence with which its bars are those of the song.
void TakeRecorder::joinSong() noexcept {
    take.isInSong = true;
    if (take.length == 0) return;
    const double before = bar.secondsInto - static_cast<double>(take.length) / sampleRate;
    const double bars = std::max(0.0, std::ceil(-before / bar.length));
    take.bar = bar.number - static_cast<std::int64_t>(bars);
    take.silence = std::llround((before + bars * bar.length) * sampleRate);
}

}  // namespace tovex
