// Splitting a curve, putting one curve in place of a part of another, and the two pencils that draw on the grid.
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tovex {
namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;

/// A segment's cubic in the coordinates of the shape. Both inner points of the cubic are the same one.
struct Cubic {
    explicit Cubic(const Segment& s)
        : start{ s.x1, s.y1 }, control{ s.x1 + s.cx * (s.x2 - s.x1), s.y1 + s.cy * (s.y2 - s.y1) }, end{ s.x2, s.y2 } {}

    float squaredDistance(float t, ShapePoint from) const noexcept {
        const float rest = 1.0f - t, a = rest * rest * rest, b = 3.0f * t * rest, c = t * t * t;
        const float dx = a * start.x + b * control.x + c * end.x - from.x;
        const float dy = a * start.y + b * control.y + c * end.y - from.y;
        return dx * dx + dy * dy;
    }
    /// Where the curve comes closest to a point, in steps of 1/2048.
    float nearestTo(ShapePoint point) const noexcept {
        constexpr int coarse = 64, fine = 32;
        const auto nearest = [&](int first, int last, float step) {
            int best = first;
            float least = squaredDistance(static_cast<float>(first) * step, point);
            for (int i = first + 1; i <= last; ++i) {
                const float distance = squaredDistance(static_cast<float>(i) * step, point);
                if (distance >= least) continue;
                least = distance;
                best = i;
            }
            return best;
        };
        const int about = nearest(0, coarse, 1.0f / coarse) * fine;
        constexpr float step = 1.0f / (coarse * fine);
        return static_cast<float>(nearest(std::max(1, about - fine), std::min(coarse * fine, about + fine), step)) *
               step;
    }
    /// Rise over run. Steeper than the limit would only send the meeting points of tangents far away.
    float slopeAt(float t) const noexcept {
        const float rest = 1.0f - t, a = -3.0f * rest * rest, b = 3.0f * (1.0f - 2.0f * t), c = 3.0f * t * t;
        const float run = a * start.x + b * control.x + c * end.x;
        const float rise = a * start.y + b * control.y + c * end.y;
        return rise / (std::abs(run) < 0.001f ? std::copysign(0.001f, run) : run);
    }

    ShapePoint start, control, end;
};

/// The control values of a half: where the tangents at its two ends meet.
void bendToTangents(Segment& half, float slopeAtStart, float slopeAtEnd) noexcept {
    half.cx = half.cy = 0.5f;
    if (std::abs(slopeAtStart - slopeAtEnd) <= 0.05f) return;
    const float startLevel = half.y1 - slopeAtStart * half.x1, endLevel = half.y2 - slopeAtEnd * half.x2;
    const float x = (endLevel - startLevel) / (slopeAtStart - slopeAtEnd), y = startLevel + slopeAtStart * x;
    half.cx = clamp01((x - half.x1) / (half.x2 - half.x1));
    if (half.y1 != half.y2) half.cy = clamp01((y - half.y1) / (half.y2 - half.y1));
    // Tangents that meet close to a corner of the box belong to a half that is almost straight.
    if (half.cx < 0.15f && half.cy < 0.15f) half.cx = half.cy = 0.15f;
    if (half.cx > 0.85f && half.cy > 0.85f) half.cx = half.cy = 0.85f;
}

KELO_SHAPE lineOf(float from, float to) {
    KELO_SHAPE line;
    line.push_segment(KELO_SHAPE_SEGMENT({ 0.0f, from, 0.5f, 0.5f, 1.0f, to }));
    return line;
}

}  // namespace

std::pair<Segment, Segment> halvesOf(const Segment& s, ShapePoint at) noexcept {
    Segment left{ s.x1, s.y1, 0.5f, 0.5f, at.x, at.y }, right{ at.x, at.y, 0.5f, 0.5f, s.x2, s.y2 };
    if (s.cx == s.cy || !(left.x1 < left.x2 && right.x1 < right.x2)) return { left, right };
    const Cubic curve(s);
    // The very start has no direction when the control point lies on it.
    const float width = s.x2 - s.x1, height = s.y2 - s.y1;
    const float afterStart = 1.0f / (2000.0f * std::sqrt(width * width + height * height) + 99.0f);
    const float slope = curve.slopeAt(curve.nearestTo(at));
    bendToTangents(left, curve.slopeAt(afterStart), slope);
    bendToTangents(right, slope, curve.slopeAt(1.0f));
    return { left, right };
}

