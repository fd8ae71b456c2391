// How an element looks beyond its colours: places in FFX_ElementLook::styleValues, which structures store as FFX_PARAM.
#pragma once

namespace tovex {

struct Style {
    enum {
        isNoButton = 0,
        corner = 6,
        pointerNear = 12,  // of a knob
        pointerFar = 13,
        pointerWidth = 14,
        barAlpha = 12,  // of a curve
        barCorner = 13,
        barWidth = 14,
        barPlace = 15,
        singles = 15,  // of buttons
        columns = 16,
        rows = 17,
        insetX = 18,
        insetY = 19,
        isLargeGrid = 20,
        isToggle = 21,
        nameSize = 22,
        wakes = 24,  // a switch throws light for a moment when it goes on
        wakingFall = 25,
        light = 26,  // x, y, width and height
        lightCorner = 30,
        lightAlpha = 31,
        hasSecondLight = 32,
        secondLight = 34,  // x, y, width and height
        secondCorner = 38,
        secondAlpha = 39,
        ring = 48,   // of a knob: 1 = from the middle, steps / 100 = a short piece, 0 = from the left end
        reach = 54,  // of a knob that opens a window: see Reach
    };
};

}  // namespace tovex
