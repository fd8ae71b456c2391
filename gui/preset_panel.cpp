/*
 * Ties the panel to its editor context. The handlers for messages from engine and window have
 * empty bodies, so calling them changes nothing in the panel.
 */
#include "gui/preset_panel.h"

namespace tovex {

// Holds a reference and no copy: the context must outlive the panel.
KELO_GUI_PRESET::KELO_GUI_PRESET(EditorContext& window) : context(window) {}

void KELO_GUI_PRESET::presetsInstalled(int) {}
void KELO_GUI_PRESET::presetLoaded(const juce::String&, bool) {}
void KELO_GUI_PRESET::set_PRESET(const PresetPanelState&) {}
void KELO_GUI_PRESET::saveAnswered(const COMMAND_POST&) {}
void KELO_GUI_PRESET::loadFailed(int) {}
void KELO_GUI_PRESET::setKnobUndo(bool, bool) {}
void KELO_GUI_PRESET::setLearning(bool, bool, bool, int) {}
void KELO_GUI_PRESET::midiActivity() {}
void KELO_GUI_PRESET::showSnapshots(int) {}
// The shape is passed by value, so its ownership ends here and it is destroyed.
void KELO_GUI_PRESET::setSnapshot(int, std::unique_ptr<KELO_SHAPE_Store>) {}
void KELO_GUI_PRESET::markEdited() {}
void KELO_GUI_PRESET::showHelp(const juce::String&, int) {}
void KELO_GUI_PRESET::setLockMode(int) {}
void KELO_GUI_PRESET::setPacks(const juce::StringArray&) {}
void KELO_GUI_PRESET::importPreset(const juce::File&) {}
void KELO_GUI_PRESET::import_PRESET_Pack(const juce::String&) {}
void KELO_GUI_PRESET::setFade(float) {}

}  // namespace tovex
