// What is written on the face, where, and how large. Sizes and places are stored with each control.
#pragma once

#include "gui/face/geometry.h"

#include <string_view>

namespace tovex::face {

/// A text in its box: at most two lines, centred, condensed where it is too long.
struct Writing {
    juce::String text;
    Area box;
    float height = 0.0f;  // of a line, ascent and descent
};

/// "*" always shows the value beside the caption, "+" while it is touched.
enum class ValueShown { never, whenTouched, always };
ValueShown valueShownBy(std::string_view label) noexcept;

/// Empty without a caption.
Writing captionOf(const FFX_Element& element, Point size);
Writing valueTextOf(const FFX_Element& element, std::string_view text, Point size);

/// "x 2.00" beside a curve that runs faster than its cycle; empty otherwise.
juce::String speedText(float speed);

/// "74 (1)", "P.B. (1)", "AFT. (1)"; empty for a controller that has no name.
juce::String controllerText(int controller, int channel);

/// The marks at the left edge of a curve's place.
struct EdgeMarks {
    const char *top = "", *bottom = "";
};
EdgeMarks edgeMarksOf(std::string_view label) noexcept;

}  // namespace tovex::face
