// Where the plug-in keeps its files. Every folder comes from here, and every instance on the machine shares them.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

enum class Folder {
    maker,  // shared by all products: ~/.config/ZARN Audio on Linux
    plugin,
    preferences,  // one marker file a preference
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
    /// The folder, created when missing. Creation may fail (a read-only home): whoever writes there finds out.
    static juce::File get(Folder folder);
    /// As `get`; also tells whether the folder stood there before.
    static juce::File get(Folder folder, bool& existed);

    /// Where people look for what they have exported. Created when missing, else the home folder serves.
    static juce::File desktop();
    /// Where recordings go: the folder of the user's choice while it exists, else the desktop.
    static juce::File exportFolder();

    /// Moves everything below `parent`, the application data and the desktop. For tests; call it before any instance
    /// lives.
    static void moveTo(const juce::File& parent);
};

}  // namespace tovex
