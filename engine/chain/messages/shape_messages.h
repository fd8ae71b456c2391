// The shape editor.
#pragma once

#include "engine/shapes/sg.h"

namespace tovex::report {

/// The editor asked for a knob's step that can be undone or redone.
struct KnobUndo {
    static constexpr int code = 524;
    int element = 0;  // -1: no control moves
    int undoCount = 0, redoCount = 0;
    float value = 0.0f;
};

/// Payload: KELO_SHAPE_Store, the shape between two others as it sounds now.
struct MorphedShape {
    static constexpr int code = 551;
    SG_ID generator = {};
    bool standsOnShape = false;
};

struct MorphDragEnded {
    static constexpr int code = 552;
};

struct MorphPosition {
    static constexpr int code = 554;
    SG_ID generator = {};
    float position = 0.0f;
};

/// Payload: SG_EDITOR_SGC_FOR_GUI_UPDATE
struct SlotValues {
    static constexpr int code = 572;
    SG_ID generator = {};
};

}  // namespace tovex::report
