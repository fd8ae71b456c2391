// The form of a shape that the shape editor and the grid editor work on: each segment knows its box, its selection and
// what the running drag does to it. One thread owns it; the engine gets stored copies.
#pragma once

#include "engine/shapes/shapes.h"

namespace tovex {

struct KELO_SHAPE_SEGMENT : KELO_SHAPE_SEGMENT_Store {
    KELO_SHAPE_SEGMENT() { refresh(); }
    explicit KELO_SHAPE_SEGMENT(const KELO_SHAPE_SEGMENT_Store& values) : KELO_SHAPE_SEGMENT_Store(values) { limit(); }

    /// After every change of the six values: puts the ends in order and measures the box.
    void refresh() noexcept;
    /// The same, with the values limited to 0..1 first.
    void limit() noexcept;
    /// Bends the curve towards a point of the unit square.
    void placeControl(ShapePoint point) noexcept;
    void clearSelection() noexcept;

    float width, height;  // x2 - x1, y2 - y1
    float control_room;   // the handle can be caught when this times the zoom exceeds 0.5

    bool selected_p1 = false, selected_control = false, selected_p2 = false;
    float glow_p1 = 0.0f, glow_ctrl = 0.0f, glow_p2 = 0.0f;  // of selected points
    float highlight1 = 0.0f, highlight2 = 0.0f;              // flash of the ends after an edit

    bool marked = false;                                          // to be removed by the next clean-up
    bool drag_p1 = false, drag_p2 = false, drag_control = false;  // follows the running drag
    float origin_x1 = 0.0f, origin_y1 = 0.0f, origin_x2 = 0.0f, origin_y2 = 0.0f, origin_cx = 0.0f, origin_cy = 0.0f;
    float drag_scale_x = 1.0f, drag_scale_y = 1.0f;
    std::array<float, 4> limits_p1{ 0.0f, 1.0f, 0.0f, 1.0f };  // lowest x, highest x, lowest y, highest y
    std::array<float, 4> limits_p2{ 0.0f, 1.0f, 0.0f, 1.0f };
    int prev_index = -1;  // the segment whose end follows this one's start while dragging
};

/// What the mouse points at.
struct ShapeHit {
    enum Kind { nothing, curve, start, control, end };
    Kind kind = nothing;
    int index = -1;    // of the segment, also when nothing is close enough
    ShapePoint point;  // of the shape
};

/// How the shape stands on the screen.
struct ShapeView {
    int width = 1, height = 1;  // pixels
    float zoom = 1.0f;
    bool pointsOnly = false;  // the curve between the points can't be caught, nor can its handles
};

struct KELO_SHAPE : ShapeTraits {
    void push_segment(const KELO_SHAPE_SEGMENT& segment) { segments.push_back(segment); }
    float get_value_at_X_Position(float x, fast_Bezier* curves) const noexcept;
    /// `mouse` runs 0..1 over the view, y downwards.
    ShapeHit get_X_Y_From_shape(ShapePoint mouse, const ShapeView& view, fast_Bezier* curves) const;

    /// Toggles whether the start follows the end, when one of these two points is addressed.
    void link_unlink(int index, bool first_point);
    /// Makes one unbroken curve from x = 0 to x = 1. `remove_spikes` merges jumps up and down at the same place.
    void Repare_in_case_lot_of_point_mess(bool remove_spikes);
    /// Merges the segments on both sides of the start of segment `index`, bent towards the lost point. True when that
    /// point was selected.
    bool remove_point_X1(int index);

    std::vector<ShapePoint> get_points_vector() const;      // as for a stored shape
    std::vector<ShapePoint> get_points_vector_XYC() const;  // the control values of every segment
    void set_points_vector_with_XY_AND_PC(const std::vector<ShapePoint>& points,
                                          const std::vector<ShapePoint>& controls);
    /// From point, control, point, control ... point. A negative x leaves out the segment that starts there.
    void set_points_vector_with_XYC(const std::vector<ShapePoint>& alternating);

    std::vector<KELO_SHAPE_SEGMENT> segments;
    int anchor_index = 0;  // the point under the mouse when the drag began
    bool anchor_is_end = false;
    float anchor_x = 0.0f, anchor_y = 0.0f;
};

/// Left to right, or turned by 180 degrees.
KELO_SHAPE reversed(const KELO_SHAPE& source, bool halfTurn);
/// The segments that lie between `from` and `to`, stretched to the whole width. An empty range takes the whole shape.
/// `ok` tells whether the range was real and held a segment.
KELO_SHAPE partOf(const KELO_SHAPE& source, float from, float to, bool& ok);

}  // namespace tovex
