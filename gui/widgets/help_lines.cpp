#include "gui/widgets/help_lines.h"

#include "engine/dsp/toolbox/paths.h"

#include <iterator>

namespace tovex {
namespace {

// Runs of spaces break a line where it is fitted into its strip.
// clang-format off
constexpr const char* lines[] = {
    // The preferences, in their order.
    "Enable this option to exit the editor using the ESCAPE key.",
    "Enable this for maximum OpenGL speed. When off, FPS is capped at 35.",
    "Enable this to receive MIDI Note input from the host.",
    "Enable to show a circle when clicking in the editor (for video use).",
    "Use '=C#4' in the preset name to load with C#4, or '=25' for program change (non-VST3). Uses MIDI channel 2.",
    "Enable full OpenGL graphics; disable for a faster interface.",
    "Toggle OpenGL rendering on or off.",
    "Use the mouse wheel to control knobs.",
    "Compensate latency for the best gate detection. Takes effect when the plug-in is loaded again.",
    "Enable or disable waveform graphic refresh.",
    "Hide cursor while moving knobs (may not work on Windows).",
    "Set custom export folder, current is: ",
    "Toggle glowing effect on waveform display.",
    "Enable or disable fast GUI animation.",
    "Toggle half-point glow effect.",
    "Auto-optimize morph on grid editor exit.",
    "Invert mouse wheel direction for zoom.",
    "Show routing when activating main modules.",
    "Increase contrast of screen labels.",
    "Right-click discrete knobs to open menu.",
    "When MIDI to Note is enabled, turn this off to avoid host automation from notes.",
    "With MIDI OUT on, LFO sends CC77 on Ch.7 to MIDI Output (VST only).",
    "Use mouse wheel to open/close zoomed Editor.",
    "Show Record path when disabling Auto-Record.",
    // The strip of presets.
    "About...",
    "About ZARN Tovex.",
    "Mark this preset as favorite.                 Favorites appear in a separate list.",
    "Load next random preset (Right-click = Previous)",
    "Load the previous preset.",
    "Load the next preset.",
    "Preset list - click to browse.",
    "Save current preset.                            SHIFT: delete.                              ALT: export to desktop.",
    "Input meter.            Click to enlarge.",
    "Output meter.            Click to enlarge.",
    "LOCK controls when loading preset.                Right-click to access USER LOCK.",
    "Enable interactive help.",
    "Open settings.",
    "Enable MIDI Learn. Click a control, move a MIDI knob to assign. Shift-click to unassign.",
    "Undo last change (not Editor Undo)",
    "Redo last change (not Editor Redo)",
};
constexpr const char* savesIntoPacks =
    "Save current preset.                        SHIFT: delete.                           ALT: export to desktop.                           Right-click to move to another pack";
// clang-format on
constexpr int exportFolderLine = 11, saveLine = 31;

}  // namespace

juce::String helpLine(int index, bool hasPacks) {
    if (index < 0 || index >= static_cast<int>(std::size(lines))) return {};
    if (index == exportFolderLine) return lines[index] + Paths::exportFolder().getFullPathName();
    return withKeysOfSystem(index == saveLine && hasPacks ? savesIntoPacks : lines[index]);
}

juce::String withKeysOfSystem(const juce::String& help) {
#if JUCE_LINUX
    return help.replace("ALT", "CTRL+ALT");
#else
    return help;
#endif
}

}  // namespace tovex
