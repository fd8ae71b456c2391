/*
 * Evaluates, converts and redraws curves that are kept as segments in ascending x. A look-up goes
 * through segmentAround, which starts from the store's lookup_hint and writes it back, so even
 * reading a curve changes the store. The two chopping methods sample the old curve through that
 * look-up and swap in the new segments only at the end. Blending and folding write into a second
 * store that should have room for the segments; blended and folded reserve it, then call the Into
 * versions.
 */
#include "engine/shapes/shapes.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace tovex {
namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;

// The ends move in y only, towards their own x, and the handle moves towards 0.5, 0.5, which is
// straight. With amount 0.5, an end at x = 0.2, y = 0.8 comes to y = 0.5. Above 1, rest is
// negative and pushes away from the diagonal.
Segment blendedWithDiagonal(const Segment& s, float amount) noexcept {
    const float rest = 1.0f - amount;
    return { s.x1, rest * s.x1 + amount * s.y1, amount * s.cx + 0.5f * rest, amount * s.cy + 0.5f * rest,
             s.x2, rest * s.x2 + amount * s.y2 };
}

/// Everything but the segments, whose memory stays.
void beginCopy(KELO_SHAPE_Store& target, const KELO_SHAPE_Store& source) noexcept {
    static_cast<ShapeTraits&>(target) = source;
    target.grid = source.grid;
    target.changed = 0;
    target.display_in = target.display_out = target.display_speed = 0.0f;
    target.lookup_hint = 0;
    // Target and source must be two different stores, or this would empty the source before it is
    // read. The capacity survives clear, and the noexcept callers count on it when they push
    // segments.
    target.segments.clear();
}

/// A segment whose handle is placed at the curve's middle point.
Segment bentThrough(ShapePoint from, ShapePoint middle, ShapePoint to) noexcept {
    // Between equal ends controlValue returns the position itself, not a share of the way, so the
    // neutral 0.5 is used instead.
    const auto control = [](float position, float a, float b) { return a == b ? 0.5f : controlValue(position, a, b); };
    return { from.x, from.y, control(middle.x, from.x, to.x), control(middle.y, from.y, to.y), to.x, to.y };
}

/// The segment that 0 < x < 1 lies in, -1 in a gap.
int segmentAround(KELO_SHAPE_Store& shape, float x) noexcept {
    const auto& segments = shape.segments;
    const int last = static_cast<int>(segments.size()) - 1;
    // A phase stays in its segment or moves on to the next one. A transfer curve is read anywhere.
    const auto holds = [&](int i) { return i >= 0 && i <= last && segments[i].x1 <= x && x < segments[i].x2; };
    // The hint may be left over from an earlier list of segments. holds checks it against the
    // present list, so a stale one costs a search but can't give a wrong segment.
    int index = shape.lookup_hint;
    if (!holds(index) && !holds(++index)) {
        // Finds the first start beyond x and steps back one. Of several segments that start at x
        // the last one wins, so a look-up exactly at a jump gives the height after it.
        const auto after = std::upper_bound(segments.begin(), segments.end(), x,
                                            [](float position, const Segment& s) { return position < s.x1; });
        index = std::max(0, static_cast<int>(after - segments.begin()) - 1);
        // Unlike holds, this accepts x == x2, so a segment before a gap still answers for its own
        // end.
        if (!(segments[index].x1 <= x && x <= segments[index].x2)) return -1;
    }
    return shape.lookup_hint = index;
}

}  // namespace

// The ends change places so that x1 <= x2 still holds. cx and cy are shares of the way from start
// to end, so both are turned round, although the heights stay.
Segment mirrored(const Segment& s) noexcept {
    return { 1.0f - s.x2, s.y2, 1.0f - s.cx, 1.0f - s.cy, 1.0f - s.x1, s.y1 };
}

KELO_SHAPE_Store::KELO_SHAPE_Store(const KELO_SHAPE* shape) {
    if (shape != nullptr) update_from_SHAPE(shape);
}

