// The numbers by which the grid editor names its curves. A code means a hive and a cell of its honeycomb. A curve has
// up to three codes, each chosen on a level of its own. The same codes must draw the same curve for ever.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>

namespace tovex::grid {

inline constexpr int hiveCount = 1997659;
inline constexpr int patternCount = 1075;  // cells of a hive; pattern 0 means that none has been chosen yet
inline constexpr int rowCount = 25, columnCount = 43;
inline constexpr std::int64_t codeSpan = std::int64_t{ hiveCount } * patternCount;  // just below 2^31

/// How far the walk has got, and which code is chosen there. At the last level it is the third code again.
enum Level { style, variation, morph, random, levelCount };
constexpr int codeIndex(int level) noexcept {
    return std::clamp<int>(level, style, morph);
}

/// Makes a valid code of any number, even one from a damaged file or typed in by the player.
constexpr int normalised(std::int64_t number) noexcept {
    return static_cast<int>((number < 0 ? -number : number) % codeSpan);
}
constexpr int hiveOf(int code) noexcept {
    return code / patternCount;
}
constexpr int patternOf(int code) noexcept {
    return code % patternCount;
}
constexpr int codeOf(int hive, int pattern) noexcept {
    return hive * patternCount + pattern;
}
/// The code of another hive, without a cell. The last hive is followed by the first.
constexpr int stepHive(int code, int hives) noexcept {
    const std::int64_t hive = (std::int64_t{ hiveOf(code) } + hives) % hiveCount;
    return codeOf(static_cast<int>(hive < 0 ? hive + hiveCount : hive), 0);
}

inline constexpr std::array styleNames{ "DIVERSE",   "STAIR SHAPES", "MEDIUM SMOOTH", "SIMPLE SMOOTH",
                                        "IRREGULAR", "EXPERIMENTAL", "RHYTHMICAL",    "CLASSIC GATED" };
constexpr int styleOf(int code) noexcept {
    return std::min(patternOf(code) / 129, 7);
}

/// Each halving cuts a curve to its first half.
inline constexpr int maxHalvings = 16;
/// Ways to rework the curve of a third code. A request names one of them, counted from 1.
inline constexpr int variantCount = 56;

/// What the last step has changed.
enum Transition {
    none,
    begun,
    styleChosen,
    variationChosen,
    morphChosen,
    backFromRandom,
    backFromMorph,
    backFromVariation,
    hiveUp,
    hiveDown
};

/// Digits a-z, A-Z, 0-9; empty below 0.
inline std::string inBase62(int number) {
    constexpr char digits[] = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    std::string text;
    for (; number >= 0; number = number < 62 ? -1 : number / 62) text.insert(text.begin(), digits[number % 62]);
    return text;
}

}  // namespace tovex::grid

namespace tovex {

/// How a shape was made in the grid editor. Files keep the codes with their level, halvings and variant.
struct GridMarks {
    std::array<int, 3> codes{};  // by level
    int level = grid::style;     // reached so far
    int halvings = 0;
    int variant = 0;  // of the third code, 0 = none
    int unused = 0;   // only kept for files

    // Only while the grid editor works on it.
    bool isWorkedOn = false;
    int tempo = 0;             // beats per minute
    int rateStep = 0;          // of the RATE control, 1..25
    int previewedPattern = 0;  // under the mouse, 0 = none
    int transition = grid::none, transitionPattern = 0;

    /// `level`, of which a file may hold any number.
    int reached() const noexcept { return std::clamp<int>(level, grid::style, grid::random); }
    int codeAt(int anyLevel) const noexcept { return codes[static_cast<std::size_t>(grid::codeIndex(anyLevel))]; }
    int& codeAt(int anyLevel) noexcept { return codes[static_cast<std::size_t>(grid::codeIndex(anyLevel))]; }
    bool operator==(const GridMarks&) const = default;
};

/// What a curve is composed from.
struct GridRequest {
    std::array<int, 3> codes{};
    int level = grid::style;
    int halvings = 0;
    int variant = 0;
    bool operator==(const GridRequest&) const = default;
};

}  // namespace tovex
