// Operations on whole curves, behind the buttons of the shape editor. The grid editor composes with the same ones, so
// their results must be equal on every machine: no functions of the standard library beyond square root and rounding.
#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/steady_math.h"
#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace tovex {
namespace {

constexpr std::size_t doubledAtMost = 256;  // segments; doubling again and again would grow without end

/// What SIMPLIFY takes for straight.
struct Tolerances {
    double angle;        // between the steps to both neighbours, radians
    float distance;      // of flat runs and of short steps
    float straightness;  // how far cx and cy may differ
};

// Decides whether `point` can go without a visible change. There are three ways to pass: a flat
// run, a steep run that keeps its direction, and a rising run that keeps its direction and has
// hardly any bend on either side.
bool isOnStraightRun(ShapePoint before, ShapePoint point, ShapePoint after, ShapePoint bendBefore, ShapePoint bendAfter,
                     const Tolerances& allowed) noexcept {
    const auto isNear = [&](float a, float b) { return std::abs(a - b) < allowed.distance; };
    const auto keepsDirection = [&] {
        // An angle above pi is the mark of any_angle and accepts every direction. Otherwise the
        // angles of both steps are compared. While x doesn't fall from point to point, both lie in
        // 0..pi, so the difference needs no wrapping.
        return allowed.angle > std::numbers::pi ||
               std::abs(steady::atan2(after.x - point.x, point.y - after.y) -
                        steady::atan2(point.x - before.x, before.y - point.y)) < allowed.angle;
    };
    if (isNear(before.y, point.y) && isNear(point.y, after.y)) return true;
    if (isNear(before.x, point.x) && isNear(point.x, after.x) && keepsDirection()) return true;
    constexpr float leastStep = 1e-7f;
    const bool rises = after.y - point.y >= leastStep && point.y - before.y >= leastStep &&
                       after.x - point.x >= leastStep && point.x - before.x >= leastStep;
    // The control of a segment lies at the fractions cx and cy of its box. Where both are equal it
    // lies on the chord and the segment is straight, so their difference measures the bend.
    return rises && std::abs(bendBefore.x - bendBefore.y) < allowed.straightness &&
           std::abs(bendAfter.x - bendAfter.y) < allowed.straightness && keepsDirection();
}

// A segment of no width, which is how a curve jumps from one height to another at the same x.
KELO_SHAPE_SEGMENT jumpAt(float x, float from, float to) {
    return KELO_SHAPE_SEGMENT({ x, from, 0.5f, 0.5f, x, to });
}

}  // namespace

