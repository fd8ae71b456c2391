// Sizes of the window and of what lies in it, in logical pixels, before the host's scale.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

/// Width to height of a window whose face has this width to height. The preset strip lies above the face.
double windowRatio(double faceRatio) noexcept;

inline constexpr int smallestWindowHeight = 200;

/// `height` is the one with which the user last closed the window, 0 if there is none. One that is too small for any
/// window of ours counts as none, and one that is too large for the screen is reduced.
juce::Point<int> firstWindowSize(double ratio, int screenWidth, int height) noexcept;

struct WindowAreas {
    juce::Rectangle<int> strip, face;
};
/// Hosts may give the window any size: strip and face share the largest scale that fits, and lie in the middle.
WindowAreas layOutWindow(int width, int height, double faceRatio) noexcept;

}  // namespace tovex
