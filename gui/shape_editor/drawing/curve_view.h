// Where curves are drawn. Translates the mouse into gestures of the tools, and shows what they do.
#pragma once

#include "engine/shapes/sg_processor.h"
#include "gui/shape_editor/drawing/curve_painter.h"
#include "gui/shape_editor/drawing/curve_tools.h"
#include "gui/shape_editor/drawing/curve_zoom.h"
#include "gui/window/animation.h"
#include "gui/window/double_click.h"
#include "gui/window/editor_context.h"
#include "gui/window/wheel_notches.h"

#include <array>

namespace tovex {

enum class ViewFlash { begun, refused };

class KELO_SG_EDITOR_CURVE_GL : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_CURVE_GL(EditorContext& context);

    CurveTools tools;  // and the curve that they draw
    CurveZoom zoom;
    /// Called whenever the tools may have changed the curve; `tools.sheet` records what has happened.
    std::function<void()> onEdit = [] {};
    std::function<void()> onMorphPressed = [] {};  // a mixture of two shapes, which belongs to neither

    // --- From the editor's window
    void followGenerator(const SG& generator);  // its colours, its kind and its grid
    void setActive(bool on);                    // false: only a picture, beside the grid editor
    bool isActive() const noexcept { return viewActive; }
    void resetView();                                         // another generator
    void showMorph(std::unique_ptr<KELO_SHAPE_Store> shape);  // null: the edited one again
    bool showsMorph() const noexcept { return morphShape != nullptr && !tools.isInGesture(); }
    void shapeHasChanged();  // from outside
    void editedByCommand();  // a button has changed it
    void toolHasChanged();   // perhaps while the mouse rests
    /// Lets go of what the mouse holds, as a release does. The rest of the press does nothing.
    void endGesture();
    void showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE& record);
    void frame(float seconds);  // once a frame
    void setFade(float level);  // 0 clear .. 1 black

    void flash(ViewFlash kind);
    void flashRange(const CurveRange& range);  // what was copied or pasted
    void flashFunctions();
    void showCaption(const CurveCaption& text);  // an empty one lets the last fade out
    void previewFunctions(bool on);              // lights up the area that they work on
    float stepsToShow() const noexcept;  // how far a block has been dragged, or where one would begin; 0 = neither
    int helpZone() const noexcept { return shownHelp; }

    void mouseMove(const juce::MouseEvent&) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    juce::MouseCursor getMouseCursor() override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void paint(juce::Graphics&) override;
    void resized() override;

private:
    enum Glow {
        greenFlash,
        violetFlash,
        rangeFlash,
        functionWash,
        caption,
        blockTint,
        blockTitle,
        lastBlock,
        leftEdge,
        rightEdge,
        moveIcon,
        copyIcon,
        repeatLeft,
        expandLeft,
        repeatRight,
        expandRight,
        selectedHover,
        stripHover,
        glowCount
    };
    enum Caption { ofButton, overGridCreate, overGridRecall, newGrid, overMagnifier };
    enum class Spot { curve, magnifier, thumb, strip, gridCreate, gridRecall };  // under the mouse
    enum class Held { nothing, curve, thumb, strip };

    CurveArea area() const noexcept;
    CurvePointer pointerAt(juce::Point<float> place, juce::ModifierKeys keys) const noexcept;
    CurvePointer pointerAt(const juce::MouseEvent& event) const noexcept;
    Spot spotAt(juce::Point<float> place) const noexcept;
    void look(juce::Point<float> place, juce::ModifierKeys keys);  // what the mouse would do here
    void setHelp(int zone);
    void zoomOut();
    void afterEdit();
    void curveChanged();  // redraws it
    void layOut();
    void startMenu();
    bool hasRecall() const noexcept;  // the grid editor can continue with this shape
    juce::String captionText() const;

    void paintBands(juce::Graphics&, const CurveArea&) const;
    void paintBlock(juce::Graphics&, const CurveArea&) const;
    void paintStart(juce::Graphics&, const CurveArea&, const KELO_SHAPE&) const;
    void paintLive(juce::Graphics&, const CurveArea&, const KELO_SHAPE&) const;
    void paintCaption(juce::Graphics&, const CurveArea&) const;
    void paintStrip(juce::Graphics&) const;
    void paintGridButtons(juce::Graphics&) const;

    EditorContext& context;
    const juce::MouseCursor pencil;
    CurvePainter painter;
    CurvePalette palette;
    std::unique_ptr<KELO_SHAPE> morphShape;  // between two shapes: shown, never edited
    int shapeKind = SgMode::lfo, recallLevel = 0;
    bool isUnison = false, isDyna = false, viewActive = false;
    float rate = 1.0f;

    std::array<Fade, glowCount> glows;
    std::array<bool, glowCount> lit{};  // the switches that they follow
    CurveRange flashedRange;

    CurveHover hovered;
    Spot spot = Spot::curve;
    Held held = Held::nothing;
    WheelNotches notches;
    bool mouseInside = false, isPressOver = false;  // though the button is still down
    DoubleClick clicks;
    bool isSecondClick = false;  // the press that is held, or was last
    int shownHelp = -1, lastGridX = 0;
    Caption captionKind = ofButton;
    CurveCaption buttonCaption;
    juce::Point<float> pressedAt, lookedAt;
    juce::Rectangle<float> overviewStrip, magnifierButton, gridCreateButton, gridRecallButton;

    SG_EDITOR_SGC_FOR_GUI_UPDATE live;
    bool isLive = false;                         // the engine has sent a value
    float playX = -1.0f, restingSeconds = 0.0f;  // of the play line, which disappears at rest
    float sinceFunction = 0.0f;                  // seconds
    float dimLevel = 0.0f;
};

}  // namespace tovex
