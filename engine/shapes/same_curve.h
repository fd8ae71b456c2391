#pragma once

#include "engine/shapes/bezier.h"

#include <algorithm>

namespace tovex {

/// Whether two shapes, stored or being drawn, have the same curve. Selections and highlights don't count.
template <typename First, typename Second>
bool isSameCurve(const First& a, const Second& b) noexcept {
    return a.linked == b.linked && a.start == b.start && a.speed == b.speed &&
           std::ranges::equal(
               a.segments, b.segments, [](const KELO_SHAPE_SEGMENT_Store& s, const KELO_SHAPE_SEGMENT_Store& t) {
                   return s.x1 == t.x1 && s.y1 == t.y1 && s.cx == t.cx && s.cy == t.cy && s.x2 == t.x2 && s.y2 == t.y2;
               });
}

}  // namespace tovex
