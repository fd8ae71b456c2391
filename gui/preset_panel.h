// The strip at the top of the window: presets, locks, MIDI learn, undo, meters, help, settings.
#pragma once

#include "engine/shapes/shapes.h"
#include "gui/editor_context.h"
#include "gui/level_meter.h"

namespace tovex {

struct PresetPanelState {
    juce::String name;  // with its pack in front: "Stage/Haze"
    bool edited = false, helpOpen = false, settingsOpen = false;
    int layout = 0;  // of the meters: 0 both, 1 input, 2 output
    int lock = 0;    // 0 none, 1..3, 4 the user's own
    bool learnOn = false, favourite = false;
};

class KELO_GUI_PRESET : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_GUI_PRESET(EditorContext& context);

    // --- From the engine
    void presetsInstalled(int failed);  // factory presets were written anew; so many could not be
    void presetLoaded(const juce::String& name, bool star);
    void set_PRESET(const PresetPanelState& state);
    void saveAnswered(const COMMAND_POST& report);
    void loadFailed(int code);  // shows why
    void setKnobUndo(bool canUndo, bool canRedo);
    void setLearning(bool on, bool keep, bool ask, int count);
    void midiActivity();
    void showSnapshots(int last);  // 0..9; -1 = none
    void setSnapshot(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    // --- From the window
    void markEdited();
    void showHelp(const juce::String& text, int index);
    void setLockMode(int mode);  // 0 none, 1..3, 4 the user's own
    void setPacks(const juce::StringArray& names);
    void importPreset(const juce::File& file);
    void import_PRESET_Pack(const juce::String& path);
    void setFade(float level);  // 0 clear .. 1 black
    KELO_VUMETER& meter(int channel) { return channel == KELO_VUMETER::input ? inputMeter : outputMeter; }

private:
    EditorContext& context;
    KELO_VUMETER inputMeter{ KELO_VUMETER::input }, outputMeter{ KELO_VUMETER::output };
};

}  // namespace tovex
