// Files in whatever state they are found: edited by hand, written by other programs, or left half written by a process
// that was killed.
#pragma once

#include <juce_core/juce_core.h>

#include <memory>
#include <vector>

namespace tovex {

/// Opens a file for reading, null when that fails. Only regular files are opened: a pipe or a link to a device would
/// block the host for ever. Everything that reads a file from outside starts here.
std::unique_ptr<juce::FileInputStream> openFile(const juce::File& file);
/// Reads the whole content of a file. False when there is none, or more than `longestBytes`.
[[nodiscard]] bool readFile(const juce::File& file, juce::MemoryBlock& content, juce::int64 longestBytes);
/// The same for small texts, empty when it fails.
juce::String readText(const juce::File& file, juce::int64 longestBytes = 1 << 20);

/// True when it was last changed more than ten minutes ago. A newer one may belong to a running process.
bool isAbandoned(const juce::File& fileOrFolder);
/// The files that `replaceFile` left in this folder when its process was killed.
std::vector<juce::File> abandonedFiles(const juce::File& folder);

}  // namespace tovex
