/*
 * Composes a curve from up to three codes. composeGridShape makes one record of steps for the
 * first code and, if needed, one for the second; Composer imposes on them what the style demands,
 * fills their steps and has WLM_create_curve_LOCKED_STAR draw, smooth and scale them, after which
 * vary may rework the result for a third code. In between, drawSteps and draw turn steps into
 * knots. All chance comes from generators seeded with the codes, so the number and order of draws
 * belong to the result: with one more, or two exchanged, the same codes can give another curve.
 */
#include "engine/shapes/grid_composer.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/steady_math.h"
#include "engine/shapes/editable_shape.h"
#include "engine/shapes/grid_steps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

namespace tovex {
namespace {

using Steps = WLM_COMPOSER_SG_DATA;

// The numbers are those of grid::styleOf, which cuts the cells into runs of 129: cell 300 gives
// 300 / 129 = 2, mediumSmooth. Comparisons such as style >= irregular rely on the order too.
enum Style { diverse, stairs, mediumSmooth, simpleSmooth, irregular, experimental, rhythmical, gated };

constexpr bool isSmooth(int style) {
    return style == mediumSmooth || style == simpleSmooth;
}

/// A point of the curve, and the handle of the segment that starts there.
struct Knot {
    ShapePoint at, bend{ 0.5f, 0.5f };
};

constexpr ShapePoint straight{ 0.5f, 0.5f };

/// How one pulse falls and rises again between its level and the next one.
struct Pulse {
    float begin = 0.0f, width = 1.0f;  // of the whole cycle
    float level = 0.0f, nextLevel = 0.0f;
    float room = 1.0f;  // its width compared to the longest pulse
    float attackLength = 0.0f, attackShape = 0.0f, decayShape = 0.0f;
    std::array<ShapePoint, 2> bends;
    bool isGate = false;
};

/// The slope of a line that gets steeper as `flatness` falls.
float steepness(float flatness) {
    // At flatness 1 the line is level. The limit of 0.999 keeps the angle just short of a vertical
    // one, so the slope stays finite at flatness 0.
    const float turn = std::clamp(1.0f - flatness * flatness, 0.0f, 0.999f);
    return static_cast<float>(steady::tanPi(0.5 * static_cast<double>(turn)));
}

/// A pulse holds its level, falls along one line and rises along another to the next level.
void draw(const Pulse& p, std::vector<Knot>& knots) {
    // The hold is a share of the pulse; dividing by room makes it equally long in time for each
    // pulse. With attackLength 0.5 the longest pulse holds for 0.0625 of its width, and one half
    // as long for 0.125 of its own.
    const float squared = p.attackLength * p.attackLength, hold = clamp01(squared * squared / p.room);
    const auto at = [&](float fraction) { return p.begin + fraction * p.width; };
    if (p.begin == 0.0f || hold == 1.0f) knots.push_back({ { p.begin, p.level }, straight });
    if (hold == 1.0f) {
        knots.push_back({ { at(1.0f), p.level }, straight });
        knots.push_back({ { at(1.0f), p.nextLevel }, straight });
        return;
    }
    // Inside a pulse x runs from 0 to 1, so the slopes shrink with room to be equally steep in
    // time on short and long pulses.
    const float fall = -steepness(p.attackShape) * p.room, rise = steepness(p.decayShape) * p.room;
    const float fallAtZero = p.level - fall * hold, riseAtZero = p.nextLevel - rise;
    // The place where both lines have the same height. Level and next level 1, no hold and slopes
    // of -4 and 4 give corner 0.5 at height -1; the curve then reaches 0 at 0.25, rests, and
    // leaves it at 0.75.
    float corner = (riseAtZero - fallAtZero) / (fall - rise);
    float cornerLevel = fall * corner + fallAtZero;
    if (!(corner > hold && corner < 1.0f)) {  // the lines are parallel, or meet beside the pulse
        corner = 0.5f * (hold + 1.0f);
        cornerLevel = 0.5f * (p.level + p.nextLevel);
    }
    knots.push_back({ { at(hold), p.level }, p.bends[0] });
    if (cornerLevel < 0.0f) {  // rests at the bottom between the lines
        // With a next level of 0 the rest lasts to the end of the pulse, and rise, which may be 0
        // then, is not divided by.
        const float restEnd = p.nextLevel > 0.0f ? 1.0f - p.nextLevel / rise : 1.0f;
        const ShapePoint gateBend{ 0.95f, 0.05f };
        knots.push_back({ { at(hold - p.level / fall), 0.0f }, p.isGate ? gateBend : straight });
        knots.push_back({ { at(restEnd), 0.0f }, p.isGate ? gateBend : p.bends[1] });
    } else {
        knots.push_back({ { at(corner), cornerLevel }, p.bends[1] });
    }
    knots.push_back({ { at(1.0f), p.nextLevel }, straight });
}

/// The steps of a record as points, from x = 0 to 1.
std::vector<Knot> drawSteps(const Steps& record, int code, int style) {
    const int steps = record.stepCount(), turned = record.value(Steps::rotation) % 65 % steps;
    const float scale = record.fraction(Steps::levelScale);
    const auto stepValue = [&](int step) {
        return record.Step_Value[static_cast<std::size_t>((step + turned) % steps)];
    };
    const auto levelOf = [&](int step) { return stepValue(step) * scale + (1.0f - scale); };
    /// A pulse covers its own step and the empty ones after it.
    const auto lengthAt = [&](int step, int end) {
        // The end decides whether a pulse may run past the cycle: step + steps measures round the
        // whole cycle, as needed for the longest pulse and the next level, while steps stops at x
        // = 1, where the drawing ends.
        int length = 1;
        while (step + length < end && stepValue(step + length) == 0.0f) ++length;
        return length;
    };
    int longest = 1;
    for (int step = 0; step < steps; ++step)
        if (stepValue(step) > 0.0f) longest = std::max(longest, lengthAt(step, step + steps));
    if (style == gated) longest = std::max(longest % 3, 1);

    const auto seeded = [&](int parameter, std::uint64_t offset, std::uint64_t factor) {
        const auto seed = static_cast<std::uint64_t>(std::int64_t{ code } + (record.value(parameter) & 255));
        return GridRandom(seed * (seed + offset) * factor + static_cast<std::uint64_t>(record.Code));
    };
    // Two generators, so that switching the jitter on does not shift the draws for the bends.
    GridRandom random = seeded(Steps::curveMode, 55, 23), jitter = seeded(Steps::jitterSeed, 86, 77);
    const int mode = record.value(Steps::curveMode);
    // Braces evaluate from left to right, which fixes the order of the two draws.
    const std::array fixed{ random.next().fraction(), random.next().fraction() };
    const float swing = 2.0f * record.fraction(Steps::controlSwing) - 1.0f;

    std::vector<Knot> knots;
    for (int step = 0; step < steps; ++step) {
        std::array<bool, 4> isMirrored;
        // Drawn ahead of the test for an empty step, so that every step uses up four draws whether
        // it has a pulse or not.
        for (bool& flag : isMirrored) flag = random.next().fraction() > 0.5f;
        if (!(stepValue(step) > 0.0f)) continue;

        const int length = lengthAt(step, steps);
        const auto part = [steps](int count) { return static_cast<float>(count) / static_cast<float>(steps); };
        Pulse p;
        p.begin = part(step);
        p.width = part(length);
        p.level = levelOf(step);
        // Searched past the end of the cycle, so the last pulse heads for the level of the first;
        // a single pulse finds itself.
        p.nextLevel = levelOf(step + lengthAt(step, step + steps));
        p.room = static_cast<float>(length) / static_cast<float>(longest);
        p.isGate = style == gated;
        p.attackLength = record.fraction(Steps::attackLength);
        if (record.value(Steps::attackJitter) != 0) {
            const float way = (jitter.next().fraction() - 0.5f) * 2.0f * record.fraction(Steps::attackJitter);
            p.attackLength = clamp01(p.attackLength + way);
        }
        p.attackShape = record.fraction(Steps::attackShape);
        p.decayShape = record.fraction(Steps::decayShape);
        if (style == irregular)
            for (float* shape : { &p.attackShape, &p.decayShape })
                *shape = std::clamp(*shape + random.next().fraction() - 0.5f, 0.0f, 0.999f);
        if (p.isGate) {
            p.nextLevel = 0.0f;
            p.room = 1.0f;
        }
        for (std::size_t i = 0; i < 2; ++i) {
            // Drawn even if a fixed bend replaces it. Bits 0 and 1 of mode give the falling or the
            // rising line one bend for all pulses, before mirroring; bits 2 and 3 squeeze it to a
            // twentieth. Mode 5 does both to the falling line and neither to the rising one.
            float bend = random.next().fraction();
            if ((mode >> i & 1) != 0) bend = fixed[i];
            if ((mode >> i & 4) != 0) bend *= 0.05f;
            const auto placed = [&](float value, bool mirrors) {
                // swing scales the distance from the middle: 1 keeps the handle, 0 makes the line
                // straight and -1 puts the handle on the other side. A value of 0.9 at swing 0.5
                // becomes 0.7.
                return clamp01(((mirrors && !p.isGate ? 1.0f - value : value) - 0.5f) * swing + 0.5f);
            };
            p.bends[i] = { placed(bend, isMirrored[2 * i]), placed(1.0f - bend, isMirrored[2 * i + 1]) };
        }
        if (p.isGate) {  // a gate closes fast and fades late
            ShapePoint& bend = p.bends[0];
            if (bend.x > 0.26f) bend.x = 1.0f - bend.x;
            if (bend.y < 0.26f) bend.y = 1.0f - bend.y;
        }
        draw(p, knots);
    }
    return knots;
}

/// Makes the cycle end where it starts.
void closeCycle(KELO_SHAPE& shape) {
    shape.segments.back().y2 = shape.segments.front().y1;
    shape.Repare_in_case_lot_of_point_mess(false);
}

void resample(KELO_SHAPE& shape, int steps, fast_Bezier* curves) {
    KELO_SHAPE_Store stored(&shape);
    stored.chop_on_grid_keep_vertical(steps, curves);
    stored.update_to_SHAPE(&shape);
}

/// What a style does to the curve of its steps.
struct Finish {
    int grid = 0;   // above 0: the curve is reduced to this many steps ...
    int turns = 0;  // ... and rolled by this many points
};

KELO_SHAPE WLM_create_curve_LOCKED_STAR(const Steps& record, int code, Finish finish, int style, bool fills,
                                        fast_Bezier* curves) {
    // The record's steps must be filled by now with at least one pulse, since the first and last
    // knot are taken for granted below.
    std::vector<Knot> knots = drawSteps(record, code, style);
    // Where two points coincide, only the later one is kept: it has the handle that counts.
    for (std::size_t i = 0; i + 1 < knots.size();) {
        // Both conditions are needed: points at the same x but at different heights form a
        // vertical edge, which has to stay. After an erasure i does not move, so that the new pair
        // is tested as well.
        const bool isDoubled = knots[i + 1].at.x - knots[i].at.x < 0.0017f && knots[i + 1].at.y == knots[i].at.y;
        if (isDoubled && knots.size() > 2)
            knots.erase(knots.begin() + static_cast<std::ptrdiff_t>(i));
        else
            ++i;
    }
    knots.front().at.x = 0.0f;
    knots.back().at.x = 1.0f;
    // A gate's last knot lies at 0 and has to stay there, or the final pulse would not close.
    if (style != stairs && style != gated) knots.back().at.y = knots.front().at.y;

    const float lower = record.fraction(Steps::lowerBound), upper = record.fraction(Steps::upperBound);
    // Equal bounds flatten the curve to one level, which is how pinnedLevel takes effect; with
    // bounds of 0.2 and 0.6, a height of 0.5 becomes 0.4.
    const auto bounded = [&](float y) { return y * (upper - lower) + lower; };
    KELO_SHAPE shape;
    for (std::size_t i = 0; i + 1 < knots.size(); ++i) {
        const ShapePoint from = knots[i].at, to = knots[i + 1].at, bend = knots[i].bend;
        shape.push_segment(KELO_SHAPE_SEGMENT({ from.x, bounded(from.y), bend.x, bend.y, to.x, bounded(to.y) }));
    }
    shape.Repare_in_case_lot_of_point_mess(false);

    if (style != stairs) {
        // Gives 0 to 16 passes, and smooth is handed the same number each time. Only the low eight
        // bits count: 550 is taken as 38 and gives 2 passes, 850 as 82 and gives 5.
        const int passes = (record.value(Steps::smoothing) & 255) * 17 / 256;
        for (int i = 0; i < passes; ++i) shape.smooth(passes, curves);
    }
    if (finish.grid > 0) {
        closeCycle(shape);
        resample(shape, finish.grid, curves);
        closeCycle(shape);
        for (int i = 0; i < finish.turns; ++i) shape.do_Shift(false);
        for (int level = 0; level < finish.turns / 7; ++level) shape.smooth(level, curves);
        if (style == simpleSmooth)
            for (int level = 0; level <= 12; ++level) shape.smooth(level, curves);
    }
    if (finish.grid > 0 || fills) {
        shape.Repare_in_case_lot_of_point_mess(false);
        shape.function_Normalize(0.0f, 1.0f);
    }
    return shape;
}

/// A curve as alternating points and handles: point k is entry 2k, and the handle after it is the next entry.
struct PointList {
    // Needs at least one segment. Two segments give five entries: point, handle, point, handle,
    // point. Only the start of each segment is read, besides the very last end, so moving a point
    // moves both segments that meet there.
    explicit PointList(const KELO_SHAPE& shape) : segmentCount(static_cast<int>(shape.segments.size())) {
        for (const KELO_SHAPE_SEGMENT& s : shape.segments) {
            entries.push_back({ s.x1, s.y1 });
            entries.push_back({ s.cx, s.cy });
        }
        entries.push_back({ shape.segments.back().x2, shape.segments.back().y2 });
    }
    ShapePoint& point(int k) { return entries[static_cast<std::size_t>(2 * k)]; }
    ShapePoint& handle(int k) { return entries[static_cast<std::size_t>(2 * k + 1)]; }

