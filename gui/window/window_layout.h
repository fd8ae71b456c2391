// Sizes of the window and of what stands in it. All of them are logical pixels; the host's scale does the rest.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

/// Width to height of a window whose face has this width to height: above the face stands the strip of presets.
double windowRatio(double faceRatio) noexcept;

inline constexpr int smallestWindowHeight = 200;

/// `height` is the one that the user left the window with, 0 if there is none. Less than any window of ours counts as
/// none, and a larger one than the screen allows becomes smaller.
juce::Point<int> firstWindowSize(double ratio, int screenWidth, int height) noexcept;

struct WindowAreas {
    juce::Rectangle<int> strip, face;
};
/// Hosts may give the window any size: strip and face keep one scale, the largest that fits, in the middle of it.
WindowAreas layOutWindow(int width, int height, double faceRatio) noexcept;

}  // namespace tovex
