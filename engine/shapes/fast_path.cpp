/*
 * Evaluates a generator's curve and avoids the search for a segment wherever the curve is simple
 * enough. is_in_out_fast_process sorts the shape into a FastCase once and leaves the numbers of
 * its lines in the settings; the constructor of CurveReader turns them into the stretches before
 * and after, or else falls back on the memo kept in the generator. follow and run then work
 * stretch by stretch and get each one from stretchAround. Both fast_case and memo outlive a
 * reader, so a changed shape needs them reset before the next reader is made.
 */
#include "engine/shapes/fast_path.h"

#include "engine/dsp/toolbox/numeric.h"

#include <cmath>
#include <limits>

namespace tovex {
namespace {

// The order counts: everything above general is a fast case, and those below line are indices into
// fixedLines.
enum FastCase { unclassified = -1, general, rising, falling, halfRamp, zero, one, half, line, twoLines, step };

// Steeper lines lose digits in slope * x + offset. The look-up measures from the segment's start and keeps them.
constexpr float narrowest = 0.01f;

bool isStraightLine(const KELO_SHAPE_SEGMENT_Store& segment, float tolerance) {
    // On the diagonal of the segment's box the handle bends nothing.
    return std::abs(segment.cy - segment.cx) <= tolerance;
}

int classifyLine(const KELO_SHAPE_SEGMENT_Store& s, SG_Settings& settings) {
    if (!isStraightLine(s, 0.0f)) return general;
    struct Known {
        float y1, y2;
        FastCase fastCase;
    };
    constexpr Known knownLines[] = { { 0.0f, 1.0f, rising }, { 1.0f, 0.0f, falling }, { 0.0f, 0.5f, halfRamp },
                                     { 0.0f, 0.0f, zero },   { 1.0f, 1.0f, one },     { 0.5f, 0.5f, half } };
    if (s.x1 == 0.0f && s.x2 == 1.0f)
        for (const Known& known : knownLines)
            if (s.y1 == known.y1 && s.y2 == known.y2) return known.fastCase;
    // Over a width of 1 the difference of the heights is the slope: a line from 0.2 up to 0.8
    // gives fast_a = 0.6 and fast_b = 0.2.
    settings.fast_a = s.y2 - s.y1;
    settings.fast_b = s.y1;
    return line;
}

int classifyTwoLines(const KELO_SHAPE_SEGMENT_Store& first, const KELO_SHAPE_SEGMENT_Store& second,
                     SG_Settings& settings) {
    const float split = first.x2;
    if (!isStraightLine(first, 0.0f) || !isStraightLine(second, 0.0f) || second.x1 >= 1.0f) return general;
    if (split < narrowest || 1.0f - split < narrowest) return general;
    settings.fast_split = split;
    settings.fast_a = (first.y2 - first.y1) / split;
    settings.fast_b = first.y1;
    // Slope and offset are those of a line drawn back to x = 0. With a peak of 1 at 0.25 and an
    // end at 0, fast_a2 is -1.333 and fast_b2 is 1.333, which gives 1 at the split and 0 at x = 1.
    settings.fast_a2 = (second.y2 - first.y2) / (1.0f - split);
    settings.fast_b2 = first.y2 - split * settings.fast_a2;
    return twoLines;
}

int classifyStep(const KELO_SHAPE_SEGMENT_Store& low, const KELO_SHAPE_SEGMENT_Store& jump,
                 const KELO_SHAPE_SEGMENT_Store& high, SG_Settings& settings) {
    constexpr float flat = 0.05f;
    if (jump.x1 != jump.x2 || std::abs(low.y1 - low.y2) >= flat || std::abs(high.y1 - high.y2) >= flat) return general;
    // Slopes below the limit are ignored: a low part from 0 to 0.04 is read as 0 throughout.
    settings.fast_a = low.y1;
    settings.fast_b = high.y2;
    settings.fast_split = jump.x1;
    return step;
}

int classify(const std::vector<KELO_SHAPE_Store>& shapes, SG_Settings& settings) {
    constexpr int plainKnobs = 3;  // the higher kinds of display show a curve, which the player redraws
    const bool facesPlayer = settings.SG_IS_MASTER || settings.SG_IS_CONNECTED_TO_MASTER;
    if (facesPlayer && settings.SG_GUI_SHOWS_AS > plainKnobs) return general;
    if (shapes.size() != 1 || shapes[0].start != 0.0f || shapes[0].speed != 1.0f) return general;
    const auto& segments = shapes[0].segments;
    switch (segments.size()) {
        case 1:
            return classifyLine(segments[0], settings);
        case 2:
            return classifyTwoLines(segments[0], segments[1], settings);
        case 3:
            return classifyStep(segments[0], segments[1], segments[2], settings);
        default:
            return general;
    }
}

}  // namespace

int SG::is_in_out_fast_process() noexcept {
    if (settings.ID_LV < 0) return settings.fast_case = rising;  // an effect parameter passes its input on
    if (settings.SG_MODE != SgMode::follow) return general;      // not remembered: the mode can change at any time
    if (settings.fast_case == unclassified) settings.fast_case = classify(SG_LFO_SHAPE, settings);
    return settings.fast_case;
}

CurveReader::CurveReader(SG& generator, fast_Bezier* curves, Input input) noexcept
    : shape(&generator.SG_LFO_SHAPE_MORPHED), bezier(curves), memo(generator.memo) {
    if (const int fastCase = generator.is_in_out_fast_process(); fastCase > general) {
        useFastCase(fastCase, generator.settings);
    } else {
        wraps = input == Input::position && (shape->start != 0.0f || shape->speed != 1.0f);
        if (!memo.isRead) useStraightSegments();
        isStraight = memo.isStraight, before = memo.before, after = memo.after;
    }
}

void CurveReader::follow(const float* positions, float* values, int count) noexcept {
    // Controls move slowly, so one stretch usually covers the whole slice.
    if (!wraps) {
        const CurveStretch& here = stretchAround(positions[0]);
        constexpr float endless = std::numeric_limits<float>::infinity();
        // A straight curve has just these two stretches, so they run on without end on their outer
        // sides, in the way stretchAround chooses them.
        const float from = isStraight ? (&here == &before ? -endless : before.to) : here.from;
        const float to = isStraight && &here == &after ? endless : here.to;
        int leaves = 0;
        // Written as negations so that a position that is not a number counts as leaving too;
        // without an early exit the loop has no branch inside.
        for (int i = 0; i < count; ++i) leaves |= !(positions[i] >= from) | !(positions[i] < to);
        if (leaves == 0) {
            // A local copy, which writing through values cannot change.
            const CurveStretch line = here;
            for (int i = 0; i < count; ++i) values[i] = line.at(positions[i]);
            return;
        }
    }
    for (int i = 0; i < count; ++i) values[i] = at(positions[i]);
}

bool CurveReader::neverFalls() const noexcept {
    if (wraps) return false;
    if (memo.neverFalls >= 0) return memo.neverFalls > 0;
    // Set before the loop, so that each early return leaves a "no" behind; below 0 means not
    // examined yet. Bent segments count as falling without a closer look.
    memo.neverFalls = 0;
    float reached = 0.0f;
    for (const KELO_SHAPE_SEGMENT_Store& s : shape->segments) {
        if (!isStraightLine(s, 0.0f) || s.y1 < reached || s.y2 < s.y1) return false;
        reached = s.y2;
    }
    memo.neverFalls = 1;
    return true;
}

void CurveReader::run(double start, double advance, float* values, int count) noexcept {
    for (int i = 0; i < count;) {
        const float x = curvePosition(turn(start + i * advance));
        // When the phase was rounded up to the next cycle, x is 0 and the exact phase has to
        // follow it there.
        const double phase = x > 0.0f ? turn(start + i * advance) : 0.0;
        const CurveStretch& here = stretchAround(x);
        // Single precision decides where a stretch ends, as for a single value, so that slices of any length agree.
        const auto isInside = [&](int sample) { return static_cast<float>(phase + sample * advance) < here.to; };
        int length = count - i;
        if (!isInside(length - 1)) {
            const double samplesLeft = (here.to - phase) / advance;  // not a number where the curve stands still
            // std::max returns its first argument when the second is not a number, so the length
            // is at least 1 and the outer loop moves on. With phase 0, advance 0.25 and an end at
            // 0.5, samplesLeft is 2 and length 3; the third sample lies at 0.5, which is outside,
            // and the next line drops it.
            length = 1 + static_cast<int>(std::min(std::max(0.0, samplesLeft), length - 1.0));
            if (length > 1 && !isInside(length - 1)) --length;
        }
        // From the exact phase: rounded to single precision, steep curves would tremble from one slice to the next.
        const auto first = static_cast<float>(here.y + here.slope * (phase - here.from));
        const auto step = static_cast<float>(here.slope * advance);
        for (int k = 0; k < length; ++k) values[i + k] = clamp01(first + step * static_cast<float>(k));
        i += length;
    }
}

void CurveReader::useFastCase(int fastCase, const SG_Settings& settings) noexcept {
    const auto lineOf = [](float slope, float offset, float from = 0.0f, float to = 1.0f) {
        return CurveStretch{ from, to, offset + slope * from, slope };
    };
    constexpr struct {
        float slope, offset;
    } fixedLines[] = { {}, { 1.0f, 0.0f }, { -1.0f, 1.0f }, { 0.5f, 0.0f }, {}, { 0.0f, 1.0f }, { 0.0f, 0.5f } };
    isStraight = true;
    if (fastCase < line) {
        after = lineOf(fixedLines[fastCase].slope, fixedLines[fastCase].offset);
    } else if (fastCase == line) {
        after = lineOf(settings.fast_a, settings.fast_b);
    } else {
        const bool isStep = fastCase == step;
        const float split = settings.fast_split;
        before =
            isStep ? lineOf(0.0f, settings.fast_a, 0.0f, split) : lineOf(settings.fast_a, settings.fast_b, 0.0f, split);
        // This line may start at 0 although it takes over at the split, as stretchAround goes by
        // before.to alone.
        after = isStep ? lineOf(0.0f, settings.fast_b) : lineOf(settings.fast_a2, settings.fast_b2);
    }
}

/// One or two nearly straight segments; everything else is looked up.
void CurveReader::useStraightSegments() noexcept {
    // Marked first, so that curves which are not straight are remembered as well and not examined
    // again for each reader.
    memo.isRead = true;
    constexpr float nearlyStraight = 0.01f;
    const auto& segments = shape->segments;
    if (segments.empty() || segments.size() > 2) return;
    for (const auto& segment : segments)
        if (!isStraightLine(segment, nearlyStraight)) return;

    const auto& first = segments.front();
    const auto& last = segments.back();
    const float split = segments.size() == 2 ? first.x2 : 0.0f;
    if (segments.size() == 2) {
        if (split < narrowest || 1.0f - split < narrowest) return;
        memo.before = { 0.0f, split, first.y1, (first.y2 - first.y1) / split };
    }
    memo.after = { split, 1.0f, last.y1, (last.y2 - last.y1) / (1.0f - split) };
    memo.isStraight = true;
}

}  // namespace tovex
