#include "gui/window/window_layout.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr double stripShare = 0.034, smallestStripShare = 0.032;  // of the width
constexpr double largestStripShare = 0.04;                        // in a window that is higher than it needs to be

}  // namespace

double windowRatio(double faceRatio) noexcept {
    return 1.0 / (1.0 / faceRatio + stripShare);
}

juce::Point<int> firstWindowSize(double ratio, int screenWidth, int height) noexcept {
    const bool isStored = height >= 30;
    const double widest = screenWidth * (isStored ? 0.777 : 0.55);
    const double wanted = isStored ? std::min(ratio * std::max(height, smallestWindowHeight), widest) : widest;
    return { static_cast<int>(wanted), static_cast<int>(wanted / ratio + 0.0001) };
}

WindowAreas layOutWindow(int width, int height, double faceRatio) noexcept {
    if (width <= 0 || height <= 0) return {};
    // In a window that is too low the strip shrinks with the face, so that both can still be used.
    const double usedWidth = std::min<double>(width, height * windowRatio(faceRatio));
    const int lowest = static_cast<int>(usedWidth * smallestStripShare);
    const int highest = std::max(lowest, static_cast<int>(width * largestStripShare));
    const int strip = std::clamp(height - juce::roundToInt(width / faceRatio), lowest, highest);
    const int room = height - strip;
    // Half a row less than the face wants is no reason for black edges.
    const int faceWidth = std::min(width, static_cast<int>((room + 0.5) * faceRatio));
    const int faceHeight = std::min(room, juce::roundToInt(faceWidth / faceRatio));
    return { { 0, 0, width, strip },
             { (width - faceWidth) / 2, strip + (room - faceHeight) / 2, faceWidth, faceHeight } };
}

}  // namespace tovex
