// A drawn shape: y over x in the unit square, as a list of curved segments in ascending x. It comes in three forms: stored
// (what the engine evaluates and files hold), short (what the main view draws) and editable (what the shape editor moves).
#pragma once

#include "engine/shapes/bezier.h"
#include "engine/shapes/changes_manager.h"

#include <array>
#include <vector>

namespace tovex {

struct KELO_SHAPE;
struct KELO_SHAPE_Short;

struct ShapePoint {
    float x = 0.0f, y = 0.0f;
    bool operator==(const ShapePoint&) const = default;
};

/// A voice that the editor marks on the curve. Its pitch is baseHz * 2 ^ (steps / 65536).
struct ShapeMark {
    float x = 0.0f, y = 0.0f;  // y counts from the top
    double steps = 0.0, baseHz = 0.0;
};

/// What the three forms have in common.
struct ShapeTraits {
    bool linked = false;  // the start level follows the end level
    float start = 0.0f;   // phase offset
    float speed = 1.0f;   // runs in one cycle, 0..1000
    std::vector<ShapeMark> extra_list;
};

struct KELO_SHAPE_Store : ShapeTraits {
    KELO_SHAPE_Store() = default;
    explicit KELO_SHAPE_Store(const KELO_SHAPE* shape);  // null gives an empty store
    /// The straight line from (0, 0) to (1, 1): a value passes unchanged.
    static KELO_SHAPE_Store diagonal();

    /// The shape's y at x. 0.5 where there is no segment. Writes the hint: one thread for each store. [audio]
    float get_value_at_X_Position(float x, fast_Bezier* curves) noexcept;

    void push_segment(const KELO_SHAPE_SEGMENT_Store& segment) { segments.push_back(segment); }
    /// In the units of files and built-in shapes: x in 64ths, the rest in 100000ths.
    void add_segment_abcdef(double a, double b, double c, double d, double e, double f);

    /// Takes the drawing of `source`; what the editor displays beside it (`changed`, `display_...`) stays.
    void copy_from_store(const KELO_SHAPE_Store* source);
    void copy_from_store_keep_ELS(const KELO_SHAPE_Store* source);  // and so does `eS`
    void update_to_SHAPE(KELO_SHAPE* shape) const;
    void update_from_SHAPE(const KELO_SHAPE* shape);
    void copy_to_short_remove_zero_points(KELO_SHAPE_Short* target) const;
    void copy_from_short(const KELO_SHAPE_Short* source);

    void function_FLIP_H() noexcept;  // left to right
    /// The start of every segment and the end of the last; (0, 0) for an empty shape.
    std::vector<ShapePoint> get_points_vector() const;

    std::vector<KELO_SHAPE_SEGMENT_Store> segments;
    float changed = 0.0f;  // 1 = rebuilt by its generator; the Distortion reads and clears it
    float display_in = 0.0f, display_out = 0.0f, display_speed = 0.0f;  // the Distortion writes them on its display curve
    std::array<int, 22> eS {};  // how the grid editor made this shape
    int lookup_hint = 0;        // where the last look-up ended
};

/// The segments moved towards the straight diagonal: 1 keeps the shape, 0 gives y = x, above 1 exaggerates.
KELO_SHAPE_Store blended(const KELO_SHAPE_Store& source, float amount);
/// The odd-symmetric transfer curve that the Distortion makes of a shape: it runs through the middle and is folded back and
/// forth `speed` times on each side.
KELO_SHAPE_Store folded(const KELO_SHAPE_Store& source, float amount);

struct KELO_SHAPE_Short : ShapeTraits {
    std::vector<KELO_SHAPE_SEGMENT_Store> segments;  // without those that are a mere point
    float changed = 0.0f;
    float display_in = 0.0f, display_out = 0.0f, display_speed = 0.0f;
};

struct KELO_SHAPE_SEGMENT : KELO_SHAPE_SEGMENT_Store {
    float width = 0.0f, height = 0.0f;  // x2 - x1, y2 - y1
    float control_room = 0.0f;          // the handle can be caught when this times the zoom exceeds 0.5

    bool selected_p1 = false, selected_control = false, selected_p2 = false;
    float highlight1 = 0.0f, highlight2 = 0.0f;                  // flash of the ends after an edit
    float glow_p1 = 0.0f, glow_ctrl = 0.0f, glow_p2 = 0.0f;      // of selected points

    bool marked = false;  // to be removed by the next clean-up
    bool drag_p1 = false, drag_p2 = false, drag_control = false; // follows the running drag
    float origin_x1 = 0.0f, origin_y1 = 0.0f, origin_x2 = 0.0f, origin_y2 = 0.0f, origin_cx = 0.0f, origin_cy = 0.0f;
    float drag_scale_x = 1.0f, drag_scale_y = 1.0f;
    std::array<float, 4> limits_p1 { 0.0f, 1.0f, 0.0f, 1.0f };   // lowest x, highest x, lowest y, highest y
    std::array<float, 4> limits_p2 { 0.0f, 1.0f, 0.0f, 1.0f };
    int prev_index = -1;  // the segment whose end follows this one's start while dragging
};

struct KELO_SHAPE : ShapeTraits {
    float get_value_at_X_Position(float x, fast_Bezier* curves) const noexcept;
    std::vector<ShapePoint> get_points_vector() const;

    std::vector<KELO_SHAPE_SEGMENT> segments;
    int anchor_index = 0;  // the point under the mouse when the drag began
    bool anchor_is_end = false;
    float anchor_x = 0.0f, anchor_y = 0.0f;
};

}  // namespace tovex
