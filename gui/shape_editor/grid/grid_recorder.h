// Notes down which curves the player chooses, as training data in plain text: numbered files of up to 500 entries.
#pragma once

#include "engine/shapes/shapes.h"

#include <juce_core/juce_core.h>

namespace tovex {

/// The entry for a choice at the shape's level: a count, the band of the tempo, the rate, and the three codes.
juce::String trainingEntry(const KELO_SHAPE_Store& shape, int chosenCode, float tempo, int rateIndex);

/// Appends the entry, or counts it where it stands already with a count. Problems with files are no concern of the
/// player's: then nothing is recorded. [not the message thread: it reads all files]
void recordTraining(const juce::File& folder, const juce::String& entry);

}  // namespace tovex
