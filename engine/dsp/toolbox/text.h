// Text for parameters: bounded UTF-8 copies, a case-insensitive search, and a reader for whole numbers. None of them
// reads past the end of a text or cuts a character, whatever the bytes are.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kqv::toolbox::txt {

namespace unicode {

/// What the text functions need to know about a character. The tables are made from the Unicode Character Database.
struct CharData {
    /// The upper-case form of the character when that is a single one, otherwise the character itself.
    static char32_t to_upper(char32_t character) noexcept;
    /// A separator, a control character or an unassigned one.
    static bool is_blank(char32_t character) noexcept;
};

}  // namespace unicode

namespace utf8 {

enum Result : int { found = 0, notFound = -9998, badLeadByte = -9996, missingContinuation = -9993 };

/// Reads the character at `text` and returns its length in bytes, or `badLeadByte` or `missingContinuation`.
int decode(const char* text, char32_t& character) noexcept;

/// Copies as many whole characters as fit in `size` bytes together with the NUL, up to the first malformed one.
void strncpy_0(char* dst, const char* src, std::size_t size) noexcept;
/// Appends by the same rule; `size` is that of the whole buffer.
void strncat_0(char* dst, const char* src, std::size_t size) noexcept;

/// The first place, in bytes, where `str` contains `sub` in any case; `pos` is -1 when there is none. An empty `sub` is
/// found, but leaves `pos` unchanged. Characters whose upper case has several letters match only themselves.
Result strstr_ci(const char* str, const char* sub, std::ptrdiff_t& pos) noexcept;

struct ConvNum {
    /// Blanks, a sign, digits; whatever follows is ignored. False without a digit, and when the number doesn't fit:
    /// `val` is then the nearest one that does.
    static bool conv_str_to_int64(std::int64_t& val, const char* txt) noexcept;
};

}  // namespace utf8
}  // namespace kqv::toolbox::txt
