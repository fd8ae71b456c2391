// Curves that the shape editor has drawn, on their way to the engine.
#pragma once

#include "engine/shapes/sg.h"

namespace tovex::command {

/// Payload: ShapeStroke
struct DrawShape {
    static constexpr int code = 1041;
    SG_ID generator = {};
    int shape = 0;
    int stroke = 0, loads = 0, lists = 0;  // one from before a load or another list belongs to a shape that has gone
};

/// Payload: KELO_SHAPE_Store, which takes the place of a shape.
struct LoadShape {
    static constexpr int code = 1043;
    SG_ID generator = {};
    int shape = 0;
    int gridX = 0;  // redraws it with as many steps; 0 = as it is
};

}  // namespace tovex::command
