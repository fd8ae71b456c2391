// What a preset stores of a shape generator: its value, its shapes and how they are edited, its MIDI controller.
#pragma once

#include "engine/shapes/sg.h"

#include <memory>

namespace tovex {

/// The element of one generator, read and ready. Reading takes time and memory, so it happens before the engine is entered;
/// taking the values over does neither.
class SG_PresetValues {
public:
    /// `target` tells the kind of generator; nothing of it changes yet.
    SG_PresetValues(const juce::XmlElement& element, bool compact, bool with_midi, const SG& target);
    /// What the generator had before goes with this object. [gate]
    void applyTo(SG& target) noexcept;

private:
    std::unique_ptr<SG> prepared;
    bool hasEditing, hasMidi, hasShapes = false;
};

/// The other way round: the attributes and shapes of `live` in the compact form. `has_shape` is false for controls whose
/// shapes belong to the structure.
void fill_XML_this_PRESET(juce::XmlElement& element, const SG& live, bool has_shape);

}  // namespace tovex
