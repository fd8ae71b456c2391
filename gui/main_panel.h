// Holds all that the window shows, and hands the engine's reports to it.
#pragma once

#include "gui/performance_view.h"
#include "gui/preset_panel.h"
#include "gui/shape_editor/shape_editor.h"

namespace tovex {

class KELO_GUI_MAIN : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_GUI_MAIN(EditorContext& context);

    /// Reports in the order in which they came. Each panel gets its own, together with the payload.
    void COMMAND_execute_GUI_POST(std::vector<CommandRecord>& reports);

    KELO_OPENGL_FINAL_FX view;
    KELO_GUI_PRESET presetPanel;
    std::unique_ptr<KELO_SG_EDITOR_COMMON> sgEditor;  // from the first time that a curve is opened

private:
    EditorContext& context;
    std::unique_ptr<SG> sgCopy;  // what the shape editor shows
};

}  // namespace tovex
