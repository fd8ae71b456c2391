#include "engine/dsp/toolbox/files.h"

#include "engine/dsp/toolbox/foreign_text.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <memory>
#include <set>

#include <fcntl.h>
#ifdef _WIN32
#ifndef NOMINMAX
#define NOMINMAX
#endif
#include <windows.h>

#include <io.h>
#include <shellapi.h>
#include <sys/stat.h>
#else
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#ifdef __APPLE__
#include <crt_externs.h>
#else
extern char** environ;
#endif
#endif

namespace tovex {
namespace {

namespace fs = std::filesystem;

/// Null when something with that name exists. If several callers try at once, only one gets the file.
std::FILE* createNew(const fs::path& path) {
#ifdef _WIN32
    const int handle =
        _wopen(path.c_str(), _O_CREAT | _O_EXCL | _O_WRONLY | _O_BINARY | _O_NOINHERIT, _S_IREAD | _S_IWRITE);
    return handle < 0 ? nullptr : _fdopen(handle, "wb");
#else
    const int handle = open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
    return handle < 0 ? nullptr : fdopen(handle, "wb");
#endif
}

bool reachesDisk(std::FILE* file) {
    if (std::fflush(file) != 0) return false;
#ifdef _WIN32
    return _commit(_fileno(file)) == 0;
#else
    return fsync(fileno(file)) == 0;
#endif
}

bool writeWhole(const fs::path& path, const void* data, std::size_t bytes) {
    std::FILE* file = createNew(path);
    if (file == nullptr) return false;
    const bool isWritten = std::fwrite(data, 1, bytes, file) == bytes && reachesDisk(file);
    const bool isClosed = std::fclose(file) == 0;  // network drives report a full disk only here
    std::error_code error;
    return isWritten && isClosed && fs::file_size(path, error) == bytes && !error;
}

/// A name that no other instance, process or thread uses at the same time. It doesn't grow with the target's, which may
/// be as long as the disk allows.
fs::path siblingOf(const fs::path& target) {
    static std::atomic<unsigned> counter{ 0 };
    const auto unique = juce::String(juce::Time::getHighResolutionTicks()) + "-" + juce::String(counter++);
    return target.parent_path() / (unique + ".new").toStdString();
}

/// Passes a checked path on unchanged. A shell in between would run commands written into a folder's name.
bool openWithSystem(const juce::String& path) {
#ifdef _WIN32
    const auto result = ShellExecuteW(nullptr, L"open", path.toWideCharPointer(), nullptr, nullptr, SW_SHOWNORMAL);
    return reinterpret_cast<INT_PTR>(result) > 32;
#else
#ifdef __APPLE__
    char** const environ = *_NSGetEnviron();  // a plug-in on macOS can't refer to `environ` directly
    const char* const arguments[] = { "open", path.toRawUTF8(), nullptr };
#else
    // It returns at once and detaches the file manager, so that no zombie process is left in the host.
    const char* const arguments[] = { "setsid", "--fork", "xdg-open", path.toRawUTF8(), nullptr };
#endif
    pid_t process = 0;
    int status = -1;
    if (posix_spawnp(&process, arguments[0], nullptr, nullptr, const_cast<char* const*>(arguments), environ) != 0)
        return false;
    return waitpid(process, &status, 0) != process || status == 0;  // the host may already have collected the process
#endif
}

void syncFolder([[maybe_unused]] const fs::path& folder) {
#ifndef _WIN32
    // The rename itself only survives a power cut once the folder has been written.
    if (const int handle = open(folder.c_str(), O_RDONLY | O_CLOEXEC); handle >= 0) {
        fsync(handle);
        close(handle);
    }
#endif
}

#ifdef _WIN32

/// Virus scanners open a file that has just been written, and other instances read it. Windows refuses to rename it
/// until they have closed it, which takes a second on a busy machine.
Renamed rename(const fs::path& from, const fs::path& to, bool mayReplace) {
    constexpr int tries = 150;
    for (int i = 0; i < tries; ++i) {
        const DWORD flags = mayReplace ? MOVEFILE_REPLACE_EXISTING : 0;
        if (MoveFileExW(from.c_str(), to.c_str(), flags)) return Renamed::done;
        const DWORD error = GetLastError();
        if (error == ERROR_ALREADY_EXISTS || error == ERROR_FILE_EXISTS) return Renamed::taken;
        if (error != ERROR_SHARING_VIOLATION && error != ERROR_ACCESS_DENIED) break;
        Sleep(10);
    }
    return Renamed::failed;
}

#else

Renamed rename(const fs::path& from, const fs::path& to, bool mayReplace) {
    std::error_code error;
    if (!mayReplace) {
#ifdef __APPLE__
        if (renamex_np(from.c_str(), to.c_str(), RENAME_EXCL) == 0) return Renamed::done;
        if (errno != ENOTSUP) return errno == EEXIST ? Renamed::taken : Renamed::failed;
#else
        if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return Renamed::done;
        if (errno != EINVAL && errno != ENOSYS) return errno == EEXIST ? Renamed::taken : Renamed::failed;
#endif
        // Network drives can't do both in one step. But of several machines, only one can link a file to a free name.
        if (linkat(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), 0) == 0) {
            unlink(from.c_str());
            return Renamed::done;
        }
        if (errno == EEXIST || fs::exists(fs::symlink_status(to, error))) return Renamed::taken;  // a folder, or FAT
    }
    fs::rename(from, to, error);
    return error ? Renamed::failed : Renamed::done;
}

#endif

/// No file where the path isn't valid text.
juce::File readableFile(const fs::path& path) {
    try {
        const std::u8string text = path.u8string();
        const std::string_view bytes(reinterpret_cast<const char*>(text.data()), text.size());
        if (isUtf8(bytes)) return juce::File(juce::String::fromUTF8(bytes.data(), static_cast<int>(bytes.size())));
    } catch (const std::exception&) {  // Windows allows names that have no UTF-8
    }
    return {};
}

/// Whether a folder lies somewhere inside another one. Both without links.
bool isInside(const fs::path& path, const fs::path& folder) {
    return std::ranges::mismatch(path, folder).in2 == folder.end();
}

/// Enters every folder once, however links lead. Links are followed last: their target may itself be in this folder.
/// One that leads back to a folder around this one would lead to the whole disk.
template <typename Enter, typename Visit>
void walk(const fs::path& top, Enter enter, Visit visit) {
    std::set<fs::path> entered;
    std::vector<fs::path> folders{ top }, links;
    std::error_code error;
    const fs::path realTop = fs::canonical(top, error);
    while (!folders.empty() || !links.empty()) {
        const bool isLink = folders.empty();
        auto& next = isLink ? links : folders;
        const fs::path current = std::move(next.back());
        next.pop_back();
        fs::path real = fs::canonical(current, error);
        if (std::error_code gone; error && fs::is_directory(current, gone)) {  // MinGW's fails on network drives
            real = current;
            error.clear();
        }
        if (error || (isLink && isInside(realTop, real)) || !entered.insert(real).second) continue;
        enter(current);
        for (fs::directory_iterator entry(current, error), end; !error && entry != end; entry.increment(error)) {
            std::error_code gone;
            if (entry->is_directory(gone))
                (entry->is_symlink(gone) ? links : folders).push_back(entry->path());
            else
                visit(*entry);
        }
    }
}

std::vector<juce::File> sorted(std::vector<juce::File> files) {
    std::ranges::sort(files, {}, [](const juce::File& file) -> const juce::String& { return file.getFullPathName(); });
    return files;
}

}  // namespace

