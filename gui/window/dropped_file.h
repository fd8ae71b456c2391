// Recognises a file that is dragged over the window.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

struct DroppedFile {
    enum Kind { nothing, update, pack, preset, midi } kind = nothing;
    juce::String name;  // of the pack or preset; the number of the update, 101 to 199
    juce::File file;
};

/// Takes a single plain file. Presets begin with the header of the product that they are for; `fromAnyProduct` accepts
/// any text file. Reads at most the first kilobyte, since a host may ask while its own window waits.
DroppedFile classifyDrop(const juce::StringArray& paths, const juce::String& presetHeader, bool fromAnyProduct);

/// "Stage" for "ZARN Tovex_PACK_Stage.zip", empty for other names.
juce::String packNameOf(const juce::String& fileName);

}  // namespace tovex
