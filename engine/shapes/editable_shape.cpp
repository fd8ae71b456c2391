/*
 * Evaluates an editable curve, finds what the mouse points at, and brings the segments back into
 * one unbroken curve after edits. Every inner point is stored twice, as the end of one segment and
 * the start of the next, and the repair lets the start win. Width, height and handle room are
 * derived values, so whoever changes an end calls refresh() before they are read again.
 * finishEdit() builds on the repair and then merges away low jumps. Shapes built from point lists
 * pass through the same repair.
 */
#include "engine/shapes/editable_shape.h"

#include "engine/dsp/toolbox/numeric.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace tovex {
namespace {

constexpr float flatHeight = 0.005f;  // a handle has no room to bend a curve lower than this

bool isVertical(const KELO_SHAPE_SEGMENT& segment) {
    return segment.x1 == segment.x2;
}

// Reads the stored width, so refresh() must have run since the ends last moved. Unlike
// isVertical(), it also accepts ends that differ by a tiny amount.
bool isJump(const KELO_SHAPE_SEGMENT& segment) {
    return segment.width < samePlace;
}

/// The segment at x, or the first one if there is none. The shape must not be empty.
const KELO_SHAPE_SEGMENT& segmentAt(const std::vector<KELO_SHAPE_SEGMENT>& segments, float x) {
    if (x >= 1.0f) return segments.back();
    // The right edge is excluded, so a vertical segment never matches and an x on an inner jump
    // finds the segment after it.
    const auto found =
        std::find_if(segments.begin(), segments.end(), [x](const auto& s) { return s.x1 <= x && x < s.x2; });
    return x <= 0.0f || found == segments.end() ? segments.front() : *found;
}

}  // namespace

void KELO_SHAPE_SEGMENT::refresh() noexcept {
    if (x1 > x2) std::swap(x1, x2);
    width = x2 - x1;
    height = y2 - y1;
    // Comes to 100 times the width unless the segment is flat. A width of 0.004 gives 0.4, too
    // little to catch the handle at zoom 1, but enough at zoom 2.
    control_room = std::abs(height) < flatHeight ? 0.0f : width * 0.5f / flatHeight;
}

void KELO_SHAPE_SEGMENT::limit() noexcept {
    for (float* value : { &x1, &y1, &cx, &cy, &x2, &y2 }) *value = clamp01(*value);
    refresh();
}

void KELO_SHAPE_SEGMENT::placeControl(ShapePoint point) noexcept {
    cx = controlValue(point.x, x1, x2);
    cy = controlValue(point.y, y1, y2);
}

void KELO_SHAPE_SEGMENT::clearSelection() noexcept {
    selected_p1 = selected_control = selected_p2 = false;
    glow_p1 = glow_ctrl = glow_p2 = 0.0f;
}

float KELO_SHAPE::get_value_at_X_Position(float x, fast_Bezier* curves) const noexcept {
    if (segments.empty() || std::isnan(x)) return 0.5f;
    x = clamp01(x);
    const KELO_SHAPE_SEGMENT& segment = segmentAt(segments, x);
    if (segment.x1 <= x && x < segment.x2) return curves->get_Y_01_from_X_01_DATA(x, segment);
    // A jump at x = 0 is the first segment and answers with its y2, the level from which the curve
    // goes on.
    if (isVertical(segment) || x == 1.0f) return segment.y2;
    return x == 0.0f ? segment.y1 : 0.5f;
}

