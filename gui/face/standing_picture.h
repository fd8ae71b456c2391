// One opaque picture of all that stands. What changes is drawn anew from the ground up inside its own rectangle, so
// that the picture is at any moment the same as one drawn from nothing.
#pragma once

#include "gui/face/painting.h"

namespace tovex::face {

class StandingPicture {
public:
    /// `size` in logical pixels, `density` as the display has them. Another size or density makes all anew.
    void setSize(juce::Point<int> size, float density);
    /// Takes the model's changes and returns where the picture has changed, in its own pixels.
    std::vector<juce::Rectangle<int>> refresh(Model& model, const Look& look);

    juce::Image image() const { return picture.getClippedImage(bounds); }
    bool isValid() const noexcept { return !bounds.isEmpty(); }
    Point size() const noexcept { return pixels; }
    float density() const noexcept { return scale; }

private:
    void joinTouching(std::vector<juce::Rectangle<int>>& areas) const;

    juce::Image ground,
        picture;  // with room beyond the bounds: a window that is being resized asks for memory now and then
    juce::Rectangle<int> bounds;
    Point pixels;
    float scale = 0.0f;
    std::vector<juce::Rectangle<int>> covered;  // by each element, as last drawn
    bool isNew = true;
};

}  // namespace tovex::face
