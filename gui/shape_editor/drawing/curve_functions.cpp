/*
 * Runs one command on the whole curve or on the selected block, from smoothing and mirroring to
 * random sequences. apply opens an edit, hands the command to the pencil, to rollShape, to the
 * block or to the whole shape, then restores the selection and closes the edit. Most block
 * commands cut the block out, run the function for whole shapes on that part and paste it back.
 * All chance comes from dice and the generators that setSeed fills from it, so the order of the
 * draws is part of the result.
 */
#include "gui/shape_editor/drawing/curve_functions.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sync_rates.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace tovex {
namespace {

bool isRandom(ShapeFunction function) noexcept {
    // This relies on the random functions standing next to each other in the enumeration, from
    // randomOrder to randomize.
    return function >= ShapeFunction::randomOrder && function <= ShapeFunction::randomize;
}

void chopOnGrid(KELO_SHAPE& shape, int steps, fast_Bezier* curves) {
    KELO_SHAPE_Store stored(&shape);
    stored.chop_on_grid_keep_vertical(steps, curves);
    stored.update_to_SHAPE(&shape);
    shape.finishEdit();
}

/// Removes a point if that doesn't visibly change the curve.
void removeIfStraight(KELO_SHAPE& shape, float x, fast_Bezier* curves) {
    const auto found = std::find_if(shape.segments.begin(), shape.segments.end(),
                                    [x](const KELO_SHAPE_SEGMENT& s) { return std::abs(s.x1 - x) < samePlace; });
    const auto index = found - shape.segments.begin();
    // The first point has no segment on its left to be joined with, so it stays.
    if (index <= 0 || found == shape.segments.end()) return;
    // The removal is tried on a copy, which replaces the shape only if the test below passes.
    KELO_SHAPE without = shape;
    without.remove_point_X1(static_cast<int>(index));
    const KELO_SHAPE_SEGMENT& joined = without.segments[static_cast<std::size_t>(index) - 1];
    constexpr int places = 32;
    constexpr float visible = 0.0005f;
    // The old and new curves are compared at 31 places inside the joined segment. A single
    // difference above 0.0005 keeps the point.
    for (int i = 1; i < places; ++i) {
        const float at = joined.x1 + joined.width * static_cast<float>(i) / places;
        const float old = shape.get_value_at_X_Position(at, curves), now = without.get_value_at_X_Position(at, curves);
        if (std::abs(old - now) > visible) return;
    }
    shape = std::move(without);
}

/// The segments in another order, end to end. Where levels don't meet, the curve jumps.
void shuffleSegments(KELO_SHAPE& shape, juce::Random& random) {
    std::vector<KELO_SHAPE_SEGMENT> pieces;
    // Vertical pieces are left out, since they only bridged the old neighbours. New ones are made
    // below where the new neighbours need them.
    std::copy_if(shape.segments.begin(), shape.segments.end(), std::back_inserter(pieces),
                 [](const KELO_SHAPE_SEGMENT& s) { return s.width >= samePlace; });
    const int count = static_cast<int>(pieces.size());
    if (count < 2) return;
    constexpr int swapsOfEach = 20;
    for (int i = 0; i < swapsOfEach * count; ++i) {
        const int a = random.nextInt(count), b = random.nextInt(count);
        std::swap(pieces[static_cast<std::size_t>(a)], pieces[static_cast<std::size_t>(b)]);
    }
    std::vector<KELO_SHAPE_SEGMENT> ordered;
    float x = 0.0f;
    for (KELO_SHAPE_SEGMENT piece : pieces) {
        const float width = piece.width;
        piece.x1 = x;
        // Each piece starts where the last one ended: widths 0.25 and 0.75 give 0..0.25 and
        // 0.25..1. The limit keeps summed rounding errors from passing 1.
        piece.x2 = x = std::min(1.0f, x + width);
        piece.refresh();
        if (!ordered.empty() && ordered.back().y2 != piece.y1)
            ordered.emplace_back(
                KELO_SHAPE_SEGMENT_Store{ piece.x1, ordered.back().y2, 0.5f, 0.5f, piece.x1, piece.y1 });
        ordered.push_back(piece);
    }
    shape.segments = std::move(ordered);
    shape.finishEdit();
}

/// How many steps fill a cycle of the length in the Rate slot, when it runs in time with the song.
int stepsForTempo(const ShapeFunctions::Context& context, int otherwise) noexcept {
    constexpr int syncTypes = 10;
    constexpr int steps[rateSteps] = {
        64, 64, 48, 32, 24, 24, 24, 8, 8, 6, 8, 8, 4, 4, 3, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2
    };
    const int sync = quantize_01(context.sync, syncTypes);
    // The table applies to these two sync types alone. The others get the caller's number of
    // steps.
    return sync == SgSync::bar || sync == SgSync::midiShot ? steps[quantize_01(context.rate, rateSteps)] : otherwise;
}

float highestOf(const KELO_SHAPE& shape) noexcept {
    float highest = 0.0f;
    for (const KELO_SHAPE_SEGMENT& s : shape.segments) highest = std::max({ highest, s.y1, s.y2 });
    return highest;
}

}  // namespace

