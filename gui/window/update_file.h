// Updates come as archives that are dropped on the window.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

struct UpdateResult {
    bool isInstalled = false;
    juce::String readMe;  // what the archive says about itself, if it does
};

/// Unpacks beside `folder` first and moves the files in when all of them are whole: a damaged archive, a full disk or a
/// name that leads elsewhere changes nothing. [not the message thread]
UpdateResult installUpdate(const juce::File& archive, const juce::File& folder);

}  // namespace tovex
