// What every drawing tool does with the mouse.
#pragma once

#include "gui/shape_editor/drawing/curve_sheet.h"

namespace tovex {

/// What the help box explains; its texts are in curve_tools.cpp.
struct HelpZone {
    enum : int {
        none = -1,
        dragPoints,
        dragSelection,
        gridSnap,
        draw,
        addPoint,
        selectPoints,
        dragHandle,
        selectBlock,
        globalMove,
        selectAxis,
        vertical,
        horizontal,
        moveBlock,
        copyBlock,
        selectLeft,  // six edges, in the order of BlockZone
        setStart = 20,
        createGrid,
        recallGrid,
        wheelZoom,
    };
};

/// What a press would do in the block editor, by the place of the mouse.
enum class BlockZone {
    select,  // drags out a new block
    move,
    copy,
    middle,  // selects too
    selectLeft,
    repeatLeft,
    expandLeft,
    selectRight,
    repeatRight,
    expandRight,
    startMarker,
    outside,         // selects too
    selectedPoints,  // pulls them
};

/// What the mouse would do where it is.
struct CurveHover {
    enum class Cursor { arrow, cross, pencil, text, hand, grip, leftRight };
    Cursor cursor = Cursor::arrow;
    int helpZone = HelpZone::none;
    bool isOnSelected = false;  // a selected point, which moves the others with it
    ShapeHit hit;
    BlockZone zone = BlockZone::outside;  // of the block editor
    CurveRange column;                    // that a pencil would draw
    ShapePoint readout;                   // the point, or the place where a block would begin
};

/// One gesture is a press, drags and a release. A double-click arrives between its second press and that release.
class CurveTool {
public:
    virtual ~CurveTool() = default;
    virtual void press(const CurvePointer& at) = 0;
    virtual void drag(const CurvePointer& to) = 0;
    virtual void release(const CurvePointer& at) = 0;
    virtual void doubleClick(const CurvePointer& at) = 0;
    /// `found` already holds what lies under the mouse; adds what the tool would do there.
    virtual void hover(const CurvePointer& at, CurveHover& found) const = 0;
    virtual int helpWhileDragging() const noexcept { return HelpZone::none; }  // none = as before the press
};

}  // namespace tovex