void KELO_SHAPE::SIMPLIFY(float from, float to, int level, bool any_angle) {
    const float widening = 0.73f * static_cast<float>(std::clamp(level, 0, 32));
    // Level 0 allows 1.7 degrees, a distance of 0.01 and a straightness of 0.0125. At level 10,
    // `widening` is 7.3, which gives about 14.1 degrees, 0.037 and 0.046.
    const Tolerances allowed{ any_angle ? 2.0 * std::numbers::pi : (1.7 * widening + 1.7) * std::numbers::pi / 180.0,
                              (0.37f * widening + 1.0f) / 100.0f, (0.37f * widening + 1.0f) / 80.0f };
    // Points move from `ahead` to `points` unless they are removed. The neighbours of a removed point become adjacent,
    // so the one before it is judged again.
    const std::vector<ShapePoint> oldPoints = get_points_vector(), oldBends = get_points_vector_XYC();
    if (oldBends.empty()) return;
    // The first point is kept from the start. `points` has one entry more than `bends` throughout,
    // because a bend lies between two points.
    std::vector<ShapePoint> points{ oldPoints[0] }, bends;
    ShapePoint bend = oldBends[0];  // between the last point that was kept and the one to be judged
    std::vector<std::pair<ShapePoint, ShapePoint>> ahead;  // point, and the bend behind it; the nearest one last
    for (std::size_t i = oldPoints.size() - 1; i > 0; --i)
        ahead.emplace_back(oldPoints[i], i < oldBends.size() ? oldBends[i] : ShapePoint{});
    while (!ahead.empty()) {
        const auto [point, bendBehind] = ahead.back();
        ahead.pop_back();
        const ShapePoint before = points.back();
        const ShapePoint after = ahead.empty() ? point : ahead.back().first;
        const bool isDoubled =
            (any_angle && before == point) || (after.x - point.x < 1e-7f && point.x - before.x < 1e-7f);
        // The last point stays, since nothing is ahead of it. The product is negative where the
        // curve turns from rising to falling or back, so peaks and valleys stay: heights of 0.2,
        // 0.8 and 0.5 give 0.6 * -0.3.
        const bool goes = !ahead.empty() && point.x >= from && point.x <= to &&
                          (point.y - before.y) * (after.y - point.y) >= 0.0f &&
                          (isDoubled || isOnStraightRun(before, point, after, bend, bendBehind, allowed));
        if (!goes) {
            points.push_back(point);
            bends.push_back(bend);
            bend = bendBehind;
            continue;
        }
        // The removed point becomes the control of the segment that now joins its neighbours, so
        // the curve still leans towards it.
        bend = { controlValue(point.x, before.x, after.x), controlValue(point.y, before.y, after.y) };
        if (bends.empty()) continue;
        // The point before goes back with its new bend, and the bend that led to it is restored.
        // If C of A, B, C, D is removed, B is judged next, between A and D. The first point is
        // never put back, and each removal takes a point away for good, so the loop ends.
        ahead.emplace_back(before, bend);
        points.pop_back();
        bend = bends.back();
        bends.pop_back();
    }
    set_points_vector_with_XY_AND_PC(points, bends);
}

// Samples the curve on a grid, cuts its corners, samples it again and then thins out the points. A
// higher level means a coarser grid, from 256 steps at level 0 to 8 at level 16. Cutting corners
// lowers peaks and lifts valleys, so the height range is measured first and restored near the end.
void KELO_SHAPE::smooth(int level, fast_Bezier* curves) {
    constexpr std::array steps{ 256, 224, 192, 160, 128, 112, 96, 80, 64, 56, 48, 40, 32, 24, 16, 12, 8 };
    const int grid = steps[static_cast<std::size_t>(std::clamp(level, 0, static_cast<int>(steps.size()) - 1))];
    if (segments.empty()) return;
    const auto drawAnew = [&] {
        KELO_SHAPE_Store stored(this);
        stored.chop_on_grid(grid, curves);
        stored.update_to_SHAPE(this);
        Repare_in_case_lot_of_point_mess(false);
    };
    Repare_in_case_lot_of_point_mess(false);
    float lowest = 1.0f, highest = 0.0f;
    for (const KELO_SHAPE_SEGMENT& s : segments) {
        lowest = std::min({ lowest, s.y1, s.y2 });
        highest = std::max({ highest, s.y1, s.y2 });
    }
    drawAnew();
    function_SMOOTH();
    drawAnew();
    // The threshold is an angle in radians, a little over one degree.
    function_REMOVE_TANGEANTE(0.02f);
    function_Normalize(lowest, highest);
    Repare_in_case_lot_of_point_mess(false);
}

