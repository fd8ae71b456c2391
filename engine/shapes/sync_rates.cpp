/*
 * Turns a Rate position into a period in seconds, and a period into a position. Bar sync reads a
 * table of bar multiples, note sync uses eight periods of a note, and the remaining types follow
 * the fourth power of the position. The way back searches the table or the notes, or takes a
 * fourth root.
 */
#include "engine/shapes/sync_rates.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr double shortestSeconds = 0.001, secondsRange = 7.999;  // of a free period
constexpr double lowestHz = 0.125, hzRange = 999.875;
constexpr int noteCount = 128;
constexpr double periodsOfNote = 8.0;  // a cycle spans eight periods of its note

double noteSeconds(int note) noexcept {
    return periodsOfNote / (440.0 * std::exp2((note - 69) / 12.0));
}

// The loop stops before the last entry, 1/16. On a tie the earlier, longer entry stays: 0.875 bars
// gives 1, not 0.75.
int nearestBarMultiple(double bars) noexcept {
    int nearest = 0;
    for (int i = 1; i + 1 < static_cast<int>(mult_values.size()); ++i)
        if (std::abs(mult_values[i] - bars) < std::abs(mult_values[nearest] - bars)) nearest = i;
    return nearest;
}

// Periods shrink as notes rise, so the two neighbours enclose the wanted one. 0.0177 s lies
// between notes 69 (0.01818) and 70 (0.01716) and gives 69. Zero, negative and NaN give the
// shortest period.
int nearestNote(double seconds) noexcept {
    if (!(seconds > 0.0)) return noteCount - 1;
    const double exactNote = 69.0 + 12.0 * std::log2(periodsOfNote / (440.0 * seconds));
    // Stops at 126 so that below + 1 is still a note.
    const int below = static_cast<int>(std::clamp(std::floor(exactNote), 0.0, noteCount - 2.0));
    return noteSeconds(below) - seconds <= seconds - noteSeconds(below + 1) ? below : below + 1;
}

}  // namespace

double periodOfRate(float rate, int sync, double barSeconds) noexcept {
    const double square = static_cast<double>(rate) * rate, travel = square * square;  // fine steps for short periods
    switch (sync) {
        case SgSync::bar:
            return mult_values[quantize_01(rate, rateSteps)] * barSeconds;
        case SgSync::midiShot:
            // Runs from 8 s at rate 0 down to 1 ms at 1, while the free period below grows from 1
            // ms to 8 s.
            return 1.0 / (travel * hzRange + lowestHz);
        case SgSync::note:
            return noteSeconds(quantize_01(rate, noteCount));
        default:
            return travel * secondsRange + shortestSeconds;
    }
}

float rateOfPeriod(double seconds, int sync, double barSeconds) noexcept {
    switch (sync) {
        case SgSync::bar:
        case SgSync::midiShot:
            return static_cast<float>(nearestBarMultiple(seconds / barSeconds)) / static_cast<float>(rateSteps - 1);
        case SgSync::note:
            return static_cast<float>(nearestNote(seconds)) / 127.0f;
        default:
            // The clamp keeps the roots off negative numbers; periods under 1 ms give 0.
            return static_cast<float>(std::sqrt(std::sqrt(clamp01((seconds - shortestSeconds) / secondsRange))));
    }
}

}  // namespace tovex
