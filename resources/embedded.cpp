#include "resources/embedded.h"

#include <juce_core/juce_core.h>

namespace tovex::embedded {

extern const unsigned char structureDefinition[];
extern const unsigned structureDefinitionSize;

std::unique_ptr<juce::XmlElement> structure() {
    return juce::parseXML(juce::String::fromUTF8(reinterpret_cast<const char*>(structureDefinition), static_cast<int>(structureDefinitionSize)));
}

}  // namespace tovex::embedded
