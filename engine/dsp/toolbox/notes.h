// Shared by distant parts of the code: names and frequencies of notes, and the digits of short codes.
#pragma once

#include <array>
#include <cmath>

namespace tovex {

/// From C upwards; raised notes are always sharps.
inline constexpr std::array noteNames{ "C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B" };
/// The octave of MIDI note 0: 440 Hz is A3.
inline constexpr int lowestOctave = -2;

/// Hz, by MIDI note. Counting from note 9, an A, gives exact values for every A.
inline const std::array<double, 128> NOTE_TO_FREQ = [] {
    std::array<double, 128> frequencies{};
    for (std::size_t note = 0; note < frequencies.size(); ++note)
        frequencies[note] = 13.75 * std::pow(2.0, (static_cast<double>(note) - 9.0) / 12.0);
    return frequencies;
}();

/// Digits 0 to 61 of the numbers in the names of grid shapes.
inline constexpr char charset_base62[] = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";

}  // namespace tovex
