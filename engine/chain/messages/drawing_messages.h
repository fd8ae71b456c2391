// Curves that the shape editor has drawn, on their way to the engine.
#pragma once

#include "engine/shapes/sg.h"

namespace tovex::command {

/// Payload: ShapeStroke
struct DrawShape {
    static constexpr int code = 1041;
    SG_ID generator = {};
    int shape = 0;
    int stroke = 0, loads = 0, lists = 0;  // strokes from before a load or another list are for shapes that are gone
};

/// The editor's history has one more stroke: REDO has nowhere to go from here.
struct FinishStroke {
    static constexpr int code = 1053;
    SG_ID generator = {};
    int loads = 0, lists = 0;
};

/// Payload: KELO_SHAPE_Store, which replaces a shape.
struct LoadShape {
    static constexpr int code = 1043;
    SG_ID generator = {};
    int shape = 0;
    int gridX = 0;  // redraws it with as many steps; 0 = as it is
};

}  // namespace tovex::command
