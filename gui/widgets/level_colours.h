// A generator without colours of its own gets one from its level.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

/// For an SG_COLOR_DEFAULT: ten light tints, ten dark ones, grey for every other index.
juce::Colour _get_Level_Color(int index) noexcept;

}  // namespace tovex
