// Records which curves the player chooses, as training data in plain text: numbered files of up to 500 entries.
#pragma once

#include "engine/shapes/shapes.h"

#include <juce_core/juce_core.h>

namespace tovex {

/// The entry for a choice at the shape's level: a count, the band of the tempo, the rate, and the three codes.
juce::String trainingEntry(const KELO_SHAPE_Store& shape, int chosenCode, float tempo, int rateIndex);

/// Appends the entry, or updates its count if it is already recorded with one. Problems with files don't concern the
/// player: nothing is recorded then. [not the message thread: it reads all files]
void recordTraining(const juce::File& folder, const juce::String& entry);

}  // namespace tovex
