#include "engine/dsp/toolbox/found_files.h"

#include "engine/dsp/toolbox/files.h"

namespace tovex {

std::unique_ptr<juce::FileInputStream> openFile(const juce::File& file) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(nativePath(file), error)) return nullptr;
    auto stream = std::make_unique<juce::FileInputStream>(file);
    return stream->openedOk() ? std::move(stream) : nullptr;
}

bool readFile(const juce::File& file, juce::MemoryBlock& content, juce::int64 longestBytes) {
    const auto stream = openFile(file);
    const juce::int64 bytes = stream != nullptr ? stream->getTotalLength() : -1;
    content.reset();
    return bytes >= 0 && bytes <= longestBytes &&
           stream->readIntoMemoryBlock(content, static_cast<juce::pointer_sized_int>(bytes)) ==
               static_cast<std::size_t>(bytes);
}

juce::String readText(const juce::File& file, juce::int64 longestBytes) {
    juce::MemoryBlock content;
    if (!readFile(file, content, longestBytes)) return {};
    return juce::String::createStringFromData(content.getData(), static_cast<int>(content.getSize()));
}

bool isAbandoned(const juce::File& fileOrFolder) {
    return fileOrFolder.getLastModificationTime() < juce::Time::getCurrentTime() - juce::RelativeTime::minutes(10);
}

std::vector<juce::File> abandonedFiles(const juce::File& folder) {
    std::vector<juce::File> found;
    for (const auto& file : entriesOf(folder)) {
        // Ticks and a counter, unlike any date that a user writes.
        const auto parts = juce::StringArray::fromTokens(file.getFileNameWithoutExtension(), "-", {});
        constexpr int fewestTicks = 9;
        const bool isOurs = file.hasFileExtension(".new") && file.existsAsFile() && parts.size() == 2 &&
                            parts[0].length() >= fewestTicks && parts.joinIntoString({}).containsOnly("0123456789");
        if (isOurs && isAbandoned(file)) found.push_back(file);
    }
    return found;
}

}  // namespace tovex
