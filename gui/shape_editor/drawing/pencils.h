// Four pencils that draw column by column on the grid: ramps, steps, and small envelopes.
#pragma once

#include "gui/shape_editor/drawing/curve_tool.h"
#include "gui/shape_editor/drawing/step_stamp.h"

namespace tovex {

class Pencils : public CurveTool {
public:
    explicit Pencils(CurveSheet& shared) : sheet(shared) {}

    void press(const CurvePointer& at) override;
    void drag(const CurvePointer& to) override;
    void release(const CurvePointer& at) override;
    void doubleClick(const CurvePointer& at) override;  // gives the envelopes straight sides again
    void hover(const CurvePointer& at, CurveHover& found) const override;

    /// Draws every column on the way from the last place to this one.
    void PENCIL_Draw(const CurvePointer& to);
    /// One envelope of the decay or the attack pencil.
    void stampStep(int column, float level, bool isAttack);
    CurveRange columnAt(float x) const noexcept;
    float levelAt(float v) const noexcept;  // on the grid while it snaps
    bool isDrawing() const noexcept { return pencilDrawing; }
    bool isEnvelope() const noexcept {
        return sheet.editMode == PencilMode::decay || sheet.editMode == PencilMode::attack;
    }

    SHAPE_DRAW_Data stamp;
    float pencilCurveA = 0.5f, pencilCurveB = 0.5f;  // the handle of the envelopes' sides

private:
    void drawColumn(int column, float mouseX, float level);
    void joinEqualSteps(const CurveRange& drawn);

    CurveSheet& sheet;
    bool pencilDrawing = false, bendsHandle = false, hasDrawn = false;
    CurvePointer last, pressedAt;
};

}  // namespace tovex
