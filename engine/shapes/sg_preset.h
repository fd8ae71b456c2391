// What a preset stores of a shape generator: its value, its shapes and how they are edited, its MIDI controller.
#pragma once

#include "engine/shapes/sg.h"

#include <memory>

namespace tovex {

/// The element of one generator, already read. Reading takes time and memory, so it happens before the engine is
/// entered; applying the values takes neither.
class SG_PresetValues {
public:
    /// Controls that the host moves have no drawing of their own: their value must arrive as it is.
    static bool takesShapes(const SG_Settings& target) noexcept;

    SG_PresetValues(const juce::XmlElement& element, bool compact, bool target_takes_shapes);
    /// What the generator had before is freed with this object. [audio]
    void applyTo(SG& target, bool with_midi) noexcept;

private:
    std::unique_ptr<SG> prepared;
    bool hasEditing, hasShapes = false;
};

/// The other way round: the attributes and shapes of `live` in the compact form. `has_shape` is false for controls
/// whose shapes belong to the structure.
void fill_XML_this_PRESET(juce::XmlElement& element, const SG& live, bool has_shape);

}  // namespace tovex