    int segmentCount;
    std::vector<ShapePoint> entries;
};

/// Part of a curve, as a range of points.
struct Window {
    // Both ends are included. vary keeps last at segmentCount - 1 or below, so that last + 1 is
    // still a point.
    int first, last;
};

float power(float base, float exponent) {
    return static_cast<float>(steady::pow(static_cast<double>(base), static_cast<double>(exponent)));
}

void redrawHandles(PointList& list, GridRandom& random) {
    // 0 draws each handle freely and 1 puts it in a corner. 2 to 5 choose a quarter, so 3 means a
    // low x and a high y. From 6 on all segments share one handle, mirrored in x for 7 and 9 and
    // in y for 8 and 9.
    const int way = random.next().below(10);
    if (way >= 6) {
        const float x = random.next().fraction(), y = random.next().fraction();
        const ShapePoint bend{ way == 7 || way == 9 ? 1.0f - x : x, way >= 8 ? 1.0f - y : y };
        for (int k = 0; k < list.segmentCount; ++k) list.handle(k) = bend;
        return;
    }
    for (int k = 0; k < list.segmentCount; ++k) {
        float x = random.next().fraction(), y = random.next().fraction();
        if (way == 1) {
            x = x > 0.5f ? 1.0f : 0.0f;
            y = y > 0.5f ? 1.0f : 0.0f;
        } else if (way >= 2) {  // into one quarter of the box
            x = 0.5f * x + (way >= 4 ? 0.5f : 0.0f);
            y = 0.5f * y + (way % 2 == 1 ? 0.5f : 0.0f);
        }
        list.handle(k) = { x, y };
    }
}

/// Valleys that are lower than both sides move towards them.
void fillValleys(PointList& list, float amount, float balance, float least) {
    const int count = list.segmentCount;
    // Left and right are the highest of up to two neighbours on their side, but not below least;
    // if both exceed it, the point gets a mix of them. Left 0.8, right 0.4, balance 0.25 and
    // amount 0.5 give (0.3 + 0.2) * 0.5 = 0.25. The first two points never qualify, as their left
    // stays equal to least. Points already moved count as neighbours for the next.
    for (int k = 0; k + 1 < count - 1; ++k) {
        float left = least, right = std::max(least, list.point(k + 1).y);
        if (k >= 2) left = std::max(left, list.point(k - 1).y);
        if (k >= 3) left = std::max(left, list.point(k - 2).y);
        if (k + 2 < count - 1) right = std::max(right, list.point(k + 2).y);
        if (least < left && least < right)
            list.point(k).y = clamp01((right * (1.0f - balance) + left * balance) * amount);
    }
}

/// Variants that move points and handles.
void rework(PointList& list, int variant, Window window, GridRandom& random) {
    // A copy looks at the coming draws without using them up, so the variants that draw from
    // random begin with the same numbers.
    GridRandom ahead = random;
    const GridDraw first = ahead.next(), second = ahead.next();
    const auto setLevels = [&](int from, int to, float level) {
        for (int k = from; k <= to; ++k) list.point(k).y = level;
    };
    // Between 1 and 8, or between 1/8 and 1: a second draw of 0.5 gives 4.5 or about 0.22.
    const float exponent = first.flip() ? 1.0f + 7.0f * second.fraction() : 1.0f / (1.0f + 7.0f * second.fraction());
    switch (variant) {
        case 18:
            setLevels(window.first, window.last, first.fraction());
            break;
        case 19:
            for (int k = window.first; k <= window.last; ++k) setLevels(k, k + 1, random.next().fraction());
            break;
        case 20:
            for (int k = window.first; k <= window.last; ++k) {
                list.point(k).y = random.next().fraction();
                list.point(k + 1).y = random.next().fraction();
            }
            break;
        case 21:
            redrawHandles(list, random);
            break;
        case 22: {
            const float from = list.point(window.first).x, width = list.point(window.last).x - from;
            // The ends of the window stay put and the points keep their order, as a power maps the
            // range from 0 to 1 onto itself. Between 0.2 and 0.6 an exponent of 2 moves 0.4 to
            // 0.3. A window without width would divide by zero.
            for (int k = window.first + 1; k < window.last && width > 1e-6f; ++k)
                list.point(k).x = from + width * power((list.point(k).x - from) / width, exponent);
            break;
        }
        case 23:
            for (int k = 0; k <= list.segmentCount; ++k) list.point(k).x = power(list.point(k).x, exponent);
            break;
        case 24:
            fillValleys(list, first.fraction(), second.fraction(), ahead.next().fraction() * 0.5f + 0.1f);
            break;
        case 25: {
            const int way = first.below(3), distance = second.below(4) + 2;
            for (int k = 0; k < (way == 0 ? list.segmentCount : list.segmentCount - 1); k += distance) {
                if (way == 0) list.point(k).y = 0.0f;
                if (way == 1) list.point(k + 1).y = list.point(k).y;
                if (way == 2) list.point(k).y = list.point(k + 1).y;
            }
            break;
        }
        default:
            setLevels(window.first, window.last + 1, 0.0f);
            break;  // 9 to 17
    }
}

/// How a level between 0 and 1 is bent.
float profiled(int profile, float level) {
    const double x = static_cast<double>(level);
    const auto wave = [](double halfTurns) { return std::abs(steady::sinPi(halfTurns)); };
    const double bent = [&] {
        switch (profile) {
            case 0:
                return x * x;
            case 1:
                return std::sqrt(x);
            case 2:
            case 3:
            case 4:
            case 5:
                return wave((profile - 1) * x);
            case 6:
                return wave(x * x);
            case 7:
                return wave(x * x) * x;
            case 8:
                return wave(std::sqrt(std::numbers::pi * x) / std::numbers::pi);
            case 9:
                return steady::pow(x, 0.333);
            case 10:
                return x * x * x;
            case 11:
                return std::sqrt(std::sqrt(x));
            case 12:
                return x * x * x * x;
            default:
                return x;
        }
    }();
    return static_cast<float>(bent);
}

/// Two alternating ramps, each bent by a profile of its own.
KELO_SHAPE interleavedRamps(GridRandom& random) {
    struct Ramp {
        float from, to;
        ShapePoint bend = straight;
        int profile = 0;
        float at(float x) const { return profiled(profile, from + (to - from) * x); }
    };
    std::array<Ramp, 2> ramps;
    for (Ramp& ramp : ramps) {
        ramp.from = random.next().fraction();
        ramp.to = random.next().fraction();
    }
    // One draw decides for both: 0.05 gives a handle of its own to the second ramp alone, 0.95 to
    // the first alone, and 0.5 to both, so at least one ramp gets one.
    const float bends = random.next().fraction();
    for (std::size_t i = 0; i < 2; ++i)
        if (i == 0 ? bends > 0.1f : bends < 0.9f) {
            ramps[i].bend.x = random.next().fraction();
            ramps[i].bend.y = random.next().fraction();
        }
    const int count = random.next().below(28) + 4;
    for (Ramp& ramp : ramps) ramp.profile = random.next().below(14) - 1;
    // At most the distance of 1 / count between two points of the first ramp, so the x values do
    // not go back.
    const float delay = random.next().fraction() / static_cast<float>(count);

    std::vector<ShapePoint> points;
    for (int i = 0; i < count; ++i) {
        const float x = static_cast<float>(i) / static_cast<float>(count);
        points.insert(points.end(),
                      { { x, ramps[0].at(x) }, ramps[0].bend, { x + delay, ramps[1].at(x) }, ramps[1].bend });
    }
    points.push_back({ 1.0f, ramps[0].at(1.0f) });
    KELO_SHAPE shape;
    shape.set_points_vector_with_XYC(points);
    return shape;
}

/// Variants that put a part of the curve through one of the editor's functions. `places` decides where.
void reworkPart(KELO_SHAPE& shape, int variant, GridRandom& random, GridRandom* places, fast_Bezier* curves) {
    const bool rolls = variant == 32 || variant == 33;
    const int rolled = rolls ? random.next().below(31) + 2 : 0;
    GridRandom& source = places != nullptr ? *places : random;
    const float middle = source.next().fraction(), spread = source.next().fraction();
    if (places != nullptr) {
        // Skips the draws that places has made instead, so that grid and everything after it come
        // out the same either way.
        random.next();
        random.next();
    }
    const float reach = (rolls ? 0.25f : 0.07f) + (variant == 27 ? 0.052f : 0.55f) * spread;
    const float grid = random.next().flip() ? 16.0f : 32.0f;
    const auto onGrid = [grid](float x) { return std::floor(clamp01(x) * grid) / grid; };
    const float from = onGrid(middle - reach), to = onGrid(middle + reach);

    // Cutting at both borders first gives the part whole segments, which replaceRange puts back
    // between the same borders.
    shape.Chop_Segment(from, curves);
    shape.Chop_Segment(to, curves);
    bool ok = false;
    KELO_SHAPE part = partOf(shape, from, to, ok);
    if (!ok) return;
    part.Repare_in_case_lot_of_point_mess(false);
    if (variant <= 27) part.function_Mirror();
    if (variant == 28)
        for (int i = 0; i < 5; ++i) part.smooth(8, curves);
    if (variant == 29) part.function_Normalize(0.0f, 1.0f);
    if (variant == 30) part.function_FLIP_H();
    if (variant == 31) part.function_FLIP_V();
    for (int i = 0; i < rolled; ++i) part.do_Shift(variant == 33);
    if (variant >= 34 && variant <= 38) part.function_DIV();
    if (variant == 37 || variant == 38) part.function_DIV();
    if (variant >= 39) part = interleavedRamps(random);
    shape.replaceRange(part, from, to, curves);
    if (rolls) shape.Repare_in_case_lot_of_point_mess(true);
}

/// The third code's cell can pin the curve to one level.
std::optional<int> pinnedLevel(int code) {
    // Cells count row by row, 43 to a row, so these are three corners of the honeycomb: 42 ends
    // the first row, 1032 begins the last and 1074 ends it. The fourth corner is cell 0, which
    // means not chosen.
    switch (grid::patternOf(code)) {
        case 42:
            return 255;
        case 1032:
            return 128;
        case 1074:
            return 0;
        default:
            return {};
    }
}

class Composer {
public:
    Composer(int chosenVariant, fast_Bezier* reader) : variant(chosenVariant), curves(reader) {}

