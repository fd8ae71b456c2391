#include "engine/dsp/files.h"

#include <juce_core/juce_core.h>

#include <atomic>
#include <cstdio>
#include <memory>

#ifdef _WIN32
#include <io.h>
#else
#include <fcntl.h>
#include <unistd.h>
#endif

namespace tovex {
namespace {

namespace fs = std::filesystem;

std::FILE* openNew(const fs::path& path) {
#ifdef _WIN32
    return _wfopen(path.c_str(), L"wbx");
#else
    return std::fopen(path.c_str(), "wbxe");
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
    std::FILE* file = openNew(path);
    if (file == nullptr) return false;
    const bool isWritten = std::fwrite(data, 1, bytes, file) == bytes && reachesDisk(file);
    const bool isClosed = std::fclose(file) == 0;  // network drives report a full disk only here
    std::error_code error;
    return isWritten && isClosed && fs::file_size(path, error) == bytes && !error;
}

/// A name that no other instance, process or thread uses at the same time.
fs::path siblingOf(const fs::path& target) {
    static std::atomic<unsigned> counter{ 0 };
    const auto unique = juce::String(juce::Time::getHighResolutionTicks()) + "-" + juce::String(counter++);
    auto name = target.filename();
    name += ("." + unique + ".new").toStdString();
    return target.parent_path() / name;
}

void syncFolder([[maybe_unused]] const fs::path& folder) {
#ifndef _WIN32
    // The rename itself is only safe from a power cut once the folder has been written.
    if (const int handle = open(folder.c_str(), O_RDONLY | O_CLOEXEC); handle >= 0) {
        fsync(handle);
        close(handle);
    }
#endif
}

}  // namespace

std::filesystem::path nativePath(const juce::File& file) {
    return reinterpret_cast<const char8_t*>(file.getFullPathName().toRawUTF8());
}

bool replaceFile(const juce::File& file, const void* data, std::size_t bytes) {
    std::error_code error;
    auto target = nativePath(file);
    if (fs::is_symlink(target, error)) {  // the link stays and its target gets the new content
        const auto linked = fs::canonical(target, error);
        if (!error) target = linked;
    }
    const auto sibling = siblingOf(target);
    const bool isReplaced = writeWhole(sibling, data, bytes) && (fs::rename(sibling, target, error), !error);
    if (isReplaced)
        syncFolder(target.parent_path());
    else
        fs::remove(sibling, error);
    return isReplaced;
}

bool replaceFile(const juce::File& target, const juce::MemoryBlock& data) {
    return replaceFile(target, data.getData(), data.getSize());
}

bool replaceFile(const juce::File& target, const juce::String& utf8Text) {
    return replaceFile(target, utf8Text.toRawUTF8(), utf8Text.getNumBytesAsUTF8());
}

}  // namespace tovex
