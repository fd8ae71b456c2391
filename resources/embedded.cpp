/*
 * Turns the embedded bytes into usable form: structure() parses a new XML tree on each call, and
 * factoryPresets() cuts the bundle into views that point into the embedded array, without copying
 * text.
 */
#include "resources/embedded.h"

#include <juce_core/juce_core.h>

namespace tovex::embedded {

extern const unsigned char structureDefinition[], presetBundle[];
extern const unsigned structureDefinitionSize, presetBundleSize;

std::unique_ptr<juce::XmlElement> structure() {
    return juce::parseXML(juce::String::fromUTF8(reinterpret_cast<const char*>(structureDefinition),
                                                 static_cast<int>(structureDefinitionSize)));
}

std::vector<std::string_view> factoryPresets() {
    std::vector<std::string_view> presets;
    std::string_view bundle(reinterpret_cast<const char*>(presetBundle), presetBundleSize);
    while (!bundle.empty()) {  // one per line
        const auto end = bundle.find('\n');
        presets.push_back(bundle.substr(0, end));
        // After a last line without a break, npos + 1 would be 0 and the loop endless.
        bundle.remove_prefix(end == std::string_view::npos ? bundle.size() : end + 1);
    }
    return presets;
}

}  // namespace tovex::embedded
