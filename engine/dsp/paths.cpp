/*
 * Resolves the program's folders on disk and creates them when they are asked for. A table gives
 * each folder a name and a parent; locate climbs it up to the platform's application data folder,
 * or to the parent set by moveTo. Paths::get builds on that, and the string functions at the end
 * wrap get. Paths handed out before a call of moveTo don't follow it.
 */
#include "engine/dsp/paths.h"

#include "engine/dsp/files.h"

#include <iterator>

namespace tovex {
namespace {

// Rows are found by the enum's numeric value, so they must stand in the order of Folder; the
// assertion below checks only their number. A folder that is its own parent ends the recursion in
// locate.
struct FolderRow {
    Folder folder, parent;
    const char* name;
};

// clang-format off
constexpr FolderRow rows[] = {
    { Folder::maker,        Folder::maker,        "ZARN Audio" },
    { Folder::plugin,       Folder::maker,        "ZARN Tovex" },
    { Folder::preferences,  Folder::plugin,       "Preferences" },
    { Folder::presets,      Folder::plugin,       "Presets" },
    { Folder::updates,      Folder::plugin,       "Updates" },
    { Folder::shapes,       Folder::maker,        "Shapes" },
    { Folder::shapesLfo,    Folder::shapes,       "LFO" },
    { Folder::shapesSeq,    Folder::shapes,       "SEQ" },
    { Folder::shapesEnv,    Folder::shapes,       "ENV" },
    { Folder::gridEditor,   Folder::preferences,  "WAVLOOM" },
    { Folder::training,     Folder::plugin,       "AI Training" },
    { Folder::trainingData, Folder::training,     "TRAINING DATA" },
};
// clang-format on
static_assert(std::size(rows) == static_cast<std::size_t>(Folder::trainingData) + 1);

// An empty File means that nothing was moved, so moveTo with an empty one brings back the
// platform's folder.
juce::File& movedParent() {
    static juce::File parent;
    return parent;
}

juce::File applicationData() {
    if (movedParent() != juce::File()) return movedParent();
    const auto data = juce::File::getSpecialLocation(juce::File::userApplicationDataDirectory);
#if JUCE_MAC
    return data.getChildFile("Application Support");
#else
    return data;
#endif
}

juce::File locate(Folder folder) {
    const auto& row = rows[static_cast<std::size_t>(folder)];
    return (row.parent == folder ? applicationData() : locate(row.parent)).getChildFile(row.name);
}

// The path ends with a separator, so a file name can be appended directly. The result tells
// whether the folder was there before the call: false also follows a successful creation.
bool fillPath(juce::String& path, Folder folder) {
    bool existed = false;
    path = Paths::get(folder, existed).getFullPathName() + juce::File::getSeparatorString();
    return existed;
}

}  // namespace

juce::File Paths::get(Folder folder, bool& existed) {
    const auto file = locate(folder);
    existed = file.isDirectory();
    // If the creation fails, the path is returned all the same, without the marker.
    if (!existed && file.createDirectory().wasOk() && folder == Folder::preferences) {
        // The help of a new user starts open. Only the file's presence counts.
        const auto marker = file.getChildFile("helpactive.txt");
        (void)replaceFile(marker, marker.getFullPathName() + "\r\n");
    }
    return file;
}

juce::File Paths::get(Folder folder) {
    bool existed = false;
    return get(folder, existed);
}

juce::File Paths::exportFolder() {
    const auto choice = get(Folder::preferences).getChildFile("exportfolder.txt");
    if (choice.existsAsFile()) {
        const auto chosen = choice.loadFileAsString();
        // A relative path must not reach juce::File's constructor, hence the order of the tests. A
        // folder that has gone falls through to the desktop.
        if (juce::File::isAbsolutePath(chosen) && juce::File(chosen).isDirectory()) return juce::File(chosen);
    }
    if (movedParent() != juce::File()) return movedParent().getChildFile("Desktop");
    return juce::File::getSpecialLocation(juce::File::userDesktopDirectory);
}

void Paths::moveTo(const juce::File& parent) {
    movedParent() = parent;
}

// clang-format off
bool _get_path_ZARN(juce::String& path) { return fillPath(path, Folder::maker); }
bool _get_path_ZARN_CURRENT_PLUGIN(juce::String& path) { return fillPath(path, Folder::plugin); }
bool _get_path_ZARN_CURRENT_PLUGIN_Preferences(juce::String& path) { return fillPath(path, Folder::preferences); }
bool _get_path_ZARN_CURRENT_PLUGIN_Presets(juce::String& path) { return fillPath(path, Folder::presets); }
bool _get_path_ZARN_CURRENT_PLUGIN_Updates(juce::String& path) { return fillPath(path, Folder::updates); }
bool _get_path_ZARN_SHAPES(juce::String& path) { return fillPath(path, Folder::shapes); }
bool _get_path_ZARN_SHAPES_LFO(juce::String& path) { return fillPath(path, Folder::shapesLfo); }
bool _get_path_ZARN_SHAPES_SEQ(juce::String& path) { return fillPath(path, Folder::shapesSeq); }
bool _get_path_ZARN_SHAPES_ENV(juce::String& path) { return fillPath(path, Folder::shapesEnv); }
// Despite its name, this folder lies under the preferences, not under the shapes.
bool _get_path_ZARN_SHAPES_WAVLOOM(juce::String& path) { return fillPath(path, Folder::gridEditor); }
bool _get_path_ZARN_SHAPES_WAVLOOM_DEEP_LEARN(juce::String& path) { return fillPath(path, Folder::training); }
bool _get_path_ZARN_SHAPES_WAVLOOM_DEEP_LEARN_TRAINING_DATA(juce::String& path) { return fillPath(path, Folder::trainingData); }
// clang-format on

}  // namespace tovex
