/*
 * Keeps a generator's list of shapes and the one curve that it has at its morph position.
 * Update_Morph() prepares a matched pair for each two neighbours and reserves memory; the audio
 * thread then mixes a pair whenever the position, the number of shapes or morph_dirty calls for
 * it. Larger changes come prepared in another object and are swapped in, so the old memory leaves
 * with that object. Whatever changes the shapes must keep the pairs in step and set morph_dirty,
 * or the old curve stays in use.
 */
#include "engine/shapes/sg.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_looks.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace tovex {
namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;

/// Slow at both ends and quick in the middle, more so than a plain half cosine.
float easedWeight(float t) noexcept {
    const auto ease = [](float x) { return 0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * x); };
    // At t = 0.25 the first easing gives 0.146 and the second 0.052, which mix to about 0.104. The
    // values 0, 0.5 and 1 stay as they are.
    const float once = ease(t);
    return 0.55f * once + 0.45f * ease(once);
}

/// The handles are mixed by their positions, not as fractions: a box that changes its height would throw them about.
Segment mixed(const Segment& a, const Segment& b, float weightOfB) noexcept {
    const float weightOfA = 1.0f - weightOfB;
    const auto mix = [=](float ofA, float ofB) { return weightOfA * ofA + weightOfB * ofB; };
    Segment s{ mix(a.x1, b.x1), mix(a.y1, b.y1), 0.0f, 0.0f, mix(a.x2, b.x2), mix(a.y2, b.y2) };
    // Say a rises from 0 to 1 with cy 0.8, and b from 0 to 0.2 with cy 0.5. Their handles lie at
    // 0.8 and 0.1; halfway that is 0.45 in a box of height 0.6, so 0.75 of it, where mixing the
    // fractions would give 0.65.
    const float controlX = mix(a.x1 + a.cx * (a.x2 - a.x1), b.x1 + b.cx * (b.x2 - b.x1));
    const float controlY = mix(a.y1 + a.cy * (a.y2 - a.y1), b.y1 + b.cy * (b.y2 - b.y1));
    s.cx = controlValue(controlX, s.x1, s.x2);
    s.cy = controlValue(controlY, s.y1, s.y2);
    return s;
}

/// The curve of `sg` at its morph position, written into `target`, whose memory is reused.
void writeMorphMix(const SG& sg, KELO_SHAPE_Store& target) noexcept {
    const std::vector<KELO_SHAPE_Store>& shapes = sg.SG_LFO_SHAPE;
    const int count = static_cast<int>(shapes.size());
    const float position = sg.grid.isOn() ? 1.0f : clamp01(sg.get_morph_position());
    const float distance = 1.0f / static_cast<float>(std::max(1, count - 1));  // between neighbours
    const int nearest = quantize_01(position, count);
    // The last place is set to exactly 1, since the multiplication may miss it by a rounding error
    // and the comparison below is exact.
    const float nearestPosition = nearest == count - 1 ? 1.0f : static_cast<float>(nearest) * distance;
    const bool isMixable = count > 1 && sg.SG_LFO_MORPH_START.size() + 1 == shapes.size();
    if (count > 0 &&
        (!isMixable || position == nearestPosition || sg.settings.SG_SHAPE_MORPH_MODE == MorphMode::nearest)) {
        target = shapes[nearest];
        return;
    }

    // Assigning an empty shape resets the other fields but would lose the segments' memory, so
    // that is carried across.
    auto memory = std::move(target.segments);
    target = {};
    target.segments = std::move(memory);
    if (count == 0) {
        target.segments.assign(1, Segment{});
        return;
    }
    // With three shapes the distance is 0.5. Position 0.6 is past shape 1, so pair 1 is mixed with
    // t = 0.2; position 0.4 lies before it, which gives pair 0 and t = 0.8.
    const int lower = position > nearestPosition ? nearest : nearest - 1;
    const float t = clamp01((position - static_cast<float>(lower) * distance) / distance);
    const float weight = sg.settings.SG_SHAPE_MORPH_MODE == MorphMode::eased ? easedWeight(t) : t;
    const KELO_SHAPE_Store &a = sg.SG_LFO_MORPH_START[lower], &b = sg.SG_LFO_MORPH_END[lower];
    target.start = (1.0f - weight) * a.start + weight * b.start;
    target.speed = (1.0f - weight) * a.speed + weight * b.speed;
    target.segments.resize(a.segments.size());
    for (std::size_t i = 0; i < a.segments.size(); ++i)
        target.segments[i] = mixed(a.segments[i], b.segments[i], weight);
}

}  // namespace

