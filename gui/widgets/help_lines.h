// The help for what lies under the mouse, in a line at the bottom of the window.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

enum class HelpLine {
    // clang-format off
    none,
    about, website, favourite, randomPreset, previousPreset, nextPreset, presetList, save, saveIntoPacks,
    inputMeter, outputMeter, lock, help, settings, midiLearn, undo, redo, addMorph, createMorph,
    firstPreference,  // and one for each preference behind it
    // clang-format on
};

constexpr HelpLine helpLineOf(int preference) noexcept {
    return static_cast<HelpLine>(static_cast<int>(HelpLine::firstPreference) + preference);
}

/// Empty for `none`. The export folder's text names the folder, which is looked up: call this once per hover. [message]
juce::String textOf(HelpLine line);

/// Where the help appears.
class HelpLineOwner {
public:
    virtual void showHelpLine(HelpLine line) = 0;

protected:
    ~HelpLineOwner() = default;
};

/// Calls the nearest owner above the widget directly. With messages, the widget that the mouse leaves could clear the
/// line of the one that it enters.
void showHelpLine(juce::Component& widget, HelpLine line);

/// A help text with the keys that work on this system. Many Linux desktops use Alt and the mouse to move windows, but
/// leave Ctrl and Alt together, which do the same here.
juce::String withKeysOfSystem(const juce::String& help);

}  // namespace tovex
