// Keeps a song's automation out of the presets that an auto-save renews: the controls that a playing host moved last
// keep the positions that the preset's file has, while all that the player has edited is saved.
#pragma once

#include <vector>

namespace juce {
class XmlElement;
}

namespace tovex {

class Engine_FX_Chain;

/// The places of these controls in a preset. [gate]
std::vector<int> automatedSlots(const Engine_FX_Chain& chain);
/// Both are the data of a preset.
void keepPositions(juce::XmlElement& saved, const juce::XmlElement& before, const std::vector<int>& slots);

}  // namespace tovex
