// Where the plug-in keeps its files. All folders are defined here, and every instance on the machine shares them.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

enum class Folder {
    maker,  // shared by all products: ~/.config/ZARN Audio on Linux
    plugin,
    preferences,  // one marker file per preference
    presets,
    updates,
    shapes,  // the user's library of curves, and the clipboard
    shapesLfo,
    shapesSeq,
    shapesEnv,
    gridEditor,
    training,
    trainingData,
};

class Paths {
public:
    /// The folder, created when missing. Creation may fail (a read-only home): writing there then fails, too.
    static juce::File get(Folder folder);
    /// As `get`; `existed` is true when the folder was there before.
    static juce::File get(Folder folder, bool& existed);

    /// Where users look for what they have exported. Created when missing; if that fails, the home folder.
    static juce::File desktop();
    /// Where recordings go: the folder of the user's choice while it exists, otherwise the desktop.
    static juce::File exportFolder();

    /// Moves everything below `parent`, the application data and the desktop. For tests; call it before the first
    /// instance is created.
    static void moveTo(const juce::File& parent);
};

}  // namespace tovex
