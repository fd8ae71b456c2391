/*
 * Packs each choice on the honeycomb into a short text entry and keeps the entries, separated by
 * commas, in a series of numbered files. trainingEntry builds the text without touching the disk;
 * recordTraining reads the series in order, compares entries without their first character, and
 * writes back a single file.
 */
#include "gui/shape_editor/grid/grid_recorder.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/shapes/grid_codes.h"

namespace tovex {
namespace {

constexpr int mostFiles = 512, mostEntries = 500;

// The number in the name is one higher than the index: 0 gives "0 TRAINING 00001.txt".
juce::File fileAt(const juce::File& folder, int index) {
    return folder.getChildFile("0 TRAINING " + juce::String(index + 1).paddedLeft('0', 5) + ".txt");
}

void write(const juce::File& file, const juce::StringArray& entries) {
    if (!replaceFile(file, entries.joinIntoString(","))) return;  // the old file stays, without this choice
}

}  // namespace

juce::String trainingEntry(const KELO_SHAPE_Store& shape, int chosenCode, float tempo, int rateIndex) {
    const int level = juce::jlimit<int>(grid::style, grid::random, shape.grid.level);
    juce::StringArray codes;
    for (int i = 0; i < 3; ++i) {
        const int code = shape.grid.codes[static_cast<std::size_t>(i)];
        const bool isOpen = i > grid::codeIndex(level);  // then only the hive counts
        codes.add(grid::inBase62(i == grid::codeIndex(level) ? chosenCode
                                 : isOpen                    ? grid::codeOf(grid::hiveOf(code), 0)
                                                             : code));
    }
    // Bands are 5 wide and begin at 25: 120 gives (120 - 25) / 5 = 19, anything below 30 gives 0,
    // and 160 or more shares band 27.
    const int band = tempo < 160.0f ? juce::jlimit(0, 26, static_cast<int>((tempo - 25.0f) / 5.0f)) : 27;
    return "0" + juce::String(grid::inBase62(band)) + juce::String(grid::inBase62(rateIndex)) + "0" +
           codes.joinIntoString("_");
}

void recordTraining(const juce::File& folder, const juce::String& entry) {
    const juce::String key = entry.substring(1);
    juce::StringArray entries;  // of the last file
    int count = 0;
    // The first missing number ends the search, so files after a gap are not read.
    for (; count < mostFiles && fileAt(folder, count).existsAsFile(); ++count) {
        entries = juce::StringArray::fromTokens(readText(fileAt(folder, count)), ",", "");
        for (juce::String& known : entries) {
            const int times = known.getIntValue();
            if (times < 1 || known.substring(1) != key) continue;
            known = juce::String(times < 3 ? times + 1 : 1) + key;
            return write(fileAt(folder, count), entries);
        }
    }
    // With 3 files and 500 entries in the last one, index 3 begins a fourth; with fewer entries,
    // index 2 is rewritten. Once there are 512 files, the last one keeps growing.
    const bool startsFile = count == 0 || (entries.size() >= mostEntries && count < mostFiles);
    if (startsFile) entries.clear();
    entries.add(entry);
    write(fileAt(folder, startsFile ? count : count - 1), entries);
}

}  // namespace tovex
