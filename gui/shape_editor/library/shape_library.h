// The player's own curves as they lie on disk. Nothing here knows a window, and all of it may wait for the disk: call
// it on the FileWorker.
//
// A morph set is a row of files with one shape each, "Name_0.xml" to "Name_9.xml". The first one makes it a set; its
// stars stand beside it in "Name_0.txt".
#pragma once

#include "gui/shape_editor/library/library_tile.h"

#include <functional>

namespace tovex {

struct SetOrder {
    enum { newest, oldest, favourite, fewerShapes, moreShapes, count };
};

/// The files of each set, first shape first. Files without a "Name_0.xml" belong to none.
std::vector<std::vector<juce::File>> groupShapeFiles(const std::vector<juce::File>& files);

/// All sets of a folder, by name. What isn't a curve is left out, and a set without any. Stops early when asked to.
std::vector<ShapeSet> readShapeSets(const juce::File& folder, const std::function<bool()>& isCancelled);
/// Sets that are equal in this order stay as they stand; for a number that is no order, all do.
void sortShapeSets(std::vector<ShapeSet>& sets, int order);

/// As it was chosen last, on any window: not always one of SetOrder.
int storedSetOrder();
void storeSetOrder(int order);
/// Returns the stars that are stored then: the old ones when the disk didn't take the new.
int storeRating(const juce::File& firstFile, int stars);
/// All files of a set, so that it can be put back whole. False when some of it is still there.
bool trashShapeSet(const juce::File& firstFile);

}  // namespace tovex
