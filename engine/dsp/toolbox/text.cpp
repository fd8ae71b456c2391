/*
 * Everything here walks UTF-8 text one character at a time through `decode`, which gives a
 * positive length to advance by or a negative code. The copy stops at a negative code, the search
 * hands it on to its caller, and the number reader ends its run of blanks there. Appending is a
 * copy into the rest of the buffer.
 */
#include "engine/dsp/toolbox/text.h"

#include <cstring>
#include <limits>

namespace kqv::toolbox::txt::utf8 {

int decode(const char* text, char32_t& character) noexcept {
    const auto byte = [text](int i) { return static_cast<unsigned char>(text[i]); };
    const unsigned lead = byte(0);
    // Bytes 0x80 to 0xC1 can't begin a character, and from 0xF5 on it would lie beyond U+10FFFF.
    // For 0xC3 0xA9 the length is 2: the lead byte leaves 3, and 3 shifted by six bits with 0x29
    // added is 0xE9.
    const int length = lead < 0x80 ? 1 : lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
    if (length == 0) return badLeadByte;
    character = length == 1 ? lead : lead & (0x7Fu >> length);
    for (int i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0u) != 0x80u) return missingContinuation;  // also stops at the NUL
        character = character << 6 | (byte(i) & 0x3Fu);
    }
    return length;
}

void strncpy_0(char* dst, const char* src, std::size_t size) noexcept {
    if (size == 0) return;
    std::size_t used = 0;
    char32_t character = 0;
    while (src[used] != '\0') {
        const int length = decode(src + used, character);
        if (length < 0 || used + static_cast<std::size_t>(length) >= size) break;
        used += static_cast<std::size_t>(length);
    }
    // The length is settled before anything is written, so the two texts may overlap. With a size
    // of 4, "abé" gives "ab", as the é would leave no room for the NUL.
    std::memmove(dst, src, used);
    dst[used] = '\0';
}

void strncat_0(char* dst, const char* src, std::size_t size) noexcept {
    const std::size_t used = std::strlen(dst);
    if (used < size) strncpy_0(dst + used, src, size - used);
}

Result strstr_ci(const char* str, const char* sub, std::ptrdiff_t& pos) noexcept {
    if (*sub == '\0') return found;
    pos = -1;
    for (const char* start = str; *start != '\0';) {
        const char *s = start, *t = sub;
        int startLength = 0;
        for (;;) {
            char32_t a = 0, b = 0;
            const int lengthA = decode(s, a), lengthB = decode(t, b);
            if (lengthA < 0 || lengthB < 0) return static_cast<Result>(lengthA < 0 ? lengthA : lengthB);
            if (startLength == 0) startLength = lengthA;
            if (a == 0 || unicode::CharData::to_upper(a) != unicode::CharData::to_upper(b)) break;
            s += lengthA;
            t += lengthB;
            if (*t == '\0') {
                pos = start - str;
                return found;
            }
        }
        // A whole character further, so that no attempt begins inside one.
        start += startLength;
    }
    return notFound;
}

bool ConvNum::conv_str_to_int64(std::int64_t& val, const char* txt) noexcept {
    val = 0;
    char32_t character = 0;
    for (int length = 0; *txt != '\0' && (length = decode(txt, character)) > 0; txt += length)
        if (!unicode::CharData::is_blank(character)) break;

    const bool isNegative = *txt == '-';
    if (isNegative || *txt == '+') ++txt;
    if (*txt < '0' || *txt > '9') return false;

    // Counting downwards reaches the lowest number, which has no positive twin.
    using Limits = std::numeric_limits<std::int64_t>;
    const std::int64_t lowest = isNegative ? Limits::min() : -Limits::max();
    for (; *txt >= '0' && *txt <= '9'; ++txt) {
        const int digit = *txt - '0';
        // The division rounds towards zero, so just the digits that would pass `lowest` are
        // refused: after 922337203685477580 a positive number can still take a 7, but not an 8.
        if (val < (lowest + digit) / 10) {
            val = isNegative ? Limits::min() : Limits::max();
            return false;
        }
        val = val * 10 - digit;
    }
    if (!isNegative) val = -val;
    return true;
}

}  // namespace kqv::toolbox::txt::utf8
