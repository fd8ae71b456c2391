// Works on a stretch of the cycle, the block: drag one out, then move it, copy it, repeat it to either side, stretch
// it, pull the points inside it together, or turn the whole cycle with the start marker above the curve.
#pragma once

#include "gui/shape_editor/drawing/point_editor.h"

#include <array>
#include <optional>

namespace tovex {

/// A repetition that has just been added or removed, and fades.
struct RepeatGhost {
    CurveRange range;
    float alpha = 0.0f;
};

class BlockEditor : public CurveTool {
public:
    BlockEditor(CurveSheet& shared, PointEditor& pointEditor) : sheet(shared), points(pointEditor) {}

    BlockZone zoneAt(const CurvePointer& at) const noexcept;  // as if there were no points
    void press(const CurvePointer& at) override;
    void drag(const CurvePointer& to) override;
    void release(const CurvePointer& at) override;
    void doubleClick(const CurvePointer& at) override;
    void hover(const CurvePointer& at, CurveHover& found) const override;
    int helpWhileDragging() const noexcept override;

    /// The cycle starts at x = 0 again. If the curve moves too, everything still sounds at the same time.
    void resetStart(bool withCurve);

    /// The zone of the current gesture, once the mouse has moved.
    std::optional<BlockZone> gesture() const noexcept;
    enum class Axis { undecided, horizontal, vertical };
    std::optional<Axis> pulledAxis() const noexcept;   // while points of the block are pulled
    float tilt() const noexcept { return shownTilt; }  // of a vertical pull
    /// The length of a gesture in steps of the grid: the width of a selection, or how far a block has moved.
    float wayInSteps() const noexcept;

    CurveRange lastBlock;  // the one that has just been deselected
    std::array<RepeatGhost, 48> repeatGhosts;

private:
    void moveBlock(const CurvePointer& to);
    void expandBlock(const CurvePointer& to);
    void repeatBlock(const CurvePointer& to);
    void dragSelection(const CurvePointer& to);
    void moveStart(const CurvePointer& to);
    void pullPoints(const CurvePointer& to);
    bool take(KELO_SHAPE&& shape, const CurveRange& block);  // false when it has too many segments
    void leaveGhost(float edge);
    BlockZone zoneWithPoints(const CurvePointer& at, bool isOnSelected) const noexcept;
    float snapped(float x, const CurvePointer& to) const noexcept { return to.shift ? x : lines.nearest(x); }
    SnapLines blockLines() const;

    CurveSheet& sheet;
    PointEditor& points;
    std::optional<BlockZone> zone;  // while the button is down
    bool pullsPoints = false, hasMoved = false;
    CurvePointer pressedAt;
    CurveRange pressedBlock;
    KELO_SHAPE content;  // of the block, stretched to 0..1
    SnapLines lines;     // that the gesture snaps to
    float startAtPress = 0.0f, lastEdge = 0.0f, shownTilt = 0.0f;
    Axis axis = Axis::undecided;
    std::size_t nextGhost = 0;
};

}  // namespace tovex
