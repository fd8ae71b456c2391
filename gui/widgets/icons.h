// Small pictures of tools: strokes with round ends in a square of 64, never filled.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

namespace icon {

// clang-format off
inline constexpr char line[] = "M8 46 L24 20 L38 36 L56 12",
    steps[] = "M8 48 L20 48 L20 28 L34 28 L34 38 L46 38 L46 14 L56 14",
    // Its dots are rings, so narrow that their strokes close them.
    points[] = "M10 48 C24 48 20 16 32 16 C44 16 42 40 54 40 M7 48 A3 3 0 1 1 13 48 A3 3 0 1 1 7 48 Z "
               "M29 16 A3 3 0 1 1 35 16 A3 3 0 1 1 29 16 Z M51 40 A3 3 0 1 1 57 40 A3 3 0 1 1 51 40 Z",
    link[] = "M28 20 L20 20 C4 20 4 44 20 44 L28 44 M36 20 L44 20 C60 20 60 44 44 44 L36 44 M22 32 L42 32",
    columns[] = "M12 12 L12 52 M25 12 L25 52 M39 12 L39 52 M52 12 L52 52",
    rows[] = "M12 12 L52 12 M12 25 L52 25 M12 39 L52 39 M12 52 L52 52",
    snap[] = "M16 12 L16 32 C16 56 48 56 48 32 L48 12 M10 22 L22 22 M42 22 L54 22",
    rollLeft[] = "M54 32 L12 32 M26 16 L10 32 L26 48", rollRight[] = "M10 32 L52 32 M38 16 L54 32 L38 48",
    flipDown[] = "M8 32 L56 32 M18 22 L32 8 L46 22 M18 42 L32 56 L46 42",
    flipAcross[] = "M32 8 L32 56 M22 18 L8 32 L22 46 M42 18 L56 32 L42 46",
    doubled[] = "M8 48 L20 16 L32 48 L44 16 L56 48", mirror[] = "M8 48 L27 16 L27 48 Z M37 48 L37 16 L56 48 Z",
    copy[] = "M40 18 L40 10 L10 10 L10 40 L18 40 M24 24 L54 24 L54 54 L24 54 Z",
    paste[] = "M20 14 L12 14 L12 56 L52 56 L52 14 L44 14 M22 8 L42 8 L42 20 L22 20 Z",
    load[] = "M8 52 L8 14 L26 14 L32 22 L56 22 L56 52 Z",
    save[] = "M32 8 L32 38 M18 26 L32 40 L46 26 M10 44 L10 56 L54 56 L54 44",
    normalize[] = "M10 8 L54 8 M10 56 L54 56 M32 18 L32 46 M23 27 L32 18 L41 27 M23 37 L32 46 L41 37",
    smooth[] = "M6 32 C18 -2 22 -2 32 32 C42 66 46 66 58 32",
    undo[] = "M22 10 L8 24 L22 38 M8 24 L40 24 C60 24 60 52 40 52 L24 52",
    redo[] = "M42 10 L56 24 L42 38 M56 24 L24 24 C4 24 4 52 24 52 L40 52",
    magnifier[] = "M8 26 C8 2 44 2 44 26 C44 50 8 50 8 26 Z M40 40 L56 56", plus[] = "M32 12 L32 52 M12 32 L52 32",
    hexagon[] = "M32 6 L54 19 L54 45 L32 58 L10 45 L10 19 Z M32 20 L32 34 L42 40";
// clang-format on

}  // namespace icon

/// `stroke` in units of the icon. In small icons it stays thick enough to be visible.
void drawIcon(juce::Graphics& g, const char* icon, juce::Rectangle<float> box, juce::Colour colour,
              float stroke = 5.0f);

}  // namespace tovex
