// Beside the curve: tools, functions, input knobs, and one tile for each shape.
#pragma once

#include "gui/editor_context.h"
#include "gui/help_panel.h"
#include "gui/shape_editor/step_stamp.h"

namespace tovex {

class KELO_SG_EDITOR_PROPS : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_PROPS(EditorContext& context);

    // --- From the editor's window
    void update_SG_Current(SG* generator);  // a new copy of the generator, perhaps of another one
    void reset_SG_SHAPE_SELECT();           // its morph position has changed
    void update_visible_elements();         // the browser opens or closes, or the shape is now made by the grid editor
    void shapeChanged(int index);           // of the copy: its tile shows it
    void setRateDisplay(bool on);           // tiles show their rates while blocks are edited
    void flashTiles();                      // refused: there are ten shapes already
    bool isMorphKnobHeld() const;           // dragged, or still running out: the curve view keeps its full size
    std::array<int, 3> gridGuides() const;  // heights of the grid panel's three rows in the middle, in this panel

    // What both read and write.
    int current_tool = 0;       // button 0..5 that was clicked last; held keys show others
    int hovered_function = -1;  // button 11..28 under the mouse
    bool rate_display = false;
    bool value_shown = false;  // in place of the caption: what a drag has come to, in steps of the grid
    float shown_value = 0.0f;
    int grid_panel_width = 200, grid_panel_bottom = 200;
    SHAPE_DRAW_Data stamp;  // of the decay and attack pencils
    KELO_HELP help;

    // --- Tiles 0..9, from the engine
    void flashTile(int index, bool strong);
    void markTile(int index);
    void resetTile(int index);
    void clearTiles();
    void setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    void restore_from_clicked();
    void showCaption(const juce::String& text);  // in place of a knob's name
    void set_Preference(int index, bool on);
    void setFade(float level);  // 0 clear .. 1 black

private:
    EditorContext& context;
};

}  // namespace tovex
