// The instrument's face: four curves, their knobs, and everything else that is played.
#pragma once

#include "gui/face/moves.h"
#include "gui/face/overlays.h"
#include "gui/face/playing.h"
#include "gui/face/standing_picture.h"
#include "gui/face/steps.h"
#include "gui/face/target.h"
#include "gui/widgets/help_lines.h"
#include "gui/window/animation.h"
#include "gui/window/double_click.h"
#include "gui/window/editor_context.h"

namespace tovex {

class KELO_OPENGL_FINAL_FX : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_OPENGL_FINAL_FX(EditorContext& context);
    ~KELO_OPENGL_FINAL_FX() override;

    // --- From the engine. An index out of range changes nothing.
    void set_FFX_List_And_Rebuilt_OPENGL(std::unique_ptr<ElementList> list);
    /// `shape` is null if the curve hasn't changed.
    void set_FFX_UPDATE_OPENGL(const report::ElementMoved& moved, std::unique_ptr<KELO_SHAPE_Store> shape);
    void set_FFX_UPDATE_WTS_OPENGL(int index, std::unique_ptr<KELO_SHAPE_Store> shape);
    void set_FFX_Label_Value(int index, const char* text, bool force);
    void update_HIDE_SHOW_FFX();
    void set_Preference(int index, bool on, bool showNotice);
    void setTransport(bool playing, bool synced);
    void setEngineRunning(bool running);
    void setShown(int index, bool shown);
    void setLearning(bool on, std::vector<MIDIMAP_Structure> map);
    void presetLoaded() noexcept { moves.forgetStarts(); }

    // --- From the window
    void setLockMode(int mode);  // 0 none, 1..3, 4 the user's own
    void toggleAbout();
    void showHelpLine(HelpLine line);
    void showDrop(Drop kind, const juce::String& name);
    void setFade(float level);  // 0 clear .. 1 black

    struct HoverHelp {
        juce::String text;
        int index = -1;
    };
    HoverHelp hoverHelp() const;
    const ElementList& elements() const noexcept { return model.elements(); }
    int hoveredElement() const noexcept { return hovered.element; }  // -1 = none
    const KELO_SHAPE_Short* shapeOf(int element) const {
        return model.curveOf(element);
    }  // null for what isn't a curve

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseMove(const juce::MouseEvent& event) override;
    void mouseEnter(const juce::MouseEvent& event) override;
    void mouseExit(const juce::MouseEvent& event) override;
    void mouseDown(const juce::MouseEvent& event) override;
    void mouseDrag(const juce::MouseEvent& event) override;
    void mouseUp(const juce::MouseEvent& event) override;
    void mouseDoubleClick(const juce::MouseEvent& event) override;
    void mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override;

private:
    class ShowingWatcher;

    // --- Drawing
    void frame(float seconds);
    void changed() { ticks.wake(); }
    bool fade(float seconds);
    bool revealValues(float seconds);
    void paintStanding(juce::Graphics& g);
    void paintLive(const face::Canvas& canvas);
    juce::Rectangle<int> livePlaceOf(int index) const;
    void repaintPixels(const std::vector<juce::Rectangle<int>>& areas);
    void repaintCurves(const face::ElementSet& curves);
    face::Point size() const noexcept { return { static_cast<float>(getWidth()), static_cast<float>(getHeight()) }; }

    // --- The mouse
    void lookUnderMouse();
    void hover(const face::Target& target);
    void pressKnob(const juce::MouseEvent& event);
    void pressKey(const face::Target& target);
    void pressCurve(const face::Target& target, bool wantsMenu);
    void dragBar(const juce::MouseEvent& event);
    void letGo();  // ends whatever is held
    bool wake(int element);
    void setWindow(int curve, face::Span span);
    void learn(int element, juce::ModifierKeys keys);
    face::StepContext stepContext(const face::Target& target) const;
    bool invitesStep() const;
    void lightUp(int element);
    void tellEdited();

    // --- Menus. An answer finds its control by its address, and does nothing if a preset has been loaded meanwhile.
    struct ShapeMenu;
    void openLockMenu();
    void openShapeMenu(int curve);
    void openChoiceMenu(int knob);
    void chooseFromShapeMenu(const ShapeMenu& menu, int item);
    void changeLocks(std::function<void(UserLocks&)> change);

    EditorContext& context;
    face::Model model;
    face::Moves moves;
    face::StandingPicture picture;
    face::Look look;
    std::optional<face::Glow> glow;  // in the picture's resolution
    juce::Image screen;              // of one curve at a time, with what plays on it
    int presetCount = 0;             // loads since the window opened

    bool isSongPlaying = false, isSynced = false, isEngineRunning = true;

    // What lies under the pointer, and what is held.
    std::optional<juce::Point<float>> pointer;  // while it is over the face
    face::Target hovered, pressed;
    face::Target hinted, flashed;  // where a double-click would take a step, and where one has
    face::KnobDrag drag;
    face::Span barStart;
    bool isDragging = false;  // the press has become a drag
    DoubleClick doubleClick;
    std::optional<juce::MouseInputSource> hiddenMouse;  // while a knob is dragged
    int heldKey = -1;                                   // place in HOST_PARAMS of a key that springs back
    int turned = -1;                                    // the knob under the wheel
    double wheelEndMs = 0.0;
    float wheelRest = 0.0f;
    juce::Point<float> pressedAt;

    // What fades.
    Fade hoverLevel{ .rise = 17.0f, .fall = 17.0f }, gripLevel{ .rise = 17.0f, .fall = 17.0f };
    Fade valueHover{ .rise = 0.777f, .fall = 0.777f };
    Fade stepHint{ .rise = 7.0f, .fall = 7.0f }, stepFlash{ .fall = 1.7f };
    Fade knobGlow{ .rise = 13.0f, .fall = 6.0f };
    float wakingLevel = 0.0f, wakingFall = 1.0f;
    Fade upperEnd{ .rise = 4.0f, .fall = 7.0f }, lowerEnd{ .rise = 4.0f, .fall = 7.0f };
    Fade rangeHandle{ .rise = 4.0f, .fall = 7.0f }, rangeHeld{ .rise = 4.0f, .fall = 7.0f };
    Fade lockLevel{ .rise = 7.5f, .fall = 7.5f };
    Fade aboutLevel{ .rise = 2.8f, .fall = 2.8f }, helpLevel{ .rise = 2.5f, .fall = 2.5f };
    Fade dropLevel{ .rise = 7.0f, .fall = 7.0f }, learnLevel{ .rise = 3.7f, .fall = 3.7f };
    int hoveredCurve = -1, restedOn = -1, helpOf = -1, wakingElement = -1;
    float finePhase = 0.0f;

    int lockMode = 0;
    bool isAboutOpen = false;
    HelpLine helpLine = HelpLine::none;
    juce::String helpText;
    Drop drop = Drop::none;  // stays while it fades out
    bool isDropShown = false;
    juce::String dropName;
    float blackLevel = 0.0f;

    face::Learning learning;

    float sinceFrame = 0.0f, idle = 0.0f, emptySince = 0.0f;
    std::unique_ptr<ShowingWatcher> watcher;
    FrameTicks ticks{ [this](float seconds) { frame(seconds); } };  // last: it stops first
};

}  // namespace tovex
