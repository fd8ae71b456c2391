/*
 * Works out where a knob or a range goes when it is dragged, wheeled or double-clicked. Positions
 * run from 0 to 1; where there are steps, quantize_01 turns a position into a step number and
 * positionOfStep turns it back. The functions hold no state of their own: a drag keeps its anchor
 * in KnobDrag, and the caller of wheelMove keeps the rest between turns.
 */
#include "gui/face/steps.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sync_rates.h"

#include <algorithm>
#include <cmath>

namespace tovex::face {

namespace {

/// In this order: the first one that a knob has counts.
constexpr int stepping[] = { Tag::note, Tag::phase, Tag::lfe, Tag::pitch24, Tag::morph, Tag::pitch1212, Tag::rate };

constexpr int notes = 128;
/// From each rate to its double; dotted rates stay dotted, and triplets stay triplets.
constexpr std::pair<int, int> doubledRates[] = { { 0, 3 },   { 1, 5 },   { 3, 7 },   { 5, 8 },   { 6, 9 },
                                                 { 7, 10 },  { 8, 11 },  { 10, 12 }, { 11, 14 }, { 12, 16 },
                                                 { 13, 18 }, { 14, 20 }, { 15, 22 }, { 16, 24 } };

// Rate 0 goes up to 3, and 3 goes up to 7. Rate 2 is in no pair and gives nothing.
std::optional<float> otherRate(float value, bool isUp) noexcept {
    const int now = quantize_01(value, rateSteps);
    for (const auto& [slower, faster] : doubledRates)
        if (now == (isUp ? slower : faster)) return positionOfStep(isUp ? faster : slower, rateSteps);
    return std::nullopt;
}

/// The next of the positions 0, 1 / n, .. 1. From a value between two of them, that is the nearest one on the way.
float steppedAlong(float value, int n, bool isUp) noexcept {
    constexpr float beside = 0.01f;
    const int nearest = quantize_01(value, n + 1);
    const float place = positionOfStep(nearest, n + 1);
    // A position within 0.01 counts as reached. With n = 4, going up from 0.45 stops at 0.5, while
    // 0.5 itself goes on to 0.75.
    const bool isStillAhead = isUp ? place > value + beside : place < value - beside;
    return isStillAhead ? place : positionOfStep(std::clamp(nearest + (isUp ? 1 : -1), 0, n), n + 1);
}

}  // namespace

int stepsOf(const FFX_ElementLook& element, int hostSteps) noexcept {
    const float style = element.styleValues[Style::ring];
    const int steps = style > 0.0f && style < 1.0f ? static_cast<int>(100.0f * style) : 0;
    // A style that gives fewer than 3 steps yields to the host's count. The result 0 means a knob
    // without steps.
    return steps >= 3 ? steps : hostSteps >= 2 ? hostSteps : 0;
}

float snapped(float value, int steps) noexcept {
    return steps < 2 ? clamp01(value) : positionOfStep(quantize_01(value, steps), steps);
}

float KnobDrag::valueAt(int down) noexcept {
    float perPixel = isFine ? 0.0001f : 0.0058f;
    if (steps >= 3) perPixel *= 15.0f / static_cast<float>(steps);
    const float way = static_cast<float>(down) * perPixel;
    const float value = clamp01(anchor - way);
    // Past an end the anchor moves along, so that turning back acts at once. From 0.5, a normal
    // drag of 200 pixels without steps reaches 0 and sets the anchor to 1.16; back at 150 pixels
    // the value is already 0.29.
    if (value <= 0.0f) anchor = way;
    if (value >= 1.0f) anchor = 1.0f + way;
    return value;
}

float wheelMove(float value, int steps, const WheelTurn& turn, float& rest) noexcept {
    const float delta = turn.isReversed ? -turn.deltaY : turn.deltaY;
    if (steps < 2) return clamp01(value + delta * (turn.isFine ? 0.05f : 0.5f) * 2.3f * 0.333f);
    constexpr float smoothNotch = 0.1f;
    // A turn in the other direction drops what was collected. Smooth turns of 0.04 make one notch
    // at the third, and the rest then starts again at 0.
    rest = rest * delta < 0.0f ? delta : rest + delta;
    const int notches = turn.isSmooth ? static_cast<int>(rest / smoothNotch) : delta > 0.0f ? 1 : delta < 0.0f ? -1 : 0;
    if (notches != 0) rest = 0.0f;
    return positionOfStep(std::clamp(quantize_01(value, steps) + notches, 0, steps - 1), steps);
}

std::optional<float> doubleClicked(const FFX_Element& knob, const StepContext& context) noexcept {
    const float value = knob.value;
    const int* const tag =
        std::find_if(std::begin(stepping), std::end(stepping), [&](int t) { return hasTag(knob, t); });
    if (tag == std::end(stepping))
        return hasTag(knob, Tag::jumpsAnywhere) ? clamp01(context.chance) : knob.defaultValue;
    if (*tag == Tag::phase) return value != 0.0f ? knob.defaultValue : 0.5f;
    if (context.zone == Zone::middle) return knob.defaultValue;

    const bool isUp = context.zone == Zone::right;
    if (*tag == Tag::rate) return otherRate(value, isUp);
    if (isUp ? value >= 1.0f : value <= 0.0f) return std::nullopt;
    switch (*tag) {
        case Tag::note:
            return positionOfStep(std::clamp(quantize_01(value, notes) + (isUp ? 12 : -12), 0, notes - 1), notes);
        case Tag::morph:
            if (context.shapes == 0) return 0.0f;
            return context.shapes > 1 ? std::optional(steppedAlong(value, context.shapes - 1, isUp)) : std::nullopt;
        default:
            // Quarters for lfe and eighths for pitch24; pitch1212 is the one tag left for 24.
            return steppedAlong(value, *tag == Tag::lfe ? 4 : *tag == Tag::pitch24 ? 8 : 24, isUp);
    }
}

// Asks doubleClicked itself, so that the two agree. The middle, phases and knobs without a
// stepping tag are ruled out first, since doubleClicked answers there with values that aren't
// steps to one side.
bool canStep(const FFX_Element& knob, const StepContext& context) noexcept {
    return context.zone != Zone::middle && !hasTag(knob, Tag::phase) &&
           std::any_of(std::begin(stepping), std::end(stepping), [&](int tag) { return hasTag(knob, tag); }) &&
           doubleClicked(knob, context).has_value();
}

Span barDragged(Span start, float across, float down) noexcept {
    constexpr float deadZone = 0.1f;  // a drag up or down is never perfectly straight
    // The dead zone is subtracted from longer ways too, so the range begins to move without a
    // jump: 0.15 counts as 0.05.
    if (std::abs(across) < deadZone)
        across = 0.0f;
    else
        across -= std::copysign(deadZone, across);
    float range = clamp01(start.range + 1.7f * across);
    const float offset = start.offset - (3.0f * range + 1.0f) * down;
    // Pushing past an end narrows the range by half the excess: an offset of 1.2 takes off 0.1.
    if (offset > 1.0f) range = clamp01(range - 0.5f * (offset - 1.0f));
    if (offset < 0.0f) range = clamp01(range + 0.5f * offset);
    return { range, clamp01(offset) };
}

// The lower end stays where it is; the upper one can meet it but not pass it.
Span upperEndDragged(Span start, float down) noexcept {
    const float bottom = start.bottom();
    return Span::between(bottom, std::clamp(start.top() - down, bottom, 1.0f));
}

Span lowerEndDragged(Span start, float down) noexcept {
    const float top = start.top();
    return Span::between(std::clamp(start.bottom() - down, 0.0f, top), top);
}

}  // namespace tovex::face
