// Holds everything that the window shows, hands the engine's reports to it, and does what its panels ask for.
#pragma once

#include "gui/face/performance_view.h"
#include "gui/presets/preset_panel.h"
#include "gui/shape_editor/shape_editor.h"
#include "gui/widgets/help_lines.h"
#include "gui/window/editor_command.h"

namespace tovex {

class KELO_GUI_MAIN : public juce::Component, public POST_COMMAND, public HelpLineOwner {
public:
    KELO_GUI_MAIN(EditorContext& context, float faceRatio);
    ~KELO_GUI_MAIN() override;

    /// Takes reports in the order in which they were sent, and hands each to its panel together with the payload. While
    /// the player is drawing, reports that would replace the drawing wait: call this in every frame, even with none.
    void COMMAND_execute_GUI_POST(std::vector<CommandRecord>& reports);

    KELO_OPENGL_FINAL_FX view;
    KELO_GUI_PRESET presetPanel;

    // --- The shape editor, created when it is first opened. It covers everything else.
    KELO_SG_EDITOR_COMMON* shapeEditor() const noexcept { return sgEditor.get(); }
    bool isShapeEditorOpen() const noexcept { return sgEditor != nullptr && sgEditor->isVisible(); }
    void showShapeEditor(bool isOpen);
    juce::Component* keyTaker() const;  // null while the face needs no keys
    /// What it shows: a copy of the engine's generator.
    SG* generator() const noexcept { return sgCopy.get(); }
    void setGenerator(std::unique_ptr<SG> newCopy, int lastStroke, int loads = KELO_SG_EDITOR_COMMON::same,
                      int lists = KELO_SG_EDITOR_COMMON::same, int settings = KELO_SG_EDITOR_COMMON::same);

    void setProportion(float faceRatio);  // the engine has answered: the window fades in
    void setTheme(int theme) { context.theme = theme; }
    void setPreference(int index, bool on);
    void setLockMode(int mode);  // 0 none, 1..3, 4 the user's own
    const FFX_Element* rateKnob() const;
    int rateChoice() const;  // its step, 0..24, or -1 without one

    void paint(juce::Graphics& g) override;
    void resized() override;
    void handleCommandMessage(int command) override;
    void showHelpLine(HelpLine line) override;
    bool keyPressed(const juce::KeyPress& key) override;

private:
    struct CommandRow;
    static const CommandRow commandRows[];

    void choosePacks();
    void closeShapeEditor();
    const FFX_Element* findElement(std::initializer_list<int> types, const char* tag, int except = -1) const;
    void captureMorph();
    void captureAllMorphs();
    void applyMorphs();
    void frame(float seconds);

    EditorContext& context;
    std::unique_ptr<SG> sgCopy;
    std::unique_ptr<KELO_SG_EDITOR_COMMON> sgEditor;
    std::vector<CommandRecord> waitingReports;  // until a gesture in the shape editor ends
    float faceRatio;                            // width to height
    HelpLine shownHelp = HelpLine::none;
    float blackness = 1.0f;  // so that nothing is visible half drawn
    double hiddenSeconds = 0.0;
    bool isAnswered = false;
    FrameTicks ticks;
};

}  // namespace tovex
