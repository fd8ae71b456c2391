// The player's own curves on disk. Nothing here knows a window, and everything may be slow: call it on the FileWorker.
//
// A morph set is a row of files with one shape each, "Name_0.xml" to "Name_9.xml". Without the first one there is no
// set; its stars are stored beside it in "Name_0.txt".
#pragma once

#include "gui/shape_editor/library/library_tile.h"

#include <functional>

namespace tovex {

struct SetOrder {
    enum { newest, oldest, favourite, fewerShapes, moreShapes, count };
};

/// The files of each set, first shape first. Files without a "Name_0.xml" belong to none.
std::vector<std::vector<juce::File>> groupShapeFiles(const std::vector<juce::File>& files);

/// All sets of a folder, by name. Leaves out files without a curve, and sets without any. Stops early when cancelled.
std::vector<ShapeSet> readShapeSets(const juce::File& folder, const std::function<bool()>& isCancelled);
/// Sets that are equal in this order keep their places. A number that isn't one of SetOrder moves none.
void sortShapeSets(std::vector<ShapeSet>& sets, int order);

/// The last choice in any window; not always one of SetOrder.
int storedSetOrder();
void storeSetOrder(int order);
/// Returns the stars that are stored afterwards: the old ones if writing failed.
int storeRating(const juce::File& firstFile, int stars);
/// Moves all files of a set to the trash, so that the whole set can be restored. False when some are left.
bool trashShapeSet(const juce::File& firstFile);

}  // namespace tovex