void KELO_SHAPE::insert_point_in_segment(int index, float x, float y, bool highlight) {
    if (index < 0 || index >= static_cast<int>(segments.size())) return;
    const auto place = segments.begin() + index;
    if (!(x >= place->x1 && x <= place->x2)) return;
    const auto [left, right] = halvesOf(*place, { x, clamp01(y) });
    *place = KELO_SHAPE_SEGMENT(left);
    segments.insert(place + 1, KELO_SHAPE_SEGMENT(right))->highlight1 = highlight ? 1.0f : 0.0f;
    clearSelection();
}

float KELO_SHAPE::Chop_Segment(float x, fast_Bezier* curves) {
    Repare_in_case_lot_of_point_mess(false);
    if (!(x > samePlace)) return 0.0f;
    if (x >= 1.0f - samePlace) return 1.0f;
    for (std::size_t i = 0; i < segments.size(); ++i) {
        const KELO_SHAPE_SEGMENT& s = segments[i];
        if (std::abs(s.x1 - x) < samePlace) return s.x1;
        if (s.x2 - x < samePlace) continue;
        insert_point_in_segment(static_cast<int>(i), x, s.y1 + s.height * curves->get_Y_01_from_X_01(s, x), true);
        break;
    }
    return x;
}

void KELO_SHAPE::repeatPointsLike(const KELO_SHAPE& other, const KELO_SHAPE& before) {
    if (segments.empty()) return;
    const std::vector<ShapePoint> own = get_points_vector(), places = before.get_points_vector(),
                                  others = other.get_points_vector();
    std::vector<KELO_SHAPE_SEGMENT> result;
    auto next = others.begin();  // the first one that has no partner yet
    for (std::size_t i = 0; i < own.size(); ++i) {
        const float x = places[i].x;
        next = std::find_if(next, others.end(), [x](ShapePoint p) { return p.x > x - samePlace; });
        const auto isHere = [&] { return next != others.end() && next->x < x + samePlace; };
        if (isHere()) ++next;
        const bool isLastHere = i + 1 == own.size() || places[i + 1].x >= x + samePlace;
        for (; isLastHere && isHere(); ++next)
            result.push_back(KELO_SHAPE_SEGMENT({ own[i].x, own[i].y, 0.5f, 0.5f, own[i].x, own[i].y }));
        if (i < segments.size()) result.push_back(segments[i]);
    }
    segments = std::move(result);
}

void KELO_SHAPE::replaceRange(const KELO_SHAPE& source, float from, float to, fast_Bezier* curves) {
    const KELO_SHAPE content = from > to ? reversed(source, false) : source;
    if (from > to) std::swap(from, to);
    if (segments.empty() || content.segments.empty()) return;
    from = Chop_Segment(from, curves);
    to = Chop_Segment(to, curves);
    if (from == to) return;

    std::vector<KELO_SHAPE_SEGMENT> result;
    result.reserve(segments.size() + content.segments.size() + 2);
    const auto append = [&result](const KELO_SHAPE_SEGMENT& next) {
        if (!result.empty() && result.back().y2 != next.y1) {
            const Segment jump{ next.x1, result.back().y2, 0.5f, 0.5f, next.x1, next.y1 };
            result.emplace_back(jump).highlight1 = 1.0f;
        }
        result.push_back(next);
    };
    // Jumps on the edges of the range are removed with it: the new curve may need others, or none.
    for (const KELO_SHAPE_SEGMENT& s : segments)
        if (s.x1 < from && s.x2 <= from) append(s);
    for (const KELO_SHAPE_SEGMENT& s : content.segments) {
        const auto placed = [&](float x) { return x >= 1.0f ? to : from + x * (to - from); };
        KELO_SHAPE_SEGMENT next({ placed(s.x1), s.y1, s.cx, s.cy, placed(s.x2), s.y2 });
        next.highlight1 = next.highlight2 = 1.0f;
        append(next);
    }
    for (const KELO_SHAPE_SEGMENT& s : segments)
        if (s.x1 >= to && s.x2 > to) append(s);
    segments = std::move(result);
    clearSelection();
    finishEdit();
}

void KELO_SHAPE::draw_step_H(float from, float to, float level, fast_Bezier* curves) {
    replaceRange(lineOf(level, level), from, to, curves);
}

void KELO_SHAPE::draw_step_Lin(float from, float to, float mouseX, float level, fast_Bezier* curves) {
    // Just beside the range, so that a jump on its edge counts with the level that stays.
    constexpr float beside = 2.0f * samePlace;
    if (mouseX < (from + to) * 0.5f)
        replaceRange(lineOf(level, get_value_at_X_Position(to + beside, curves)), from, to, curves);
    else
        replaceRange(lineOf(get_value_at_X_Position(from - beside, curves), level), from, to, curves);
}

}  // namespace tovex
