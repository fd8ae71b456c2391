// The colours of the face. Black is the instrument, white what the player drew, orange what moves now, yellow what is
// switched on, grey what is asleep or off.
#pragma once

#include "gui/face/geometry.h"

#include <array>

namespace tovex::face {

namespace colour {

inline const juce::Colour ink{ 0xff0c0d0f }, cap{ 0xff17181a }, ringTrack{ 0xff33363a };
inline const juce::Colour key{ 0xff747678 };  // black and white text both read well on it

}  // namespace colour

/// A theme colours the ground and the drawn curves, and nothing else.
struct Theme {
    juce::uint32 ground;
    juce::uint32 tint;  // lies over the shadows too
    float strength;
    juce::uint32 curve, dot;  // the dot represents it in the row of themes
};
inline constexpr std::array<Theme, 8> themes = { {
    { 0xffe7e7e4, 0xffffffff, 0.10f, 0xffffffff, 0xfff6f6f4 },  // bone
    { 0xffdedee8, 0xffccccff, 0.25f, 0xffb8b8ff, 0xffb4b4f4 },  // blue
    { 0xffdeebdc, 0xffccffcc, 0.25f, 0xffb8ffb8, 0xffa4e0a4 },  // green
    { 0xffeed2d0, 0xffffb2b2, 0.37f, 0xffffbaba, 0xfff29a9a },  // rose
    { 0xffe8c9a8, 0xffee9b47, 0.37f, 0xffeeceae, 0xffe39a54 },  // amber
    { 0xffe6d0e4, 0xffee82ee, 0.20f, 0xffeeaeee, 0xffe09ae0 },  // violet
    { 0xffcde2e0, 0xff8bdddd, 0.26f, 0xff8bdddd, 0xff7fcfcf },  // water
    { 0xff595958, 0xff000000, 0.61f, 0xff555555, 0xff3a3b3d },  // night
} };
inline constexpr int night = 7;

/// The colours that each control has, by number.
struct Paint {
    enum { light = 1, line = 4, bar = 5, moving = 6, caption = 7, value = 8, waking = 10 };
};
/// Transparent where the control has none.
inline juce::Colour colourOf(const FFX_ElementLook& element, int number) noexcept {
    const auto part = [&](int i) { return static_cast<juce::uint8>(element.colours[number][i]); };
    return { part(0), part(1), part(2), part(3) };
}

inline juce::Colour keyTextColour(int theme, bool isContrasted) noexcept {
    return isContrasted && theme != night ? juce::Colours::black : juce::Colours::white;
}
/// Black is no easier to read on a key than white: for more contrast the key has to move away from its text.
inline juce::Colour keyColour(int theme, bool isContrasted) noexcept {
    if (!isContrasted) return colour::key;
    return colour::key.interpolatedWith(theme == night ? juce::Colours::black : juce::Colours::white, 0.5f);
}

/// Dark text can't be read on the ground of the night theme. Keys keep their colours there.
inline juce::Colour textColourOf(const FFX_ElementLook& element, int number, int theme, bool isContrasted) noexcept {
    const juce::Colour own = colourOf(element, number);
    if (own.isTransparent()) return own;
    if (theme == night) return juce::Colours::white;
    return isContrasted ? juce::Colours::black : own;
}

}  // namespace tovex::face
