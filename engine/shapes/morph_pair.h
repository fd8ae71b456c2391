// Two neighbouring shapes, made mixable segment by segment. What both have at the same place in the cycle stays in time
// while one morphs into the other.
#pragma once

#include "engine/shapes/shapes.h"

namespace tovex {

/// Equally many segments in both. Each draws exactly the shape that it was made from.
struct MorphPair {
    KELO_SHAPE_Store start, end;
};

/// Points at the same place in the cycle stay there. Between two such places equally many points glide to each other;
/// other curves are cut where the other one has points. So a stroke changes the mixture only where it was drawn.
MorphPair mixable(const KELO_SHAPE_Store& start, const KELO_SHAPE_Store& end);

}  // namespace tovex
