// The shapes that every player starts from.
#pragma once

#include "engine/shapes/shapes.h"

namespace tovex {

struct FactoryShape {
    enum {
        square,
        pulse,
        sine,
        cosine,
        ramp,
        middleRamp,  // starts from the middle
        arch,        // half a circle
        valley,      // the same, half a cycle later
        circles,     // like a sine, made of two half circles
        laterCircles,
        triangle,
        valleyTriangle,
        count
    };
};

/// Appends the segments of one of them; nothing for any other number. `flatten` then puts all points at one height, the
/// middle if `centred`, otherwise 0: a line with exactly the segments of the full shape, which can morph into it.
void _fill_factory_shape(KELO_SHAPE_Store* store, int type, bool flatten, bool centred);

/// The height of a round shape at x; 0.5 for shapes made of straight lines.
float _get_Factory_Shapes_Y(float x, int type) noexcept;

}  // namespace tovex