void rollShape(KELO_SHAPE& shape, float amount, fast_Bezier* curves) {
    // Written as a negation so that NaN is turned away too. Whole turns and 0 leave the shape as
    // it is.
    if (!(std::abs(amount) < 1.0f) || amount == 0.0f) return;
    // The cut is where the new cycle begins. Rolling by -0.25 cuts at 0.25, and rolling by 0.25
    // cuts at 0.75, which brings the last quarter to the front.
    const float cut = amount < 0.0f ? -amount : 1.0f - amount;
    const KELO_SHAPE head = cutOut(shape, { 0.0f, cut }, curves), tail = cutOut(shape, { cut, 1.0f }, curves);
    if (head.segments.empty() || tail.segments.empty()) return;
    shape = sideBySide(tail, head, 1.0f - cut);
    // The seam between the old end and the old start is now an inner point. If it stayed where the
    // curve runs straight, repeated rolling would collect needless points.
    removeIfStraight(shape, 1.0f - cut, curves);
}

ShapeFunctions::ShapeFunctions(CurveSheet& shared, Pencils& pencilsOfEditor) : sheet(shared), pencils(pencilsOfEditor) {
    setSeed(dice.nextInt64());
}

void ShapeFunctions::setSeed(juce::int64 seed) {
    dice.setSeed(seed);
    for (std::size_t i = 0; i < randomGenerators.size(); ++i) {
        // Each kind of sequence has its own counter, which drawRandomSteps raises and uses as the
        // seed of its next series.
        randomSeedCounters[i] = dice.nextInt(999999);
        randomGenerators[i].setSeed(randomSeedCounters[i]);
    }
}

void ShapeFunctions::apply(ShapeFunction function, const Context& context) {
    using enum ShapeFunction;
    const bool canRepeat = function == smooth || function == simplify;
    // Any other function sets the level to -1, so the next smooth or simplify runs at level 0 and
    // the one after it at 1. The two share this count.
    functionRepeatLevel = canRepeat ? functionRepeatLevel + 1 : -1;

    sheet.beginEdit();
    KELO_SHAPE& shape = sheet.editedShape;
    shape.finishEdit();
    CurveRange range{ 0.0f, 1.0f };
    // The order of these cases matters: the envelope pencil and the fine roll with Shift act on
    // the whole cycle, even when a block is selected.
    if (isRandom(function) && pencils.isEnvelope()) {
        drawWithPencil(function, context.shift);
    } else if (context.shift && (function == rollLeft || function == rollRight)) {
        // With Shift the curve rolls by one grid column, so by 0.125 when there are 8.
        const float step = 1.0f / static_cast<float>(sheet.gridX);
        rollShape(shape, function == rollLeft ? -step : step, &sheet.curves);
    } else if (sheet.blockMode()) {
        if (!sheet.block.isEmpty()) range = sheet.block;
        applyToBlock(function, range, context);
    } else {
        applyToAll(shape, function, context);
    }
    shape.finishEdit();
    if (sheet.blockMode())
        sheet.selectBlock();
    else
        shape.clearSelection();
    sheet.highlight(range);
    sheet.shapeChanged = true;
    sheet.endEdit();
}

void ShapeFunctions::applyToAll(KELO_SHAPE& shape, ShapeFunction function, const Context& context) {
    using enum ShapeFunction;
    switch (function) {
        case smooth:
            return shape.smooth(functionRepeatLevel, &sheet.curves);
        case doubled:
            return shape.function_DIV();
        case normalize:
            return shape.function_Normalize(0.0f, 1.0f);
        case mirror:
            return shape.function_Mirror();
        case flipHorizontal:
            return shape.function_FLIP_H();
        case flipVertical:
            return shape.function_FLIP_V();
        case rollLeft:
        case rollRight:
            return shape.do_Shift(function == rollRight);
        case chopOnGrid:
            return tovex::chopOnGrid(shape, sheet.gridX, &sheet.curves);
        case simplify:
            return shape.SIMPLIFY(0.0f, 1.0f, functionRepeatLevel, true);
        case randomOrder:
        case randomCurve:
        case randomSequence:
        case randomize:
            return Randomize(shape, function, context);
    }
}

