// Shapes of one generator morph into each other segment by segment. This works best when their segments begin and end
// at the same places.
#pragma once

#include "engine/shapes/shapes.h"

#include <vector>

namespace tovex {

/// Cuts every shape where its neighbours in the list have points, or where any shape has one if `all` is set. Stairs
/// are brought onto one grid. A shape that would get more than `mostEditedSegments` stays as it is. The curves keep
/// their form. The grid data is not touched.
void optimizeMorphs(std::vector<KELO_SHAPE_Store>& shapes, bool all, fast_Bezier* curves);
/// Flat shapes become one segment, so that they can follow any other.
void simplifyFlatShapes(std::vector<KELO_SHAPE_Store>& shapes);

}  // namespace tovex
