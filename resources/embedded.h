// The data built into the plug-in.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

namespace juce {
class XmlElement;
}

namespace tovex::embedded {

/// The structure definition, parsed; root "QFX".
std::unique_ptr<juce::XmlElement> structure();

/// The factory presets as complete preset files, INIT first.
std::vector<std::string_view> factoryPresets();

}  // namespace tovex::embedded