void ShapeFunctions::applyToBlock(ShapeFunction function, const CurveRange& range, const Context& context) {
    using enum ShapeFunction;
    KELO_SHAPE& shape = sheet.editedShape;
    // In a block this works in place and always at level 0, so repeating it doesn't make it
    // stronger.
    if (function == simplify) return shape.SIMPLIFY(range.from, range.to, 0, false);

    // These work on the whole cycle, so that their grid fits it, and only the block is kept.
    if (isRandom(function) || function == chopOnGrid) {
        KELO_SHAPE whole = shape;
        applyToAll(whole, function, context);
        return shape.replaceRange(cutOut(std::move(whole), range, &sheet.curves), range.from, range.to, &sheet.curves);
    }
    KELO_SHAPE part = cutOut(shape, range, &sheet.curves);
    if (part.segments.empty()) return;
    if (function == smooth) {  // also keeps its ends where they are, so that it still meets the rest
        const float from = part.segments.front().y1, to = part.segments.back().y2;
        applyToAll(part, smooth, context);
        // If smoothing lowers the start from 0.5 to 0.4 and leaves the end alone, the correction
        // is 0.1 at x = 0, 0.075 at x = 0.25 and 0 at x = 1.
        const float atStart = from - part.segments.front().y1, atEnd = to - part.segments.back().y2;
        const auto lifted = [&](float y, float x) { return clamp01(y + atStart * (1.0f - x) + atEnd * x); };
        for (KELO_SHAPE_SEGMENT& s : part.segments) {
            s.y1 = lifted(s.y1, s.x1);
            s.y2 = lifted(s.y2, s.x2);
            s.refresh();
        }
    } else {
        applyToAll(part, function, context);
    }
    shape.replaceRange(part, range.from, range.to, &sheet.curves);
}

void ShapeFunctions::Randomize(KELO_SHAPE& shape, ShapeFunction mode, const Context& context) {
    using enum ShapeFunction;
    // These are references to the generators that drawRandomSteps reseeds by kind, so a draw made
    // after that call may continue the new series.
    auto& [first, second, third, fourth] = randomGenerators;
    if (mode == randomize) {
        for (juce::Random& generator : randomGenerators) generator.setSeed(dice.nextInt64());
        constexpr ShapeFunction others[] = { randomOrder, randomCurve, randomSequence };
        mode = others[first.nextInt(3)];
    }
    if (mode == randomOrder) return shuffleSegments(shape, first);

    int steps = stepsForTempo(context, sheet.gridX);
    // Two times in ten the sequence gets twice as many steps.
    if (first.nextInt(10) >= 8) steps *= 2;
    int variant = 2;
    if (mode == randomSequence) {
        const float choice = third.nextFloat();
        // Half of the sequences are of kind 3, and the other three kinds share the rest about
        // evenly.
        variant = choice <= 0.5f ? 3 : choice <= 0.67f ? 0 : choice <= 0.83f ? 1 : 2;
    }
    drawRandomSteps(shape, variant, steps);

    if (mode == randomCurve) {
        // Between 7 and 24 passes, at rising levels, turn the steps into a curve.
        const int passes = second.nextInt(18) + 7;
        for (int level = 0; level < passes; ++level) shape.smooth(level, &sheet.curves);
        const int count = static_cast<int>(shape.segments.size());
        // With 6 segments the way lies between -3 and 2. At 0 the curve stays, otherwise it shifts
        // two places further than the number says.
        const int way = second.nextInt(std::max(1, count)) - count / 2;
        if (way != 0)
            for (int i = 0; i < std::abs(way) + 2; ++i) shape.do_Shift(way > 0);
    }
    constexpr float tooLow = 0.15f;
    // Two in ten results are stretched to the full height, and so is each one whose highest point
    // lies below 0.15.
    if (first.nextInt(10) >= 8 || highestOf(shape) < tooLow) shape.function_Normalize(0.0f, 1.0f);
}

