/*
 * Turns an element's stored label, places and sizes into a text with its box in pixels, and
 * formats the short texts shown beside controls and curves. captionOf and valueTextOf estimate a
 * width from the number of letters, then leave the box to write, which scales everything to the
 * view. A label of "-" leaves both of them empty.
 */
#include "gui/face/texts.h"

#include "engine/chain/label_tags.h"

#include <algorithm>

namespace tovex::face {

namespace {

// Asks valueShownBy, so that both agree on which first characters are marks and not part of the
// caption.
std::string_view withoutPrefix(std::string_view label) noexcept {
    return valueShownBy(label) == ValueShown::never ? label : label.substr(1);
}

struct Placing {
    float x, y, size;  // 0.5 is the element's middle; a size of 0.14 gives lines of 5 % of the view's height
};

Writing write(const FFX_ElementLook& element, std::string_view words, Placing placing, float halfWidth, Point size) {
    juce::String text = juce::String::fromUTF8(words.data(), static_cast<int>(words.size()));
    constexpr float halfHeight = 0.025f;
    // A size of 0.14 gives a growth of 1, and 0.07 gives 0.58. Below about -0.027 it turns
    // negative, which is why line and width are clamped at 0.
    const float growth = 1.0f + 2.0f * (3.0f * placing.size - 0.42f);
    // Offsets from the middle count double: an x of 0.55 in a view 1000 pixels wide moves the text
    // 100 pixels to the right.
    const Point middle = placeOf(element, size).getCentre() +
                         Point(2.0f * (placing.x - 0.5f) * size.x, 2.0f * (placing.y - 0.5f) * size.y);
    const float line = std::max(0.0f, 2.0f * halfHeight * size.y * growth);

    // The cut at ";-" must come before the semicolons become line breaks, or it would find
    // nothing: "A;B;-C" ends as "A" above "B".
    text = text.upToFirstOccurrenceOf(";-", false, false).replaceCharacter(';', '\n');
    const int lines = 1 + text.length() - text.removeCharacters("\n").length();
    Area box = Area(std::max(0.0f, 2.0f * halfWidth * size.x * growth), line).withCentre(middle);
    // The box was centred for a single line and grows downwards from there, so the first line
    // keeps its place when a second one follows.
    return { text, box.withHeight(line * static_cast<float>(lines)), 0.95f * line };
}

// Counts characters, not bytes: UTF-8 continuation bytes have 10 as their top bits and are
// skipped, so "é" counts once.
float letters(std::string_view text) noexcept {
    return static_cast<float>(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

}  // namespace

ValueShown valueShownBy(std::string_view label) noexcept {
    return label.starts_with('+')   ? ValueShown::whenTouched
           : label.starts_with('*') ? ValueShown::always
                                    : ValueShown::never;
}

Writing captionOf(const FFX_Element& element, Point size) {
    const std::string_view label = element.label;
    if (label == "-" || element.colours[7][3] <= 0.0f) return {};
    const std::string_view words = tovex::captionOf(withoutPrefix(label));
    constexpr float centred = 0.0007f;
    // Places within 0.0007 of the middle are taken as the middle, so that a tiny deviation in a
    // stored value doesn't shift the caption.
    const float x = std::abs(element.labelX - 0.5f) < centred ? 0.5f : element.labelX;
    // Divided by the view's width because write multiplies by it again: the part for the letters
    // then follows the height, as the size of the letters does.
    const float halfWidth = 0.025f * (0.7f * letters(words) * size.y / size.x + 0.05f);
    return write(element, words, { x, element.labelY, element.labelSize }, halfWidth, size);
}

Writing valueTextOf(const FFX_Element& element, std::string_view text, Point size) {
    if (std::string_view(element.label) == "-") return {};
    const float halfWidth = 0.025f * (0.7f * letters(text) + 0.05f * size.x / size.y);
    return write(element, text, { element.valueX, element.valueY, element.valueSize }, halfWidth, size);
}

juce::String speedText(float speed) {
    // A speed of exactly 1 gives no text.
    return speed > 1.0f ? "x " + juce::String(speed, 2) : juce::String();
}

juce::String controllerText(int controller, int channel) {
    constexpr int pitchBend = 130, pressure = 131;
    // The two special numbers are compared first; anything above them gets an empty name, and then
    // the channel is left out as well.
    const juce::String name = controller == pitchBend  ? "P.B."
                              : controller == pressure ? "AFT."
                              : controller < pitchBend ? juce::String(controller)
                                                       : juce::String();
    return name.isEmpty() ? name : name + " (" + juce::String(channel) + ")";
}

EdgeMarks edgeMarksOf(std::string_view label) noexcept {
    struct Row {
        std::string_view caption;
        EdgeMarks marks;
    };
    // The minus sign and "12" are separate literals because a hex escape takes in all hex digits
    // that follow it.
    constexpr Row rows[] = {
        { "PITCH_LINE",
          { "+12",
            "\xe2\x88\x92"
            "12" } },
        { "VOICE", { "ee", "oo" } },
        { "SPACE", { "R", "L" } },
    };
    for (const Row& row : rows)
        if (row.caption == tovex::captionOf(label)) return row.marks;
    return {};
}

}  // namespace tovex::face
