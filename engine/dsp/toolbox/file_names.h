// Names that files and folders can have on every system, whatever players and strangers have written.
#pragma once

namespace juce {
class File;
class String;
}  // namespace juce

namespace tovex {

/// What the user typed, as a name that a file or folder can have on every system, so that a preset made on one opens on
/// the others. An extension of four characters still fits after it. Empty when nothing usable is left: ask again.
juce::String possibleFileName(const juce::String& typed);

/// A place that an archive or a project names, as one that lies inside any folder on every system: "Stage/Haze". Empty
/// when a part of it has no possible name, such as "..", and when it is longer than any real one.
juce::String placeInside(const juce::String& path);

/// The file or folder with this name in a folder; '/' leads into subfolders. For names chosen by users and strangers:
/// JUCE's own function takes "~Haze" for a user's home.
juce::File fileIn(const juce::File& folder, const juce::String& name);

}  // namespace tovex
