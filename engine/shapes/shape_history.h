// What UNDO and REDO of the shape editor go back and forth through: the lists of shapes that a generator had, each with
// the strokes on it.
#pragma once

#include "engine/shapes/editable_shape.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace tovex {

struct MorphMode {
    enum { nearest, eased, linear };
};

/// A stretch of the cycle; none when its ends are equal.
struct CurveRange {
    float from = 0.0f, to = 0.0f;

    bool isEmpty() const noexcept { return from == to; }
    float width() const noexcept { return to - from; }
    bool operator==(const CurveRange&) const = default;
};

/// One shape of a list, before a stroke or after it.
struct DrawnShape {
    int place = 0;  // in the list
    KELO_SHAPE curve;
    CurveRange block = {};  // of the block editor
};

/// The strokes on one list. It is kept with the list, so that it outlasts the window; only the window reads and writes
/// it. [message]
struct StrokeHistory : ChangesManager<DrawnShape> {};

/// All shapes of a generator, and what makes them sound as they did.
struct ShapeList {
    std::vector<KELO_SHAPE_Store> shapes;
    int morphMode = MorphMode::eased;
    float morph = 0.0f;
    std::shared_ptr<StrokeHistory> strokes;
    std::uint32_t state = 0;  // SG::shapeState
};

/// A control that was moved along with a list.
struct ControlMove {
    int control = -1;  // place in HOST_PARAMS, -1 = none
    float from = 0.0f, to = 0.0f;

    ControlMove reversed() const noexcept { return { control, to, from }; }
};

struct ShapeHistoryStep {
    std::shared_ptr<const ShapeList> list;
    std::vector<ControlMove> controls;  // between this list and the one that followed it
};

/// Ten shapes that are added one by one must not push out what was there before them.
using ShapeHistory = ChangesManager<ShapeHistoryStep, 30>;

}  // namespace tovex
