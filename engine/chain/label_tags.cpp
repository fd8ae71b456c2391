/*
 * Cuts captions, tags and numbers out of a label without copying: the views that are returned
 * point into the caller's text and must not outlive it. containsAnyCase and numberBehind both
 * search through fromFirst, which ignores the case of A to Z only, while isTheme wants exact
 * capitals.
 */
#include "engine/chain/label_tags.h"

#include <algorithm>
#include <charconv>

namespace tovex {

namespace {

char lower(char letter) noexcept {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + 32) : letter;
}

std::string_view fromFirst(std::string_view text, std::string_view part) noexcept {  // empty when it isn't there
    const auto found = std::search(text.begin(), text.end(), part.begin(), part.end(),
                                   [](char a, char b) { return lower(a) == lower(b); });
    // Without a match the search ends at the end of the text, which leaves an empty view.
    return text.substr(static_cast<std::size_t>(found - text.begin()));
}

}  // namespace

bool containsAnyCase(std::string_view text, std::string_view part) noexcept {
    return !fromFirst(text, part).empty();
}

std::string_view captionOf(std::string_view label) noexcept {
    return label.substr(0, label.find(':'));
}

std::string_view tagsOf(std::string_view label) noexcept {
    const std::size_t colon = label.find(':');
    return colon == std::string_view::npos ? std::string_view() : label.substr(colon + 1);
}

bool isTheme(std::string_view label) noexcept {
    return label.find(":ISTHEME") != std::string_view::npos;
}

int leadingNumber(std::string_view text) noexcept {
    int number = 0;
    // Without digits, or when the number is too large for an int, `number` stays 0.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

std::optional<int> numberBehind(std::string_view label, std::string_view tag) noexcept {
    const std::string_view found = fromFirst(label, tag);
    if (found.empty()) return std::nullopt;
    // A tag with no number behind it gives 0, not nullopt.
    return leadingNumber(found.substr(tag.size()));
}

}  // namespace tovex
