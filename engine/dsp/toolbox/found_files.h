// Files as they are found: written by hand, by other programs, or half by a process that was killed.
#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace tovex {

/// The whole content of a file, false when there is none or more than `longestBytes`. Only regular files are opened: a
/// pipe, or a link to a device, under a name that we read would hold up the host for good.
[[nodiscard]] bool readFile(const juce::File& file, juce::MemoryBlock& content, juce::int64 longestBytes);
/// The same for small texts, empty when it fails.
juce::String readText(const juce::File& file, juce::int64 longestBytes = 1 << 20);

/// Nobody has touched it for ten minutes. What is younger may belong to a process that is at work.
bool isAbandoned(const juce::File& fileOrFolder);
/// What `replaceFile` has left in this folder when its process was killed.
std::vector<juce::File> abandonedFiles(const juce::File& folder);

}  // namespace tovex
