#include "engine/shapes/morph_pair.h"

#include "engine/shapes/editable_shape.h"
#include "engine/shapes/morph_optimizer.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace tovex {
namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;
using Part = std::span<const Segment>;

/// Point i is the start of segment i; the last one is the end of the last segment.
ShapePoint pointOf(Part shape, std::size_t i) noexcept {
    if (i < shape.size()) return { shape[i].x1, shape[i].y1 };
    return shape.empty() ? ShapePoint{} : ShapePoint{ shape.back().x2, shape.back().y2 };
}

/// Splits two shapes wherever both have a point at the same place in the cycle, and calls `use` for each pair of parts
/// with the points where these begin. A jump is a part of its own.
template <typename Use>
void forParts(Part a, Part b, Use use) {
    std::size_t doneOfA = 0, doneOfB = 0;
    const auto useUpTo = [&](std::size_t i, std::size_t k) {
        if (i > doneOfA || k > doneOfB)
            use(a.subspan(doneOfA, i - doneOfA), b.subspan(doneOfB, k - doneOfB), pointOf(a, doneOfA),
                pointOf(b, doneOfB));
        doneOfA = i;
        doneOfB = k;
    };
    const auto isNear = [](float x, float y) { return std::abs(x - y) < samePlace; };
    const auto lastAt = [&](Part shape, std::size_t first) {
        std::size_t last = first;
        while (last < shape.size() && isNear(pointOf(shape, last + 1).x, pointOf(shape, first).x)) ++last;
        return last;
    };
    for (std::size_t i = 0, k = 0; i <= a.size() && k <= b.size();) {
        const float x = pointOf(a, i).x, y = pointOf(b, k).x;
        if (!isNear(x, y)) {
            ++(x < y ? i : k);
            continue;
        }
        useUpTo(i, k);
        useUpTo(lastAt(a, i), lastAt(b, k));
        i = doneOfA + 1;
        k = doneOfB + 1;
    }
    useUpTo(a.size(), b.size());
}

/// Cuts the straight lines of a shape at the points of another one, which leaves the curve exactly as it is.
std::vector<Segment> cutAtPointsOf(Part other, Part shape) {
    std::vector<Segment> cut;
    cut.reserve(shape.size() + other.size());
    std::size_t next = 0;
    for (Segment rest : shape) {
        const Segment whole = rest;
        const bool isStraight = whole.cx == whole.cy || whole.y1 == whole.y2;
        for (; next < other.size() && other[next].x1 < whole.x2 - samePlace; ++next) {
            const float x = other[next].x1;
            if (!isStraight || x < rest.x1 + samePlace) continue;
            const float y = whole.y1 + (whole.y2 - whole.y1) * (x - whole.x1) / (whole.x2 - whole.x1);
            cut.push_back({ rest.x1, rest.y1, whole.cx, whole.cy, x, y });
            rest = { x, y, whole.cx, whole.cy, whole.x2, whole.y2 };
        }
        cut.push_back(rest);
    }
    return cut;
}

/// Appends exactly the curve of `fewer`, but in as many segments as `more`. Each segment gets a partner that ends close
/// to its own end; the others become points. `start` is the first of them.
void appendFilledUp(std::vector<Segment>& target, Part fewer, Part more, ShapePoint start) {
    const auto repeat = [&](std::size_t times) {
        target.insert(target.end(), times, { start.x, start.y, 0.5f, 0.5f, start.x, start.y });
    };
    std::size_t next = 0;
    for (std::size_t i = 0; i < fewer.size(); ++i) {
        const auto distanceTo = [&](std::size_t partner) { return std::abs(more[partner].x2 - fewer[i].x2); };
        const std::size_t last = more.size() - (fewer.size() - i);  // each of the rest needs a partner, too
        std::size_t partner = next;
        while (partner < last && distanceTo(partner + 1) <= distanceTo(partner)) ++partner;
        repeat(partner - next);
        target.push_back(fewer[i]);
        start = { fewer[i].x2, fewer[i].y2 };
        next = partner + 1;
    }
    repeat(more.size() - next);
}

}  // namespace

MorphPair mixable(const KELO_SHAPE_Store& start, const KELO_SHAPE_Store& end) {
    MorphPair pair{ start, end };
    pair.start.segments.clear();
    pair.end.segments.clear();
    const auto append = [&pair](Part a, Part b, ShapePoint startOfA, ShapePoint startOfB) {
        const Part more = a.size() < b.size() ? b : a;
        appendFilledUp(pair.start.segments, a, more, startOfA);
        appendFilledUp(pair.end.segments, b, more, startOfB);
    };
    const Part wholeA = start.segments, wholeB = end.segments;
    if (wholeA.size() + wholeB.size() > mostEditedSegments) {  // the window shows no larger mixture
        append(wholeA, wholeB, pointOf(wholeA, 0), pointOf(wholeB, 0));
        return pair;
    }
    forParts(wholeA, wholeB, [&append](Part a, Part b, ShapePoint startOfA, ShapePoint startOfB) {
        if (a.size() == b.size() || a.empty() || b.empty()) return append(a, b, startOfA, startOfB);
        forParts(cutAtPointsOf(b, a), cutAtPointsOf(a, b), append);
    });
    return pair;
}

}  // namespace tovex
