// Beside the curve: tools, functions, the morph, and one tile for each shape.
//
// It edits no shape itself. Buttons send the editor's window what to do with the curve. What concerns the generator is
// sent to the engine, and also changes the window's copy when the curve view needs it at once.
#pragma once

#include "gui/shape_editor/drawing/step_stamp.h"
#include "gui/shape_editor/grid/grid_slot_panel.h"
#include "gui/shape_editor/library/shape_strip.h"
#include "gui/shape_editor/tool_button.h"
#include "gui/widgets/close_button.h"
#include "gui/widgets/help_panel.h"
#include "gui/widgets/knob_holder.h"
#include "gui/widgets/plus_button.h"
#include "gui/window/editor_context.h"
#include "gui/window/wheel_notches.h"

#include <functional>

namespace tovex {

/// The next number of grid steps for the buttons and the wheel; `isFine` counts one by one. 64 and 2 are neighbours.
int stepGrid(int steps, bool isUp, bool isFine) noexcept;

class KELO_SG_EDITOR_PROPS : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_PROPS(EditorContext& context);
    ~KELO_SG_EDITOR_PROPS() override;

    // --- From the editor's window
    void update_SG_Current(SG* generator);  // a new copy of the generator, perhaps of another one
    void heardSettings(int count);          // the copy that follows contains this many changes of settings
    bool isCopyBehind() const noexcept { return settingsHeard < settingsTold; }  // it lacks some that are on their way
    void requestCopy();
    void selectShape(int shape);
    void reset_SG_SHAPE_SELECT();           // its morph position has changed
    void showMorph(float position);         // as it sounds, whatever moves it
    void update_visible_elements();         // the browser opens or closes, or the shape is now made by the grid editor
    void shapeChanged(int index);           // of the copy: its tile shows it
    void setRateDisplay(bool on);           // tiles show their rates while blocks are edited
    void showSteps(float steps);            // of the block editor, in place of the name; 0 = the name
    void flashTiles();                      // refused: there are ten shapes already
    bool isMorphKnobHeld() const;           // dragged, or still running out: the curve view keeps its full size
    std::array<int, 3> gridGuides() const;  // heights of the grid panel's three rows in the middle, in this panel
    void frame(float seconds);              // once a frame, after the held keys have been read
    void forgetKeys();                      // the window has lost the keyboard, so their release won't arrive

    // Read and written by both.
    int current_tool = pointTool;  // the one chosen last; held keys show others
    int hovered_function = -1;     // the button under the mouse, if it has a caption over the curve
    bool rate_display = false;
    int grid_panel_width = 200, grid_panel_bottom = 200;
    SHAPE_DRAW_Data stamp;  // of the decay and attack pencils
    std::function<void(int shape, float speed)> onSpeed = [](int, float) {};
    KELO_HELP help;

    // --- Tiles 0..9, from the engine
    void flashTile(int index, bool strong);
    void markTile(int index);
    void resetTile(int index);
    void setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    void restore_from_clicked();                 // shows the chosen tool again
    void showCaption(const juce::String& text);  // instead of the knob's name
    CurveCaption captionOfHovered() const;
    void set_Preference(int index, bool on);
    void setFade(float level);  // 0 clear .. 1 black

    void handleCommandMessage(int command) override;
    void mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override;
    void paint(juce::Graphics& g) override;
    void paintOverChildren(juce::Graphics& g) override;
    void resized() override;

private:
    KELO_SG_EDITOR_BUTTON& button(int id) { return *buttons[static_cast<std::size_t>(id)]; }
    bool isGridShape() const;
    int toolOfKeys() const;  // the one that the held keys select, otherwise the chosen one
    void showTool(int tool);
    void chooseTool(int command);
    void followKeys();
    void setSnap(bool isOn);
    void linkGrid(bool isOn);
    void setGrid(int buttonId, int steps);
    void setMorphMode(int mode);
    void sendRates();
    void tell(COMMAND_POST command);  // changes what the generator's copies contain
    void showHelpOfButton();
    void showHelp(int id, const char* name, const char* hint);
    void letEditorAct(const ToolButton::Command& command);
    void addShape(bool isFlat);
    void deleteClosedShape();
    void askWhatToDelete();
    void confirmDeletion(int choice, int shape, int count);

    EditorContext& context;
    SG* current_sg = nullptr;

    std::vector<std::unique_ptr<KELO_SG_EDITOR_BUTTON>> buttons;
    ShapeStrip tiles;
    KELO_SG_EDITOR_WAVLOOM grid_panel;
    KELO_KNOB_SHOW morph_holder{ InputSlot::morph };
    KELO_FX_LOAD add_button;
    KELO_SG_EDITOR_CLOSE close_button;

    juce::ModifierKeys heldKeys;
    int settingsTold = 0, settingsHeard = 0;  // changes sent to the engine, and those that a copy has confirmed
    bool isListOutdated = false;              // until a new copy arrives: a tile's place may be another shape's
    bool wheel_reversed = false;
    WheelNotches notches;
    float shown_steps = 0.0f, fade_level = 1.0f;
};

}  // namespace tovex
