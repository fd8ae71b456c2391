// Notes, scales and frequencies of the pitched effects.
#pragma once

#include <algorithm>
#include <cmath>

namespace tovex {

/// Choices of a "Scale" control: off, 36 scales and chords, then every semitone.
inline constexpr int scaleChoices = 38;

/// Moves a pitch offset to the nearest degree of the scale. Between two equally near ones the lower wins, except that
/// the chromatic scale rounds halves up. Any other choice leaves the offset as it is.
double snapToScale(double semitones, int scale) noexcept;

/// Equal temperament with note 69 at 440 Hz; held at the ends of MIDI's range. NaN gives note 0.
inline double noteFrequencyHz(double note) noexcept {
    const double playable = note > 0.0 ? std::min(note, 127.0) : 0.0;
    return 440.0 * std::exp2((playable - 69.0) / 12.0);
}

}  // namespace tovex
