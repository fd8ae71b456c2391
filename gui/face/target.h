// One answer to what lies under the pointer, for moves, presses, the wheel and double-clicks alike.
#pragma once

#include "gui/face/model.h"

namespace tovex::face {

struct Target {
    enum Kind {
        nothing,
        curve,
        menuGrip,     // of a curve
        rangeHandle,  // of the window's bar
        upperEnd,
        lowerEnd,
        knob,
        key,  // a button, or the space between several
    } kind = nothing;
    int element = -1;
    int button = -1;  // the choice of a key
    Zone zone = Zone::middle;

    bool isCurve() const noexcept { return kind >= curve && kind <= lowerEnd; }
    bool isRangeBar() const noexcept { return kind >= rangeHandle && kind <= lowerEnd; }
    bool operator==(const Target&) const = default;
};

Target targetAt(const Model& model, Point position, Point size);

}  // namespace tovex::face