ShapeHit KELO_SHAPE::get_X_Y_From_shape(ShapePoint mouse, const ShapeView& view, fast_Bezier* curves) const {
    if (segments.empty()) return {};
    // Distances are fractions of the view's height in both directions, so that a catch area is round on the screen.
    const float aspect = static_cast<float>(view.width) / static_cast<float>(std::max(1, view.height));
    const float mouseY = 1.0f - mouse.y;
    const auto distance = [aspect](ShapePoint a, ShapePoint b) { return std::hypot((a.x - b.x) * aspect, a.y - b.y); };
    constexpr float pointRadius = 0.028f, selectedRadius = 0.035f, crowdedRadius = 0.003f, curveRadius = 0.015f;

    // The nearest of everything within reach is taken: points can be closer together than the distance at which they
    // are caught.
    ShapeHit nearest;
    float least = std::numeric_limits<float>::max();
    const auto offer = [&](ShapeHit::Kind kind, int index, ShapePoint point, float radius) {
        const float away = distance(point, { mouse.x, mouseY });
        // At equal distances the earlier offer stays, so a handle wins over the start of its own
        // segment.
        if (away > radius || away >= least) return;
        least = away;
        nearest = { kind, index, point };
    };
    const int count = static_cast<int>(segments.size());
    for (int i = 0; i < count; ++i) {
        const KELO_SHAPE_SEGMENT& s = segments[i];
        const ShapePoint from{ s.x1, s.y1 }, to{ s.x2, s.y2 };
        if (s.control_room * view.zoom > 0.5f && !view.pointsOnly) {
            const ShapePoint control{ s.x1 + s.width * s.cx, s.y1 + s.height * s.cy };
            // A handle this close to an end point gets a tiny radius, so that it doesn't get in
            // the way of catching the point.
            const bool isCrowded = std::min(distance(control, from), distance(control, to)) <= pointRadius;
            offer(ShapeHit::control, i, control, isCrowded ? crowdedRadius : pointRadius);
        }
        offer(ShapeHit::start, i, from, s.selected_p1 ? selectedRadius : pointRadius);
        if (i == count - 1) offer(ShapeHit::end, i, to, s.selected_p2 ? selectedRadius : pointRadius);
    }
    if (nearest.kind != ShapeHit::nothing) return nearest;

    const KELO_SHAPE_SEGMENT& s = segmentAt(segments, mouse.x);
    // The index comes from the address, which works only because segmentAt() returns a reference
    // into the vector and not a copy.
    ShapeHit hit{ ShapeHit::nothing, static_cast<int>(&s - segments.data()), {} };
    if (view.pointsOnly) return hit;

    // The curve above or below the mouse and the curve beside it span a small triangle. The foot of its height is close
    // to the nearest point of the curve, for steep and for flat curves alike.
    const float heightOfCurve = curves->get_Y_01_from_X_01_for_testing_mouse(s, mouse.x);
    if (heightOfCurve < 0.0f) return hit;  // beside the shape or at its right edge, where the end point is caught
    const float curveY = s.y1 + s.height * heightOfCurve;
    const float dy = curveY - mouseY;
    if (!(std::abs(dy) <= 0.2f)) return hit;
    const KELO_SHAPE_SEGMENT_Store lyingDown{ std::min(s.y1, s.y2), 0.0f, s.cy, s.cx, std::max(s.y1, s.y2), 1.0f };
    // The segment lying down always rises, so for a falling one the level is mirrored within the
    // box. From 0.8 down to 0.2, a mouse at 0.7 looks up 0.3: 0.1 from the low end, as 0.7 is 0.1
    // from the start.
    const float level = s.height > 0.0f ? mouseY : s.y1 + s.y2 - mouseY;
    const float beside = curves->get_Y_01_from_X_01_for_testing_mouse(lyingDown, level);
    if (beside < 0.0f) {  // the segment doesn't reach the level of the mouse
        hit.point = { mouse.x, curveY };
    } else {
        const float curveX = std::min(s.x2, s.x1 + s.width * beside);
        const float dx = mouse.x - curveX, across = dx * aspect * dx * aspect;
        // Where the foot divides the line from the curve beside the mouse to the curve above or
        // below it. With an aspect of 1, dx = 0.012 and dy = 0.016 give 0.36 and a distance of
        // 0.0096, which is caught. The case dy = 0 avoids 0 / 0 when the mouse is exactly on the
        // curve.
        const float share = dy == 0.0f ? 1.0f : across / (across + dy * dy);
        hit.point = { curveX + share * dx, mouseY + share * dy };
    }
    if (distance(hit.point, { mouse.x, mouseY }) <= curveRadius) hit.kind = ShapeHit::curve;
    return hit;
}

