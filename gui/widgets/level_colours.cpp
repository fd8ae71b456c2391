/*
 * Turns an index into an opaque colour by table lookup: 0 to 19 pick an entry, while negative
 * indices and those from 20 up fall back to one grey.
 */
#include "gui/widgets/level_colours.h"

#include <iterator>

namespace tovex {

juce::Colour _get_Level_Color(int index) noexcept {
    constexpr juce::uint32 colours[] = {
        0xffa87373, 0xffa89a73, 0xff73a888, 0xff7388a8, 0xff9e73a8, 0xffa87973, 0xff7da873,
        0xff73a8a8, 0xff7d73a8, 0xffa87393, 0xff823e3e, 0xff75823e, 0xff3e8259, 0xff3e5982,
        0xff753e82, 0xff82673e, 0xff4b823e, 0xff3e8282, 0xff4b3e82, 0xff823e67,
    };
    constexpr juce::uint32 other = 0xff8d8d8d;
    return juce::Colour(index >= 0 && index < static_cast<int>(std::size(colours)) ? colours[index] : other);
}

}  // namespace tovex
