#include "gui/window/update_file.h"

#include "engine/dsp/toolbox/archive_reader.h"
#include "engine/dsp/toolbox/files.h"

#include <algorithm>

namespace tovex {
namespace {

/// Where an entry belongs below the folder, or nothing: absolute names and steps upwards lead to other people's files.
juce::String placeInside(const juce::String& entryPath) {
    auto parts = juce::StringArray::fromTokens(entryPath.replaceCharacter('\\', '/'), "/", {});
    for (auto& part : parts) {
        part = possibleFileName(part);
        if (part.isEmpty()) return {};
    }
    return parts.joinIntoString("/");
}

bool moveOver(const juce::File& from, const juce::File& to) {
    if (to.getParentDirectory().createDirectory().failed()) return false;
    std::error_code error;
    std::filesystem::rename(nativePath(from), nativePath(to), error);
    return !error;
}

bool unpack(const juce::File& archive, const juce::File& folder, juce::StringArray& files) {
    constexpr std::size_t largest = 256 << 20;
    ArchiveReader reader(archive, { .packedBytes = largest, .entryBytes = largest, .allBytes = largest });
    juce::MemoryBlock content;
    for (const auto& entry : reader.entries()) {
        const auto place = entry.isPlainFile ? placeInside(entry.path) : juce::String();
        if (place.isEmpty()) continue;
        const auto file = folder.getChildFile(place);
        if (!reader.read(entry, content) || file.getParentDirectory().createDirectory().failed() ||
            !replaceFile(file, content))
            return false;
        files.addIfNotAlreadyThere(place);
    }
    return !files.isEmpty();
}

}  // namespace

UpdateResult installUpdate(const juce::File& archive, const juce::File& folder) {
    const auto unpacked = folder.getSiblingFile("Update " + juce::Uuid().toString());
    juce::StringArray files;
    UpdateResult result;
    result.isInstalled = unpack(archive, unpacked, files);
    const auto readMe = archive.getFileNameWithoutExtension() + "_ReadMe.txt";
    for (const auto& place : files) {
        if (!result.isInstalled) break;
        if (place == readMe)
            result.readMe = unpacked.getChildFile(place).loadFileAsString();
        else
            result.isInstalled = moveOver(unpacked.getChildFile(place), folder.getChildFile(place));
    }
    unpacked.deleteRecursively();
    return result;
}

}  // namespace tovex
