#include "plugin/transport_follower.h"

#include "engine/dsp/toolbox/numeric.h"

#include <cmath>
#include <utility>

namespace tovex {
namespace {

constexpr int offsetSteps = 17, noOffset = 8;  // a step is a sixteenth
constexpr double roundingBeats = 0.001;        // of the positions that hosts report
constexpr double coarsestTick = 1.0 / 48.0;    // to which some round them, in beats

void shift(TransportInfo& position, double beats, double sampleRate) noexcept {
    const double seconds = beats * 60.0 / position.bpm;
    position.ppq += beats;
    position.ppqOfBarStart += beats;
    position.loopStartPpq += beats;
    position.loopEndPpq += beats;
    position.seconds += seconds;
    position.samples += static_cast<std::int64_t>(seconds * sampleRate);
}

}  // namespace

TransportInfo advanced(TransportInfo position, int samples, double sampleRate) noexcept {
    position.samples += samples;
    position.seconds += samples / sampleRate;
    position.ppq += samples * position.bpm / (60.0 * sampleRate);
    return position;
}

/// Some hosts play without counting beats. The shapes would start again with every block. Where beats are only rounded,
/// the first one may last for many small blocks, too, but no longer than a tick.
TransportInfo TransportFollower::withBeats(TransportInfo reported) noexcept {
    const auto beatsAt = [&](std::int64_t samples) {
        return static_cast<double>(samples) / sampleRate * reported.bpm / 60.0;
    };
    const bool restsAtZero =
        reported.isPlaying && lastReported.isPlaying && reported.ppq == 0.0 && lastReported.ppq == 0.0;
    if (!restsAtZero) zeroSince = reported.samples;
    if (reported.ppq != 0.0)
        countsBeats = true;
    else if (std::abs(beatsAt(reported.samples - zeroSince)) > coarsestTick)
        countsBeats = false;
    if (!countsBeats) reported.ppq = beatsAt(reported.samples);
    return reported;
}

TransportInfo TransportFollower::beginBlock(const std::optional<TransportInfo>& host, bool followsHost, float offset,
                                            bool hasPaused) noexcept {
    const bool countedBeats = countsBeats;
    const TransportInfo reported = withBeats(host.value_or(TransportInfo{}));
    compare(reported, host.has_value(), hasPaused);
    followPace(reported, countsBeats == countedBeats);
    lastReported = reported;

    const bool runsFree = isResting || (!reported.isPlaying && (!host || !followsHost));
    if (!runsFree) {
        position = reported;
        position.bpm = pace.bpm();
    } else {  // goes on from where it was; `endBlock` moves it
        position.bpm = reported.bpm;
        position.numerator = reported.numerator;
        position.denominator = reported.denominator;
        position.isPlaying = true;
        position.isLooping = false;
    }
    position.isFree = runsFree;
    return withOffset(offset);
}

/// What has happened in the song since the last block.
void TransportFollower::compare(const TransportInfo& reported, bool hasHost, bool hasPaused) noexcept {
    const auto hasMoved = [](const TransportInfo& from, const TransportInfo& to) {
        return to.samples != from.samples || to.seconds != from.seconds || to.ppq != from.ppq;
    };
    // During a count-in or while filling their buffers, hosts report that they play, but their position doesn't move.
    // Others cut a block into pieces and report its start for each one. The song goes on meanwhile, unless it has come
    // to the end of a loop: one that is shorter than a block begins every block at the same place.
    const bool hasLooped = reported.isLooping && position.ppq > reported.loopEndPpq - roundingBeats &&
                           reported.ppq < position.ppq - roundingBeats;
    const bool wasResting = std::exchange(isResting, hasHost && reported.isPlaying && lastReported.isPlaying &&
                                                         !hasLooped && !hasMoved(lastReported, reported));
    const bool movedBack =
        hasHost && (reported.samples < lastReported.samples || reported.seconds < lastReported.seconds ||
                    reported.ppq < lastReported.ppq);                             // some report nothing but beats
    const bool isNextBlock = std::abs(reported.samples - position.samples) <= 1;  // some hosts round
    // In a tempo ramp the next block, too, begins at another beat than expected.
    const bool isElsewhere = reported.isPlaying && !isResting && (wasResting || !isNextBlock) &&
                             std::abs(reported.ppq - position.ppq) > roundingBeats;
    // Some hosts send no blocks while they are stopped, and so never report that they were.
    started = reported.isPlaying && (!lastReported.isPlaying || (hasPaused && !isNextBlock));
    countedIn = reported.isPlaying && lastReported.isPlaying && lastReported.ppq < 0.0 && reported.ppq >= 0.0;
    jumped = reported.bpm != lastReported.bpm || movedBack || hasLooped || isElsewhere || started;
}

/// A host that follows another clock goes through the song faster or slower than it plays sound.
void TransportFollower::followPace(const TransportInfo& reported, bool countsAsBefore) noexcept {
    TransportInfo timed = isResting ? position : reported;
    timed.bpm = reported.bpm;
    timed.samples = played;
    if (reported.isPlaying && !jumped && !isResting && countsAsBefore)
        jumped = pace.follow(timed, sampleRate);
    else
        pace.begin(timed);
}

TransportInfo TransportFollower::withOffset(float offset) noexcept {
    const int step = quantize_01(offset, offsetSteps);
    jumped |= std::exchange(lastStep, step) != step;
    TransportInfo shifted = position;
    // An earlier position becomes a later one in the same bar: code that counts bars can't handle negative positions.
    if (step < noOffset) shift(shifted, (noOffset - step) * 0.25, sampleRate);
    if (step > noOffset) shift(shifted, 4.0 * shifted.numerator - (step - noOffset) * 0.25, sampleRate);
    return shifted;
}

void TransportFollower::endBlock(int samples) noexcept {
    played += samples;
    if (position.isPlaying) position = advanced(position, samples, sampleRate);
}

}  // namespace tovex
