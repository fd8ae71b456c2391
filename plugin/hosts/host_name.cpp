/*
 * Recognizes hosts by name, ignoring case: Ardour and Mixbus anywhere in it, the others at its
 * start; Audacity is sought only in the name of the running program.
 */
#include "plugin/hosts/host_name.h"

#include <juce_core/juce_core.h>

namespace tovex {

std::string hostProgram() {
    return juce::File::getSpecialLocation(juce::File::hostApplicationPath).getFileName().toStdString();
}

bool isArdour(const std::string& host) {
    const auto name = juce::String::fromUTF8(host.c_str());
    return name.containsIgnoreCase("ardour") || name.containsIgnoreCase("mixbus");
}

bool isQtractor(const std::string& host) {
    return juce::String::fromUTF8(host.c_str()).startsWithIgnoreCase("qtractor");
}

bool isAudacity() {
    return juce::String::fromUTF8(hostProgram().c_str()).startsWithIgnoreCase("audacity");
}

}  // namespace tovex
