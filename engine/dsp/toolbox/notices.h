// What the user must hear of, from places that have no window: a recording that couldn't be written, for instance.
#pragma once

#include <juce_core/juce_core.h>

#include <optional>

namespace tovex {

struct Notice {
    juce::String title, text;
    bool operator==(const Notice&) const = default;
};

/// Waits for the next window, of whichever instance. What is waiting already isn't said twice. [not the audio thread]
void addNotice(const juce::String& title, const juce::String& text);
/// The same for a file of the plug-in's own that couldn't be written into this folder. [not the audio thread]
void tellUnwritten(const juce::String& title, const juce::File& folder);
/// The oldest one, or nothing. [not the audio thread]
std::optional<Notice> takeNotice();

}  // namespace tovex
