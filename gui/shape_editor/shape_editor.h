// The panel that opens over the face to edit the curves of one generator: the curve at the left, its tools at the
// right, or the shape browser over both.
//
// What is drawn changes the copy of the generator at once, and then the engine's. Strokes are numbered, and the
// engine's reports contain the number of their last one, so that no older copy brings back an old curve.
#pragma once

#include "engine/shapes/sg_processor.h"
#include "gui/shape_editor/drawing/curve_view.h"
#include "gui/shape_editor/grid/grid_screen.h"
#include "gui/shape_editor/library/shape_browser.h"
#include "gui/shape_editor/tool_panel.h"

#include <limits>

namespace tovex {

class KELO_SG_EDITOR_COMMON : public juce::Component, public POST_COMMAND, private juce::Timer {
public:
    explicit KELO_SG_EDITOR_COMMON(EditorContext& context);
    ~KELO_SG_EDITOR_COMMON() override;  // ends a gesture like a release, and sends what hasn't been sent

    // --- From the engine. The generator is the main panel's copy, which must exist until it is replaced.
    static constexpr int newest = std::numeric_limits<int>::max(), same = -1;
    /// `lastStroke` is the number of the last stroke that the copy contains; newer ones are added to it. Not so after a
    /// load or a change of the list, which `loads` and `lists` count: those strokes belong to curves that no longer
    /// exist. `settings` counts the changes of settings that the copy contains: see RequestGenerator.
    void update_SG_Current(SG* generator, int lastStroke = newest, int loads = same, int lists = same,
                           int settings = same);
    void shapeChanged(int index);  // of the copy, which already has the change
    /// The player has drawn on that shape after the stroke, so an older state of it is useless.
    bool hasNewerStroke(int index, int lastStroke) const noexcept;
    void showMorph(std::unique_ptr<KELO_SHAPE_Store> shape);
    void endMorph();
    void reset_SG_SHAPE_SELECT();  // the morph position has changed
    void flash(ViewFlash kind);
    void armZoom(float from, float to, bool byWheel);  // shows this part of the cycle, 0..1
    void showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE& record);
    void setLists(bool earlier, bool later);  // whether the engine can restore others

    /// While this is true, the main panel holds copies and shapes back.
    bool isInGesture() const noexcept;
    void setFade(float level);  // 0 clear .. 1 black
    void sendEdit();            // sends at once what hasn't been sent yet

    // --- For the panels inside. They send this window command messages, see EditorCommand, and post commands
    // for the engine to their own queue, which leads here.
    SG* SG_Current = nullptr;      // null until the first copy has arrived
    bool is_showing_load = false;  // the shape browser is open

    std::unique_ptr<KELO_SG_EDITOR_WAVLOOM_SCREEN> WLM_SCREEN;
    std::unique_ptr<KELO_SG_EDITOR_CURVE_GL> CURVE_GL;
    std::unique_ptr<KELO_SG_EDITOR_PROPS> PROPS;
    std::unique_ptr<KELO_SG_EDITOR_LOAD> LOAD;

    void handleCommandMessage(int command) override;
    void resized() override;
    void paint(juce::Graphics& g) override;
    void mouseDown(const juce::MouseEvent&) override;
    void visibilityChanged() override;  // hidden in the middle of a drag

private:
    void frame(float seconds);
    void readKeys();
    void timerCallback() override;  // sends an edit that had to wait

    const KELO_SHAPE_Store* editedStore() const noexcept;
    /// The grid editor is then shown instead of the curve.
    bool isGridShape() const noexcept { return SG_Current != nullptr && SG_Current->gridShape() != nullptr; }
    bool takeStrokes(SG& generator);
    void selectShape(int index);
    void loadEditedShape(bool asEdit);
    void openMixedShape();
    void takeEdit();  // after every change of the curve
    void setSpeed(int shape, float speed);
    void finishStroke();
    void finishEdit();  // ends the gesture and sends its result

    void setMode(int command);
    void apply(ShapeFunction function);
    void undo();
    void redo();
    bool stepThroughStrokes(bool isForward);
    void askToUndoAll();
    void copy();
    void paste();
    void save(bool allShapes);
    void chopAllOnGrid();
    void openBrowser();
    void closeBrowser();
    void startGridEditor(bool recalls);
    void tellToolPanel(int command);

    EditorContext& context;
    FrameTicks ticks;
    int editedIndex = 0;
    unsigned shownShape = 0;  // raised whenever another one is edited, so that late answers are recognised
    int strokes = 0, loadCount = 0, listCount = 0;
    std::array<int, SG::maxShapes> lastStrokeOf{};
    bool isUnsent = false;
    double sentMs = 0.0;
    bool hasEarlierList = false, hasLaterList = false;
    bool isOpening = true, wasKnobHeld = false;
    bool hadKeyboard = false, hasLostKeys = false;  // held keys count again once all have been released
    float split_ratio = 0.75f;
};

}  // namespace tovex
