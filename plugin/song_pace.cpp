#include "plugin/song_pace.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace tovex {
namespace {

constexpr double ticksPerBeat[] = { 48.0, 96.0, 480.0, 960.0, 1920.0 };  // to which hosts round positions

}  // namespace

void SongPace::begin(const TransportInfo& reported) noexcept {
    *this = {};
    aligned = measured = last = reported;
    pace = reported.bpm;
}

/// How coarsely the host rounds its positions, in beats: the song then seems to move unevenly, and with too little
/// tolerance the tempo would tremble. Numbers on a known grid show it at once, uneven steps after a second or two.
double SongPace::tickOf(const TransportInfo& reported, double secondsSinceLast) noexcept {
    if (secondsSinceLast > 0.0) {
        const double speed = (reported.ppq - last.ppq) / secondsSinceLast, before = std::exchange(lastSpeed, speed);
        if (before != 0.0) unevenness = std::max(0.995 * unevenness, std::abs(speed - before) * secondsSinceLast);
    }
    const auto isOffGrid = [&] {
        const double ticks = reported.ppq * ticksPerBeat[grid];
        return std::abs(ticks - std::round(ticks)) > 1e-6;
    };
    while (grid < std::size(ticksPerBeat) && isOffGrid()) ++grid;
    return std::max(unevenness, grid < std::size(ticksPerBeat) ? 1.0 / ticksPerBeat[grid] : 0.0);
}

bool SongPace::follow(const TransportInfo& reported, double sampleRate) noexcept {
    constexpr double stretchSeconds = 0.1, leastChange = 0.01;
    const auto secondsSince = [&](const TransportInfo& start) {
        return static_cast<double>(reported.samples - start.samples) / sampleRate;
    };
    const double tick = tickOf(reported, secondsSince(last));
    last = reported;
    const double toleranceBeats = std::max(0.002, 1.5 * tick);
    const double off = std::abs(reported.ppq - aligned.ppq - secondsSince(aligned) * pace / 60.0);
    // A song that starts in the middle of a ramp may be far from the reported tempo.
    const bool isFarOff = off > 3.0 * toleranceBeats;
    if (!isFarOff && secondsSince(measured) < std::max(stretchSeconds, 100.0 * tick * 60.0 / reported.bpm))
        return false;
    const double bpm = (reported.ppq - measured.ppq) * 60.0 / secondsSince(measured);
    measured = reported;
    if (bpm < reported.bpm / 16.0 || bpm > 16.0 * reported.bpm) return false;  // the host doesn't count beats
    if (off < toleranceBeats) return false;
    aligned = reported;
    pace = std::abs(bpm - reported.bpm) > leastChange * reported.bpm ? bpm : reported.bpm;
    return true;
}

}  // namespace tovex
