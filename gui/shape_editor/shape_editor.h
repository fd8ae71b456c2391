// The panel that opens over the face to edit the curves of one generator.
#pragma once

#include "engine/shapes/sg_processor.h"
#include "gui/shape_editor/curve_view.h"
#include "gui/shape_editor/grid_screen.h"
#include "gui/shape_editor/shape_browser.h"
#include "gui/shape_editor/tool_panel.h"

namespace tovex {

class KELO_SG_EDITOR_COMMON : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_COMMON(EditorContext& context);

    // --- From the engine. The generator is the main panel's copy; it stands until the next one has been handed over.
    void update_SG_Current(SG* generator);
    void shapeChanged(int index);  // of the copy, which has the change already
    void showMorph(std::unique_ptr<KELO_SHAPE_Store> shape);
    void endMorph();
    void reset_SG_SHAPE_SELECT();  // the morph position has changed
    void forgetHistory();
    void flash(juce::Colour colour);
    void armZoom(float from, float to, bool byWheel);  // shows this part of the cycle, 0..1
    void showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE& record);
    void setUndoStored(bool on);  // the engine keeps a copy of all shapes as they were

    /// While it holds, the main panel keeps copies and shapes back.
    bool isInGesture() const noexcept { return false; }
    void setFade(float level);  // 0 clear .. 1 black

    // Null until they exist.
    std::unique_ptr<KELO_SG_EDITOR_WAVLOOM_SCREEN> WLM_SCREEN;
    std::unique_ptr<KELO_SG_EDITOR_CURVE_GL> CURVE_GL;
    std::unique_ptr<KELO_SG_EDITOR_PROPS> PROPS;
    std::unique_ptr<KELO_SG_EDITOR_LOAD> LOAD;

private:
    EditorContext& context;
};

}  // namespace tovex