void KELO_SHAPE::function_SMOOTH() {
    // From every segment but those that start at x = 0 the second half stays, beginning in the middle of its chord.
    for (KELO_SHAPE_SEGMENT& s : segments)
        if (s.x1 > 0.0f) s = KELO_SHAPE_SEGMENT(halvesOf(s, { (s.x1 + s.x2) * 0.5f, (s.y1 + s.y2) * 0.5f }).second);
    // Every segment now ends where the next one starts, in the middle of that one's old chord.
    // With points at (0.25, 0), (0.5, 1) and (0.75, 0), the first segment then runs from (0.375,
    // 0.5) to (0.625, 0.5), and the peak is gone. A segment that starts at x = 0 is left out;
    // Clean_Segment() closes the gap behind it.
    for (std::size_t i = 1; i < segments.size(); ++i) {
        if (!(segments[i - 1].x1 > 0.0f)) continue;
        segments[i - 1].x2 = segments[i].x1;
        segments[i - 1].y2 = segments[i].y1;
        segments[i - 1].refresh();
    }
    Clean_Segment(true, true);
    if (segments.size() > 5) {
        // These are the inner points next to both ends. A curve of five segments or fewer keeps
        // them, as it has few points to lose.
        remove_point_X1(static_cast<int>(segments.size()) - 1);
        remove_point_X1(1);
    }
    Clean_Segment(true, true);
    clearSelection();
}

// Keeps the points where the curve turns by at least `threshold` radians or has a peak or valley,
// and replaces what lies between by single bent segments. The first point and the start of the
// last segment always stay.
void KELO_SHAPE::function_REMOVE_TANGEANTE(float threshold) {
    const std::size_t count = segments.size();
    if (count < 2) return;
    std::vector<double> directions;
    directions.reserve(count);
    for (const KELO_SHAPE_SEGMENT& s : segments) directions.push_back(steady::atan2(s.height, s.width));

    std::vector<std::size_t> kept{ 0 };
    for (std::size_t i = 1; i < count; ++i) {
        const KELO_SHAPE_SEGMENT &before = segments[i - 1], &after = segments[i];
        const bool turns = std::abs(directions[i] - directions[i - 1]) >= static_cast<double>(threshold);
        // Equal heights count too, so that both edges of a plateau are found. This makes every
        // point inside a flat run an extreme as well, which is why isInPlateau has to exclude
        // those.
        const bool isExtreme =
            (before.y1 <= before.y2 && before.y2 >= after.y2) || (before.y1 >= before.y2 && before.y2 <= after.y2);
        const bool isInPlateau = before.y1 == before.y2 && after.y1 == after.y2 && before.y1 == after.y1;
        if (i == count - 1 || ((turns || isExtreme) && !isInPlateau)) kept.push_back(i);
    }
    std::vector<KELO_SHAPE_SEGMENT> result;
    result.reserve(kept.size());
    for (std::size_t k = 0; k < kept.size(); ++k) {
        KELO_SHAPE_SEGMENT s = segments[kept[k]];
        s.clearSelection();
        if (k + 1 < kept.size() && kept[k + 1] - kept[k] >= 2) {
            // One segment replaces the whole run, bent towards the point halfway by index. If 2
            // and 6 are kept, it runs from the start of segment 2 to the start of segment 6, with
            // its control at the start of segment 4. The box has to be refreshed first, because
            // the control is held as fractions of it.
            const KELO_SHAPE_SEGMENT &next = segments[kept[k + 1]], &middle = segments[(kept[k] + kept[k + 1]) / 2];
            s.x2 = next.x1;
            s.y2 = next.y1;
            s.refresh();
            s.placeControl({ middle.x1, middle.y1 });
        }
        result.push_back(s);
    }
    segments = std::move(result);
}

// Stretches the heights linearly so that the lowest becomes `min` and the highest `max`. With a
// curve from 0.2 to 0.8 and limits of 0.1 and 0.9, a height of 0.35 becomes 0.1 + 0.8 * 0.25 =
// 0.3. The bends follow by themselves, since cy is relative to the segment.
void KELO_SHAPE::function_Normalize(float min, float max) noexcept {
    float lowest = 1.0f, highest = 0.0f;
    for (const KELO_SHAPE_SEGMENT& s : segments) {
        lowest = std::min({ lowest, s.y1, s.y2 });
        highest = std::max({ highest, s.y1, s.y2 });
    }
    constexpr float flat = 1e-4f;  // less is rounding, and would be blown up to noise
    // An empty curve returns here too: its start values give 0 - 1, which is below `flat`. This
    // also keeps the division in `placed` away from zero.
    if (highest - lowest < flat || (highest >= 1.0f && lowest <= 0.0f)) return;
    const auto placed = [&](float y) { return min + (max - min) * ((y - lowest) / (highest - lowest)); };
    for (KELO_SHAPE_SEGMENT& s : segments) {
        s.y1 = placed(s.y1);
        s.y2 = placed(s.y2);
        s.limit();
    }
}

