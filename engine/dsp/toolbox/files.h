// Writing files without ever losing the old one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string_view>
#include <vector>

namespace juce {
class File;
class MemoryBlock;
class String;
}  // namespace juce

namespace tovex {

/// For the standard library. Windows wouldn't read a plain string as UTF-8, and would miss a folder named Jürg.
std::filesystem::path nativePath(const juce::File& file);

/// Writes a sibling, makes sure that all of it has reached the disk, and renames it over `target`. Until the rename the
/// old file is untouched; a full disk, a read-only folder or a crash leaves it as it was. False when the new content
/// couldn't be written. Creates no folder. [not the audio thread]
[[nodiscard]] bool replaceFile(const juce::File& target, const void* data, std::size_t bytes);
[[nodiscard]] bool replaceFile(const juce::File& target, const juce::MemoryBlock& data);
[[nodiscard]] bool replaceFile(const juce::File& target, const juce::String& utf8Text);

/// Distinguishes a file from another one that has taken its place. All zero when there is none.
struct FileStamp {
    std::int64_t time = 0, bytes = 0, id = 0;
    bool operator==(const FileStamp&) const = default;
};
FileStamp stampOf(const juce::File& file);

/// Gives a file or a folder another name on the same disk, at once or not at all.
enum class Renamed { done, taken, failed };
[[nodiscard]] Renamed renameFile(const juce::File& from, const juce::File& to, bool mayReplace);

/// `replaceFile` in two steps: several files can be written before the first of them appears. A file that isn't put in
/// place leaves nothing behind.
class PreparedFile {
public:
    PreparedFile(const juce::File& target, const void* data, std::size_t bytes);
    PreparedFile(PreparedFile&& other) noexcept;
    PreparedFile& operator=(PreparedFile&&) = delete;
    ~PreparedFile();

    bool isWritten() const noexcept { return !sibling.empty(); }
    [[nodiscard]] Renamed putInPlace(bool mayReplace);

private:
    std::filesystem::path target, sibling;  // no sibling: nothing to put in place
};

/// An empty file that is the caller's alone, also when other instances and programs ask for the same name at the same
/// moment: `wanted`, or the first free "wanted (2)". Fill it with `replaceFile`, or delete it if that fails. No file
/// (juce::File()) when none could be made. Creates no folder. [not the audio thread]
[[nodiscard]] juce::File claimFile(const juce::File& wanted);

/// What the user typed, as a name that a file or folder can have on every system, so that a preset made on one opens on
/// the others. An extension of four characters still fits after it. Empty when nothing usable is left: ask again.
juce::String possibleFileName(const juce::String& typed);

/// A place that an archive or a project names, as one that lies inside any folder on every system: "Stage/Haze". Empty
/// when a part of it has no possible name, such as "..", and when it is longer than any real one.
juce::String placeInside(const juce::String& path);

/// The file or folder with this name in a folder; '/' leads into subfolders. For names chosen by users and strangers:
/// JUCE's own function takes "~Haze" for a user's home.
juce::File fileIn(const juce::File& folder, const juce::String& name);

/// All files with this extension (".txt", in any case) in the folder and everywhere below it, sorted by path. No folder
/// is entered twice, wherever links lead, and names that a juce::File can't hold are left out.
std::vector<juce::File> listFiles(const juce::File& folder, std::string_view extension);
/// The folder and all folders below it, by the same rules.
std::vector<juce::File> listFolders(const juce::File& folder);
/// Files and folders that lie directly in this one, in any order. The framework's own search reads beyond the end of a
/// name that isn't UTF-8, and old files on a Linux desktop may have such names.
std::vector<juce::File> entriesOf(const juce::File& folder);

/// Puts a file or a folder into the system's trash, from which a file manager can put it back. False when it couldn't
/// be moved.
[[nodiscard]] bool moveToTrash(const juce::File& file);

/// Shows a folder in the system's file manager, or a page ("https://...") in its browser. False when there is no such
/// folder, or no program to show it. [not the audio thread]
bool openFolder(const juce::String& path);

}  // namespace tovex
