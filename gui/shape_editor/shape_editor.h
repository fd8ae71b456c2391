// The panel that opens over the face to edit the curves of one generator: the curve at the left, its tools at the
// right, or the shape browser over both.
//
// What the user does here enters the copy of the generator at once, and the engine as commands. The copy belongs to the
// main panel; panels keep no shapes of their own beside it.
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
    ~KELO_SG_EDITOR_COMMON() override;  // ends a gesture as a release does, and sends what hasn't been sent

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
    bool isInGesture() const noexcept;
    void setFade(float level);  // 0 clear .. 1 black

    // --- For the panels inside. They speak to this window in command messages, see EditorCommand, and post what the
    // engine shall do to their own queue, which leads here.
    SG* SG_Current = nullptr;      // null until the first copy has come
    bool is_showing_load = false;  // the shape browser is open

    // Null until they exist.
    std::unique_ptr<KELO_SG_EDITOR_WAVLOOM_SCREEN> WLM_SCREEN;
    std::unique_ptr<KELO_SG_EDITOR_CURVE_GL> CURVE_GL;
    std::unique_ptr<KELO_SG_EDITOR_PROPS> PROPS;
    std::unique_ptr<KELO_SG_EDITOR_LOAD> LOAD;

    void handleCommandMessage(int command) override;
    void resized() override;
    void paint(juce::Graphics& g) override;

private:
    EditorContext& context;
};

}  // namespace tovex
