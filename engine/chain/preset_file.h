// Preset text files: one line that holds a zipped document, the preset's name and its marks. People send them by mail
// and find them anywhere, so a damaged or hostile one ends in an error code.
#pragma once

#include "engine/chain/preset_trailer.h"

#include <juce_core/juce_core.h>

#include <memory>

namespace tovex {

/// What can be wrong with a preset; each number is the code that the editor receives.
enum class PresetError {
    none = 0,
    noEndMark = 528,
    notBase64 = 529,
    emptyArchive = 530,
    missingEntry = 531,
    unreadableEntry = 532,  // also: damaged, or too large
    emptyEntry = 533,
    notXml = 534,  // also: too deep, or without its data
    notAPreset = 535,
    noFile = 536,
    tooShort = 537,
};

struct PresetDocument {
    std::unique_ptr<juce::XmlElement> root;  // "PRESET" with its data; null after an error
    PresetError error = PresetError::none;
    PresetMarks marks{};
};

PresetDocument readPresetText(const juce::String& text);
/// A file that is still being written gets ten more chances within 10 ms. Never on the audio thread.
PresetDocument readPresetFile(const juce::File& file);
/// The last check of `readPresetText`, for a document from another source.
PresetError checkPreset(const juce::XmlElement& root);

/// `product` is the text in front of "_PRESET". ':' in the name becomes '-': readers look for the last one.
juce::String writePresetText(const juce::XmlElement& root, const juce::String& product, const juce::String& displayName,
                             const juce::String& entryName, PresetMarks marks,
                             juce::Time time = juce::Time::getCurrentTime());

}  // namespace tovex
