// The trash as file managers keep it: the file itself, and beside it a note of where it was.
#include "engine/dsp/toolbox/trash.h"

#include "engine/dsp/toolbox/files.h"

#include <juce_core/juce_core.h>

#if JUCE_LINUX || JUCE_BSD
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace tovex {

#if JUCE_LINUX || JUCE_BSD

namespace {

namespace fs = std::filesystem;

bool makePrivateFolder(const fs::path& folder) {
    std::error_code error;
    // An error here needs no check of its own: without the parent, `mkdir` fails as well. Only the
    // last folder is made with access for its owner alone.
    fs::create_directories(folder.parent_path(), error);
    return mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST;
}

std::string escaped(const std::string& path) {
    constexpr std::string_view plain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.~/";
    std::string result;
    for (const char c : path)
        if (plain.find(c) != std::string_view::npos) {
            result += c;
        } else {
            // Unsigned, because a negative char would index outside the digits. An é becomes
            // %C3%A9, one group for each byte.
            const auto byte = static_cast<unsigned char>(c);
            result += { '%', "0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15] };
        }
    return result;
}

/// Creating the note reserves the name. Returns false when it can't be written.
bool writeNote(const fs::path& note, const std::string& originalPath) {
    // O_EXCL lets only one process create a given note. The others get EEXIST, which `moveInto`
    // reads from errno to try the next name.
    const int handle = open(note.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (handle < 0) return false;
    const std::string text = "[Trash Info]\nPath=" + escaped(originalPath) + "\nDeletionDate=" +
                             juce::Time::getCurrentTime().formatted("%Y-%m-%dT%H:%M:%S").toStdString() + "\n";
    const bool isWritten = write(handle, text.data(), text.size()) == static_cast<ssize_t>(text.size());
    // `close` comes first in the condition so that the handle is closed even after a failed write.
    // A note that is only partly written is removed again.
    if (close(handle) == 0 && isWritten) return true;
    unlink(note.c_str());
    return false;
}

// The note is written before the file moves, so the name is taken by then, and it is removed if
// the move fails. Names that are in use get a number: "a.wav", then "a 2.wav".
bool moveInto(const fs::path& trash, const fs::path& file, const std::string& originalPath) {
    const fs::path files = trash / "files", notes = trash / "info";
    if (!makePrivateFolder(trash) || !makePrivateFolder(files) || !makePrivateFolder(notes)) return false;
    const auto name = juce::String::fromUTF8(file.filename().c_str());
    const auto stem = name.upToLastOccurrenceOf(".", false, false), extension = name.substring(stem.length());
    for (int number = 1; number < 10000; ++number) {
        // The note's extension must fit after the longest name.
        constexpr std::size_t longest = 240;
        const auto tail = (number > 1 ? " " + juce::String(number) : juce::String()) + extension;
        auto head = stem;
        // Shortened by characters, not bytes, so that the UTF-8 stays whole. Only the stem gives
        // way; the number and the extension remain.
        while (head.isNotEmpty() && head.getNumBytesAsUTF8() + tail.getNumBytesAsUTF8() > longest)
            head = head.dropLastCharacters(1);
        const std::string chosen = (head + tail).toStdString();
        const fs::path target = files / chosen, note = notes / (chosen + ".trashinfo");
        std::error_code error;
        // The status of the link itself, so that a link to nothing also counts as taken. `rename`
        // would replace it without asking.
        if (fs::exists(fs::symlink_status(target, error))) continue;
        if (!writeNote(note, originalPath)) {
            if (errno == EEXIST) continue;
            return false;
        }
        if (std::rename(file.c_str(), target.c_str()) == 0) return true;
        // `rename` fails between disks, for instance. Without this, the trash would list a file
        // that it doesn't hold.
        unlink(note.c_str());
        return false;
    }
    return false;
}

/// The folder at which the file's disk begins, since files can only be renamed within one.
fs::path topOfDisk(const fs::path& file) {
    struct stat start {
    }, above{};
    if (lstat(file.c_str(), &start) != 0) return {};
    fs::path top = file;
    // Climbs while the parent is on the same device. With a disk mounted at /mnt/usb,
    // /mnt/usb/a/b.wav leads to /mnt/usb. The root has no relative path and ends the loop.
    while (top.has_relative_path() && stat(top.parent_path().c_str(), &above) == 0 && above.st_dev == start.st_dev)
        top = top.parent_path();
    return top;
}

}  // namespace

bool moveToTrash(const juce::File& file) {
    const fs::path path = nativePath(file);
    const auto data = juce::SystemStats::getEnvironmentVariable("XDG_DATA_HOME", {});
    const auto home = juce::File::getSpecialLocation(juce::File::userHomeDirectory).getChildFile(".local/share");
    // A relative path in the variable counts as none, and the folder in the user's home applies.
    const fs::path trash = nativePath(juce::File::isAbsolutePath(data) ? juce::File(data) : home) / "Trash";
    if (moveInto(trash, path, path.string())) return true;
    const fs::path top = topOfDisk(path);
    // Empty when the file can't be examined. When both are equal, the path is itself where a disk
    // begins and can't be moved into a folder below it.
    if (top.empty() || top == path) return false;
    // The trash on the file's own disk notes the path relative to the top of that disk, so it
    // still holds when the disk is mounted elsewhere.
    return moveInto(top / (".Trash-" + std::to_string(getuid())), path, path.lexically_relative(top).string());
}

#else

bool moveToTrash(const juce::File& file) {
    // JUCE reports success for a file that doesn't exist; here that is a failure.
    return file.exists() && file.moveToTrash();
}

#endif

}  // namespace tovex