KELO_SHAPE_Store KELO_SHAPE_Store::diagonal() {
    KELO_SHAPE_Store shape;
    shape.push_segment({});
    return shape;
}

float KELO_SHAPE_Store::get_value_at_X_Position(float x, fast_Bezier* curves) noexcept {
    // x != x is true for NaN alone, which would slip past both range tests below.
    if (segments.empty() || x != x) return 0.5f;
    const int last = static_cast<int>(segments.size()) - 1;
    if (x <= 0.0f) return lookup_hint = 0, segments.front().y1;
    if (x >= 1.0f) return lookup_hint = last, segments.back().y2;
    const int index = segmentAround(*this, x);
    return index >= 0 ? curves->get_Y_01_from_X_01_DATA(x, segments[index]) : 0.5f;
}

CurveStretch KELO_SHAPE_Store::stretchAt(float x, fast_Bezier* curves) noexcept {
    const int index = !segments.empty() && x > 0.0f && x < 1.0f ? segmentAround(*this, x) : -1;
    // segmentAround may return a segment that ends exactly at x. Nothing of it lies ahead, so such
    // an x gets the empty stretch below.
    if (index >= 0 && x < segments[index].x2) {
        CurveStretch stretch = curves->stretchAt(x, segments[index]);
        // A curve that begins with a jump has the height before the jump at 0, and there alone.
        if (index > 0) stretch.from = std::max(stretch.from, std::numeric_limits<float>::min());
        return stretch;
    }
    return { x, x, get_value_at_X_Position(x, curves), 0.0f };  // an end of the curve, or a gap in it
}

// For example, a = 16 becomes x = 0.25 and b = 50000 becomes y = 0.5.
void KELO_SHAPE_Store::add_segment_abcdef(double a, double b, double c, double d, double e, double f) {
    const auto x = [](double value) { return static_cast<float>(value / 64.0); };
    const auto y = [](double value) { return static_cast<float>(value * 0.00001); };
    push_segment({ x(a), y(b), y(c), y(d), x(e), y(f) });
}

void KELO_SHAPE_Store::copy_from_store(const KELO_SHAPE_Store* source) {
    copy_from_store_keep_ELS(source);
    grid = source->grid;
}

void KELO_SHAPE_Store::copy_from_store_keep_ELS(const KELO_SHAPE_Store* source) {
    ShapeTraits::operator=(*source);
    segments = source->segments;
}

void KELO_SHAPE_Store::update_to_SHAPE(KELO_SHAPE* shape) const {
    if (shape == nullptr) return;
    static_cast<ShapeTraits&>(*shape) = *this;
    shape->segments = std::vector<KELO_SHAPE_SEGMENT>(segments.begin(), segments.end());
}

void KELO_SHAPE_Store::update_from_SHAPE(const KELO_SHAPE* shape) {
    ShapeTraits::operator=(*shape);
    segments.assign(shape->segments.begin(), shape->segments.end());
}

void KELO_SHAPE_Store::copy_to_short_remove_zero_points(KELO_SHAPE_Short* target) const {
    static_cast<ShapeTraits&>(*target) = *this;
    target->segments = segments;
    // Both x and y must be equal: a jump has equal x but different y, and it stays.
    std::erase_if(target->segments, [](const Segment& s) { return s.x1 == s.x2 && s.y1 == s.y2; });
}

void KELO_SHAPE_Store::copy_from_short(const KELO_SHAPE_Short* source) {
    ShapeTraits::operator=(*source);
    segments = source->segments;
}

void KELO_SHAPE_Store::function_FLIP_H() noexcept {
    std::reverse(segments.begin(), segments.end());
    for (Segment& segment : segments) segment = mirrored(segment);
}

