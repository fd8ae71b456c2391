// Two neighbouring shapes, made mixable segment by segment.
#pragma once

#include "engine/shapes/shapes.h"

namespace tovex {

/// Equally many segments in both. Each draws exactly the shape that it was made from.
struct MorphPair {
    KELO_SHAPE_Store start, end;
};

/// Shapes with equally many segments are mixed in the order of these, wherever they lie: stored sounds rely on it.
/// Otherwise points of the smaller one are repeated. Points that both share stay where they are.
MorphPair mixable(const KELO_SHAPE_Store& start, const KELO_SHAPE_Store& end);

}  // namespace tovex
