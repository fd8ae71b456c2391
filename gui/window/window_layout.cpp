/*
 * Treats strip and face as one shape with a fixed ratio, from which come both the first size of a
 * window and the areas inside the size that a host gives.
 */
#include "gui/window/window_layout.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr double stripShare = 0.034;  // of the width

}  // namespace

double windowRatio(double faceRatio) noexcept {
    // Heights for a width of 1 are added: a face ratio of 2 gives 1 / (0.5 + 0.034), about 1.87.
    return 1.0 / (1.0 / faceRatio + stripShare);
}

juce::Point<int> firstWindowSize(double ratio, int screenWidth, int height) noexcept {
    const bool isStored = height >= 30;
    const double widest = screenWidth * (isStored ? 0.777 : 0.55);
    const double smallest = std::min<double>(ratio * smallestWindowHeight, screenWidth);  // questions need the room
    // Ratio 1.6 on a screen 1920 wide: a stored height of 500 gives 800 x 500, none gives 1056 x
    // 660.
    const double wanted = std::max(isStored ? std::min(ratio * height, widest) : widest, smallest);
    return { static_cast<int>(wanted), static_cast<int>(wanted / ratio + 0.0001) };
}

WindowAreas layOutWindow(int width, int height, double faceRatio) noexcept {
    if (width <= 0 || height <= 0) return {};
    const double ratio = windowRatio(faceRatio);
    // One row more is assumed, since `firstWindowSize` cuts off the height's fraction: the full
    // width then still fits.
    const int usedWidth = std::min(width, static_cast<int>((height + 1) * ratio));
    // A difference of one row is only rounding, and not worth a black edge.
    const int wantedHeight = juce::roundToInt(usedWidth / ratio);
    const int usedHeight = height <= wantedHeight + 1 ? height : wantedHeight;
    const int faceHeight = std::min(usedHeight, juce::roundToInt(usedWidth / faceRatio));
    const juce::Rectangle<int> used((width - usedWidth) / 2, (height - usedHeight) / 2, usedWidth, usedHeight);
    return { used.withTrimmedBottom(faceHeight), used.withTop(used.getBottom() - faceHeight) };
}

}  // namespace tovex
