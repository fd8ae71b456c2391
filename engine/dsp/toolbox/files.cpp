#include "engine/dsp/toolbox/files.h"

#include "engine/dsp/toolbox/file_names.h"

#include <juce_core/juce_core.h>

#include <atomic>
#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <sys/stat.h>
#ifdef _WIN32
#ifndef NOMINMAX
#define NOMINMAX
#endif
#include <windows.h>

#include <io.h>
#else
#include <unistd.h>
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

}  // namespace tovex