/// One of four kinds of sequences: 0 and 1 with steps that are silent half of the time, 2 and 3 with runs of smaller
/// steps. Each call continues with the next series of its kind.
void ShapeFunctions::drawRandomSteps(KELO_SHAPE& shape, int variant, int steps) {
    const auto kind = static_cast<std::size_t>(variant);
    const bool hasRuns = variant >= 2, hasLongRise = variant == 1 || variant == 2;
    juce::Random& random = randomGenerators[kind];
    random.setSeed(++randomSeedCounters[kind]);
    // Kinds with runs use half the columns, but at least two: 16 become 8, and 3 become 2.
    if (hasRuns) steps = steps < 4 ? 2 : steps / 2;

    // The stamps are drawn into a flat line at 0 that spans the cycle.
    shape.segments.assign(1, KELO_SHAPE_SEGMENT({ 0.0f, 0.0f, 0.5f, 0.5f, 1.0f, 0.0f }));
    // This is a copy, so the changes below leave the user's pencil as it is.
    SHAPE_DRAW_Data stamp = pencils.stamp;
    stamp.alignPeak = true;
    if (hasLongRise) {
        // This number is dropped, but the draw moves the series on. Without it the same seeds
        // would give other sequences.
        random.nextInt();
        const float rise = random.nextFloat();
        // The fourth power favours short attacks: 0.5 becomes 0.0625.
        stamp.attack = rise * rise * rise * rise;
        stamp.decay = 1.0f;
    }
    float carriedOn = -1.0f;  // where the last run ended
    for (int i = 0; i < steps; ++i) {
        SHAPE_DRAW_Data::Step step{ .column = i, .columns = steps };
        float level = random.nextFloat();
        if (sheet.snapOn) {
            const auto lines = static_cast<float>(sheet.gridY);
            // With 4 lines, 0.6 becomes floor(2.4 + 0.5) / 4 = 0.5.
            level = std::clamp(std::floor(level * lines + 0.5f), 0.0f, lines) / lines;
        }
        // The level falls to 0 in about 18 of 100 steps with runs, and in half of those without.
        if (random.nextFloat() > (hasRuns ? 0.82f : 0.5f)) level = 0.0f;
        if (variant != 0)
            for (float* handle : { &step.attackX, &step.attackY, &step.decayX, &step.decayY })
                *handle = random.nextFloat();
        // A column after a run starts at the level the run reached, and its own drawn level is
        // dropped.
        step.level = carriedOn >= 0.0f ? std::min(carriedOn, 1.0f) : level;
        carriedOn = -1.0f;
        if (hasRuns) {
            // Squaring makes short runs the most likely. A chance of 0.5 gives a length of 2.025
            // and so two repeats, and the most there can be is five.
            const float chance = random.nextFloat(), length = chance * chance * 4.1f + 1.0f;
            step.levelStep = (random.nextFloat() - 0.5f) / length;
            step.repeats = static_cast<int>(length);
            // A run of two from 0.5 with a step of 0.1 carries 0.7 into the next column.
            if (step.repeats > 1) carriedOn = clamp01(step.levelStep * static_cast<float>(step.repeats) + step.level);
        }
        stamp.Insert_Step(step, shape, &sheet.curves);
    }
    for (std::size_t i = 1; i < shape.segments.size();) {
        const KELO_SHAPE_SEGMENT &left = shape.segments[i - 1], &right = shape.segments[i];
        if (left.height != 0.0f || right.height != 0.0f || left.y1 != right.y1) {
            ++i;
            continue;
        }
        // Two flat neighbours on the same level become one. The index stays, since the next
        // segment has moved into this place and must be tested as well.
        shape.remove_point_X1(static_cast<int>(i));
    }
}

/// Draws the user's own envelope in every column, with new levels and, from button to button, more and more new sides.
void ShapeFunctions::drawWithPencil(ShapeFunction mode, bool mixesPencils) {
    using enum ShapeFunction;
    // stampStep works with the curves set in the pencils, so they are changed for each column and
    // put back after the loop.
    const float sideA = pencils.pencilCurveA, sideB = pencils.pencilCurveB;
    for (int column = 0; column < sheet.gridX; ++column) {
        const float level = dice.nextFloat();
        // randomOrder keeps the user's sides, randomCurve replaces them in a third of the columns,
        // randomSequence in half and randomize in all. Only the mode at hand draws a number for
        // this.
        const bool hasNewSides = mode == randomize || (mode == randomCurve && dice.nextInt(3) == 0) ||
                                 (mode == randomSequence && dice.nextBool());
        pencils.pencilCurveA = hasNewSides ? dice.nextFloat() : sideA;
        pencils.pencilCurveB = hasNewSides ? dice.nextFloat() : sideB;
        const bool isAttack = mixesPencils ? dice.nextBool() : sheet.editMode == PencilMode::attack;
        pencils.stampStep(column, level, isAttack);
    }
    pencils.pencilCurveA = sideA;
    pencils.pencilCurveB = sideB;
}

}  // namespace tovex
