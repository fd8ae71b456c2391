/*
 * Keeps the visible part of a cycle that runs from 0 to 1. arm() sets a target window and step()
 * opens the view towards it frame by frame, or back to the whole cycle after leave(). show() sets
 * view and window together, so that a later zoom-out starts from what is seen. Drags are measured
 * from the view stored in atPress.
 */
#include "gui/shape_editor/drawing/curve_zoom.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr float narrowest = 0.01f, widest = 0.75f;

/// The start of a window that is moved inside the cycle, keeping its width.
float startInside(float from, float width) noexcept {
    return std::clamp(from, 0.0f, std::max(0.0f, 1.0f - width));
}

}  // namespace

void CurveZoom::show(float from, float to) noexcept {
    const float width = std::clamp(to - from, narrowest, 1.0f);
    viewStart = startInside(from, width);
    viewEnd = std::min(1.0f, viewStart + width);
    window = { viewStart, viewEnd };
}

void CurveZoom::arm(float from, float to, bool byWheel) noexcept {
    const float width = std::clamp(to - from, narrowest, 1.0f), start = startInside(from, width);
    window = { start, std::min(1.0f, start + width) };
    zoomOn = true;
    openedByWheel = byWheel;
}

void CurveZoom::reset() noexcept {
    *this = {};
}

// Forgets that the wheel opened the editor once it has answered yes, so the wish to close is
// reported once.
bool CurveZoom::leave(bool wheelClosesEditor) noexcept {
    zoomOn = false;
    const bool closes = openedByWheel && wheelClosesEditor;
    if (closes) openedByWheel = false;
    return closes;
}

bool CurveZoom::step(float seconds) noexcept {
    constexpr float rise = 7.3f, fall = 3.7f;  // per second
    const float before = zoomAmount;
    zoomAmount = zoomOn ? std::min(1.0f, zoomAmount + rise * seconds) : std::max(0.0f, zoomAmount - fall * seconds);
    if (zoomAmount == before) return false;
    // `way` blends from the whole cycle to the window: halfway to 0.4 .. 0.5 the view is 0.2 ..
    // 0.75.
    const float way = zoomOn ? std::sqrt(zoomAmount) : zoomAmount * zoomAmount;
    viewStart = window.from * way;
    viewEnd = window.to * way + 1.0f - way;
    if (zoomAmount == 0.0f) window = {};
    return true;
}

CurveZoom::Answer CurveZoom::turn(const Wheel& wheel) noexcept {
    constexpr float gain = 0.68f;
    Answer answer = Answer::nothing;
    if (zoomAmount >= 1.0f) {
        // Panning waits for a fully open zoom and scales with the width of the view.
        const float way = gain * viewWidth() * (wheel.scrolls ? wheel.up : -wheel.across);
        if (way != 0.0f) {
            const float width = viewWidth(), from = startInside(viewStart + way, width);
            if (from != viewStart) answer = Answer::changed;
            show(from, from + width);
        }
    }
    // Notches that arrive during the animation are ignored.
    const bool isSettled = zoomAmount == (zoomOn ? 1.0f : 0.0f);
    if (!isSettled || wheel.scrolls || wheel.notch == 0) return answer;
    const bool zoomsIn = (wheel.notch < 0) != wheel.isReversed;
    if (zoomsIn == zoomOn) return answer;
    if (!zoomsIn) return Answer::zoomsOut;
    constexpr float around = 0.05f;
    arm(wheel.x - around, wheel.x + around, openedByWheel);
    return Answer::changed;
}

void CurveZoom::dragThumb(float way) noexcept {
    const float width = atPress.to - atPress.from, from = startInside(atPress.from + way, width);
    show(from, from + width);
}

void CurveZoom::grabPlace(float x) noexcept {
    atPress = { viewStart, viewEnd };
    heldPlace = x;
}

void CurveZoom::dragPlace(float areaFraction, float heightsUp) noexcept {
    constexpr float doublings = 8.0f;  // over the height of the curve
    // An eighth of the height upwards halves the width: 0.4 becomes 0.2.
    const float width = std::clamp((atPress.to - atPress.from) * std::exp2(-heightsUp * doublings), narrowest, widest);
    // Puts the held place under the mouse again: 0.5 at a quarter of a 0.2 wide view starts it at
    // 0.45.
    const float from = startInside(heldPlace - areaFraction * width, width);
    show(from, from + width);
}

}  // namespace tovex
