// Selecting points and handles, and moving them with the mouse. Every move is computed from the positions when the drag
// began, so moving back to the start restores the old curve exactly.
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/editable_shape.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

/// The nearest grid line inside the limits; a limit itself when no line lies between them.
float snapped(float value, int steps, float low, float high) noexcept {
    if (steps >= 2) {
        const auto count = static_cast<float>(steps);
        value = std::floor(value * count + 0.5f) / count;
        if (value < low)
            value = std::floor(low * count + 0.999999f) / count;
        else if (value > high)
            value = std::floor(high * count) / count;
    }
    return value < low ? low : std::min(value, high);
}

/// Where a value ends up when `from` is pulled to `to` while `low` and `high` stay. A value at an end of the range
/// can't be stretched and stays, too.
float stretched(float value, float from, float to, float low, float high) noexcept {
    if (from == to) return value;
    if (value == from) return to;
    if (value > from) return high > from ? high - (high - value) * (high - to) / (high - from) : value;
    return from > low ? low + (value - low) * (to - low) / (from - low) : value;
}

void beginDrag(KELO_SHAPE_SEGMENT& s, int width_px, int height_px) noexcept {
    s.origin_x1 = s.x1;
    s.origin_y1 = s.y1;
    s.origin_x2 = s.x2;
    s.origin_y2 = s.y2;
    s.drag_scale_x = 1.0f / static_cast<float>(std::max(1, width_px));
    s.drag_scale_y = -1.0f / static_cast<float>(std::max(1, height_px));
}

/// Starts to move the selected points; `anchor` (0 .. segments.size()) moves in any case.
void beginPointDrag(KELO_SHAPE& shape, int anchor, int width_px, int height_px) {
    std::vector<KELO_SHAPE_SEGMENT>& segments = shape.segments;
    const int count = static_cast<int>(segments.size());
    const auto isSelected = [&](int point) {
        return point == count ? segments.back().selected_p2 : segments[static_cast<std::size_t>(point)].selected_p1;
    };
    const auto placeOf = [&](int point) {
        return point == count ? segments.back().x2 : segments[static_cast<std::size_t>(point)].x1;
    };
    const bool isGroup = isSelected(anchor);
    const auto moves = [&](int point) { return point == anchor || (isGroup && isSelected(point)); };

    for (KELO_SHAPE_SEGMENT& s : segments) {
        s.drag_p1 = s.drag_p2 = s.drag_control = false;
        beginDrag(s, width_px, height_px);
    }
    // Neighbours that move together share their limits: the nearest points that stay.
    for (int first = 0; first <= count; ++first) {
        if (!moves(first)) continue;
        int last = first;
        while (last < count && moves(last + 1)) ++last;
        for (int point = first; point <= std::min(last, count - 1); ++point) {
            KELO_SHAPE_SEGMENT& s = segments[static_cast<std::size_t>(point)];
            s.drag_p1 = true;
            s.lowest_x = point == 0 ? 0.0f : placeOf(std::max(0, first - 1));
            s.highest_x = point == 0 ? 0.0f : placeOf(std::min(count, last + 1));
        }
        if (last == count) segments.back().drag_p2 = true;
        first = last;
    }
}

}  // namespace

void KELO_SHAPE::clearSelection() noexcept {
    for (KELO_SHAPE_SEGMENT& s : segments) s.selected_p1 = s.selected_control = s.selected_p2 = false;
}

void KELO_SHAPE::Selection_Point_Select(const ShapeArea& area, bool with_handles, bool add) {
    if (!add) clearSelection();
    if (!(area.width > 0.0f && area.height > 0.0f)) return;
    const auto isInside = [&](float x, float y) {
        const float fromTop = 1.0f - y;
        return x >= area.x && x < area.x + area.width && fromTop >= area.y && fromTop < area.y + area.height;
    };
    for (KELO_SHAPE_SEGMENT& s : segments) {
        s.selected_p1 |= isInside(s.x1, s.y1);
        if (with_handles) s.selected_control |= isInside(s.x1 + s.cx * s.width, s.y1 + s.cy * s.height);
    }
    // A point between two segments is selected as the start of the later one.
    if (!segments.empty()) segments.back().selected_p2 |= isInside(segments.back().x2, segments.back().y2);
}

void KELO_SHAPE::Drag_Start_X1(int index, int width_px, int height_px) {
    if (index < 0 || index >= static_cast<int>(segments.size())) return;
    anchor_x = segments[static_cast<std::size_t>(index)].x1;
    anchor_y = segments[static_cast<std::size_t>(index)].y1;
    beginPointDrag(*this, index, width_px, height_px);
}

