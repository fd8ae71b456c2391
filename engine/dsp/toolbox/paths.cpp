/*
 * Turns a Folder into a path by climbing a table of parents to one root, creates the folder on
 * request, and decides where exports go. The root is the system's application data folder unless
 * moveTo has replaced it. That replacement is shared without a lock, so it must be set before
 * other threads ask for paths.
 */
#include "engine/dsp/toolbox/paths.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"

#include <iterator>

namespace tovex {
namespace {

// Rows are found by the enum's value, so they must stand in its order; the static_assert compares
// only their number. The row that is its own parent ends the climb.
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

// An empty File means that nothing has been moved, so moveTo with an empty File brings the real
// folders back.
juce::File& movedParent() {
    static juce::File parent;
    return parent;
}

juce::File applicationData() {
    if (movedParent() != juce::File()) return movedParent();
    const auto data = juce::File::getSpecialLocation(juce::File::userApplicationDataDirectory);
#if JUCE_MAC
    // On macOS the framework returns the Library folder itself, one level above the place for
    // application data.
    return data.getChildFile("Application Support");
#else
    return data;
#endif
}

// For shapesLfo this climbs to shapes, then maker, then the root, and returns Shapes/LFO inside
// the maker's folder. Nothing is created here.
juce::File locate(Folder folder) {
    const auto& row = rows[static_cast<std::size_t>(folder)];
    return (row.parent == folder ? applicationData() : locate(row.parent)).getChildFile(row.name);
}

}  // namespace

juce::File Paths::get(Folder folder, bool& existed) {
    const auto file = locate(folder);
    existed = file.isDirectory();
    // The marker is written only when this call has created the folder, so deleting it later
    // lasts.
    if (!existed && file.createDirectory().wasOk() && folder == Folder::preferences) {
        // New users start with the help open. Only the file's presence counts.
        const auto marker = file.getChildFile("helpactive.txt");
        (void)replaceFile(marker, marker.getFullPathName() + "\r\n");
    }
    return file;
}

juce::File Paths::get(Folder folder) {
    bool existed = false;
    return get(folder, existed);
}

juce::File Paths::desktop() {
    const bool isMoved = movedParent() != juce::File();
    const auto folder = isMoved ? movedParent().getChildFile("Desktop")
                                : juce::File::getSpecialLocation(juce::File::userDesktopDirectory);
    // Two recorders may miss it at once, and one of them creates it a moment before the other.
    if (folder.isDirectory() || folder.createDirectory().wasOk() || folder.isDirectory()) return folder;
    return isMoved ? movedParent() : juce::File::getSpecialLocation(juce::File::userHomeDirectory);
}

juce::File Paths::exportFolder() {
    // The choice is read again on each call, so a change applies to the next export.
    const auto choice = get(Folder::preferences).getChildFile("exportfolder.txt");
    if (choice.existsAsFile()) {
        const auto chosen = readText(choice).trimCharactersAtEnd("\r\n");  // perhaps written by hand
        // The text is tested first because a juce::File must be built from an absolute path. Empty
        // or unreadable text fails the test and leads to the desktop.
        if (juce::File::isAbsolutePath(chosen) && juce::File(chosen).isDirectory()) return juce::File(chosen);
    }
    return desktop();
}

void Paths::moveTo(const juce::File& parent) {
    movedParent() = parent;
}

}  // namespace tovex
