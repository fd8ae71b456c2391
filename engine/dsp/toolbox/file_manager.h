// What the player's file manager does for us.
#pragma once

namespace juce {
class File;
class String;
}  // namespace juce

namespace tovex {

/// Puts a file or a folder into the system's trash, from which a file manager can put it back. False when it couldn't
/// be moved.
[[nodiscard]] bool moveToTrash(const juce::File& file);

/// Shows a folder in the system's file manager, or a page ("https://...") in its browser. False when there is no such
/// folder, or no program to show it. [not the audio thread]
bool openFolder(const juce::String& path);

}  // namespace tovex
