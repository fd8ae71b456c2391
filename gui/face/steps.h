// What a movement of the mouse does to a value: drags, wheel, double-clicks, the bar at the edge of a curve.
#pragma once

#include "gui/face/geometry.h"

#include <optional>

namespace tovex::face {

/// How many positions the control has; 0 = any value. `hostSteps` is KELO_HOST_PARAM::HP_STEPS.
int stepsOf(const FFX_ElementLook& element, int hostSteps) noexcept;
float snapped(float value, int steps) noexcept;

/// A knob dragged up and down.
struct KnobDrag {
    float anchor = 0.0f;  // value from which the distance counts
    int steps = 0;
    bool isFine = false;

    /// `down` is the distance from the press in pixels. Beyond an end the anchor moves along, so that turning back acts
    /// at once.
    float valueAt(int down) noexcept;
};

/// One notch of the wheel, or what a trackpad sends instead.
struct WheelTurn {
    float deltaY = 0.0f;
    bool isReversed = false, isSmooth = false, isFine = false;
};
/// `rest` keeps what a trackpad has sent since the last step.
float wheelMove(float value, int steps, const WheelTurn& turn, float& rest) noexcept;

/// A double-click at the side of a knob moves it by a musical unit, one in the middle resets it. Empty = no change.
struct StepContext {
    Zone zone = Zone::middle;
    int shapes = 0;       // of the curve that the knob melts, 0 without
    float chance = 0.0f;  // 0..1, for knobs that jump anywhere
};
std::optional<float> doubleClicked(const FFX_Element& knob, const StepContext& context) noexcept;
/// Whether the arrow at this side is shown: a double-click would step there.
bool canStep(const FFX_Element& knob, const StepContext& context) noexcept;

/// The window's bar, dragged by its middle: sideways resizes the window, up and down moves it. `across` and `down` are
/// fractions of the curve's place.
Span barDragged(Span start, float across, float down) noexcept;
Span upperEndDragged(Span start, float down) noexcept;
Span lowerEndDragged(Span start, float down) noexcept;

}  // namespace tovex::face