void KELO_SHAPE::function_DIV() {
    // Plays the curve twice in the same time. sideBySide() builds a shape of its own, so `*this`
    // can be both sources and the target. 256 segments can still be doubled, 257 stay as they are.
    if (segments.size() <= doubledAtMost) *this = sideBySide(*this, *this, 0.5f);
}

void KELO_SHAPE::function_Mirror() {
    if (segments.size() <= doubledAtMost) *this = sideBySide(*this, reversed(*this, false), 0.5f);
}

void KELO_SHAPE::function_FLIP_H() {
    *this = reversed(*this, false);
}

// cx and cy need no change, as they are fractions of the way from the first to the second end.
// From 0.2 to 0.6 with a cy of 0.25 the control is at 0.3; flipped, from 0.8 to 0.4, it is at 0.7.
void KELO_SHAPE::function_FLIP_V() noexcept {
    for (KELO_SHAPE_SEGMENT& s : segments) {
        s.y1 = 1.0f - s.y1;
        s.y2 = 1.0f - s.y2;
        s.refresh();
    }
}

// Rolls the curve round by one segment that has a width: to the right the last one comes to the
// front, to the left the first one goes to the end.
void KELO_SHAPE::do_Shift(bool right) {
    Repare_in_case_lot_of_point_mess(true);
    // A jump on an edge lies between the end of one cycle and the start of the next, so it is created again.
    const auto isWide = [](const KELO_SHAPE_SEGMENT& s) { return s.width > 0.0f; };
    const auto wideBegin = std::find_if(segments.begin(), segments.end(), isWide);
    const auto wideEnd = std::find_if(segments.rbegin(), segments.rend(), isWide).base();
    // Jumps outside this range lie on the edges and are left behind. With fewer than two wide
    // segments there is nothing to roll; if none is wide, the difference is zero or negative.
    if (wideEnd - wideBegin > 1) {
        const auto cut = right ? std::prev(wideEnd) : std::find_if(std::next(wideBegin), wideEnd, isWide);
        // Everything from `cut` on moves to the front, the rest behind it. With points at 0, 0.25,
        // 0.5 and 1 and a shift to the right, the border is 0.5: 0.5..1 becomes 0..0.5, and
        // 0..0.25 becomes 0.5..0.75.
        const float border = cut->x1;
        std::vector<KELO_SHAPE_SEGMENT> rolled;
        const auto append = [&rolled](KELO_SHAPE_SEGMENT s, float way) {
            s.x1 += way;
            s.x2 += way;
            rolled.push_back(s);
        };
        for (auto s = cut; s != wideEnd; ++s) append(*s, -border);
        // The old end and the old start meet inside the curve now, at 1 - border. If their heights
        // differ, a jump has to connect them.
        const float from = rolled.back().y2, to = wideBegin->y1;
        if (from != to) rolled.push_back(jumpAt(1.0f - border, from, to));
        // A jump that stood just before `cut` would end up on the right edge, so it is dropped
        // again below. That loop stops at wideBegin at the latest, which has a width.
        for (auto s = wideBegin; s != cut; ++s) append(*s, 1.0f - border);
        while (!isWide(rolled.back())) rolled.pop_back();
        segments = std::move(rolled);
        // Linked ends share one height. The new ends come from an inner place, where a dropped
        // jump may have left two different heights.
        linked = false;
    }
    finishEdit();
}

