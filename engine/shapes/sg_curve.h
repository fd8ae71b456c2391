// A generator's curve made ready for one slice. Everything that evaluates a generator's shape goes through here.
#pragma once

#include "engine/shapes/sg.h"

namespace tovex {

/// Decides once how the curve is computed: most are a line, a constant or a step and need no look-up. [audio]
class SgCurve {
public:
    SgCurve(SG& generator, fast_Bezier* curves) noexcept;

    /// The shape applied to a value 0..1; the shape's own `start` and `speed` move it first.
    float at(float position) const noexcept;
    /// The same for an LFO, whose phase contains `start` and `speed` already.
    float atPhase(float phase) const noexcept;

private:
    SG* generator;
    fast_Bezier* curves;
    int fastCase;
};

}  // namespace tovex
