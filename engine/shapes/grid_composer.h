// Composes the curves of the grid editor. A curve depends on its request alone, bit for bit, on every machine and in
// every version: shapes are stored with their codes and composed again from them. Nothing here may use a function of
// the standard library that rounds, except the square root.
#pragma once

#include "engine/shapes/grid_codes.h"
#include "engine/shapes/shapes.h"

namespace tovex {

/// Can take a few milliseconds, and allocates memory. Only the drawing, start and speed of the result are set.
KELO_SHAPE_Store composeGridShape(const GridRequest& request, fast_Bezier* curves);

}  // namespace tovex