void KELO_SHAPE_Store::chop_on_grid(int steps, fast_Bezier* curves) {
    std::vector<Segment> cut;
    const auto valueAt = [&](float x) { return get_value_at_X_Position(x, curves); };
    const float step = 1.0f / static_cast<float>(std::max(1, steps));
    ShapePoint from{ 0.0f, valueAt(0.0f) };
    for (int i = 1; i <= steps; ++i) {
        // The last line is set to exactly 1, which a rounded i * step might miss.
        const float x = i == steps ? 1.0f : static_cast<float>(i) * step, middle = from.x + 0.5f * step;
        // Compares the heights just before the line and on it. With 4 steps and a drop from 1 to 0
        // at x = 0.5, the segment from 0.25 ends at 1, a vertical one leads down to 0, and the
        // next segment starts there.
        const float before = valueAt(x - 0.00001f), y = valueAt(x);
        const bool isJump = std::abs(y - before) > 1.0f / 256.0f;
        cut.push_back(bentThrough(from, { middle, valueAt(middle) }, { x, isJump ? before : y }));
        if (isJump) cut.push_back({ x, before, 0.5f, 0.5f, x, y });
        from = { x, y };
    }
    segments = std::move(cut);
    lookup_hint = 0;
}

void KELO_SHAPE_Store::chop_on_grid_keep_vertical(int steps, fast_Bezier* curves) {
    if (steps < 1) return segments.clear();
    const auto lineAt = [&](int i) { return i == steps ? 1.0f : static_cast<float>(i) / static_cast<float>(steps); };
    const auto isAt = [](float x, float line) { return std::abs(x - line) < 0.00001f; };
    struct Point {
        ShapePoint at;
        const Segment* kept;  // the segment that already reaches from here to the next line
    };
    std::vector<Point> points;
    auto s = segments.cbegin();
    for (int i = 0; i <= steps; ++i) {
        const float line = lineAt(i);
        while (s != segments.cend() && s->x1 < line && !isAt(s->x1, line)) ++s;
        const std::size_t before = points.size();
        // Each segment that starts on this line adds a point. A jump there gives two points with
        // the same x, which the second loop joins into a vertical segment again.
        for (; s != segments.cend() && isAt(s->x1, line); ++s)
            points.push_back({ { line, s->y1 }, i < steps && isAt(s->x2, lineAt(i + 1)) ? &*s : nullptr });
        // A line where no segment starts takes its height from the curve. The last line adds the
        // curve's end in any case, so a jump at x = 1 keeps both its heights.
        if (i == steps || points.size() == before)
            points.push_back({ { line, get_value_at_X_Position(line, curves) }, nullptr });
    }
    std::vector<Segment> cut;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const auto& [from, kept] = points[i];
        const ShapePoint to = points[i + 1].at;
        const float middle = 0.5f * (from.x + to.x);
        cut.push_back(bentThrough(from, { middle, get_value_at_X_Position(middle, curves) }, to));
        if (kept != nullptr) {
            cut.back().cx = kept->cx;
            cut.back().cy = kept->cy;
        }
    }
    // The kept pointers lead into the old segments, so these must not be replaced any earlier.
    segments = std::move(cut);
    lookup_hint = 0;
}

std::vector<ShapePoint> KELO_SHAPE_Store::get_points_vector() const {
    if (segments.empty()) return { {} };
    std::vector<ShapePoint> points;
    points.reserve(segments.size() + 1);
    for (const Segment& segment : segments) points.push_back({ segment.x1, segment.y1 });
    points.push_back({ segments.back().x2, segments.back().y2 });
    return points;
}

KELO_SHAPE_Store blended(const KELO_SHAPE_Store& source, float amount) {
    KELO_SHAPE_Store shape;
    shape.segments.reserve(source.segments.size());
    blendInto(shape, source, amount);
    return shape;
}

void blendInto(KELO_SHAPE_Store& target, const KELO_SHAPE_Store& source, float amount) noexcept {
    beginCopy(target, source);
    for (const Segment& segment : source.segments)
        target.segments.push_back(amount == 1.0f ? segment : blendedWithDiagonal(segment, amount));
}

