// The label of a control: "CAPTION:TAG:OTHERTAG::help text". The tags tell host, engine and view what the control is
// for.
#pragma once

#include <optional>
#include <string_view>

namespace tovex {

bool containsAnyCase(std::string_view text, std::string_view part) noexcept;

/// The text before the first ":".
std::string_view captionOf(std::string_view label) noexcept;
/// Everything after the first ":", help text included.
std::string_view tagsOf(std::string_view label) noexcept;
/// The control sets the face's colours: it belongs to the user, and no preset changes it.
bool isTheme(std::string_view label) noexcept;

/// The decimal number at the start of a text; 0 when there is none.
int leadingNumber(std::string_view text) noexcept;
/// The number after the first mention of `tag`, ignoring case: "MORPHMENUSRC" in ":MorphMenuSrc12:" gives 12.
std::optional<int> numberBehind(std::string_view label, std::string_view tag) noexcept;

}  // namespace tovex
