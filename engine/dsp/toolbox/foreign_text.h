// Text from files and archives made by others.
#pragma once

#include <string_view>

namespace juce {
class String;
}

namespace tovex {

/// Whether the bytes are UTF-8 throughout. A juce::String made of any other bytes is read beyond its end.
bool isUtf8(std::string_view bytes) noexcept;

/// Up to the first NUL. Bytes that aren't UTF-8 are from old Windows programs, and are read as Windows-1252.
juce::String textFromBytes(std::string_view bytes);

}  // namespace tovex
