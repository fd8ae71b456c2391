// The form of a shape that the shape editor and the grid editor work on: each segment knows its box, its selection and
// what the current drag does to it. One thread owns it; the engine gets stored copies.
//
// Point i is the start of segment i; the last one is the end of the last segment. The operations are in
// shape_dragging.cpp (selecting and moving points), shape_cutting.cpp (splitting, replacing, drawing) and
// shape_functions.cpp (what works on the whole curve).
#pragma once

#include "engine/shapes/shapes.h"

#include <utility>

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
    bool drag_p1 = false, drag_p2 = false, drag_control = false;  // follows the current drag
    float origin_x1 = 0.0f, origin_y1 = 0.0f, origin_x2 = 0.0f, origin_y2 = 0.0f, origin_cx = 0.0f, origin_cy = 0.0f;
    float drag_scale_x = 1.0f, drag_scale_y = 1.0f;  // from pixels to the dragged value
    float lowest_x = 0.0f, highest_x = 1.0f;         // limits of the start while it is dragged
};

/// What the mouse points at.
struct ShapeHit {
    enum Kind { nothing, curve, start, control, end };
    Kind kind = nothing;
    int index = -1;    // of the segment, also when nothing is close enough
    ShapePoint point;  // of the shape
};

/// How the shape is shown on the screen.
struct ShapeView {
    int width = 1, height = 1;  // pixels
    float zoom = 1.0f;
    bool pointsOnly = false;  // the curve between the points can't be caught, nor can its handles
};

/// Part of the curve view. x is the curve's; y runs downwards. The left and upper edges are part of the area.
struct ShapeArea {
    float x = 0.0f, y = 0.0f, width = 0.0f, height = 0.0f;
};

/// How far the mouse has moved since a drag began, and how the points follow it.
struct ShapeDrag {
    float dx = 0.0f, dy = 0.0f;  // pixels, y downwards
    int grid_x = 0, grid_y = 0;  // points snap to this many steps; below 2 they don't
    /// All points move by the same distance. Otherwise the point under the mouse stretches the others between the ends
    /// of the range, which stay, and between bottom and top.
    bool translate = true;
    float range_min = 0.0f, range_max = 1.0f;
    float tilt = 0.0f;  // when stretching: raises points to the right of the mouse, lowers those to the left
};

/// Points closer in x than this count as being at the same place.
inline constexpr float samePlace = 1.27e-5f;
/// The most segments that the editors give one shape: each repeat doubles their number, and files can't hold many
/// thousand.
inline constexpr std::size_t mostEditedSegments = 2048;

struct KELO_SHAPE : ShapeTraits {
    void push_segment(const KELO_SHAPE_SEGMENT& segment) { segments.push_back(segment); }
    float get_value_at_X_Position(float x, fast_Bezier* curves) const noexcept;
    /// `mouse` runs 0..1 over the view, y downwards.
    ShapeHit get_X_Y_From_shape(ShapePoint mouse, const ShapeView& view, fast_Bezier* curves) const;

    /// Toggles whether the start of the curve follows its end. Does nothing for any point but these two.
    void link_unlink(int index, bool first_point);
    /// Makes one unbroken curve from x = 0 to x = 1. `remove_spikes` merges jumps up and down at the same place.
    void Repare_in_case_lot_of_point_mess(bool remove_spikes);
    /// At the end of every edit: one unbroken curve in which no two points coincide. Dragging one of such a pair would
    /// tear the curve.
    void finishEdit();

    /// Selects the points, and the handles if asked, inside an area. Without `add` all others are deselected.
    void Selection_Point_Select(const ShapeArea& area, bool with_handles, bool add);
    void clearSelection() noexcept;

    // A drag: one start, then any number of moves, each counted from the start, then the end. The sizes are those of
    // the view in pixels. A selected point or handle takes the other selected ones along.
    void Drag_Start_X1(int index, int width_px, int height_px);  // the start of a segment
    void Drag_Start_X2(int width_px, int height_px);             // the end of the last one
    void Drag_Start_XC(int index, int width_px, int height_px, float zoom);
    /// Where the handle is now: cx and cy of the last one that moved, or 0.5 each if none did.
    ShapePoint Drag(const ShapeDrag& drag) noexcept;
    void Drag_End();

