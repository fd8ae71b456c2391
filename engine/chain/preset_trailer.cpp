/*
 * Reads and rewrites what stands behind a preset's ":END", and maps preset names to files in the
 * preset folder. The trailer's colon is located first, then parse takes the name and the rank tag
 * from there, and text() writes the same form back. The search relies on the base64 part having no
 * colon. The trailer's begin is a byte offset, which lets writeInto keep all that stands before
 * it.
 */
#include "engine/chain/preset_trailer.h"

#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"

namespace tovex {
namespace {

constexpr std::string_view endMark = "END";

/// `text` starts at the colon in front of the trailer.
std::optional<PresetTrailer> parse(std::string_view text, std::size_t colon) {
    // npos has to be ruled out first: npos + 1 wraps to 0, and the test would run on the start of
    // the text.
    if (colon == std::string_view::npos || !text.substr(colon + 1).starts_with(endMark)) return std::nullopt;
    PresetTrailer trailer;
    // In "X_PRESET:QUJD:ENDHaze(A10)" the colon is at 13, so the name begins at 13 + 1 + 3 = 17.
    trailer.begin = colon + 1 + endMark.size();
    // Trimmed before the tag is taken, because takeRankTag wants ')' as the last character and a
    // final line break would hide it. The second trim removes a space in front of the tag.
    trailer.name = textFromBytes(text.substr(trailer.begin)).trim();
    trailer.marks = takeRankTag(trailer.name);
    trailer.name = trailer.name.trimEnd();
    return trailer;
}

}  // namespace

juce::String PresetMarks::tag() const {
    const char characters[] = { group, isUsers ? '1' : '0', isFavourite ? '1' : '0', '\0' };
    return characters;
}

std::optional<PresetMarks> takeRankTag(juce::String& text) {
    constexpr int tagLength = 5;
    const int begin = text.length() - tagLength;
    if (begin < 0 || text[begin] != '(' || !text.endsWithChar(')') || text[begin + 1] > 126) return std::nullopt;
    const PresetMarks marks{ static_cast<char>(text[begin + 1]), text[begin + 2] == '1', text[begin + 3] == '1' };
    text = text.substring(0, begin);
    return marks;
}

juce::String presetNameOf(const juce::File& file) {
    const auto folder = Paths::get(Folder::presets);
    if (!file.isAChildOf(folder)) return file.getFileNameWithoutExtension();
    return file.getFullPathName()
        .substring(folder.getFullPathName().length() + 1)
        .replace(juce::File::getSeparatorString(), "/")
        .upToLastOccurrenceOf(".", false, false);
}

juce::File presetFile(const juce::String& name) {
    return fileIn(Paths::get(Folder::presets), name + ".txt");
}

juce::File freePresetFile(const juce::File& wanted, const std::set<juce::File>& promised) {
    auto file = wanted;
    // Counts on from the wanted name: "Haze 2", then "Haze 3". Nothing is reserved, so another
    // instance can take the name unless the caller holds PresetFolderLock.
    for (int number = 2; file.exists() || promised.contains(file); ++number)
        file = fileIn(wanted.getParentDirectory(),
                      wanted.getFileNameWithoutExtension() + " " + juce::String(number) + ".txt");
    return file;
}

std::optional<PresetTrailer> PresetTrailer::find(std::string_view presetText) {
    // Between the product's name and the trailer lies base64, which has no colon. The preset's name may have some.
    const auto head = presetText.find(':');
    return head == std::string_view::npos ? std::nullopt : parse(presetText, presetText.find(':', head + 1));
}

std::optional<PresetTrailer> PresetTrailer::readFrom(const juce::File& file) {
    constexpr juce::int64 endBytes = 1024, shortFile = 4096, longestFile = 16 << 20;
    const auto stream = openFile(file);
    if (stream == nullptr) return std::nullopt;
    const juce::int64 bytes = stream->getTotalLength();
    juce::MemoryBlock content;
    if (bytes > longestFile) return std::nullopt;
    if (bytes > shortFile) {
        stream->setPosition(bytes - endBytes);
        stream->readIntoMemoryBlock(content, endBytes);
        const std::string_view end(static_cast<const char*>(content.getData()), content.getSize());
        // The window normally begins inside the base64, so its first colon is the trailer's. Where
        // parse finds no trailer, the whole file is read.
        if (auto trailer = parse(end, end.find(':'))) {
            // From window to file: with 5000 bytes the window starts at 3976, so 100 becomes 4076.
            trailer->begin += static_cast<std::size_t>(bytes - endBytes);
            return trailer;
        }
        stream->setPosition(0);
    }
    // readIntoMemoryBlock appends, so the window's bytes have to go first.
    content.reset();
    stream->readIntoMemoryBlock(content, longestFile);
    return find({ static_cast<const char*>(content.getData()), content.getSize() });
}

juce::String PresetTrailer::text() const {
    return name.replaceCharacter(':', '-') + (marks ? "(" + marks->tag() + ")" : juce::String());
}

std::string PresetTrailer::writeInto(std::string_view presetText) const {
    const auto own = find(presetText);
    return std::string(presetText.substr(0, own ? own->begin : presetText.size())) + text().toStdString();
}

}  // namespace tovex
