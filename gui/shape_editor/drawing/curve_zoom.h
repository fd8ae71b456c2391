// Which part of the cycle the curve view shows. Zooming has two stages: first a window is chosen, then the view glides
// to it. While it stays there, the wheel scrolls, and a strip below the curve moves and scales the window.
#pragma once

namespace tovex {

class CurveZoom {
public:
    float viewStart = 0.0f, viewEnd = 1.0f;  // what is shown
    bool zoomOn = false;
    float zoomAmount = 0.0f;  // 0 the whole cycle .. 1 the window

    float viewWidth() const noexcept { return viewEnd - viewStart; }
    bool isZoomed() const noexcept { return viewStart != 0.0f || viewEnd != 1.0f; }

    void arm(float from, float to, bool byWheel) noexcept;
    void reset() noexcept;
    /// Back to the whole cycle. True when that closes the editor: since the wheel has opened it, it may also close it.
    bool leave(bool wheelClosesEditor) noexcept;
    void forgetWheel() noexcept { openedByWheel = false; }

    /// One frame of the glide. True when the view has changed.
    bool step(float seconds) noexcept;

    struct Wheel {
        float across = 0.0f, up = 0.0f;  // as the system reports it, but in the direction of the fingers
        int notch = 0;                   // 1 up, -1 down: see WheelNotches
        bool scrolls = false;            // with a key held
        bool isReversed = false;         // by preference
        float x = 0.5f;                  // of the cycle, under the mouse
    };
    enum class Answer { nothing, changed, zoomsOut };
    Answer turn(const Wheel& wheel) noexcept;

    // --- The strip, whose width is the whole cycle
    void grabThumb() noexcept { atPress = { viewStart, viewEnd }; }
    void dragThumb(float way) noexcept;  // fractions of the strip, from the press
    /// For a press anywhere else in the strip: that place stays under the mouse, and dragging up zooms in.
    void grabPlace(float x) noexcept;
    float grabbedPlace() const noexcept { return heldPlace; }
    void dragPlace(float areaFraction, float heightsUp) noexcept;

private:
    void show(float from, float to) noexcept;  // at once

    struct Window {
        float from = 0.0f, to = 1.0f;
    };
    Window window, atPress;
    float heldPlace = 0.0f;
    bool openedByWheel = false;
};

}  // namespace tovex