SG::SG() : SG_LFO_SHAPE{ KELO_SHAPE_Store::diagonal() }, looks(std::make_unique<SG_Looks>()) {
    bool ignored = false;
    Update_SG_LFO_SHAPE_MORPHED(&ignored, true);
}

SG::SG(const SG& source)
    : settings(source.settings),
      SG_LFO_SHAPE(source.SG_LFO_SHAPE),
      looks(std::make_unique<SG_Looks>(*source.looks)),
      grid(source.grid),
      strokes(source.strokes),
      history(source.history),
      to_delete(source.to_delete) {
    Update_Morph();
}

SG::~SG() = default;

void SG::Update_Morph() {
    SG_LFO_MORPH_START.clear();
    SG_LFO_MORPH_END.clear();
    std::size_t mostSegments = 1;
    for (std::size_t i = 0; i < SG_LFO_SHAPE.size(); ++i) {
        const KELO_SHAPE_Store& shape = SG_LFO_SHAPE[i];
        mostSegments = std::max(mostSegments, shape.segments.size());
        if (i == 0) continue;
        // Pair i - 1 joins shapes i - 1 and i. Both halves have as many segments as the larger
        // shape, so the longest shape in the list sets the room that a mix can need.
        MorphPair pair = mixable(SG_LFO_SHAPE[i - 1], shape);
        SG_LFO_MORPH_START.push_back(std::move(pair.start));
        SG_LFO_MORPH_END.push_back(std::move(pair.end));
    }
    // The curve at the morph position is rebuilt on the audio thread, so all the memory that it can need is reserved
    // here.
    SG_LFO_SHAPE_MORPHED.segments.reserve(mostSegments);
    settings.fast_case = -1;
    morph_dirty = true;
}

// Does beforehand what replaceShape() would otherwise have to allocate for. The index must name an
// existing shape; where a neighbour is missing, that pair stays as it was created.
ShapeStroke::ShapeStroke(const SG& generator, int index)
    : shape(generator.SG_LFO_SHAPE[static_cast<std::size_t>(index)]), shapeCount(generator.SG_LFO_SHAPE.size()) {
    const auto place = static_cast<std::size_t>(index);
    const auto& shapes = generator.SG_LFO_SHAPE;
    if (place > 0) withPrevious = mixable(shapes[place - 1], shape);
    if (place + 1 < shapeCount) withNext = mixable(shape, shapes[place + 1]);
    std::size_t mostSegments = 1;
    for (const KELO_SHAPE_Store& each : shapes) mostSegments = std::max(mostSegments, each.segments.size());
    room.reserve(mostSegments);
}

bool SG::replaceShape(int index, ShapeStroke& stroke) noexcept {
    const auto place = static_cast<std::size_t>(index);
    if (place >= SG_LFO_SHAPE.size() || SG_LFO_SHAPE.size() != stroke.shapeCount ||
        SG_LFO_MORPH_START.size() + 1 != SG_LFO_SHAPE.size())
        return false;
    // This swap cancels what the next one does to the grid data: the curve is exchanged, but the
    // grid data stays with its place in the list.
    std::swap(stroke.shape.grid, SG_LFO_SHAPE[place].grid);
    std::swap(stroke.shape, SG_LFO_SHAPE[place]);
    const auto trade = [this](std::size_t pair, MorphPair& prepared) {
        std::swap(prepared.start, SG_LFO_MORPH_START[pair]);
        std::swap(prepared.end, SG_LFO_MORPH_END[pair]);
    };
    if (place > 0) trade(place - 1, stroke.withPrevious);
    if (place + 1 < SG_LFO_SHAPE.size()) trade(place, stroke.withNext);
    if (auto& morphed = SG_LFO_SHAPE_MORPHED.segments; morphed.capacity() < stroke.room.capacity()) {
        stroke.room.assign(morphed.begin(), morphed.end());  // still read until the next slice
        std::swap(stroke.room, morphed);
    }
    settings.fast_case = -1;
    morph_dirty = true;
    shapeState = ++shapeChanges;
    return true;
}

