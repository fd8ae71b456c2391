#include "engine/chain/ffx_element.h"

#include "engine/chain/label_tags.h"

#include <algorithm>
#include <string_view>

namespace tovex {

namespace {

enum class Rule {
    label,        // 1 when the label contains the text, ignoring case
    labelExact,   // the same, case-sensitive
    absent,       // 0 when the label contains the text: it forbids something
    begins,       // 1 when the label begins with the text, case-sensitive
    caption,      // 1 when the caption with its ":" contains the text
    tags,         // 1 when what follows the caption contains the text
    number,       // the number after the text, 0 without one
    groupNumber,  // the same number counted from 0, -1 without one
};

struct Property {
    int index;
    Rule rule;
    std::string_view text;
};

// The view draws and edits a control by these. Indices that aren't here belong to the view or are set below.
constexpr Property properties[] = {
    { 0, Rule::absent, ":NOTRAIL:" },
    { 1, Rule::absent, ":NOFLASH:" },
    { 2, Rule::absent, ":NOBACK:" },
    { 3, Rule::label, ":ISBIPOLAR:" },
    { 4, Rule::label, ":SHOWDBVISU:" },
    { 5, Rule::label, ":ISRESPONS:" },
    { 6, Rule::label, ":ISZOOMABLE:" },
    { 7, Rule::label, ":ISTHISONE1:" },
    { 8, Rule::label, ":DBCLRAND:" },
    { 9, Rule::label, ":NOCURVEDRAW:" },
    { 10, Rule::absent, ":NOEDIT:" },
    { 12, Rule::begins, "LIN:" },
    { 13, Rule::number, ":ISUNITSRC(" },
    { 14, Rule::number, ":ISUNITDST(" },
    { 15, Rule::labelExact, ":UPDATEALLPROC" },
    { 16, Rule::labelExact, ":MOUSEUPDEFAULT" },
    { 17, Rule::label, ":ISDYNA:" },
    { 18, Rule::label, ":ISCHO:" },
    { 19, Rule::caption, "NOTE:" },
    { 20, Rule::label, ":NAME_OSC_PHASE_GLOBAL:" },
    { 21, Rule::caption, "CHAOS" },
    { 22, Rule::labelExact, ":MORPHMENUSRC" },
    { 23, Rule::labelExact, ":FREEZEIN1" },
    { 24, Rule::labelExact, ":FREEZEIN2" },
    { 25, Rule::labelExact, ":FREEZEINON" },
    { 26, Rule::begins, "FILTER" },
    { 27, Rule::labelExact, ":FREEZEOUT" },
    { 28, Rule::caption, "RATE" },
    { 31, Rule::tags, "PITCH24" },
    { 32, Rule::tags, "PITCH1212" },
    { 33, Rule::tags, "ZUDESHAPETYPE" },
    { 34, Rule::label, ":VISUAL" },
    { 39, Rule::groupNumber, "VISUALDST" },
    { 40, Rule::groupNumber, "VISUALRNG" },
    { 41, Rule::groupNumber, "VISUALOFS" },
    { 42, Rule::groupNumber, "VISUALSHP" },
    { 43, Rule::label, "MIDISHOT" },
    { 44, Rule::label, ":KICKEDIT(" },
    { 45, Rule::label, "LFE::Multiplies" },
    { 46, Rule::label, ":NAME_VEL to LFE RESPONS:" },
    { 47, Rule::label, ":NAME_Start Delay:" },
    { 48, Rule::label, ":INVISU" },
    { 49, Rule::label, ":ISDISPLAY" },
    { 55, Rule::label, ":POINTNAME[" },
    { 56, Rule::labelExact, ":ISTHEME" },
    { 57, Rule::label, "NAME_SELECT COLOR 1" },
    { 58, Rule::label, "NAME_SELECT COLOR 2" },
    { 59, Rule::label, "FILTER CIRCUIT" },
    { 61, Rule::label, "POST:SLAVE1" },
    { 62, Rule::label, ":MORPHMENUDST1:" },
    { 72, Rule::label, ":ISMENUSYMBOL:" },
};

int evaluate(const Property& property, std::string_view label) noexcept {
    const std::string_view text = property.text;
    const std::string_view captionWithColon = label.substr(0, captionOf(label).size() + 1);
    switch (property.rule) {
        case Rule::label:
            return containsAnyCase(label, text);
        case Rule::labelExact:
            return label.find(text) != std::string_view::npos;
        case Rule::absent:
            return !containsAnyCase(label, text);
        case Rule::begins:
            return label.starts_with(text);
        case Rule::caption:
            return containsAnyCase(captionWithColon, text);
        case Rule::tags:
            return containsAnyCase(tagsOf(label), text);
        case Rule::number:
            return numberBehind(label, text).value_or(0);
        case Rule::groupNumber:
            return std::max(0, numberBehind(tagsOf(label), text).value_or(0)) - 1;
    }
    return 0;
}

/// Walks the entries such as ":S(12)" of a label and returns how many there are.
template <typename Visit>
int forEachEntry(std::string_view label, std::string_view opening, Visit&& visit) noexcept {
    int count = 0;
    for (std::size_t i = 0; i + opening.size() <= label.size(); ++i)
        if (containsAnyCase(label.substr(i, opening.size()), opening))
            visit(count++, leadingNumber(label.substr(i + opening.size())));
    return count;
}

}  // namespace

void FFX_Element::set_all_FFX_PROPS_FINAL_LABEL() noexcept {
    constexpr int saltIndex = 11, lfeIndex = 30, hideCount = 35, lastHidden = 36, showCount = 37, lastShown = 38;
    constexpr int firstOutput = 50, outputs = 4;
    const auto property = [this](int which) -> int& { return props[which]; };
    const std::string_view text = label;
    for (const Property& row : properties) property(row.index) = evaluate(row, text);

    const std::string_view captionWithColon = text.substr(0, captionOf(text).size() + 1);
    property(lfeIndex) = containsAnyCase(captionWithColon, "+LFE:") || containsAnyCase(captionWithColon, "+LFE*:");
    property(29) = property(63) = 0;  // switches of the view, off at first

    char tag[] = ":WTSAL0:";
    property(saltIndex) = -1;
    for (int digit = 7; digit >= 0; --digit) {
        tag[6] = static_cast<char>('0' + digit);
        if (containsAnyCase(text, tag)) property(saltIndex) = digit;
    }
    for (int i = 0; i < outputs; ++i) {
        char output[] = ":OUTVISU1";
        output[8] = static_cast<char>('1' + i);
        if (containsAnyCase(text, output)) property(firstOutput + i) = 1;
    }
    property(hideCount) = forEachEntry(text, ":H(", [&](int, int number) { property(lastHidden) = number; });
    property(showCount) = forEachEntry(text, ":S(", [&](int, int number) { property(lastShown) = number; });
}

int FFX_Element::get_SHOW_FFX_PRESET(int n) const noexcept {
    int found = -1;
    forEachEntry(label, ":S(", [&](int place, int number) {
        if (place == n) found = number;
    });
    return found;
}

}  // namespace tovex
