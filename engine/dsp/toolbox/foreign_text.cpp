/*
 * Turns bytes of unknown encoding into a string: what passes the UTF-8 check is taken as it is,
 * and the rest is converted byte by byte, so that no input is refused.
 */
#include "engine/dsp/toolbox/foreign_text.h"

#include "engine/dsp/toolbox/text.h"

#include <juce_core/juce_core.h>

#include <string>

namespace tovex {

bool isUtf8(std::string_view bytes) noexcept {
    char padded[5] = {};  // the decoder stops at a NUL
    for (std::size_t at = 0; at < bytes.size();) {
        if (bytes[at] > 0) {  // most of it is plain ASCII
            ++at;
            continue;
        }
        // Near the end fewer than four bytes are left. The NUL after them keeps the decoder from
        // reading on into bytes of the previous round.
        const std::size_t left = bytes.copy(padded, 4, at);
        padded[left] = '\0';
        char32_t character = 0;
        const int length = kqv::toolbox::txt::utf8::decode(padded, character);
        if (length <= 0) return false;
        at += static_cast<std::size_t>(length);
    }
    return true;
}

juce::String textFromBytes(std::string_view bytes) {
    bytes = bytes.substr(0, bytes.find('\0'));
    if (isUtf8(bytes)) return juce::String::fromUTF8(bytes.data(), static_cast<int>(bytes.size()));
    constexpr juce::juce_wchar from128To159[] = {
        0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
        0x2039, 0x0152, 0x8D,   0x017D, 0x8F,   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
        0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178,
    };
    std::u32string text;
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        // Byte 0x93 is 147, so entry 19 gives 0x201C, an opening quotation mark. From 160 on, byte
        // and character have the same number.
        text += static_cast<char32_t>(byte >= 128 && byte < 160 ? from128To159[byte - 128] : juce::juce_wchar{ byte });
    }
    return juce::String(juce::CharPointer_UTF32(reinterpret_cast<const juce::juce_wchar*>(text.c_str())));
}

}  // namespace tovex
