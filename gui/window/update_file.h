// Updates are archives that are dropped on the window.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

struct UpdateResult {
    bool isInstalled = false;
    juce::String readMe;  // the archive's own description, if it has one
};

/// Unpacks beside `folder` first, and moves the files in once all of them are complete. A damaged archive or a full
/// disk changes nothing, and nothing is written outside `folder`. [not the message thread]
UpdateResult installUpdate(const juce::File& archive, const juce::File& folder);

}  // namespace tovex
