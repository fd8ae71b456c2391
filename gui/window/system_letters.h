// Presets, packs and folders have names in any script, and our fonts hold only some of them. JUCE 8 and macOS take what
// is missing from the system's fonts by themselves.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

/// Draws in our font, and in one of the system's what ours lacks.
juce::Typeface::Ptr withSystemLetters(juce::Typeface::Ptr ours);

}  // namespace tovex