std::filesystem::path nativePath(const juce::File& file) {
    return reinterpret_cast<const char8_t*>(file.getFullPathName().toRawUTF8());
}

FileStamp stampOf(const juce::File& file) {
    const auto path = nativePath(file);
#ifdef _WIN32
    const HANDLE handle =
        CreateFileW(path.c_str(), FILE_READ_ATTRIBUTES, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                    OPEN_EXISTING, FILE_FLAG_BACKUP_SEMANTICS, nullptr);
    if (handle == INVALID_HANDLE_VALUE) return {};
    BY_HANDLE_FILE_INFORMATION found{};  // the standard library only knows whole seconds
    const bool isKnown = GetFileInformationByHandle(handle, &found) != 0;
    CloseHandle(handle);
    if (!isKnown) return {};
    const auto whole = [](DWORD high, DWORD low) {
        return static_cast<std::int64_t>(static_cast<std::uint64_t>(high) << 32 | low);
    };
    return { whole(found.ftLastWriteTime.dwHighDateTime, found.ftLastWriteTime.dwLowDateTime),
             whole(found.nFileSizeHigh, found.nFileSizeLow), whole(found.nFileIndexHigh, found.nFileIndexLow) };
#else
    struct stat found {};  // time stamps are coarse: two files written one after the other may share one
    if (stat(path.c_str(), &found) != 0) return {};
#ifdef __APPLE__
    const timespec& time = found.st_mtimespec;
#else
    const timespec& time = found.st_mtim;
#endif
    return { time.tv_sec * 1000000000LL + time.tv_nsec, found.st_size, static_cast<std::int64_t>(found.st_ino) };
#endif
}

Renamed renameFile(const juce::File& from, const juce::File& to, bool mayReplace) {
    return rename(nativePath(from), nativePath(to), mayReplace);
}

PreparedFile::PreparedFile(const juce::File& file, const void* data, std::size_t bytes) : target(nativePath(file)) {
    std::error_code error;
    if (fs::is_symlink(target, error)) {  // the link stays and its target gets the new content
        const auto linked = fs::canonical(target, error);
        // A device would be replaced by the new file, for every program on the machine.
        if (!error && fs::is_regular_file(linked, error)) target = linked;
    }
    sibling = siblingOf(target);
    if (writeWhole(sibling, data, bytes)) return;
    fs::remove(sibling, error);
    sibling.clear();
}

