// All drawing tools behind one interface, which passes everything that the mouse does to the chosen tool.
#pragma once

#include "gui/shape_editor/drawing/block_editor.h"
#include "gui/shape_editor/drawing/curve_functions.h"
#include "gui/shape_editor/drawing/pencils.h"
#include "gui/shape_editor/drawing/point_editor.h"

#include <optional>

namespace tovex {

/// Title, line feed, hint. Empty for a zone that doesn't exist.
juce::String helpOfZone(int zone);

class CurveTools {
public:
    CurveSheet sheet;
    PointEditor points{ sheet };
    BlockEditor blocks{ sheet, points };
    Pencils pencils{ sheet };
    ShapeFunctions functions{ sheet, pencils };

    void load(const KELO_SHAPE_Store& shape);  // replaces the present one; the history stays
    void forgetBlock() noexcept { sheet.block = leftBlock = {}; }

    CurveHover hover(const CurvePointer& at);
    int helpWhileDragging() const noexcept { return pressed ? tool->helpWhileDragging() : HelpZone::none; }

    // --- One gesture of the chosen tool
    void press(const CurvePointer& at);
    void drag(const CurvePointer& to);
    void release(const CurvePointer& at);
    void doubleClick(const CurvePointer& at);
    /// For a press that ends without a release, since the window has closed or another one has taken the mouse: as if
    /// released at its last place.
    void endGesture();
    bool isInGesture() const noexcept { return pressed; }

    /// Chooses a PencilMode. During a gesture this waits for its end. `selectsAll`: without selected points the block
    /// editor takes the whole cycle.
    void setMode(int mode, bool selectsAll = false);
    void apply(ShapeFunction function, const ShapeFunctions::Context& context);
    void undo();
    void redo();

    /// What COPY and PASTE work on: the block if there is one, otherwise the whole cycle.
    CurveRange copyRange() const noexcept;
    KELO_SHAPE_Store copy();
    void paste(const KELO_SHAPE_Store& shape);
    void replace(const KELO_SHAPE_Store& shape);  // from outside, but as an edit that can be undone

private:
    void takeMode(int mode, bool selectsAll);
    CurveTool& toolOf(int mode) noexcept;

    struct Choice {
        int mode;
        bool selectsAll;
    };
    CurveTool* tool = &points;
    std::optional<Choice> chosen;  // during a gesture
    CurveRange leftBlock;          // restored with the block editor, unless something has been drawn since
    CurvePointer last;
    bool pressed = false;
};

}  // namespace tovex
