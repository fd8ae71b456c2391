// One control, curve or plate of the plug-in's face, as the engine describes it to the window.
#pragma once

#include "engine/shapes/shapes.h"

#include <memory>

namespace tovex {

/// The last two points of a knob's trail and which of them is newer.
struct FFX_TRAIL_Struct {
    float x1 = 0.0f, x2 = 0.0f, y1 = 0.0f, y2 = 0.0f;
    float level1 = 0.0f, level2 = 0.0f;
    int currentPair = 0;
    bool isAlternating = false, isAnimated = false;
};

struct FFX_Element {
    FFX_Element() { for (int& property : props) property = -2; }
    /// Copies neither `shape` nor `props`: the receiver builds its own.
    explicit FFX_Element(const FFX_Element* source);

    /// Reads the tags of `label` into `props`.
    void set_all_FFX_PROPS_FINAL_LABEL();
    int get_SHOW_FFX_PRESET(int n) const;  // n from 0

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
    std::unique_ptr<KELO_SHAPE_Store> shape;
    FFX_TRAIL_Struct trail;
    int props[73];  // -2 = the tag is absent
};

}  // namespace tovex
