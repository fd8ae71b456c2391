// A drawn shape: y over x in the unit square, as a list of curved segments in ascending x. It comes in three forms:
// stored (what the engine evaluates and files hold), short (what the main view draws) and editable (what the shape
// editor moves, see editable_shape.h).
#pragma once

#include "engine/shapes/bezier.h"
#include "engine/shapes/changes_manager.h"
#include "engine/shapes/grid_codes.h"

#include <algorithm>
#include <array>
#include <vector>

namespace tovex {

struct KELO_SHAPE;
struct KELO_SHAPE_Short;

struct ShapePoint {
    float x = 0.0f, y = 0.0f;
    bool operator==(const ShapePoint&) const = default;
};

/// The control value that bends a segment towards `position`, which is kept between its two ends.
inline float controlValue(float position, float from, float to) noexcept {
    const float inside = std::clamp(position, std::min(from, to), std::max(from, to));
    return from == to ? inside : (inside - from) / (to - from);
}

/// A voice that the editor marks on the curve. Its pitch is baseHz * 2 ^ (steps / 65536).
struct ShapeMark {
    float x = 0.0f, y = 0.0f;  // y counts from the top
    double steps = 0.0, baseHz = 0.0;
};

/// What the three forms have in common.
struct ShapeTraits {
    bool linked = false;  // the start level follows the end level
    float start = 0.0f;   // phase offset, -1..1
    float speed = 1.0f;   // runs in one cycle, 0..1000
    std::vector<ShapeMark> extra_list;
};

struct KELO_SHAPE_Store : ShapeTraits {
    KELO_SHAPE_Store() = default;
    explicit KELO_SHAPE_Store(const KELO_SHAPE* shape);  // null gives an empty store
    /// The straight line from (0, 0) to (1, 1): a value passes unchanged.
    static KELO_SHAPE_Store diagonal();

    /// The shape's y at x; 0.5 where there is no segment. Writes the hint: one thread for each store. [audio]
    float get_value_at_X_Position(float x, fast_Bezier* curves) noexcept;

    /// The straight stretch of the curve that x lies in. An empty stretch, which doesn't even contain x, means that the
    /// next x needs a look-up of its own. Writes the hint too. [audio]
    CurveStretch stretchAt(float x, fast_Bezier* curves) noexcept;

    void push_segment(const KELO_SHAPE_SEGMENT_Store& segment) { segments.push_back(segment); }
    /// In the units of files and built-in shapes: x in 64ths, the rest in 100000ths.
    void add_segment_abcdef(double a, double b, double c, double d, double e, double f);

    /// Takes the drawing of `source`; what is displayed beside it (`changed`, `display_...`) stays.
    void copy_from_store(const KELO_SHAPE_Store* source);
    void copy_from_store_keep_ELS(const KELO_SHAPE_Store* source);  // and so does `grid`
    void update_to_SHAPE(KELO_SHAPE* shape) const;
    void update_from_SHAPE(const KELO_SHAPE* shape);
    void copy_to_short_remove_zero_points(KELO_SHAPE_Short* target) const;
    void copy_from_short(const KELO_SHAPE_Short* source);

    /// Redraws the curve with this many equal segments, each bent to the curve's middle. Jumps above 1/256 stay.
    void chop_on_grid(int steps, fast_Bezier* curves);
    /// The same, but points, bends and jumps that lie on the grid stay exactly as they are; other jumps are lost.
    void chop_on_grid_keep_vertical(int steps, fast_Bezier* curves);
    void function_FLIP_H() noexcept;  // left to right
    /// The start of every segment and the end of the last; (0, 0) for an empty shape.
    std::vector<ShapePoint> get_points_vector() const;

    std::vector<KELO_SHAPE_SEGMENT_Store> segments;
    int lookup_hint = 0;  // where the last look-up ended
    int changed = 0;      // counts how often its generator has rebuilt it: several Distortions may follow one curve
    float display_in = 0.0f, display_out = 0.0f, display_speed = 0.0f;  // what the Distortion shows beside its curve
    GridMarks grid;                                                     // how the grid editor made this shape
};

/// Left to right: exactly the same curve, seen from behind.
KELO_SHAPE_SEGMENT_Store mirrored(const KELO_SHAPE_SEGMENT_Store& segment) noexcept;

/// The segments moved towards the straight diagonal: 1 keeps the shape, 0 gives y = x, above 1 exaggerates.
KELO_SHAPE_Store blended(const KELO_SHAPE_Store& source, float amount);

/// The whole transfer curve that the Distortion makes of a shape, as the editor draws it: odd-symmetric around the
/// middle and folded back and forth `speed` times on each side. The shape is blended first, but never exaggerated.
KELO_SHAPE_Store folded(const KELO_SHAPE_Store& source, float amount);
inline constexpr int maxFoldedSegments = 2048;

/// The same two into a store that has room for the segments: they take no memory then. [audio]
void blendInto(KELO_SHAPE_Store& target, const KELO_SHAPE_Store& source, float amount) noexcept;
void foldInto(KELO_SHAPE_Store& target, const KELO_SHAPE_Store& source, float amount) noexcept;

struct KELO_SHAPE_Short : ShapeTraits {
    std::vector<KELO_SHAPE_SEGMENT_Store> segments;  // without those that are a mere point
};

}  // namespace tovex
