// One opaque picture of everything that doesn't move by itself. What changes is redrawn from the ground up inside its
// own rectangle, so that the picture always equals one that is drawn from scratch.
#pragma once

#include "gui/face/painting.h"

namespace tovex::face {

class StandingPicture {
public:
    /// `size` in logical pixels, `density` as the display has them. A new size or density redraws everything.
    void setSize(juce::Point<int> size, float density);
    /// Takes the model's changes and returns where the picture has changed, in its own pixels.
    std::vector<juce::Rectangle<int>> refresh(Model& model, const Look& look);

    juce::Image image() const { return picture.getClippedImage(bounds); }
    bool isValid() const noexcept { return !bounds.isEmpty(); }
    Point size() const noexcept { return pixels; }
    float density() const noexcept { return scale; }

private:
    void joinTouching(std::vector<juce::Rectangle<int>>& areas) const;

    // Larger than the bounds, so that a window that is being resized takes new memory only now and then.
    juce::Image ground, picture;
    juce::Rectangle<int> bounds;
    Point pixels;
    float scale = 0.0f;
    std::vector<juce::Rectangle<int>> covered;  // by each element, as last drawn
    bool isNew = true;
};

}  // namespace tovex::face