void SG::swapShapes(SG& prepared) noexcept {
    std::swap(SG_LFO_SHAPE, prepared.SG_LFO_SHAPE);
    std::swap(grid, prepared.grid);
    std::swap(SG_LFO_MORPH_START, prepared.SG_LFO_MORPH_START);
    std::swap(SG_LFO_MORPH_END, prepared.SG_LFO_MORPH_END);
    std::swap(SG_LFO_SHAPE_MORPHED, prepared.SG_LFO_SHAPE_MORPHED);
    // The state number travels with its shapes, so swapping them back brings the old number back
    // too.
    std::swap(shapeState, prepared.shapeState);
    swapHistory(prepared);
    ++shapeChanges;
    for (SG* generator : { this, &prepared }) {
        generator->settings.fast_case = -1;
        generator->morph_dirty = true;
    }
}

void SG::swapHistory(SG& prepared) noexcept {
    std::swap(strokes, prepared.strokes);
    std::swap(history, prepared.history);
}

void SG::setShapeSpeed(int index, float speed) noexcept {
    const auto i = static_cast<std::size_t>(index);
    if (i >= SG_LFO_SHAPE.size()) return;
    SG_LFO_SHAPE[i].speed = speed;
    // Shape i is the start of pair i and the end of pair i - 1. The matching of points does not
    // depend on speed, so correcting these copies is enough and the pairs need no rebuilding.
    if (i < SG_LFO_MORPH_START.size()) SG_LFO_MORPH_START[i].speed = speed;
    if (i > 0 && i <= SG_LFO_MORPH_END.size()) SG_LFO_MORPH_END[i - 1].speed = speed;
    settings.fast_case = -1;
    morph_dirty = true;
    shapeState = ++shapeChanges;
}

KELO_SHAPE_Store* SG::Update_SG_LFO_SHAPE_MORPHED(bool* changed, bool force) noexcept {
    const float position = get_morph_position();
    const int count = static_cast<int>(SG_LFO_SHAPE.size());
    if (morph_dirty || memo.position != position || memo.shapeCount != count) {
        // Writing the mix replaces the whole shape, its counter included, so the count is saved
        // and put back one higher.
        const int rebuilds = SG_LFO_SHAPE_MORPHED.changed;
        writeMorphMix(*this, SG_LFO_SHAPE_MORPHED);
        SG_LFO_SHAPE_MORPHED.changed = rebuilds + 1;
        if (count > 0 && settings.SG_IS_CONNECTED_TO_MASTER && settings.SG_GUI_SHOWS_AS == showsAsCurve)
            *changed = true;
        memo = {};
        memo.shapeCount = static_cast<std::int8_t>(count);
        memo.position = position;
        morph_dirty = false;
    }
    if (force) *changed = true;
    return &SG_LFO_SHAPE_MORPHED;
}

std::unique_ptr<KELO_SHAPE_Store> SG::get_Current_Morph_Mix() const {
    // Leaves the memo and morph_dirty alone, so asking for a copy does not disturb the curve that
    // the audio thread keeps.
    auto shape = std::make_unique<KELO_SHAPE_Store>();
    writeMorphMix(*this, *shape);
    return shape;
}

std::unique_ptr<KELO_SHAPE_Store> SG::get_Current_Follow_Curve() const {
    return std::make_unique<KELO_SHAPE_Store>(SG_LFO_SHAPE.empty() ? KELO_SHAPE_Store::diagonal()
                                                                   : SG_LFO_SHAPE.front());
}

int SG::currentShape() const noexcept {
    const int count = static_cast<int>(SG_LFO_SHAPE.size());
    // While the grid editor is at work the last shape counts, wherever the morph stands. An empty
    // list also gives 0, which is no valid index then, so gridShape() tests for that first.
    if (grid.isOn()) return std::max(0, count - 1);
    return count > 1 ? quantize_01(get_morph_position(), count) : 0;
}

const KELO_SHAPE_Store* SG::gridShape() const noexcept {
    if (SG_LFO_SHAPE.empty()) return nullptr;
    const KELO_SHAPE_Store& shape = SG_LFO_SHAPE[static_cast<std::size_t>(currentShape())];
    return shape.grid.isWorkedOn ? &shape : nullptr;
}

void SG::set_morph_position(float position) noexcept {
    for (SlotValues* values :
         { &settings.SGC_GUI_CURRENT_IN, &settings.SGC_GUI_CURRENT_OUT, &settings.SGC_GUI_FOLLOW_OUT })
        (*values)[InputSlot::morph] = clamp01(position);
}

}  // namespace tovex