void KELO_SHAPE::link_unlink(int index, bool first_point) {
    if (segments.empty() || index != (first_point ? 0 : static_cast<int>(segments.size()) - 1)) return;
    linked = !linked;
    if (!linked) return;
    KELO_SHAPE_SEGMENT& first = segments.front();
    first.x1 = 0.0f;
    first.y1 = clamp01(finiteOr(segments.back().y2, first.y1));
    first.refresh();
}

void KELO_SHAPE::Repare_in_case_lot_of_point_mess(bool remove_spikes) {
    if (segments.empty()) return;
    for (KELO_SHAPE_SEGMENT& segment : segments) segment.limit();
    segments.front().x1 = 0.0f;
    segments.back().x2 = 1.0f;
    for (std::size_t i = 1; i < segments.size(); ++i) {
        KELO_SHAPE_SEGMENT &earlier = segments[i - 1], &later = segments[i];
        later.x1 = std::max(later.x1, earlier.x1);  // a point left of its predecessor would tear the last joint open
        // Gaps and overlaps are closed by moving the earlier end: 0 to 0.4 followed by 0.5 to 1
        // becomes 0 to 0.5 and 0.5 to 1. Going from left to right, the x1 of the earlier segment
        // is already final here.
        earlier.x2 = later.x1;
        earlier.y2 = later.y1;
        earlier.refresh();
    }
    segments.back().refresh();
    if (!remove_spikes) return;

    for (int i = 1; i < static_cast<int>(segments.size());) {
        const KELO_SHAPE_SEGMENT &earlier = segments[i - 1], &later = segments[i];
        // A jump of +0.5 followed by one of -0.3 becomes a single jump of +0.2. Two jumps in the
        // same direction stay apart.
        if (isJump(earlier) && isJump(later) && earlier.height * later.height <= 0.0f) {
            remove_point_X1(i);
            i = std::max(1, i - 1);  // the merged jump may make a spike with the one before it
        } else {
            ++i;
        }
    }
}

void KELO_SHAPE::finishEdit() {
    Repare_in_case_lot_of_point_mess(false);
    constexpr float lowestJump = 0.001f;
    for (std::size_t i = 0; i < segments.size() && segments.size() > 1;) {
        // A copy, since its values are still needed while the neighbours change. Three jumps of
        // 0.0004 in a row add up to 0.0008 and then 0.0012, which is high enough to stay.
        const KELO_SHAPE_SEGMENT joint = segments[i];
        if (!isJump(joint) || std::abs(joint.height) >= lowestJump) {
            ++i;
            continue;
        }
        // A neighbour absorbs it, preferably another jump, so that many low jumps in a row still add up to a high one.
        const bool isFirst = i == 0, isLast = i + 1 == segments.size();
        if (isFirst || (!isLast && isJump(segments[i + 1]))) {
            KELO_SHAPE_SEGMENT& later = segments[i + 1];
            later.x1 = joint.x1;
            later.y1 = joint.y1;
            later.selected_p1 |= joint.selected_p1;
            later.refresh();
        } else {
            KELO_SHAPE_SEGMENT& earlier = segments[i - 1];
            earlier.x2 = joint.x2;
            earlier.y2 = joint.y2;
            earlier.selected_p2 |= joint.selected_p2;
            earlier.refresh();
            if (!isLast) segments[i + 1].selected_p1 |= joint.selected_p1;
        }
        segments.erase(segments.begin() + static_cast<std::ptrdiff_t>(i));
        // Goes back one segment, because an earlier neighbour that absorbed the jump has a new
        // height and may now be too low itself.
        if (i > 0) --i;
    }
}

bool KELO_SHAPE::remove_point_X1(int index) {
    if (index <= 0 || index >= static_cast<int>(segments.size())) return false;
    const KELO_SHAPE_SEGMENT lost = segments[index];
    KELO_SHAPE_SEGMENT& merged = segments[index - 1];
    merged.x2 = lost.x2;
    merged.y2 = lost.y2;
    // The merged box must be complete before placeControl(), which relates the lost point to its
    // ends.
    merged.refresh();
    merged.placeControl({ lost.x1, lost.y1 });
    segments.erase(segments.begin() + index);
    return lost.selected_p1;
}

