// Files in whatever state they are found: edited by hand, written by other programs, or left half written by a process
// that was killed.
#pragma once

#include <juce_core/juce_core.h>

#include <memory>
#include <string_view>
#include <vector>

namespace tovex {

/// Opens a file for reading, null when that fails. Only regular files are opened: a pipe or a link to a device would
/// block the host for ever. Everything that reads a file from outside starts here.
std::unique_ptr<juce::FileInputStream> openFile(const juce::File& file);
/// Reads the whole content of a file. False when there is none, or more than `longestBytes`.
[[nodiscard]] bool readFile(const juce::File& file, juce::MemoryBlock& content, juce::int64 longestBytes);
/// The same for small texts, empty when it fails.
juce::String readText(const juce::File& file, juce::int64 longestBytes = 1 << 20);

/// All files with this extension (".txt", in any case) in the folder and everywhere below it, sorted by path. No folder
/// is entered twice, wherever links lead, and names that a juce::File can't hold are left out.
std::vector<juce::File> listFiles(const juce::File& folder, std::string_view extension);
/// The folder and all folders below it, by the same rules.
std::vector<juce::File> listFolders(const juce::File& folder);
/// Files and folders that lie directly in this one, in any order. The framework's own search reads beyond the end of a
/// name that isn't UTF-8, and old files on a Linux desktop may have such names.
std::vector<juce::File> entriesOf(const juce::File& folder);

/// True when it was last changed more than ten minutes ago. A newer one may belong to a running process.
bool isAbandoned(const juce::File& fileOrFolder);
/// The files that `replaceFile` left in this folder when its process was killed.
std::vector<juce::File> abandonedFiles(const juce::File& folder);

}  // namespace tovex