PreparedFile::PreparedFile(PreparedFile&& other) noexcept
    : target(std::move(other.target)), sibling(std::exchange(other.sibling, {})) {}

PreparedFile::~PreparedFile() {
    std::error_code error;
    if (isWritten()) fs::remove(sibling, error);
}

Renamed PreparedFile::putInPlace(bool mayReplace) {
    if (!isWritten()) return Renamed::failed;
    const Renamed result = rename(sibling, target, mayReplace);
    if (result != Renamed::done) return result;
    sibling.clear();
    syncFolder(target.parent_path());
    return result;
}

bool replaceFile(const juce::File& target, const void* data, std::size_t bytes) {
    return PreparedFile(target, data, bytes).putInPlace(true) == Renamed::done;
}

bool replaceFile(const juce::File& target, const juce::MemoryBlock& data) {
    return replaceFile(target, data.getData(), data.getSize());
}

bool replaceFile(const juce::File& target, const juce::String& utf8Text) {
    return replaceFile(target, utf8Text.toRawUTF8(), utf8Text.getNumBytesAsUTF8());
}

juce::File fileIn(const juce::File& folder, const juce::String& name) {
    return juce::File(folder.getFullPathName() + juce::File::getSeparatorString() + name);
}

std::vector<juce::File> listFiles(const juce::File& folder, std::string_view extension) {
    std::vector<juce::File> files;
    const juce::String ending(extension.data(), extension.size());
    walk(
        nativePath(folder), [](const fs::path&) {},
        [&](const fs::directory_entry& entry) {
            std::error_code gone;
            const auto file = readableFile(entry.path());
            if (file.hasFileExtension(ending) && entry.is_regular_file(gone)) files.push_back(file);
        });
    return sorted(std::move(files));
}

std::vector<juce::File> listFolders(const juce::File& folder) {
    std::vector<juce::File> folders;
    walk(
        nativePath(folder),
        [&](const fs::path& path) {
            if (const auto file = readableFile(path); file != juce::File()) folders.push_back(file);
        },
        [](const fs::directory_entry&) {});
    return sorted(std::move(folders));
}

std::vector<juce::File> entriesOf(const juce::File& folder) {
    std::vector<juce::File> entries;
    std::error_code error;
    for (fs::directory_iterator entry(nativePath(folder), error), end; !error && entry != end; entry.increment(error))
        if (const auto file = readableFile(entry->path()); file != juce::File()) entries.push_back(file);
    return entries;
}

juce::File claimFile(const juce::File& wanted) {
    for (int number = 1;; ++number) {
        const auto file = number == 1 ? wanted
                                      : fileIn(wanted.getParentDirectory(), wanted.getFileNameWithoutExtension() +
                                                                                " (" + juce::String(number) + ")" +
                                                                                wanted.getFileExtension());
        const auto path = nativePath(file);
        if (std::FILE* const claimed = createNew(path); claimed != nullptr) {
            std::fclose(claimed);
            return file;
        }
        std::error_code error;
        if (!fs::exists(fs::symlink_status(path, error))) return {};  // the name isn't the problem
    }
}

juce::String possibleFileName(const juce::String& typed) {
    constexpr int longestBytes = 251;  // most disks allow 255
    juce::String name;
    // The rest is never copied: names from strangers may have megabytes, and each step takes as long as the name is.
    for (auto character = typed.getCharPointer(); !character.isEmpty() && name.length() < longestBytes; ++character)
        if ((name.isNotEmpty() || !character.isWhitespace()) && *character >= ' ' && *character != 0x7f &&
            juce::String("\\/:*?\"<>|").indexOfChar(*character) < 0)
            name << juce::String::charToString(*character);
    name = name.trimEnd();
    // Windows opens a device under these names, whatever ending follows.
    const auto device = name.upToFirstOccurrenceOf(".", false, false).trimEnd();
    const bool isNumbered = device.length() == 4 && juce::CharacterFunctions::isDigit(device[3]) &&
                            (device.startsWithIgnoreCase("COM") || device.startsWithIgnoreCase("LPT"));
    if (isNumbered || juce::StringArray{ "CON", "PRN", "AUX", "NUL" }.contains(device, true))
        name = device + "_" + name.substring(device.length());
    while (name.getNumBytesAsUTF8() > longestBytes) name = name.dropLastCharacters(1);
    return name.trimCharactersAtEnd(". ");
}

juce::String placeInside(const juce::String& path) {
    constexpr int longestPath = 1024;  // folders are made by recursion, which thousands within each other would end
    if (path.length() > longestPath) return {};
    auto parts = juce::StringArray::fromTokens(path.replaceCharacter('\\', '/'), "/", {});
    for (auto& part : parts) {
        part = possibleFileName(part);
        if (part.isEmpty()) return {};
    }
    return parts.joinIntoString("/");
}

bool openFolder(const juce::String& path) {
    const bool isPage = path.startsWith("https://");
    return (isPage || (juce::File::isAbsolutePath(path) && juce::File(path).isDirectory())) && openWithSystem(path);
}

}  // namespace tovex
