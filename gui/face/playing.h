// What is drawn over the standing picture in each frame: what plays, what the pointer finds, and what fades away.
#pragma once

#include "gui/face/painting.h"

namespace tovex::face {

/// The light on a curve: white, bright in the middle, fading with the distance.
class Glow {
public:
    explicit Glow(int side);
    /// Adds the light, with its middle at `middle` of the picture. Each frame adds as many pixels of light as a whole
    /// picture has, so this does no more than it must.
    void shineOn(juce::Image& picture, juce::Point<int> middle, float strength) const;

private:
    juce::Image light;  // the same level in each channel
};

/// What moves on a curve's screen.
struct Playing {
    bool showsLine = false;
    const Glow* glow = nullptr;            // null = no light, and no points
    float hover = 0.0f, gripHover = 0.0f;  // the pointer is on the curve, on its menu
};
/// `screen` is the curve's own place in the standing picture.
void paintPlaying(const Canvas& canvas, const Model& model, int curve, const Playing& playing, juce::Image& screen);

/// Lights up for a moment what a switch has just woken.
void paintWaking(const Canvas& canvas, const FFX_Element& element, float level);

/// Half a ring at the side to which a double-click steps.
struct HalfRing {
    Point centre;
    float side, hole;
    bool isLeft;
};
void paintHalfRing(const Canvas& canvas, const HalfRing& ring, juce::Colour colour, float level);

}  // namespace tovex::face
