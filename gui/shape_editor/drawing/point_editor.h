// Points and handles under the mouse: click the curve to add a point, click a point to erase it, drag one or a whole
// selection. The block editor moves its points with the same class.
#pragma once

#include "gui/shape_editor/drawing/curve_tool.h"

namespace tovex {

/// The area of a drag that began on no point: it selects the points inside.
struct RubberBand {
    float x1 = 0.0f, v1 = 0.0f, x2 = 0.0f, v2 = 0.0f;
};

/// While the mouse moves only a few pixels sideways, a point keeps its place, so that a trembling hand changes only its
/// level. A quick shake from side to side frees it, another one holds it again.
class ShakeDetector {
public:
    void begin(double timeMs) noexcept;
    /// `x` is in pixels. True when the shake has just been completed.
    bool move(float x, double timeMs) noexcept;
    bool isSticky() const noexcept { return sticky; }

private:
    bool sticky = true;
    float lastX = 0.0f, lastStep = 0.0f, reversalX = 0.0f;
    double reversalMs = 0.0, toggledMs = 0.0;
};

class PointEditor : public CurveTool {
public:
    explicit PointEditor(CurveSheet& shared) : sheet(shared) {}

    void press(const CurvePointer& at) override;
    void drag(const CurvePointer& to) override;
    void release(const CurvePointer& at) override;
    void doubleClick(const CurvePointer& at) override;
    void hover(const CurvePointer& at, CurveHover& found) const override;
    int helpWhileDragging() const noexcept override { return dragging ? HelpZone::gridSnap : HelpZone::none; }

    /// Starts moving what `hit` has found: a point, the end or a handle, and what is selected with it.
    void grab(const ShapeHit& hit, const CurvePointer& at);
    bool isDragging() const noexcept { return dragging; }
    const RubberBand* band() const noexcept { return bandVisible ? &rubberBand : nullptr; }
    bool isSticky() const noexcept { return shake.isSticky(); }
    ShapePoint anchor() const noexcept;  // where the point under the mouse is now

private:
    void selectInBand(const CurvePointer& to);

    CurveSheet& sheet;
    ShapeHit pressed;  // what the press has hit
    ShakeDetector shake;
    RubberBand rubberBand;
    std::vector<KELO_SHAPE_SEGMENT> selectedBefore;  // Shift adds to this selection
    bool dragging = false;                           // something follows the mouse
    bool hasMoved = false;                           // further than a trembling hand
    bool bandArmed = false, bandVisible = false;
    bool hasInserted = false;  // the press has created the point that it holds
    bool hasErased = false;    // the last click: a second click at the same place belongs to it
    CurvePointer lastPress;
};

}  // namespace tovex
