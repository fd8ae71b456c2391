// The instrument's own presets: a value for every control, shapes for every curve.
#pragma once

#include "engine/shapes/shapes.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tovex::instrument {

struct FactoryPreset {
    std::string name;
    char group;  // A drums, B basses, C pads, D voices, E keys and plucks, F wild, G drift, H played from a keyboard
    std::vector<std::pair<std::string_view, float>> controls;                        // by key, 0..1
    std::vector<std::pair<std::string_view, std::vector<KELO_SHAPE_Store>>> curves;  // by key, in morph order
};

/// INIT first, then the others in the browser's order.
std::vector<FactoryPreset> factoryPresets();

}  // namespace tovex::instrument
