// What the plug-in carries inside.
#pragma once

#include <memory>

namespace juce { class XmlElement; }

namespace tovex::embedded {

/// The structure definition, parsed; root "QFX".
std::unique_ptr<juce::XmlElement> structure();

}  // namespace tovex::embedded