    /// Merges the segments on both sides of the start of segment `index`, bent towards the lost point. True when that
    /// point was selected. The first and the last point can't be removed.
    bool remove_point_X1(int index);
    /// Splits a segment at a point on its curve or close to it. Both halves follow the old curve as well as their form
    /// allows: within 0.01 on average, 0.05 for steep decays. Deselects everything.
    void insert_point_in_segment(int index, float x, float y, bool highlight);
    /// Makes sure that there is a point at x, and returns its exact place.
    float Chop_Segment(float x, fast_Bezier* curves);
    /// Wherever both shapes have points, this one gets at least as many as the other: it repeats its last one there.
    /// The curve stays the same, but shapes morph point by point.
    void repeatPointsLike(const KELO_SHAPE& other) { repeatPointsLike(other, *this); }
    /// The same after a move: each point counts where it lay in `before`, which has as many.
    void repeatPointsLike(const KELO_SHAPE& other, const KELO_SHAPE& before);
    /// Puts `source`, squeezed, in place of the curve between `from` and `to`; mirrored when `from` is the larger one.
    /// Outside this range the curve stays. The new points light up.
    void replaceRange(const KELO_SHAPE& source, float from, float to, fast_Bezier* curves);
    /// Step pencil: one level from `from` to `to`.
    void draw_step_H(float from, float to, float level, fast_Bezier* curves);
    /// Line pencil: a ramp between `level` and the curve beside the range. The end nearer to the mouse gets the level.
    void draw_step_Lin(float from, float to, float mouseX, float level, fast_Bezier* curves);

    /// Removes points between `from` and `to` that lie on nearly straight runs, never a peak or a trough. `level` 0..32
    /// allows more and more; `any_angle` also allows every change of direction on short steps.
    void SIMPLIFY(float from, float to, int level, bool any_angle);
    /// The smoothing of both editors: cuts corners on a grid that gets coarser with `level` 0..16, and keeps the lowest
    /// and the highest level of the curve.
    void smooth(int level, fast_Bezier* curves);
    void function_SMOOTH();  // cuts the corners once; repair afterwards
    /// Keeps the points where the direction turns by at least `threshold` radians, all peaks, troughs and the ends.
    void function_REMOVE_TANGEANTE(float threshold);
    /// Stretches the curve to the range `min` to `max`, unless it is flat or fills 0..1 already.
    void function_Normalize(float min, float max) noexcept;
    void function_DIV();              // the curve twice; not above 256 segments
    void function_Mirror();           // the curve, then its mirror image; not above 256 segments
    void function_FLIP_H();           // left to right
    void function_FLIP_V() noexcept;  // upside down
    void do_Shift(bool right);        // rolls by one point; what leaves one side re-enters at the other
    /// Removes segments shorter than 0.001, doubled points and, if asked, jumps and points on straight lines.
    void Clean_Segment(bool merge_straight, bool drop_vertical);

    std::vector<ShapePoint> get_points_vector() const;      // as for a stored shape
    std::vector<ShapePoint> get_points_vector_XYC() const;  // the control values of every segment
    void set_points_vector_with_XY_AND_PC(const std::vector<ShapePoint>& points,
                                          const std::vector<ShapePoint>& controls);
    /// From point, control, point, control ... point. A negative x leaves out the segment that starts there.
    void set_points_vector_with_XYC(const std::vector<ShapePoint>& alternating);

    std::vector<KELO_SHAPE_SEGMENT> segments;
    float anchor_x = 0.0f, anchor_y = 0.0f;  // the point under the mouse when the drag began
};

/// Both parts of a segment that is split at a point on its curve or close to it.
std::pair<KELO_SHAPE_SEGMENT_Store, KELO_SHAPE_SEGMENT_Store> halvesOf(const KELO_SHAPE_SEGMENT_Store& segment,
                                                                       ShapePoint at) noexcept;
/// Left to right, or turned by 180 degrees.
KELO_SHAPE reversed(const KELO_SHAPE& source, bool halfTurn);
/// `left` squeezed into 0..border and `right` into the rest, with a jump between them when their levels differ.
KELO_SHAPE sideBySide(const KELO_SHAPE& left, const KELO_SHAPE& right, float border);
/// The segments that lie between `from` and `to`, stretched to the whole width. An empty range takes the whole shape.
/// `ok` is true when the range wasn't empty and held a segment.
KELO_SHAPE partOf(const KELO_SHAPE& source, float from, float to, bool& ok);

}  // namespace tovex
