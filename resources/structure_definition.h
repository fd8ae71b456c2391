// The document that the plug-in reads when it starts, made from the instrument's tables.
#pragma once

#include <memory>

namespace juce {
class XmlElement;
}

namespace tovex::instrument {

/// Root "QFX". It holds every key of every generator: a missing one would be read as 0, not as its initial value.
std::unique_ptr<juce::XmlElement> makeStructureDefinition();

}  // namespace tovex::instrument
