#include "engine/effects/scales.h"

#include <cstdint>

namespace tovex {
namespace {

constexpr std::uint16_t degrees(std::initializer_list<int> semitonesFromOne) {
    int mask = 0;
    for (int degree : semitonesFromOne) mask |= 1 << (degree - 1);
    return static_cast<std::uint16_t>(mask);
}

constexpr int chromatic = scaleChoices - 1;
constexpr std::uint16_t scales[chromatic] = {
    0,                                   // "OFF"
    degrees({ 1 }),                      // "Octave"
    degrees({ 1, 8 }),                   // "I-V"
    degrees({ 1, 6 }),                   // "I-IV"
    degrees({ 1, 6, 8 }),                // "I-IV-V"
    degrees({ 1, 6, 8, 10 }),            // "Tetra."
    degrees({ 1, 4, 7, 10 }),            // "Tetra.m"
    degrees({ 1, 6, 8, 10 }),            // "Trit."
    degrees({ 1, 3, 5, 8, 10 }),         // "Pent.1"
    degrees({ 1, 3, 6, 8, 11 }),         // "Pent.2"
    degrees({ 1, 4, 6, 9, 11 }),         // "Pent.3"
    degrees({ 1, 3, 6, 8, 10 }),         // "Pent.4"
    degrees({ 1, 4, 6, 8, 11 }),         // "Pent.5"
    degrees({ 1, 2, 6, 8, 9 }),          // "Miyako"
    degrees({ 1, 2, 6, 7, 10 }),         // "Iwato"
    degrees({ 1, 5, 7, 8, 11 }),         // "Hiraj"
    degrees({ 1, 2, 6, 8, 10 }),         // "Insen"
    degrees({ 1, 3, 5, 7, 9, 11 }),      // "Whole"
    degrees({ 1, 4, 6, 7, 8, 11 }),      // "Blues"
    degrees({ 1, 2, 5, 7, 8, 11 }),      // "Enigma"
    degrees({ 1, 2, 5, 6, 7, 9, 11 }),   // "Persian"
    degrees({ 1, 3, 5, 6, 8, 10, 12 }),  // "Ionian"
    degrees({ 1, 3, 4, 6, 8, 10, 11 }),  // "Dorian"
    degrees({ 1, 2, 4, 6, 8, 9, 11 }),   // "Phryg"
    degrees({ 1, 3, 5, 7, 8, 10, 12 }),  // "Lydian"
    degrees({ 1, 3, 5, 6, 8, 10, 11 }),  // "Mixol"
    degrees({ 1, 3, 4, 6, 8, 9, 11 }),   // "Aeol"
    degrees({ 1, 2, 4, 6, 7, 9, 11 }),   // "Locr"
    degrees({ 1, 3, 4, 6, 8, 9, 12 }),   // "Harm m"
    degrees({ 1, 3, 4, 6, 8, 10, 12 }),  // "Melo m"
    degrees({ 1, 2, 4, 6, 8, 10, 11 }),  // "Phryg 6"
    degrees({ 1, 3, 5, 7, 9, 10, 12 }),  // "Lydi A"
    degrees({ 1, 3, 5, 7, 8, 10, 11 }),  // "Lydi D"
    degrees({ 1, 3, 5, 6, 8, 9, 11 }),   // "Mixo b6"
    degrees({ 1, 3, 4, 6, 7, 9, 11 }),   // "Locr 2"
    degrees({ 1, 2, 4, 5, 7, 9, 11 }),   // "Alt m"
    degrees({ 1, 3, 5, 6, 8, 9, 12 }),   // "Harm M"
};

}  // namespace

double snapToScale(double semitones, int scale) noexcept {
    if (scale == chromatic) return std::floor(semitones + 0.5);
    if (scale <= 0 || scale > chromatic) return semitones;
    const double root = std::floor(semitones / 12.0) * 12.0, offset = semitones - root;
    double nearest = 0.0;  // every scale holds its root
    for (int degree = 1; degree <= 12; ++degree) {
        const bool isInScale = degree == 12 || (scales[scale] >> degree & 1) != 0;
        if (isInScale && std::abs(offset - degree) < std::abs(offset - nearest)) nearest = degree;
    }
    return root + nearest;
}

}  // namespace tovex