KELO_SHAPE_Store folded(const KELO_SHAPE_Store& source, float amount) {
    KELO_SHAPE_Store shape;
    shape.segments.reserve(maxFoldedSegments);
    foldInto(shape, source, amount);
    return shape;
}

void foldInto(KELO_SHAPE_Store& target, const KELO_SHAPE_Store& source, float amount) noexcept {
    beginCopy(target, source);
    const float folds = std::clamp(finiteOr(source.speed, 1.0f), 1.0f, 64.0f);
    // At speed 1.5 a copy is 1/3 wide and each side gets two. They start at about -0.167, 0.167,
    // 0.5 and 0.833, and the outer two are cut at 0 and 1.
    const float copyWidth = 0.5f / folds;
    const int copiesEachSide = static_cast<int>(std::ceil(folds));

    // Detail that would need more segments than this is finer than a picture shows: a straight line from the lowest
    // start to the highest end replaces it.
    const auto count = static_cast<float>(source.segments.size());
    // These limits keep the result within maxFoldedSegments. Rounding the folds up adds less than
    // one copy on each side, so 1024 segments grow by at most 2 * count, and from speed 1 on count
    // is at most 512. Below speed 1 there are two copies of at most 1024.
    const bool isTooFine = count * source.speed * 2.0f > 1024.0f || count > maxFoldedSegments / 2;
    Segment line{ 0.0f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f };
    for (const Segment& s : source.segments) {
        line.y1 = std::min(line.y1, s.y1);
        line.y2 = std::max(line.y2, s.y2);
    }
    const Segment* drawn = isTooFine ? &line : source.segments.data();
    const int drawnCount = isTooFine ? 1 : static_cast<int>(source.segments.size());

    for (int copy = -copiesEachSide; copy < copiesEachSide; ++copy) {
        // Copy -1 has both bits set, so the first copy left of the middle is mirrored and below,
        // which makes the curve odd-symmetric.
        const bool isMirrored = (copy & 1) != 0, isBelow = (copy & 2) != 0;  // drawn, mirrored, both below, and again
        const float origin = 0.5f + static_cast<float>(copy) * copyWidth;
        for (int i = 0; i < drawnCount; ++i) {
            // A mirrored copy is read from its end, so that the segments still arrive in ascending
            // x.
            Segment s = drawn[isMirrored ? drawnCount - 1 - i : i];
            // Blending must come before mirroring, because it pulls towards the rising diagonal of
            // the shape as drawn.
            if (amount < 1.0f) s = blendedWithDiagonal(s, amount);
            if (isMirrored) s = mirrored(s);
            const auto placeY = [&](float y) { return isBelow ? 0.5f * (1.0f - y) : 0.5f + 0.5f * y; };
            s.y1 = placeY(s.y1);
            s.y2 = placeY(s.y2);
            s.x1 = origin + s.x1 * copyWidth;
            s.x2 = origin + s.x2 * copyWidth;
            if (s.x2 < 0.0f || s.x1 >= 1.0f) continue;
            const float slope = (s.y2 - s.y1) / (s.x2 - s.x1);  // unused on a jump, which no edge cuts
            // exchange sets the edge and hands back the old x, from which y moves along the
            // straight line between the ends. At speed 1.5 a mirrored diagonal runs from (0.833,
            // 1) to (1.167, 0.5) with slope -1.5, so its end becomes (1, 0.75).
            if (s.x1 < 0.0f) s.y1 -= std::exchange(s.x1, 0.0f) * slope;
            if (s.x2 > 1.0f) s.y2 -= (std::exchange(s.x2, 1.0f) - 1.0f) * slope;
            target.segments.push_back(s);
        }
    }
    if (target.segments.empty()) return;
    // The origins are rounded sums, so the outer ends are set to exactly 0 and 1.
    target.segments.front().x1 = 0.0f;
    target.segments.back().x2 = 1.0f;
}

}  // namespace tovex
