#include "engine/dsp/toolbox/file_names.h"

#include <juce_core/juce_core.h>

namespace tovex {

juce::String possibleFileName(const juce::String& typed) {
    constexpr int longestBytes = 251;  // most disks allow 255
    juce::String name;
    // The rest is never copied: names from strangers may have megabytes, and each step takes as long as the name is.
    for (auto character = typed.getCharPointer(); !character.isEmpty() && name.length() < longestBytes; ++character)
        if ((name.isNotEmpty() || !character.isWhitespace()) && *character >= ' ' && *character != 0x7f &&
            juce::String("\\/:*?\"<>|").indexOfChar(*character) < 0)
            name << juce::String::charToString(*character);
    name = name.trimEnd();
    // Windows opens a device under these names, whatever ending follows.
    const auto device = name.upToFirstOccurrenceOf(".", false, false).trimEnd();
    const bool isNumbered = device.length() == 4 && juce::CharacterFunctions::isDigit(device[3]) &&
                            (device.startsWithIgnoreCase("COM") || device.startsWithIgnoreCase("LPT"));
    if (isNumbered || juce::StringArray{ "CON", "PRN", "AUX", "NUL" }.contains(device, true))
        name = device + "_" + name.substring(device.length());
    while (name.getNumBytesAsUTF8() > longestBytes) name = name.dropLastCharacters(1);
    return name.trimCharactersAtEnd(". ");
}

juce::String placeInside(const juce::String& path) {
    constexpr int longestPath = 1024;  // folders are made by recursion, which thousands within each other would end
    if (path.length() > longestPath) return {};
    auto parts = juce::StringArray::fromTokens(path.replaceCharacter('\\', '/'), "/", {});
    for (auto& part : parts) {
        part = possibleFileName(part);
        if (part.isEmpty()) return {};
    }
    return parts.joinIntoString("/");
}

juce::File fileIn(const juce::File& folder, const juce::String& name) {
    return juce::File(folder.getFullPathName() + juce::File::getSeparatorString() + name);
}

}  // namespace tovex
