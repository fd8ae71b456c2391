/*
 * Finds morph sets in a folder, reads their curves, sorts them, and keeps their stars and the
 * chosen order in small text files. Reading and trashing both go through `groupShapeFiles`, so
 * that they agree on which files make up a set. The first file of a set stands for the whole: its
 * stars, its age and its place on the disk are looked up from there. Nothing is remembered between
 * calls, so that each result reflects what the disk holds at that moment.
 */
#include "gui/shape_editor/library/shape_library.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/trash.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/shapes/shape_files.h"

#include <algorithm>
#include <map>
#include <ranges>

#if JUCE_LINUX || JUCE_BSD
#include <fcntl.h>
#include <sys/stat.h>
#endif

namespace tovex {
namespace {

constexpr int maxStars = 5;

std::vector<juce::File> shapeFilesIn(const juce::File& folder) {
    auto files = listFiles(folder, ".xml");
    // Sets are matched by bare file name, so a file of the same name from a subfolder would be
    // mixed up with one of this folder.
    std::erase_if(files, [&](const juce::File& file) { return file.getParentDirectory() != folder; });
    return files;
}

/// 0 for a file that doesn't exist. Changing its content, name or permissions doesn't count.
std::int64_t birthTimeMs(const juce::File& file) {
#if JUCE_LINUX
    struct statx found {};
    if (statx(AT_FDCWD, file.getFullPathName().toRawUTF8(), 0, STATX_BTIME | STATX_MTIME, &found) != 0) return 0;
    // Old file systems store no time of creation.
    const auto& time = (found.stx_mask & STATX_BTIME) != 0 ? found.stx_btime : found.stx_mtime;
    // In milliseconds: 1 s and 500000000 ns give 1500.
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
#else
    return file.getCreationTime().toMilliseconds();
#endif
}

/// The number at the start of a small file, 0 without one.
int numberIn(const juce::File& file) {
    constexpr int longest = 16;
    juce::MemoryBlock text;
    const auto stream = openFile(file);
    if (stream == nullptr || stream->readIntoMemoryBlock(text, longest) == 0) return 0;
    return leadingInteger(juce::String::createStringFromData(text.getData(), static_cast<int>(text.getSize())));
}

juce::File ratingFile(const juce::File& firstFile) {
    return firstFile.withFileExtension(".txt");
}

juce::File orderFile() {
    return Paths::get(Folder::preferences).getChildFile("SORT.txt");
}

int storedRating(const juce::File& firstFile) {
    // Whatever the file holds, the result can be shown as stars: 9 becomes 5, and a missing file
    // gives 0.
    return std::clamp(numberIn(ratingFile(firstFile)), 0, maxStars);
}

}  // namespace

// Looks up "Saw_1", "Saw_2" and so on by name once "Saw_0" is found. A gap doesn't end the set:
// with "Saw_0" and "Saw_2" it has two files, so a place in the set isn't always the number in the
// name. The map puts the sets in order of name, and keeps the first of two files with equal names.
std::vector<std::vector<juce::File>> groupShapeFiles(const std::vector<juce::File>& files) {
    std::map<juce::String, juce::File> byName;
    for (const juce::File& file : files) byName.emplace(file.getFileNameWithoutExtension(), file);
    std::vector<std::vector<juce::File>> sets;
    for (const auto& [name, first] : byName) {
        if (!name.endsWith("_0")) continue;
        auto& set = sets.emplace_back(1, first);
        for (int i = 1; i < SG::maxShapes; ++i)
            if (const auto next = byName.find(name.dropLastCharacters(1) + juce::String(i)); next != byName.end())
                set.push_back(next->second);
    }
    return sets;
}

std::vector<ShapeSet> readShapeSets(const juce::File& folder, const std::function<bool()>& isCancelled) {
    std::vector<ShapeSet> sets;
    for (const auto& files : groupShapeFiles(shapeFilesIn(folder))) {
        if (isCancelled()) break;
        ShapeSet set;
        for (const juce::File& file : files)
            if (auto shape = Load_Current_Shape_from_Path(file); shape != nullptr && !shape->segments.empty())
                set.shapes.push_back(std::move(*shape));
        if (set.shapes.empty()) continue;
        // Stays the "_0" file even if that one had no curve and was left out above, because the
        // stars and `trashShapeSet` depend on its name.
        set.firstFile = files.front();
        set.rating = storedRating(set.firstFile);
        set.createdMs = birthTimeMs(set.firstFile);
        sets.push_back(std::move(set));
    }
    return sets;
}

void sortShapeSets(std::vector<ShapeSet>& sets, int order) {
    // Has to be stable: sets with equal stars or equally many shapes keep the order they came in.
    const auto sort = [&](auto isBefore, auto key) { std::ranges::stable_sort(sets, isBefore, key); };
    const auto shapeCount = [](const ShapeSet& set) { return set.shapes.size(); };
    switch (order) {
        case SetOrder::newest:
            return sort(std::ranges::greater(), &ShapeSet::createdMs);
        case SetOrder::oldest:
            return sort(std::ranges::less(), &ShapeSet::createdMs);
        case SetOrder::favourite:
            return sort(std::ranges::greater(), &ShapeSet::rating);
        case SetOrder::fewerShapes:
            return sort(std::ranges::less(), shapeCount);
        case SetOrder::moreShapes:
            return sort(std::ranges::greater(), shapeCount);
        default:
            return;
    }
}

int storedSetOrder() {
    return numberIn(orderFile());
}

void storeSetOrder(int order) {
    (void)replaceFile(orderFile(), juce::String(order));  // on a full disk it applies to this window only
}

// Without stars, or when the set itself has gone, the rating file is deleted, so that none stays
// behind for a later set of that name.
int storeRating(const juce::File& firstFile, int stars) {
    const juce::File file = ratingFile(firstFile);
    if (stars > 0 && firstFile.existsAsFile())
        (void)replaceFile(file, juce::String(std::min(stars, maxStars)));
    else if (file.existsAsFile())
        file.deleteFile();
    // Read back from the disk, as the results of writing and deleting are ignored above.
    return storedRating(firstFile);
}

bool trashShapeSet(const juce::File& firstFile) {
    const auto sets = groupShapeFiles(shapeFilesIn(firstFile.getParentDirectory()));
    const auto set = std::ranges::find(sets, firstFile, [](const auto& files) { return files.front(); });
    if (set == sets.end()) return true;  // already deleted
    // The first file is moved last, so that the browser still shows the rest if one can't be moved.
    for (const juce::File& file : *set | std::views::reverse)
        if (!moveToTrash(file)) return false;
    // The stars go after the shapes, so a failure above leaves them with the rest of the set. A
    // set without a rating file is complete already.
    return !ratingFile(firstFile).existsAsFile() || moveToTrash(ratingFile(firstFile));
}

}  // namespace tovex
