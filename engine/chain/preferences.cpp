#include "engine/chain/preferences.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"

#include <iterator>

namespace tovex {
namespace {

struct Row {
    const char* file;
    bool initial;
};

// clang-format off
constexpr Row rows[] = {
    { "Allow_ESC_Key.txt", true },     // the Escape key closes the editor
    { "OpenGLFast.txt", false },       // no limit of 35 frames a second
    { "use_MIDIINNOTE.txt", true },    // notes from the host are note input
    { "show_clicksforOBS.txt", false },
    { "use_PRESETCH2.txt", false },    // notes and program changes on channel 2 call presets
    { "show_Animation.txt", true },
    { "openglactive.txt", false },
    { "MouseWheel.txt", false },       // turns knobs
    { "Latency.txt", true },
    { "Waveform.txt", true },
    { "MouseHide.txt", false },        // while a knob is dragged
    { "exportfolder.txt", false },     // holds a path in place of ON or OFF
    { "Hideglow.txt", true },
    { "fastanimation.txt", true },
    { "Halfglow.txt", false },
    { "AutoOpt.txt", true },           // optimise the morph when the grid editor is left
    { "MWheelZoom.txt", false },
    { "showrouting.txt", true },
    { "contrastedlabels.txt", false },
    { "rclickmenu.txt", true },
    { "notetohost.txt", true },        // notes reach the host's automation
    { "midiout777.txt", false },
    { "mwheelopen.txt", false },
    { "vfrevealrec.txt", false },      // show the folder of a finished recording
};
// clang-format on
static_assert(std::size(rows) == Preference::count);

bool isPreference(int index) {
    return index >= 0 && index < Preference::count;
}
juce::File fileOf(int index) {
    return Paths::get(Folder::preferences).getChildFile(rows[index].file);
}
juce::File heightFile() {
    return Paths::get(Folder::preferences).getChildFile("last_resized_H.txt");
}
juce::String desktop() {
    return juce::File::getSpecialLocation(juce::File::userDesktopDirectory).getFullPathName();
}

}  // namespace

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
        on = juce::File::isAbsolutePath(folder) && juce::File(folder).isDirectory();
        content = on ? folder : desktop();
    }
    if (replaceFile(fileOf(index), content)) return on;
    tellUnwritten("Couldn't Save Setting", Paths::get(Folder::preferences));
    return readPreference(index);
}

int readWindowHeight() {
    return readText(heightFile()).getIntValue();
}

void writeWindowHeight(int height) {
    (void)replaceFile(heightFile(), juce::String(height));
}

juce::String _get_ZARN_Preference_text(int index) {
    return index == Preference::exportFolder ? Paths::exportFolder().getFullPathName() : juce::String();
}

}  // namespace tovex
