// The curve that is being drawn, and what all drawing tools share: grid, selection, history. It knows no window, so
// that the tools can be tested without one.
#pragma once

#include "engine/shapes/editable_shape.h"
#include "engine/shapes/same_curve.h"
#include "engine/shapes/sg.h"

#include <algorithm>
#include <vector>

namespace tovex {

/// Which part of the cycle is shown, and how large.
struct CurveScale {
    float areaWidth = 1.0f, areaHeight = 1.0f;  // of the drawing, pixels
    float viewStart = 0.0f, viewEnd = 1.0f;

    float viewWidth() const noexcept { return viewEnd - viewStart; }
    float pixel() const noexcept { return viewWidth() / areaWidth; }  // its width, in cycles
    int shapeWidth() const noexcept {
        return static_cast<int>(areaWidth / viewWidth() + 0.5f);
    }  // of the whole cycle, in pixels
    ShapeView hitView(bool pointsOnly) const noexcept {
        return { shapeWidth(), static_cast<int>(areaHeight + 0.5f), 1.0f / viewWidth(), pointsOnly };
    }
};

/// The mouse over the curve.
struct CurvePointer {
    float x = 0.0f, v = 0.0f;              // 0..1 over the cycle, and from the top edge to the bottom one
    float pixelsX = 0.0f, pixelsY = 0.0f;  // moved since the press
    bool shift = false;
    bool isSecondClick = false;  // of a double-click
    double timeMs = 0.0;

    float level() const noexcept { return 1.0f - v; }
};

/// Places that an edge can snap to.
class SnapLines {
public:
    void add(float x) { lines.push_back(x); }
    /// The lines of a grid that runs through `through`; only those inside 0..1.
    void addGrid(int steps, float through = 0.0f);
    float nearest(float x) const noexcept;  // x itself without any line
    int count() const;                      // of different ones

private:
    std::vector<float> lines;
};

struct CurveSheet {
    KELO_SHAPE editedShape;
    int place = 0;                                                               // of the edited shape, in its list
    std::shared_ptr<StrokeHistory> strokes = std::make_shared<StrokeHistory>();  // on all shapes of the list
    int editMode = PencilMode::point;
    int gridX = 16, gridY = 16;  // 1..64
    bool snapOn = false;
    CurveRange block;  // of the block editor
    CurveScale scale;
    fast_Bezier curves;

    /// Points that lie on each other become one, as they are seen: dragging one of them would tear the curve. Many
    /// factory curves have such points.
    void load(KELO_SHAPE shape);
    /// The edited shape as the engine and the history keep it: exactly the loaded one while nothing has been drawn on
    /// it. Every edit repeats the points that were repeated before it: neighbouring shapes morph point by point.
    KELO_SHAPE stored() const;

    bool blockMode() const noexcept { return editMode == PencilMode::block; }

    // --- Edits. An edit begins with the press or the function and ends with its result. If the curve has changed by
    // then, it becomes one step of the history.
    void beginEdit();
    void endEdit();
    bool isEditing() const noexcept { return editing; }
    const KELO_SHAPE& beforeEdit() const noexcept { return before; }

    // What has happened since the last look. The code that acts on it clears it.
    bool shapeChanged = false;     // tools set it with every change, also in the middle of an edit
    bool undoPointStored = false;  // the history has a new step
    bool wasRefused = false;       // the edit would have made too many segments, or there was nothing to undo

    /// Also ends the current edit. The next stroke must be one on the edited shape.
    void undo();
    void redo();

    void selectRange(const CurveRange& range, bool withHandles);
    void selectBlock();                                // the points inside the block, and no others
    void highlight(const CurveRange& range) noexcept;  // lights up the points that have just changed
    SnapLines selectLines() const;                     // for the ends of a selection

private:
    void step(bool isForward);
    bool isSameOutsideBlock(const KELO_SHAPE& other);

    KELO_SHAPE before, storedBefore;  // the last edit: as it was shown, and as it was stored
    CurveRange blockBefore;
    bool editing = false;
};

/// The curve between two places, stretched to 0..1. Empty if there is none.
KELO_SHAPE cutOut(KELO_SHAPE shape, CurveRange range, fast_Bezier* curves);
/// As a sheet needs it: in one piece, and never without a segment.
KELO_SHAPE drawableFrom(const KELO_SHAPE_Store& stored);

}  // namespace tovex
