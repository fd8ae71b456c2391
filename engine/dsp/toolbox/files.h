// Writing files without ever losing the old one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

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

}  // namespace tovex
