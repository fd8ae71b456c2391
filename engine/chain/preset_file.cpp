/*
 * Turns a preset's one-line text into a checked XML document and back. Reading goes through
 * trailer, base64, zip entry, binary XML and root check, and the first step that fails ends it
 * with an error code and a null root. Writing applies the same layers in reverse order and puts
 * the trailer behind them, so a change in one direction has to be matched in the other.
 */
#include "engine/chain/preset_file.h"

#include "engine/dsp/toolbox/archive_reader.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/xml.h"

namespace tovex {
namespace {

constexpr juce::int64 maxFileBytes = 16 << 20;   // the largest preset that can be drawn has 9 MB
constexpr std::size_t maxEntryBytes = 32 << 20;  // a few kilobytes can unpack to gigabytes
constexpr int shortestText = 10, readAttempts = 11;

PresetDocument failure(PresetError error) {
    return { nullptr, error, {} };
}

}  // namespace

PresetError checkPreset(const juce::XmlElement& root) {
    if (!root.getTagName().equalsIgnoreCase("PRESET")) return PresetError::notAPreset;
    // An empty document would reset every control and call it a success.
    return root.getFirstChildElement() != nullptr ? PresetError::none : PresetError::notXml;
}

PresetDocument readPresetText(const juce::String& text) {
    const auto trailer = PresetTrailer::find(text.toRawUTF8());
    if (!trailer) return failure(PresetError::noEndMark);
    // The trailer was found behind the second colon, so that colon exists here; without it JUCE
    // would return the whole rest of the text as the body.
    const auto body = text.fromFirstOccurrenceOf(":", false, false).upToFirstOccurrenceOf(":", false, false);
    juce::MemoryOutputStream archiveBytes;
    if (!juce::Base64::convertFromBase64(archiveBytes, body)) return failure(PresetError::notBase64);

    ArchiveReader archive(archiveBytes.getMemoryBlock(), { .entryBytes = maxEntryBytes });
    if (archive.entries().empty()) return failure(PresetError::emptyArchive);
    juce::MemoryBlock content;
    if (!archive.read(archive.entries().front(), content)) return failure(PresetError::unreadableEntry);
    if (content.isEmpty()) return failure(PresetError::emptyEntry);

    auto root = xmlFromBinary(content.getData(), content.getSize());
    if (root == nullptr) return failure(PresetError::notXml);
    if (const auto error = checkPreset(*root); error != PresetError::none) return failure(error);
    // A preset without a rank tag gets the default marks, which read as "A00".
    return { std::move(root), PresetError::none, trailer->marks.value_or(PresetMarks{}) };
}

PresetDocument readPresetFile(const juce::File& file) {
    if (!file.existsAsFile()) return failure(PresetError::noFile);
    if (file.getSize() > maxFileBytes) return failure(PresetError::notXml);
    // A text below ten characters counts as unfinished. The first attempt doesn't wait and the ten
    // others sleep 1 ms each; a missing or oversized file has returned above and isn't retried.
    for (int attempt = 0; attempt < readAttempts; ++attempt) {
        if (attempt > 0) juce::Thread::sleep(1);
        const auto text = readText(file, maxFileBytes);
        if (text.length() >= shortestText) return readPresetText(text);
    }
    return failure(PresetError::tooShort);
}

juce::String writePresetText(const juce::XmlElement& root, const juce::String& product, const juce::String& displayName,
                             const juce::String& entryName, PresetMarks marks, juce::Time time) {
    juce::ZipFile::Builder builder;
    // xmlToBinary returns a temporary, so the stream has to keep its own copy (true) until
    // writeToStream reads it.
    builder.addEntry(new juce::MemoryInputStream(xmlToBinary(root), true), 9, entryName + ".xml",
                     time);  // the builder owns it
    juce::MemoryOutputStream archive;
    builder.writeToStream(archive, nullptr);
    return product + "_PRESET:" + juce::Base64::toBase64(archive.getData(), archive.getDataSize()) + ":END" +
           PresetTrailer{ .name = displayName, .marks = marks }.text();
}

}  // namespace tovex
