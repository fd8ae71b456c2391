#!/usr/bin/env python3
"""Writes engine/dsp/toolbox/unicode_data.cpp, the case and category tables of the text functions.

Run it from the root of the repository. The tables use the Unicode version of the Python that runs it."""

import sys
import unicodedata

LAST = 0x10FFFF


def upper(code):
    """The simple upper-case mapping, which is always one character. Python offers only the full one; where that has several
    characters, the title case is the simple mapping if it is a single character."""
    for mapped in (chr(code).upper(), chr(code).title()):
        if len(mapped) == 1:
            return ord(mapped)
    return code


def blank_ranges():
    start = None
    for code in range(LAST + 2):
        is_blank = code <= LAST and unicodedata.category(chr(code))[0] in "ZC"
        if is_blank and start is None:
            start = code
        elif not is_blank and start is not None:
            yield start, code - 1
            start = None


def case_ranges():
    """Runs of characters with the same distance to their upper case: either every character or every other one."""
    rows = []
    for code in range(LAST + 1):
        distance = upper(code) - code
        if distance == 0:
            continue
        if rows:
            first, last, step, old = rows[-1]
            if distance == old and code - last in (1, 2) and (first == last or code - last == step):
                rows[-1] = (first, code, code - last, old)
                continue
        rows.append((code, code, 1, distance))
    return rows


def table(kind, name, rows):
    lines, line = [], "   "
    for row in rows:
        item = " { " + ", ".join(row) + " },"
        if len(line) + len(item) > 120:
            lines.append(line)
            line = "   "
        line += item
    lines.append(line)
    return f"constexpr {kind} {name}[] = {{\n" + "\n".join(lines) + "\n};\n"


def main():
    text = f"""// Made by resources/make_unicode_tables.py from Unicode {unicodedata.unidata_version}. Don't edit.
#include "engine/dsp/toolbox/text.h"

#include <algorithm>
#include <iterator>

namespace kqv::toolbox::txt::unicode {{
namespace {{

// clang-format off
struct BlankRange {{ char32_t first, last; }};
struct CaseRange {{ char32_t first, last, step; int toUpper; }};

{table("BlankRange", "blankRanges", [(hex(a), hex(b)) for a, b in blank_ranges()])}
{table("CaseRange", "caseRanges", [(hex(a), hex(b), str(s), str(d)) for a, b, s, d in case_ranges()])}// clang-format on

/// The range that holds the character, or null.
template <class Range, std::size_t count>
const Range* find(const Range (&ranges)[count], char32_t character) noexcept {{
    const Range* range = std::lower_bound(std::begin(ranges), std::end(ranges), character,
                                          [](const Range& r, char32_t c) {{ return r.last < c; }});
    return range != std::end(ranges) && range->first <= character ? range : nullptr;
}}

}}  // namespace

char32_t CharData::to_upper(char32_t character) noexcept {{
    const CaseRange* range = find(caseRanges, character);
    if (range == nullptr || (character - range->first) % range->step != 0) return character;
    return static_cast<char32_t>(static_cast<int>(character) + range->toUpper);
}}

bool CharData::is_blank(char32_t character) noexcept {{
    return find(blankRanges, character) != nullptr;
}}

}}  // namespace kqv::toolbox::txt::unicode
"""
    with open("engine/dsp/toolbox/unicode_data.cpp", "w", encoding="utf-8") as file:
        file.write(text)
    print("engine/dsp/toolbox/unicode_data.cpp written", file=sys.stderr)


if __name__ == "__main__":
    main()
