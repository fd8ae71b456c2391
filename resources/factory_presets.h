// The sounds that come with the instrument: for every control its value, for every curve its shapes.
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

/// INIT first; the others in the order of the browser.
std::vector<FactoryPreset> factoryPresets();

}  // namespace tovex::instrument
