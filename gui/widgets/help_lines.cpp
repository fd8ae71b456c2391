/*
 * Turns the number of a help line into its text and passes the number on to whoever displays it.
 * Fixed texts come from a table here, those of preferences from the preferences' own rows. A
 * widget reports a number through showHelpLine, and textOf later supplies the words for it.
 */
#include "gui/widgets/help_lines.h"

#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/paths.h"

#include <algorithm>
#include <iterator>

namespace tovex {
namespace {

// Rows are found by their line and not by position, so their order is free. A line without a row
// gives an empty text.
struct Row {
    HelpLine line;
    const char* text;
};

// Runs of spaces mark where a text that is fitted into its strip may break.
// clang-format off
constexpr Row rows[] = {
    { HelpLine::about, "About..." },
    { HelpLine::website, "About ZARN Tovex." },
    { HelpLine::favourite, "Mark this preset as favorite.                 Favorites appear in a separate list." },
    { HelpLine::randomPreset, "Load next random preset (Right-click = Previous)" },
    { HelpLine::previousPreset, "Load the previous preset." },
    { HelpLine::nextPreset, "Load the next preset." },
    { HelpLine::presetList, "Preset list - click to browse." },
    { HelpLine::save, "Save current preset.                            SHIFT: delete.                              ALT: export to desktop." },
    { HelpLine::saveIntoPacks, "Save current preset.                        SHIFT: delete.                           ALT: export to desktop.                           Right-click to move to another pack" },
    { HelpLine::inputMeter, "Input meter.            Click to enlarge." },
    { HelpLine::outputMeter, "Output meter.            Click to enlarge." },
    { HelpLine::lock, "LOCK controls when loading preset.                Right-click to access USER LOCK." },
    { HelpLine::help, "Enable interactive help." },
    { HelpLine::settings, "Open settings." },
    { HelpLine::midiLearn, "Enable MIDI Learn. Click a control, move a MIDI knob to assign. Shift-click to unassign." },
    { HelpLine::undo, "Undo last change (not Editor Undo)" },
    { HelpLine::redo, "Redo last change (not Editor Redo)" },
    { HelpLine::addMorph, "Add the curve that plays now." },
    { HelpLine::createMorph, "Make a morph of these curves: its knob blends each into the next." },
};
// clang-format on

}  // namespace

juce::String textOf(HelpLine line) {
    if (line >= HelpLine::firstPreference) {
        const int preference = static_cast<int>(line) - static_cast<int>(HelpLine::firstPreference);
        const juce::String text = preferenceRows()[static_cast<std::size_t>(preference)].help;
        return preference == Preference::exportFolder ? text + Paths::exportFolder().getFullPathName() : text;
    }
    // There is no row for none, so the search ends behind the table and the text is empty.
    const auto* const found = std::ranges::find(rows, line, &Row::line);
    return found != std::end(rows) ? withKeysOfSystem(found->text) : juce::String();
}

juce::String withKeysOfSystem(const juce::String& help) {
#if JUCE_LINUX
    // The match is case-sensitive, so only capitals are replaced. Apply this once to a text: a
    // second pass would find the ALT inside CTRL+ALT and give CTRL+CTRL+ALT.
    return help.replace("ALT", "CTRL+ALT");
#else
    return help;
#endif
}

void showHelpLine(juce::Component& widget, HelpLine line) {
    // A widget with no owner above it shows no help, and the call does nothing.
    if (auto* const owner = widget.findParentComponentOfClass<HelpLineOwner>()) owner->showHelpLine(line);
}

}  // namespace tovex