// Removes needless segments and joins the rest without gaps from x = 0 to 1. A segment is always
// judged against its successor, which takes over its place, so these checks never mark the last
// one.
void KELO_SHAPE::Clean_Segment(bool merge_straight, bool drop_vertical) {
    const auto isStraight = [](const KELO_SHAPE_SEGMENT& s) { return s.cx == 0.5f && s.cy == 0.5f; };
    for (bool isClean = false; !isClean;) {
        for (std::size_t i = 0; i + 1 < segments.size(); ++i) {
            KELO_SHAPE_SEGMENT &s = segments[i], &next = segments[i + 1];
            const float dx = next.x1 - s.x1, dy = next.y1 - s.y1;
            if (dx == 0.0f) {
                // Both start at the same x, so `s` is a jump or has no size. Without drop_vertical
                // it goes only if it has no height or another jump follows: 0.2 to 0.5 and 0.5 to
                // 0.8 become a single jump from 0.2 to 0.8.
                s.marked = dy == 0.0f || drop_vertical || (s.x1 == s.x2 && s.x2 == next.x2);
            } else if (dx * dx + dy * dy < 0.001f * 0.001f) {
                s.marked = true;
            } else if (merge_straight && isStraight(s) && isStraight(next) &&
                       std::abs(s.width / s.height - next.width / next.height) < 1e-9f) {
                s.marked = true;
                // The successor takes over the start, and with it the whole line. As it is
                // refreshed at once, a longer straight run collapses into its last segment within
                // one pass.
                next.x1 = s.x1;
                next.y1 = s.y1;
                next.refresh();
            }
        }
        // Closing the gaps moves starting points, which can make further segments short or
        // straight. So the pass is repeated until it removes nothing.
        isClean = std::erase_if(segments, [](const KELO_SHAPE_SEGMENT& s) { return s.marked; }) == 0;
        for (std::size_t i = 1; i < segments.size(); ++i) {
            segments[i].x1 = segments[i - 1].x2;
            // The successor of a removed segment now starts where its predecessor ends. After a
            // dropped jump it therefore begins at the height before the jump and covers the
            // difference on its own way.
            segments[i].y1 = segments[i - 1].y2;
        }
        if (segments.empty()) return;
        segments.front().x1 = 0.0f;
        segments.back().x2 = 1.0f;
        for (KELO_SHAPE_SEGMENT& s : segments) s.refresh();
    }
}

// Squeezes `left` into 0..border and `right` into border..1. Traits other than the segments come
// from `left` alone.
KELO_SHAPE sideBySide(const KELO_SHAPE& left, const KELO_SHAPE& right, float border) {
    KELO_SHAPE shape;
    static_cast<ShapeTraits&>(shape) = left;
    shape.segments.reserve(left.segments.size() + right.segments.size() + 1);
    const auto append = [&shape](KELO_SHAPE_SEGMENT s, float from, float to) {
        // An end at 1 gets the exact border, as the formula could miss it by a rounding error and
        // leave a tiny gap. With a border of 0.5, a right segment from 0.25 to 0.5 goes to
        // 0.625..0.75.
        const auto placed = [&](float x) { return x >= 1.0f ? to : from + x * (to - from); };
        s.x1 = placed(s.x1);
        s.x2 = placed(s.x2);
        s.refresh();
        shape.push_segment(s);
    };
    for (const KELO_SHAPE_SEGMENT& s : left.segments) append(s, 0.0f, border);
    if (!left.segments.empty() && !right.segments.empty()) {
        const float from = left.segments.back().y2, to = right.segments.front().y1;
        // Curves that meet at different heights need a jump between them; at equal heights it
        // would be a segment of no size.
        if (from != to) shape.push_segment(jumpAt(border, from, to));
    }
    for (const KELO_SHAPE_SEGMENT& s : right.segments) append(s, border, 1.0f);
    shape.finishEdit();
    return shape;
}

}  // namespace tovex
