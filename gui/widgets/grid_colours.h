// The colour of each level of the grid editor: style grey, variation amber, morph green.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

inline juce::Colour WLM_get_colour(int level, float alpha) {
    const juce::uint32 colour = level == 0   ? 0xffaeaeae
                                : level == 1 ? 0xffffc65d
                                : level == 2 ? 0xffb8f4b8
                                             : 0xffffffff;
    return juce::Colour(colour).withAlpha(juce::jlimit(0.0f, 1.0f, alpha));
}

/// The same, lit up, for cells and lines on black. Levels without a colour of their own are grey.
inline juce::Colour WLM_get_level_colour(int level, float alpha) {
    return WLM_get_colour(level == 1 || level == 2 ? level : 0, 1.0f)
        .brighter(0.1f)
        .interpolatedWith(juce::Colours::white, 0.1f)
        .withAlpha(juce::jlimit(0.0f, 1.0f, alpha));
}

}  // namespace tovex
