// One control, curve or plate of the plug-in's face, as the engine describes it to the window.
#pragma once

#include "engine/shapes/shapes.h"

#include <array>
#include <memory>

namespace tovex {

/// The last two points of a knob's trail and which of them is newer.
struct FFX_TRAIL_Struct {
    float x1 = 0.0f, x2 = 0.0f, y1 = 0.0f, y2 = 0.0f;
    float level1 = 0.0f, level2 = 0.0f;
    int currentPair = 0;
};

/// What FFX_ElementLook::type says. The other types are plates behind and in front of these.
struct ElementType {
    enum { followCurve = 9, morphCurve = 10, otherCurve = 11, knob = 17, steppedKnob = 19, buttons = 23 };
};

/// Everything that an element shares with a button made from it.
struct FFX_ElementLook {
    int level = -1, index = -1;
    int hostParamIndex = -1;  // position in HOST_PARAMS
    int type = 0;
    float x = 0.0f, y = 0.0f, w = 0.1f, h = 0.04f;  // fractions of the view
    int gridDivisionsX = 16, gridDivisionsY = 16, shapeCount = 1;
    float labelX = 0.5f, labelY = 0.5f, labelSize = 0.0f, labelFont = 0.0f;
    float valueX = 0.0f, valueY = 0.0f, valueSize = 0.0f, valueFont = 0.0f;
    bool visible = true;
    float colours[13][4] = {};  // red, green, blue, alpha, 0..255
    float styleValues[64] = {};
    bool groups[4] = {};
    float value = 0.0f, outputValue = 0.0f, auxValue = 0.0f, defaultValue = 0.0f;
    int unit = 0, lockGroup = -1, linkId = -1, manualId = -1;
    char label[128] = {}, valueText[128] = {}, valueTextCopy[128] = {};
    float valueReveal = 0.0f;
    FFX_TRAIL_Struct trail;
};

struct FFX_Element : FFX_ElementLook {
    FFX_Element() { props.fill(-2); }
    /// Copies neither `shape` nor `props`: the receiver builds its own.
    explicit FFX_Element(const FFX_Element* source) : FFX_Element() { static_cast<FFX_ElementLook&>(*this) = *source; }

    /// Reads the tags of `label` into `props`.
    void set_all_FFX_PROPS_FINAL_LABEL() noexcept;
    /// The number in the (n + 1)-th ":S(" of the label, or -1.
    int get_SHOW_FFX_PRESET(int n) const noexcept;

    std::unique_ptr<KELO_SHAPE_Store> shape;  // only for curves
    std::array<int, 73> props;                // what the tags set; -2 = not set. ffx_element.cpp has the list
};

}  // namespace tovex
