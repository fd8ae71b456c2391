#include "engine/shapes/morph_pair.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace tovex {
namespace {

/// Draws exactly `fewer`, but in as many segments as `more`: points are repeated where `more` has extra ones. Points
/// that both shapes share stay paired, so that they stay put while the rest of the curve moves.
KELO_SHAPE_Store matched(const KELO_SHAPE_Store& fewer, const KELO_SHAPE_Store& more) {
    const std::vector<ShapePoint> points = fewer.get_points_vector(), wanted = more.get_points_vector();
    const int last = static_cast<int>(points.size()) - 1, lastWanted = static_cast<int>(wanted.size()) - 1;

    std::map<std::pair<float, float>, int> firstAt;  // the points of `fewer` by their places
    for (int i = 0; i <= last; ++i) firstAt.try_emplace({ points[i].x, points[i].y }, i);

    // For each point of `more`, the one of `fewer` that it comes from.
    constexpr int unknown = -1;
    std::vector<int> source(wanted.size(), unknown);
    for (int i = 1; i < lastWanted; ++i)
        if (const auto same = firstAt.find({ wanted[i].x, wanted[i].y }); same != firstAt.end())
            source[i] = same->second;
    source[0] = 0;
    source[lastWanted] = last;

    for (int i = 1; i < lastWanted; ++i) {  // spreads what lies between two known points
        if (source[i] != unknown) continue;
        int known = i;
        while (source[known] == unknown) ++known;
        const int skipped = std::max(0, source[known] - source[i - 1] - 1);
        const float step = static_cast<float>(skipped) / static_cast<float>(known - i);
        for (float place = static_cast<float>(source[i - 1]); i < known; ++i) {
            place += step;
            source[i] = static_cast<int>(std::floor(place + 0.55f));
        }
    }

    for (int i = 0; i < lastWanted;) {  // no point may be left out: a jump borrows repeated points from both sides
        if (source[i + 1] - source[i] < 2) {
            ++i;
            continue;
        }
        int from = i, to = i + 1;
        while (source[to] - source[from] > to - from) {
            from = std::max(0, from - 1);
            to = std::min(lastWanted, to + 1);
        }
        for (i = from; i < to; ++i) source[i + 1] = source[i] + 1;
    }
    std::sort(source.begin(), source.end());

    KELO_SHAPE_Store result;
    result.start = fewer.start;
    result.speed = fewer.speed;
    result.segments.reserve(more.segments.size());
    for (int i = 0; i < lastWanted; ++i) {
        const int from = std::min(source[i], last), to = std::min(source[i + 1], last);
        KELO_SHAPE_SEGMENT_Store segment{ points[from].x, points[from].y, 0.5f, 0.5f, points[to].x, points[to].y };
        if (from != to) {
            segment.cx = fewer.segments[from].cx;
            segment.cy = fewer.segments[from].cy;
        }
        result.push_segment(segment);
    }
    return result;
}

KELO_SHAPE_Store fitted(const KELO_SHAPE_Store& shape, const KELO_SHAPE_Store& other) {
    return shape.segments.size() < other.segments.size() ? matched(shape, other) : shape;
}

}  // namespace

MorphPair mixable(const KELO_SHAPE_Store& start, const KELO_SHAPE_Store& end) {
    return { fitted(start, end), fitted(end, start) };
}

}  // namespace tovex
