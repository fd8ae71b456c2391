// For tests that play at random. Normally each run is short and always the same; TOVEX_STEPS sets a longer one, a
// million steps before a release, and TOVEX_SEED repeats the run that a failure has named.
#pragma once

#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

namespace tovex::test {

/// The seeds to play, and the number of steps for each.
struct SeedRange {
    unsigned first, end;
};

inline SeedRange seedsFor(int stepsOfSeed, unsigned usualCount) {
    const auto wished = [](const char* name, unsigned long otherwise) {
        const char* const text = std::getenv(name);
        return text != nullptr ? std::strtoul(text, nullptr, 10) : otherwise;
    };
    const auto first = static_cast<unsigned>(wished("TOVEX_SEED", 1));
    const auto steps = wished("TOVEX_STEPS", usualCount * static_cast<unsigned long>(stepsOfSeed));
    return { first, first + std::max(1u, static_cast<unsigned>(steps / static_cast<unsigned long>(stepsOfSeed))) };
}

/// Why a curve can't be played, or nothing.
inline std::string faultOf(const KELO_SHAPE& shape) {
    if (shape.segments.empty()) return "no segment";
    if (shape.segments.front().x1 != 0.0f || shape.segments.back().x2 != 1.0f) return "doesn't fill the cycle";
    for (std::size_t i = 0; i < shape.segments.size(); ++i) {
        const KELO_SHAPE_SEGMENT& s = shape.segments[i];
        for (const float value : { s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 })
            if (!(value >= 0.0f && value <= 1.0f)) return "a value outside 0..1 in segment " + std::to_string(i);
        if (s.x1 > s.x2) return "runs backwards in segment " + std::to_string(i);
        if (i == 0) continue;
        const KELO_SHAPE_SEGMENT& before = shape.segments[i - 1];
        if (before.x2 != s.x1 || before.y2 != s.y1) return "torn before segment " + std::to_string(i);
    }
    return std::abs(shape.start) <= 1.0f ? std::string() : "start";
}
inline std::string faultOf(const KELO_SHAPE_Store& stored) {
    KELO_SHAPE shape;
    stored.update_to_SHAPE(&shape);
    return faultOf(shape);
}

}  // namespace tovex::test
