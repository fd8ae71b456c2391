// Fonts and colours of the window, by their purpose, and the mark. The plug-in contains its fonts, so all systems draw
// the same.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace tovex {

enum class FontRole {
    caption,  // captions, values, names on keys
    text,     // everything else
    textBold,
    large,  // large words over a shape, messages over a dropped file: capitals only
    menu,   // menus, and preset names in any European language
};

/// `height` is that of a line: ascent and descent, in pixels. [message]
juce::Font editorFont(FontRole role, float height);

/// In pixels, of a single line.
float widthOf(const juce::String& text, const juce::Font& font);

/// The mark: a line that melts from still through a wave into steps, in a box of 190 x 52.
juce::Path markPath();

/// The dark panels: everything but the face.
namespace panelColour {

inline const juce::Colour ground{ 0xff0a0c0e }, screen{ 0xff000000 }, hairline{ 0xff303030 };
inline const juce::Colour button{ 0xff16191b }, buttonFrame{ 0x70ffffff };
inline const juce::Colour pressed{ 0xffc1c0cc }, onPressed{ 0xff000000 };
inline const juce::Colour text{ 0xffe5e5e5 }, menuHighlight{ 0xff808080 };
inline const juce::Colour hint{ 0xffffd200 };   // hints and zoom
inline const juce::Colour value{ 0xff52a8f1 };  // a knob's value, and the tile that is being edited

}  // namespace panelColour

}  // namespace tovex
