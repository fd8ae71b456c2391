// What the player's file manager does for us.
#pragma once

namespace juce {
class String;
}

namespace tovex {

/// Shows a folder in the system's file manager, or a page ("https://...") in its browser. False when there is no such
/// folder, or no program to show it. [not the audio thread]
bool openFolder(const juce::String& path);

}  // namespace tovex
