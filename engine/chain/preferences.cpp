/*
 * Keeps the user's switches as small text files holding ON or OFF, and the last window height as a
 * number, all in the preferences folder. A constant table gives each switch its file, initial
 * value and texts, and its row number is the index that callers pass in. Nothing is cached here:
 * reads and writes go to the file, so a value written by one instance is found by the next read in
 * another. The export folder shares the table but stores a path, so it is handled apart in both
 * directions.
 */
#include "engine/chain/preferences.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"

#include <algorithm>
#include <iterator>

namespace tovex {
namespace {

// clang-format off
constexpr PreferenceRow rows[] = {
    { Preference::escapeCloses,     "Allow_ESC_Key.txt",     true,  "ESC Exits Editor",   "Enable this option to exit the editor using the ESCAPE key." },
    { Preference::fastest,          "OpenGLFast.txt",        false, "Fastest Anim.",      "Enable this for maximum OpenGL speed. When off, FPS is capped at 35." },
    { Preference::midiToNote,       "use_MIDIINNOTE.txt",    true,  "MIDI to Note",       "Enable this to receive MIDI Note input from the host.", { 0, 2 } },
    { Preference::showClicks,       "show_clicksforOBS.txt", false, "OBS MouseClick",     "Enable to show a circle when clicking in the editor (for video use)." },
    { Preference::midiPresets,      "use_PRESETCH2.txt",     false, "MIDI Preset Load",   "Use '=C#4' in the preset name to load with C#4, or '=25' for program change (non-VST3). Uses MIDI channel 2.", { 2, 2 } },
    { Preference::fullGraphics,     "show_Animation.txt",    true,  "FULL OpenGL",        "Enable full OpenGL graphics; disable for a faster interface." },
    { Preference::openGl,           "openglactive.txt",      false, "OpenGL Active",      "Toggle OpenGL rendering on or off." },
    { Preference::mouseWheel,       "MouseWheel.txt",        false, "MouseWheel (MW)",    "Use the mouse wheel to control knobs.", { 0, 1 } },
    { Preference::latency,          "Latency.txt",           true,  "Latency Compensate", "Compensate latency for the best gate detection. Takes effect when the plug-in is loaded again." },
    { Preference::waveforms,        "Waveform.txt",          true,  "Waveform Graphic",   "Enable or disable waveform graphic refresh." },
    { Preference::hideMouse,        "MouseHide.txt",         false, "Mouse Hide",         "Hide cursor while moving knobs (may not work on Windows).", { 1, 3 } },
    { Preference::exportFolder,     "exportfolder.txt",      false, "Custom Export Path", "Set custom export folder, current is: " },
    { Preference::glowingPoint,     "Hideglow.txt",          true,  "Glowing Point",      "Toggle glowing effect on waveform display.", { 1, 0 } },
    { Preference::fastAnimation,    "fastanimation.txt",     true,  "Fast Animation",     "Enable or disable fast GUI animation.", { 0, 0 } },
    { Preference::halfGlow,         "Halfglow.txt",          false, "Half Glowing",       "Toggle half-point glow effect.", { 2, 0 } },
    { Preference::autoOptimize,     "AutoOpt.txt",           true,  "Auto Optimize",      "Auto-optimize morph on grid editor exit.", { 0, 3 } },
    { Preference::invertZoom,       "MWheelZoom.txt",        false, "MW Invert Zoom",     "Invert mouse wheel direction for zoom.", { 1, 1 } },
    { Preference::showRouting,      "showrouting.txt",       true,  "Show Routing",       "Show routing when activating main modules." },
    { Preference::contrastLabels,   "contrastedlabels.txt",  false, "Contrast Labels",    "Increase contrast of screen labels.", { 0, 4 } },
    { Preference::rightClickMenu,   "rclickmenu.txt",        true,  "R.Click Knob Menu",  "Right-click discrete knobs to open menu.", { 2, 3 } },
    { Preference::noteToHost,       "notetohost.txt",        true,  "NOTE to Host",       "When MIDI to Note is enabled, turn this off to avoid host automation from notes." },
    { Preference::midiOut,          "midiout777.txt",        false, "MIDI Out(7/77)",     "With MIDI OUT on, LFO sends CC77 on Ch.7 to MIDI Output (VST only)." },
    { Preference::wheelOpensEditor, "mwheelopen.txt",        false, "MW Quick Zoom Edit", "Use mouse wheel to open/close zoomed Editor." },
    { Preference::revealRecording,  "vfrevealrec.txt",       false, "Reveal After Rec",   "Show Record path when disabling Auto-Record." },
};
// clang-format on
static_assert(std::size(rows) == Preference::count, "each preference has its row");
// With less_equal, equal neighbours fail too, so the numbers must rise strictly. As there are
// exactly `count` rows and the names run from 0 to count - 1, row i can only be preference i.
// Direct indexing with rows[index] depends on this; a row put in the wrong place stops the build.
static_assert(std::ranges::is_sorted(rows, std::ranges::less_equal(), &PreferenceRow::preference),
              "in the order of their names");

bool isPreference(int index) {
    return index >= 0 && index < Preference::count;
}
// Needs an index that isPreference has accepted, since the table is read without a check.
juce::File fileOf(int index) {
    return Paths::get(Folder::preferences).getChildFile(rows[index].file);
}
juce::File heightFile() {
    return Paths::get(Folder::preferences).getChildFile("last_resized_H.txt");
}
// Stands for "no custom folder" in the export file. Writing stores this text and reading compares
// with it, so both must take it from here.
juce::String desktop() {
    return juce::File::getSpecialLocation(juce::File::userDesktopDirectory).getFullPathName();
}

}  // namespace

std::span<const PreferenceRow> preferenceRows() noexcept {
    return rows;
}

// Without a file the row's initial value holds. Once there is a file, an ordinary switch is on
// only if its text is exactly ON, so an empty file reads as off even where the initial value is
// true.
bool readPreference(int index) {
    if (!isPreference(index)) return false;
    const auto file = fileOf(index);
    if (!file.existsAsFile()) return rows[index].initial;
    const auto content = readText(file).trimEnd();  // `echo ON > ...` adds a line end, on Windows a space too
    return index == Preference::exportFolder ? !content.equalsIgnoreCase(desktop()) : content == "ON";
}

bool writePreference(int index, bool on, const juce::String& folder) {
    if (!isPreference(index)) return false;
    juce::String content = on ? "ON" : "OFF";
    if (index == Preference::exportFolder) {
        // The caller's `on` is overwritten: for the export folder, the folder alone decides. The
        // test for an absolute path comes first because juce::File expects one; an empty or
        // relative text therefore stores the desktop and gives false.
        on = juce::File::isAbsolutePath(folder) && juce::File(folder).isDirectory();
        content = on ? folder : desktop();
    }
    // The new value is reported only once the file has been replaced. After a failure the value is
    // read again, so the caller gets what the next start would find, not what was asked for.
    if (replaceFile(fileOf(index), content)) return on;
    tellUnwritten("Couldn't Save Setting", Paths::get(Folder::preferences));
    return readPreference(index);
}

// getIntValue gives 0 for a text that doesn't begin with a number, which callers take as no
// height.
int readWindowHeight() {
    return readText(heightFile()).getIntValue();
}

// A failed write is ignored without a notice, unlike that of a switch.
void writeWindowHeight(int height) {
    (void)replaceFile(heightFile(), juce::String(height));
}

juce::String _get_ZARN_Preference_text(int index) {
    return index == Preference::exportFolder ? Paths::exportFolder().getFullPathName() : juce::String();
}

}  // namespace tovex
