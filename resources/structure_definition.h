// The document that the plug-in reads at its start, made from the tables of the instrument.
#pragma once

#include <memory>

namespace juce {
class XmlElement;
}

namespace tovex::instrument {

/// Root "QFX". Every key of every generator stands in it: a missing one would read as 0, not as the initial value.
std::unique_ptr<juce::XmlElement> makeStructureDefinition();

}  // namespace tovex::instrument