    /// `second` is the record that varies the first; with `nestedCode` the curve is a morph of two neighbouring codes.
    KELO_SHAPE WLM_create_curve_ORIG_and_STAR(Steps& first, int codeA, Steps* second, int codeB, int codeC,
                                              std::optional<int> nestedCode) const;

private:
    KELO_SHAPE vary(KELO_SHAPE shape, int selector, GridRandom& window, std::optional<int> nestedCode) const;

    int variant;
    fast_Bezier* curves;
};

KELO_SHAPE Composer::WLM_create_curve_ORIG_and_STAR(Steps& first, int codeA, Steps* second, int codeB, int codeC,
                                                    std::optional<int> nestedCode) const {
    const int style = grid::styleOf(codeA);
    // An experimental curve is composed again as a morph, and nestedCode, set in both inner calls,
    // ends the recursion after one turn. Adding 17 stays in the same hive, since this style covers
    // cells 645 to 773.
    if (style == experimental && !nestedCode) {
        const int neighbour = codeA + 17;
        if (second == nullptr) {
            Steps own(neighbour);
            return WLM_create_curve_ORIG_and_STAR(first, codeA, &own, neighbour, codeA, codeA);
        }
        const int third = codeC == 0 ? codeA : codeC, fourth = codeC == 0 ? codeB : codeC;
        return WLM_create_curve_ORIG_and_STAR(first, codeA, second, neighbour, third, fourth);
    }

    GridRandom styleDraws(static_cast<std::uint64_t>(codeA));
    const bool isLightlySmoothed = styleDraws.next().below(2) == 1;
    const bool bendsStairs = styleDraws.next().below(4) == 1;
    // The variable grid hides the namespace except before ::, where variables are ignored, so
    // grid::patternOf still works further down.
    const int stairBend = styleDraws.next().below(1024), grid = styleDraws.next().below(17) + 4;
    const int turns = styleDraws.next().below(40), simpleGrid = styleDraws.next().below(2) + 3;
    Finish finish;
    if (style == mediumSmooth) finish = { grid, turns };
    if (style == simpleSmooth) finish = { simpleGrid, turns };

    const auto imposeStyle = [&](Steps& record) {
        if (style == diverse) record.impose(Steps::smoothing, isLightlySmoothed ? 550 : 850);
        if (style != stairs) return;
        record.impose(Steps::levelScale, 255);
        record.impose(Steps::smoothing, bendsStairs ? stairBend : 0);
        record.impose(Steps::decayShape, 0);
        record.impose(Steps::attackLength, 255);
        record.impose(Steps::attackShape, 0);
    };
    first.resetImposed();
    // Read before the style imposes anything, so this is the count that the code itself asks for.
    const int pulses = std::min(first.value(Steps::pulseCount), 32);
    imposeStyle(first);
    if (style == stairs && pulses <= 2) first.impose(Steps::pulseCount, 3);
    if (style >= irregular) first.impose(Steps::smoothing, 0);
    if (style == rhythmical)
        first.impose(Steps::stepIndex, std::array{ 16, 12, 8 }[static_cast<std::size_t>(std::max(pulses, 1) % 3)]);
    if (style == gated) {
        first.impose(Steps::stepIndex, 16);
        first.impose(Steps::decayShape, 0);
        first.impose(Steps::attackLength, 0);
        first.impose(Steps::attackShape, 165);
        first.impose(Steps::curveMode, codeA % 256);
        first.impose(Steps::levelScale, 255);
        first.impose(Steps::pulseCount, pulses < 2 ? 15 : pulses == 2 ? 14 : pulses <= 4 ? pulses + 5 : pulses);
    }
    if (second == nullptr) {
        first.init_Slot_Step_Value_ONE(codeA);
        return WLM_create_curve_LOCKED_STAR(first, codeA, finish, style, false, curves);
    }

    // The second record adopts the values of the first one, except for those that the codes release.
    Steps& star = *second;
    star.impose(Steps::stepIndex, static_cast<int>(static_cast<unsigned>(first.value(Steps::stepIndex)) % 30));
    star.impose(Steps::pulseCount, std::clamp(first.value(Steps::pulseCount), 1, 32));
    star.impose(Steps::rotation, first.value(Steps::rotation) % 65);
    for (int i = Steps::levelScale; i < Steps::parameterCount; ++i) star.impose(i, first.value(i) & 255);
    if (codeC > 0) {
        GridRandom keeps(static_cast<std::uint64_t>(codeC));
        // One draw for each parameter, and those released go back to the record's own value.
        for (int i = Steps::decayShape; i <= Steps::jitterSeed; ++i)
            if (!keeps.next().flip()) star.release(i);
    }
    // The steps are first laid out with the adopted counts. What is released afterwards still acts
    // on the drawing, where drawSteps reads rotation and scale, and on the second filling below,
    // which all styles but stairs get.
    star.init_Slot_Step_Value_ONE(codeB);
    for (const int parameter : { Steps::pulseCount, Steps::rotation, Steps::levelScale }) star.release(parameter);
    // Done for this record too, and after the releases, which may have undone what the style
    // demands.
    imposeStyle(star);
    if (style != stairs) {  // the lower its row in the honeycomb, the more pulses
        const int row = grid::patternOf(nestedCode.value_or(codeB)) / grid::columnCount, steps = star.stepCount();
        // Row 0 gives one pulse; with 16 steps, row 12 gives 16 * 12 / 25 + 1 = 8 and row 24 all
        // 16.
        star.impose(Steps::pulseCount, std::min(steps * row / 25 + 1, steps));
        star.init_Slot_Step_Value_ONE(codeB);
    }
    if (codeC == 0) return WLM_create_curve_LOCKED_STAR(star, codeB, finish, style, isSmooth(style), curves);

    if (const std::optional<int> level = pinnedLevel(codeC)) {
        star.impose(Steps::lowerBound, *level);
        star.impose(Steps::upperBound, *level);
    }
    GridRandom window(static_cast<std::uint64_t>(codeC));
    // 0 to 6 change the record before it is drawn, 7 and up the finished curve in vary. A nested
    // morph draws from 34 to 55, so it always ends in reworkPart; the variants below 34 are
    // reached just by request.
    const int selector = nestedCode ? 34 + window.next().below(22) : variant;
    const auto drawn = [&window](int count) { return window.next().below(count); };
    switch (selector) {
        case 0: {
            const auto [low, high] = std::minmax({ drawn(255), drawn(255) });
            star.impose(Steps::lowerBound, low);
            star.impose(Steps::upperBound, high);
            break;
        }
        case 1:
            star.impose(Steps::decayShape, drawn(255));
            break;
        case 2:
            star.impose(Steps::attackLength, drawn(223));
            break;
        case 3:
            star.impose(Steps::attackJitter, drawn(255));
            star.impose(Steps::jitterSeed, drawn(255));
            break;
        case 4:
            star.impose(Steps::attackShape, drawn(127));
            break;
        case 5:
            star.impose(Steps::levelScale, drawn(255));
            break;
        case 6:
            star.impose(Steps::controlSwing, drawn(255));
            star.impose(Steps::curveMode, drawn(255));
            break;
        default:
            break;
    }
    if (isSmooth(style)) {
        const auto sum = static_cast<std::uint32_t>(grid::patternOf(codeB) + grid::patternOf(codeA)) +
                         static_cast<std::uint32_t>(star.Code) + static_cast<std::uint32_t>(first.Code);
        // The sum may overflow, so it is unsigned; as a seed it is signed, like all others.
        const auto seed = static_cast<std::int32_t>(sum * 17u + 884u);
        finish.turns = GridRandom(static_cast<std::uint64_t>(seed)).next().below(40);
    }
    return vary(WLM_create_curve_LOCKED_STAR(star, codeB, finish, style, isSmooth(style), curves), selector, window,
                nestedCode);
}

KELO_SHAPE Composer::vary(KELO_SHAPE shape, int selector, GridRandom& window, std::optional<int> nestedCode) const {
    if (selector < 7) return shape;
    if (selector == 7) {
        // From -0.8 up to 0.9, rounded down to a grid: -0.8 in sixteenths becomes -13/16. When the
        // draw below 3 is 0, the grid is eighths.
        const float start = window.next().fraction() * 1.7f - 0.8f, steps = window.next().below(3) == 0 ? 8.0f : 16.0f;
        shape.start = std::floor(start * steps) / steps;
        return shape;
    }
    if (selector == 8) {
        const bool isWhole = window.next().below(3) != 0;
        const GridDraw draw = window.next();
        shape.speed =
            isWhole ? static_cast<float>(draw.below(3) + 2) : std::floor(draw.fraction() * 30.0f + 10.0f) * 0.1f;
        return shape;
    }
    GridRandom nested(static_cast<std::uint64_t>(nestedCode.value_or(0)));
    const int count = static_cast<int>(shape.segments.size());
    // Taken even when the nested code decides instead, so that window goes on at the same place.
    const std::array draws{ window.next(), window.next() };
    // The maximum keeps the limit of the draw at 1 when there is a single segment. With 16
    // segments the centre lies from 0 to 14 and the reach from 1 to 5.
    const int centre = (nestedCode ? nested.next() : draws[0]).below(std::max(count, 2) - 1);
    const int reach = (nestedCode ? nested.next() : draws[1]).below(std::max(count, 2) / 7 + 3) + 1;
    if (selector < 26) {
        PointList list(shape);
        rework(list, selector, { std::clamp(centre - reach, 0, count - 1), std::clamp(centre + reach, 0, count - 1) },
               window);
        shape.set_points_vector_with_XYC(list.entries);
    } else {
        reworkPart(shape, selector, window, nestedCode ? &nested : nullptr, curves);
    }
    return shape;
}

}  // namespace

KELO_SHAPE_Store composeGridShape(const GridRequest& request, fast_Bezier* curves) {
    const auto code = [&](std::size_t level) { return grid::normalised(request.codes[level]); };
    // Without a cell a code has not been chosen yet, and changes nothing.
    const auto chosen = [&](std::size_t level) { return grid::patternOf(code(level)) == 0 ? 0 : code(level); };
    const int third = request.level >= grid::morph ? chosen(2) : 0;
    // A third code needs the second record even if no cell was chosen for that one; it is then
    // made from the second code as it stands.
    const bool hasSecond = third != 0 || (request.level >= grid::variation && chosen(1) != 0);

    Steps first(code(0));
    std::optional<Steps> second;
    if (hasSecond) second.emplace(code(1));
    // 0 and 1 both mean the first variant, and numbers above 56 start again from there: 57 is the
    // first once more.
    const Composer composer((std::max(request.variant, 1) - 1) % grid::variantCount, curves);
    KELO_SHAPE shape = composer.WLM_create_curve_ORIG_and_STAR(first, code(0), hasSecond ? &*second : nullptr,
                                                               hasSecond ? code(1) : 0, third, {});
    for (int i = 0; i < std::clamp(request.halvings, 0, grid::maxHalvings); ++i) {
        shape.Chop_Segment(0.5f, curves);
        bool ok = false;
        KELO_SHAPE half = partOf(shape, 0.0f, 0.5f, ok);
        if (!ok) break;
        // Whatever start and speed a variant had set, a halved curve runs plainly from its
        // beginning.
        half.start = 0.0f;
        half.speed = 1.0f;
        half.Repare_in_case_lot_of_point_mess(false);
        shape = std::move(half);
    }
    return KELO_SHAPE_Store(&shape);
}

}  // namespace tovex
