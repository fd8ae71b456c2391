// Where everything on the face is, and what lies under the pointer. Painting, mouse and background use the same places,
// so that what lights up is also what reacts. All in pixels of a view `size` wide and high, unless said otherwise.
#pragma once

#include "engine/chain/element_style.h"
#include "engine/chain/reports.h"

#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace tovex::face {

using Point = juce::Point<float>;
using Area = juce::Rectangle<float>;

inline bool isCurve(const FFX_Element& element) noexcept {
    return element.type == ElementType::followCurve || element.type == ElementType::morphCurve;
}
inline bool isKnob(const FFX_Element& element) noexcept {
    return element.type >= ElementType::knob && element.type <= ElementType::steppedKnob;
}
inline bool isButtons(const FFX_Element& element) noexcept {
    return element.type == ElementType::buttons;
}
/// What the tags of a label mean, by their places in FFX_Element::props.
struct Tag {
    enum {
        bipolar = 3,
        decibels = 4,
        response = 5,
        jumpsAnywhere = 8,
        hidesCurve = 9,
        editable = 10,
        updatesAll = 15,
        springsBack = 16,
        dynamic = 17,
        note = 19,
        phase = 20,
        morph = 22,
        rate = 28,
        lfe = 30,
        pitch24 = 31,
        pitch1212 = 32,
        windowGroup = 39,
        rangeGroup = 40,
        offsetGroup = 41,
        theme = 56,
    };
};
inline bool hasTag(const FFX_Element& element, int tag) noexcept {
    return element.props[static_cast<std::size_t>(tag)] == 1;
}

inline bool isEditable(const FFX_Element& element) noexcept {
    return hasTag(element, Tag::editable);
}
/// Presets neither store nor change the others, such as a recorder's switch: pressing one is no edit, and UNDO leaves
/// it alone.
inline bool isInPresets(const FFX_Element& element) noexcept {
    return element.linkId >= 0;
}

Area placeOf(const FFX_ElementLook& element, Point size) noexcept;

// --- Knobs: a disc in the middle of the place, sized by its width.

inline constexpr float rimRadius = 0.3065f, ringRadius = 0.2934f;  // of the width
inline constexpr float markRadius = 0.373f;                        // around what is locked or learnt
inline constexpr float handRadius = 0.3f;                          // what reacts to the pointer

Area discOf(const FFX_ElementLook& knob, float radius, Point size) noexcept;
/// How wide the hole of the value ring is, as a part of the ring: the taller a knob's place, the thicker its ring.
float ringHole(const FFX_ElementLook& knob) noexcept;

/// A knob has three zones: a double-click steps at the sides and resets in the middle.
enum class Zone { left, middle, right };

// --- Buttons, in the order of their choices: single ones below the grid, then the grid from its last row up.

struct ButtonGrid {
    int columns = 1, rows = 1, singles = 0;
    int count() const noexcept { return columns * rows + singles; }
};
ButtonGrid gridOf(const FFX_ElementLook& selector) noexcept;
std::vector<Area> buttonsOf(const FFX_ElementLook& selector, Point size);
/// The part of a button that lights up.
struct Key {
    Area area;
    float corner;
};
Key keyOf(const FFX_ElementLook& selector, Area button) noexcept;

// --- The window through which a curve is seen: its height is the range, its place the offset.

struct Span {
    float range = 1.0f, offset = 0.5f;
    float bottom() const noexcept { return (1.0f - range) * offset; }  // 0 = bottom of the curve's place, 1 = its top
    float top() const noexcept { return bottom() + range; }
    static Span between(float bottom, float top) noexcept;
};
Area windowOf(const FFX_ElementLook& curve, Span span, Point size) noexcept;

/// How far a knob opens the window: up to the bend as far as it is turned, and `widest` at its end. The rest is left
/// for the other knob, which couldn't move a window that is completely open.
struct Reach {
    float bend = 1.0f, widest = 1.0f;
    float rangeAt(float position) const noexcept;
    float positionFor(float range) const noexcept;
};

/// The bar at the right edge of a curve moves its window: a handle and the two ends.
struct RangeBar {
    Area strip, handle;
    Area grip, upperEnd, lowerEnd;  // what reacts to the pointer; the grip wins
};
RangeBar rangeBarOf(const FFX_ElementLook& curve, Span span, Point size) noexcept;

/// The square that opens a curve's menu, and the area around it that reacts to the pointer.
struct MenuGrip {
    Area square, grip;
};
MenuGrip menuGripOf(const FFX_ElementLook& curve, Point size) noexcept;

}  // namespace tovex::face
