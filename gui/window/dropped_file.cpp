/*
 * Tells from a dragged path what kind of file it is. The name is tested for an update, a pack, a
 * preset and a MIDI file in this order, and the first fit wins. Contents are read only for a
 * preset, and only if its header matters.
 */
#include "gui/window/dropped_file.h"

#include "engine/dsp/toolbox/found_files.h"

namespace tovex {
namespace {

constexpr const char* updatePrefix = "ZARN Tovex_UPDATE_";
constexpr const char* packPrefix = "ZARN Tovex_PACK_";

/// The part between the two, or nothing when the name has another form. Upper and lower case count as different.
juce::String between(const juce::String& name, const char* prefix, const char* ending) {
    const juce::String head(prefix), tail(ending);
    // The strict comparison demands at least one character in between and keeps prefix and ending
    // from overlapping. For a pack called "Stage", the 16 characters of the prefix and the 4 of
    // ".zip" are cut from 25.
    const bool fits = name.startsWith(head) && name.endsWith(tail) && name.length() > head.length() + tail.length();
    return fits ? name.substring(head.length(), name.length() - tail.length()) : juce::String();
}

bool hasHeader(const juce::File& file, const juce::String& header) {
    char start[1024];
    const auto stream = openFile(file);
    const int length = stream != nullptr ? stream->read(start, sizeof start) : 0;
    const auto wanted = header + "_PRESET:";
    const auto bytes = wanted.getNumBytesAsUTF8();
    // Without a stream the length is 0, and a file shorter than the header fails here too, so only
    // bytes that were read are compared.
    return length >= static_cast<int>(bytes) && std::memcmp(start, wanted.toRawUTF8(), bytes) == 0;
}

}  // namespace

juce::String packNameOf(const juce::String& fileName) {
    const auto name = between(fileName, packPrefix, ".zip");
    return name.length() >= 2 ? name : juce::String();
}

DroppedFile classifyDrop(const juce::StringArray& paths, const juce::String& presetHeader, bool fromAnyProduct) {
    if (paths.size() != 1 || !juce::File::isAbsolutePath(paths[0])) return {};
    const juce::File file(paths[0]);
    if (!file.existsAsFile()) return {};
    const auto fileName = file.getFileName();
    // Only leading digits count: "142b" gives 142. A name of another form gives 0, which is out of
    // range and goes on to the next tests.
    const int number = between(fileName, updatePrefix, ".zip").initialSectionContainingOnly("0123456789").getIntValue();
    if (number >= 101 && number <= 199) return { DroppedFile::update, juce::String(number), file };
    if (const auto name = packNameOf(fileName); name.isNotEmpty()) return { DroppedFile::pack, name, file };
    // The empty prefix fits every name. The file is opened last, when the name already fits.
    if (const auto name = between(fileName, "", ".txt");
        name.length() >= 2 && (fromAnyProduct || hasHeader(file, presetHeader)))
        return { DroppedFile::preset, name, file };
    if (fileName.endsWith(".mid")) return { DroppedFile::midi, {}, file };
    return {};
}

}  // namespace tovex
