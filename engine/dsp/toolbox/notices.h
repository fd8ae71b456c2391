// Messages to the user from code that has no window: that a recording couldn't be written, for instance.
#pragma once

#include <juce_core/juce_core.h>

#include <optional>

namespace tovex {

struct Notice {
    juce::String title, text;
    bool operator==(const Notice&) const = default;
};

/// Shown by the next window of any instance. A notice that is already waiting isn't added twice. [not the audio thread]
void addNotice(const juce::String& title, const juce::String& text);
/// The same for one of the plug-in's own files that couldn't be written to this folder. [not the audio thread]
void tellUnwritten(const juce::String& title, const juce::File& folder);
/// The oldest one, or nothing. [not the audio thread]
std::optional<Notice> takeNotice();

}  // namespace tovex