void KELO_SHAPE::Drag_Start_X2(int width_px, int height_px) {
    if (segments.empty()) return;
    anchor_x = segments.back().x2;
    anchor_y = segments.back().y2;
    beginPointDrag(*this, static_cast<int>(segments.size()), width_px, height_px);
}

void KELO_SHAPE::Drag_Start_XC(int index, int width_px, int height_px, float zoom) {
    const auto canMove = [zoom](const KELO_SHAPE_SEGMENT& s) { return s.control_room * zoom > 0.5f; };
    if (index < 0 || index >= static_cast<int>(segments.size())) return;
    const KELO_SHAPE_SEGMENT& anchor = segments[static_cast<std::size_t>(index)];
    if (!canMove(anchor)) return;
    for (KELO_SHAPE_SEGMENT& s : segments) {
        s.drag_p1 = s.drag_p2 = false;
        s.drag_control = &s == &anchor || (anchor.selected_control && s.selected_control && canMove(s));
        if (!s.drag_control) continue;
        beginDrag(s, width_px, height_px);
        s.origin_cx = s.cx;
        s.origin_cy = s.cy;
        s.drag_scale_x /= s.width;
        s.drag_scale_y /= s.height;
    }
}

ShapePoint KELO_SHAPE::Drag(const ShapeDrag& drag) noexcept {
    ShapePoint handle{ 0.5f, 0.5f };
    if (segments.empty()) return handle;
    const bool isStill = !drag.translate && !(drag.range_max - drag.range_min > 0.001f);

    const auto moved = [&](const KELO_SHAPE_SEGMENT& s, float x, float y, float low, float high) {
        const float dx = s.drag_scale_x * drag.dx, dy = s.drag_scale_y * drag.dy;
        if (drag.translate) {
            x += dx;
            y += dy;
        } else {
            const auto inRange = [&](float value) { return std::clamp(value, drag.range_min, drag.range_max); };
            x = stretched(x, inRange(anchor_x), inRange(anchor_x + dx), drag.range_min, drag.range_max);
            y = stretched(y, anchor_y, anchor_y + dy, 0.0f, 1.0f);
            if (std::abs(drag.tilt) > 0.001f) y += (x - anchor_x) * drag.tilt * y;
        }
        return ShapePoint{ snapped(x, drag.grid_x, low, high), snapped(y, drag.grid_y, 0.0f, 1.0f) };
    };

    // All ends move first and the boxes follow: a segment that is put in order while its neighbour is still at the old
    // place would turn round.
    for (std::size_t i = 0; i < segments.size() && !isStill; ++i) {
        KELO_SHAPE_SEGMENT& s = segments[i];
        if (s.drag_p1) {
            ShapePoint point = moved(s, s.origin_x1, s.origin_y1, s.lowest_x, s.highest_x);
            // Where no grid line is free, two points can be sent to opposite limits.
            if (i > 0) point.x = std::max(point.x, segments[i - 1].x1);
            s.x1 = point.x;
            s.y1 = point.y;
            if (i > 0) {
                segments[i - 1].x2 = point.x;
                segments[i - 1].y2 = point.y;
            }
        }
        if (s.drag_p2) s.y2 = moved(s, s.origin_x2, s.origin_y2, 1.0f, 1.0f).y;
    }
    if (linked && segments.front().drag_p1)
        segments.back().y2 = segments.front().y1;
    else if (linked && segments.back().drag_p2)
        segments.front().y1 = segments.back().y2;

    for (KELO_SHAPE_SEGMENT& s : segments) {
        s.refresh();
        if (!s.drag_control) continue;
        s.cx = clamp01(s.origin_cx + s.drag_scale_x * drag.dx);
        s.cy = clamp01(s.origin_cy + s.drag_scale_y * drag.dy);
        if (drag.grid_x >= 2) {
            const float low = std::min(s.y1, s.y2), high = std::max(s.y1, s.y2);
            s.placeControl({ snapped(s.x1 + s.cx * s.width, drag.grid_x, s.x1, s.x2),
                             snapped(s.y1 + s.cy * s.height, drag.grid_y, low, high) });
        }
        handle = { s.cx, s.cy };
    }
    return handle;
}

void KELO_SHAPE::Drag_End() {
    for (KELO_SHAPE_SEGMENT& s : segments) s.drag_p1 = s.drag_p2 = s.drag_control = false;
    finishEdit();
}

}  // namespace tovex
