// XML from outside: shapes, presets, saved states. The framework's parser calls itself for every level and unfolds
// entities, so that a small hostile file can crash the process; nothing reaches it unchecked.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

namespace juce {
class MemoryBlock;
class String;
class XmlElement;
}  // namespace juce

namespace tovex {

/// Null unless the text is plain XML as we write it ourselves: elements and attributes, at most 64 levels deep and with
/// at most 16384 different names, without comments, document types or damaged characters.
std::unique_ptr<juce::XmlElement> parseXml(std::string_view utf8);

/// The framework's binary form: "VC2!", the length of the text, the text, a NUL.
std::unique_ptr<juce::XmlElement> xmlFromBinary(const void* data, std::size_t bytes);
juce::MemoryBlock xmlToBinary(const juce::XmlElement& document);

/// Writes a number as every reader expects it, with the digits that bring a float back exactly. Hosts may have set the
/// decimal comma of their user's language for the whole process, and the framework's own function would follow them:
/// "50.000,0" then reads as 50.
void setNumber(juce::XmlElement& element, const juce::String& name, double value);
/// The attribute's value, or `missing` when there is none or it isn't finite.
double finiteAttribute(const juce::XmlElement& element, const char* name, double missing);
/// The whole number at the start of the text: 0 without digits, the nearest int when it doesn't fit.
int leadingInteger(const juce::String& text);

}  // namespace tovex
