// How the face is drawn, piece by piece. Everything is in pixels of the picture that is drawn into: the standing
// picture has the display's resolution, so that lines and letters are as sharp as it can be.
#pragma once

#include "engine/chain/preset_locks.h"
#include "gui/face/model.h"
#include "gui/face/texts.h"
#include "gui/window/look.h"

namespace tovex::face {

struct Canvas {
    juce::Graphics& g;
    Point size;            // of the whole view
    float density = 1.0f;  // pixels for each logical one; lines that must not get too thin are scaled by it
};

/// What the standing picture shows besides the elements.
struct Look {
    bool isContrasted = false;

    int glowing = -1;  // the knob being turned, or the last one
    float glow = 0.0f;

    // The window's bar of the first group.
    float upperEnd = 0.0f, lowerEnd = 0.0f, handle = 0.0f, handleHeld = 0.0f;

    int lock = 0;  // which controls presets leave alone: 1..3 a level, 4 the user's own. Stays while it fades out
    float lockLevel = 0.0f;
    UserLocks userLocks{};
};
inline constexpr int usersLock = 4;

/// Ground, wells, caps, keys, captions and the mark: everything that no control changes.
void paintGround(const Canvas& canvas, const Model& model, bool isContrasted);

/// One layer after the other: curves, lights of buttons, knobs, values, locks. `picture` is what the canvas draws into.
void paintElements(const Canvas& canvas, juce::Image& picture, const Model& model, const Look& look,
                   const ElementSet& which);

/// The area in which paintElements can draw for this one.
Area coveredBy(const Model& model, int index, const Look& look, Point size, float density);

/// Draws the part of an image that lies in `area`, with the image's corner at `corner`. Drawing the whole image through
/// a narrow clip would cost more than everything that is drawn into it.
void drawPart(juce::Graphics& g, const juce::Image& image, juce::Point<int> corner, juce::Rectangle<int> area);

void write(const Canvas& canvas, const Writing& writing, FontRole role, juce::Colour colour, float spacing = 0.0f);

/// What is locked or learnt is covered and framed: a disc around a knob, otherwise the control's place.
struct Cover {
    juce::Colour fill, frame;
    float thickness;
};
void paintCover(const Canvas& canvas, const FFX_Element& element, const Cover& cover);

}  // namespace tovex::face