std::vector<ShapePoint> KELO_SHAPE::get_points_vector() const {
    return KELO_SHAPE_Store(this).get_points_vector();
}

std::vector<ShapePoint> KELO_SHAPE::get_points_vector_XYC() const {
    std::vector<ShapePoint> controls;
    for (const KELO_SHAPE_SEGMENT& segment : segments) controls.push_back({ segment.cx, segment.cy });
    return controls;
}

void KELO_SHAPE::set_points_vector_with_XY_AND_PC(const std::vector<ShapePoint>& points,
                                                  const std::vector<ShapePoint>& controls) {
    std::vector<ShapePoint> alternating;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Missing controls become 0.5 each, a straight line. Three points with one control give
        // point, control, point, (0.5, 0.5), point. Surplus controls are ignored.
        if (i > 0) alternating.push_back(i <= controls.size() ? controls[i - 1] : ShapePoint{ 0.5f, 0.5f });
        alternating.push_back(points[i]);
    }
    set_points_vector_with_XYC(alternating);
}

void KELO_SHAPE::set_points_vector_with_XYC(const std::vector<ShapePoint>& alternating) {
    segments.clear();
    for (std::size_t i = 0; i + 2 < alternating.size(); i += 2) {
        const ShapePoint &from = alternating[i], &control = alternating[i + 1], &to = alternating[i + 2];
        // The sign is tested on the raw value, since the constructor limits it to 0..1 and the
        // mark would be lost. The repair below then stretches the neighbours over the gap.
        if (from.x >= 0.0f) push_segment(KELO_SHAPE_SEGMENT({ from.x, from.y, control.x, control.y, to.x, to.y }));
    }
    Repare_in_case_lot_of_point_mess(true);
}

KELO_SHAPE reversed(const KELO_SHAPE& source, bool halfTurn) {
    KELO_SHAPE shape = source;
    std::reverse(shape.segments.begin(), shape.segments.end());
    for (KELO_SHAPE_SEGMENT& s : shape.segments) {
        static_cast<KELO_SHAPE_SEGMENT_Store&>(s) = mirrored(s);
        if (halfTurn) {
            // The control values need no change: they are fractions of the box and turn over with
            // its ends.
            s.y1 = 1.0f - s.y1;
            s.y2 = 1.0f - s.y2;
        }
        s.refresh();
    }
    return shape;
}

KELO_SHAPE partOf(const KELO_SHAPE& source, float from, float to, bool& ok) {
    ok = from < to;
    if (!ok) {
        from = 0.0f;
        to = 1.0f;
    }
    KELO_SHAPE part;
    static_cast<ShapeTraits&>(part) = source;
    for (KELO_SHAPE_SEGMENT s : source.segments) {
        // Segments that cross a border are left out whole, not cut, so there should be points at
        // `from` and `to` beforehand. limit() takes off what the tolerance lets stick out.
        if (s.x1 < from - samePlace || s.x2 > to + samePlace) continue;
        s.x1 = (s.x1 - from) / (to - from);
        s.x2 = (s.x2 - from) / (to - from);
        s.limit();
        s.clearSelection();
        part.push_segment(s);
    }
    ok = ok && !part.segments.empty();

    // Jumps at the edges belong to the neighbours of the range.
    const auto first = std::find_if_not(part.segments.begin(), part.segments.end(), isVertical);
    if (first != part.segments.end()) {
        const auto afterLast = std::find_if_not(part.segments.rbegin(), part.segments.rend(), isVertical).base();
        // The tail is erased first, which leaves `first` valid. Erasing at the front would
        // invalidate `afterLast`. A part made of nothing but jumps is kept as it is.
        part.segments.erase(afterLast, part.segments.end());
        part.segments.erase(part.segments.begin(), first);
    }
    return part;
}

}  // namespace tovex
