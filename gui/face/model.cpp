/*
 * Keeps the face's copy of the element list and merges three sources into it: whole lists, reports
 * of single elements, and the player's hand. adopt cleans a list, then derives links and activity
 * from it. After that, reports come through update and the hand through setByHand, and both end in
 * apply, which writes the values and marks in `changes` what has to be drawn again. While a hand
 * has a control, reports that contradict it are set aside until update or letReportsBackIn
 * releases it. The states lie parallel to the list, so one index serves both.
 */
#include "gui/face/model.h"

#include "engine/chain/host_param.h"
#include "engine/chain/label_tags.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/text.h"

#include <algorithm>
#include <cmath>

namespace tovex::face {

namespace {

/// Switches that wake other controls, all by place in the element list.
struct Master {
    int element;
    std::vector<int> sleepers;
};
// These are positions in the list, so moving an element there means changing the numbers here too.
const Master masters[] = {
    { 24, { 11, 12, 17 } },  // PITCH: its line, CHORD, MELODY
    { 23, { 13, 25 } },      // RING: NOTE, MODE
};

// Counted from the last change or the last call of hold. A control set at 1000 ms ignores other
// values until 1200 ms, so that a late report doesn't make it jump back.
constexpr double handHoldsMs = 200.0;
// As many as the entries of `themes` in gui/face/colours.h; the two have to grow together.
constexpr int themeCount = 8;

int numberOf(const FFX_Element& element, int tag) noexcept {
    return element.props[static_cast<std::size_t>(tag)];
}

/// What can't be drawn is hidden; numbers that can't be drawn with become 0.
void makeSound(FFX_Element& element) noexcept {
    // Both comparisons are false for a NaN, so such a place hides the element as well.
    const auto isPlace = [](float value) { return value > -8.0f && value < 8.0f; };
    element.visible = element.visible && isPlace(element.x) && isPlace(element.y) && isPlace(element.w) &&
                      isPlace(element.h) && element.w > 0.0f && element.h > 0.0f;
    for (float* value : { &element.value, &element.outputValue, &element.auxValue, &element.defaultValue })
        *value = clamp01(*value);
    // finiteOr has to come first, because std::clamp lets a NaN through.
    for (float* value :
         { &element.labelX, &element.labelY, &element.labelSize, &element.valueX, &element.valueY, &element.valueSize })
        *value = std::clamp(finiteOr(*value, 0.5f), -8.0f, 8.0f);
    for (float& style : element.styleValues) style = finiteOr(style, 0.0f);
    for (auto& colour : element.colours)
        for (float& part : colour) part = std::clamp(finiteOr(part, 0.0f), 0.0f, 255.0f);
    // Ends both texts inside their arrays, whatever they held, because they are read as C strings
    // later.
    element.label[sizeof element.label - 1] = element.valueText[sizeof element.valueText - 1] = 0;
}

KELO_SHAPE_Short drawingOf(const KELO_SHAPE_Store& shape) {
    KELO_SHAPE_Short drawing;
    shape.copy_to_short_remove_zero_points(&drawing);
    drawing.speed = std::clamp(finiteOr(drawing.speed, 1.0f), 0.0f, 1000.0f);
    return drawing;
}

}  // namespace

const FFX_Element* Model::find(int index) const noexcept {
    // A negative index becomes a huge unsigned number and fails the same test, so -1 for "none"
    // can be passed straight in. The list may also have gaps, so an index within its size can
    // still give null.
    return static_cast<std::size_t>(index) < list->size() ? (*list)[static_cast<std::size_t>(index)].get() : nullptr;
}

FFX_Element* Model::find(int index) noexcept {
    return const_cast<FFX_Element*>(std::as_const(*this).find(index));
}

const FFX_Element* Model::visible(int index) const noexcept {
    const FFX_Element* const element = find(index);
    return element != nullptr && element->visible ? element : nullptr;
}

const Model::State* Model::state(int index) const noexcept {
    // Null for a gap too, although a gap has an entry in the states.
    return find(index) != nullptr ? &states[static_cast<std::size_t>(index)] : nullptr;
}

bool Model::isActive(int index) const noexcept {
    return state(index) != nullptr && state(index)->isActive;
}
const KELO_SHAPE_Short* Model::curveOf(int index) const noexcept {
    // Points into the states, so it doesn't outlive the next adopt.
    return state(index) != nullptr && state(index)->curve ? &*state(index)->curve : nullptr;
}
int Model::rangeSourceOf(int curve) const noexcept {
    return state(curve) != nullptr ? state(curve)->rangeSource : -1;
}
int Model::offsetSourceOf(int curve) const noexcept {
    return state(curve) != nullptr ? state(curve)->offsetSource : -1;
}
int Model::morphPartnerOf(int index) const noexcept {
    return state(index) != nullptr ? state(index)->morphPartner : -1;
}

Span Model::spanOf(int curve) const noexcept {
    const FFX_Element *const range = find(rangeSourceOf(curve)), *const offset = find(offsetSourceOf(curve));
    // Without a source the defaults stay: fully open, or in the middle. The range goes through the
    // reach of its knob, while the offset is taken as it is.
    Span span;
    if (range != nullptr) span.range = reachOf(curve).rangeAt(range->outputValue);
    if (offset != nullptr) span.offset = offset->outputValue;
    return span;
}

Reach Model::reachOf(int curve) const noexcept {
    const FFX_Element* const range = find(rangeSourceOf(curve));
    // Without a bend above 0 the default Reach applies, by which the range equals the knob's
    // position.
    if (range == nullptr || range->styleValues[Style::reach] <= 0.0f) return {};
    return { range->styleValues[Style::reach], range->styleValues[Style::reach + 1] };
}

bool Model::hasRangeBar(int curve) const noexcept {
    const FFX_Element* const element = find(curve);
    return element != nullptr && isCurve(*element) && numberOf(*element, Tag::windowGroup) == 0 && isActive(curve);
}

int Model::findById(int level, int sg) const noexcept {
    for (int i = 0; i < size(); ++i)
        if (const FFX_Element* e = find(i);
            e != nullptr && e->type >= ElementType::followCurve && e->level == level && e->index == sg)
            return i;
    return -1;
}

int Model::findByHostParam(int hostParam) const noexcept {
    // The test for a negative number keeps a search for -1 from finding an element that holds -1
    // itself.
    for (int i = 0; i < size(); ++i)
        if (const FFX_Element* e = find(i); e != nullptr && e->hostParamIndex == hostParam && hostParam >= 0) return i;
    return -1;
}

std::vector<int> Model::sleepingMastersOf(int index) const {
    std::vector<int> found;
    for (const Master& master : masters)
        if (const FFX_Element* element = find(master.element);
            element != nullptr && element->outputValue <= 0.5f &&
            std::find(master.sleepers.begin(), master.sleepers.end(), index) != master.sleepers.end())
            found.push_back(master.element);
    return found;
}

// --- The list

bool Model::adopt(std::unique_ptr<ElementList> newList) {
    // Refused before anything is touched, so the old list stays in use.
    if (newList == nullptr || newList->size() >= ElementSet().size()) return false;
    list = std::move(newList);
    // Also forgets every hold, set-aside report and waiting text of the old list, which is why the
    // count of hands restarts at 0.
    states.assign(list->size(), {});
    handCount = 0;
    for (std::size_t i = 0; i < list->size(); ++i) {
        if ((*list)[i] == nullptr) continue;
        FFX_Element& element = *(*list)[i];
        makeSound(element);
        states[i].ringFollowsCurve = containsAnyCase(element.label, ":HASFOL:");
        // The drawing has to be taken before the shape is freed below.
        if (element.shape != nullptr) states[i].curve = drawingOf(*element.shape);
        element.shape.reset();  // the face needs only the drawing
        if (isButtons(element) && hasTag(element, Tag::theme)) themeNumber = quantize_01(element.auxValue, themeCount);
    }
    // The order matters: updateActivity reads the visibility rows that linkElements collects.
    linkElements();
    updateActivity();
    changes.ground = true;
    return true;
}

// Compares each element with every other and stores the matches as indices. It reads only types,
// tags, labels and link numbers, so it has to run again only for a new list. Where several sources
// match one curve, the last in the list wins.
void Model::linkElements() {
    visibility.clear();
    for (int i = 0; i < size(); ++i) {
        const FFX_Element* const element = find(i);
        if (element == nullptr) continue;
        State& own = states[static_cast<std::size_t>(i)];
        // Curves carry the one word and other elements the other. Since each pair is visited from
        // both sides, both partners get their link.
        const auto morphGroup = numberBehind(element->label, isCurve(*element) ? "MORPHMENUDST" : "MORPHMENUSRC");
        for (int k = 0; k < size(); ++k) {
            const FFX_Element* const other = find(k);
            if (other == nullptr) continue;
            const auto isInGroup = [&](int tag) {
                // A negative window group means that the curve belongs to none; without this test
                // it would match controls with the same negative number.
                return isCurve(*element) && numberOf(*element, Tag::windowGroup) >= 0 &&
                       numberOf(*other, tag) == numberOf(*element, Tag::windowGroup);
            };
            State& others = states[static_cast<std::size_t>(k)];
            const bool givesRange = isInGroup(Tag::rangeGroup), givesOffset = isInGroup(Tag::offsetGroup);
            if (givesRange) own.rangeSource = k;
            if (givesOffset) own.offsetSource = k;
            if (givesRange || givesOffset) others.movedWindow = i;
            if (morphGroup && isCurve(*element) != isCurve(*other) &&
                numberBehind(other->label, isCurve(*other) ? "MORPHMENUDST" : "MORPHMENUSRC") == morphGroup)
                own.morphPartner = k;
        }
        if (!isButtons(*element)) continue;
        const std::string_view label = element->label;
        // Tests three characters at every position, so one label can hold several entries.
        // ":S(12)" on selector 5 adds a row for each element whose linkId is 12.
        for (std::size_t at = 0; at + 3 <= label.size(); ++at) {  // such as ":S(12)"
            const bool isShown = containsAnyCase(label.substr(at, 3), ":S(");
            if (!isShown && !containsAnyCase(label.substr(at, 3), ":H(")) continue;
            for (int k = 0; k < size(); ++k)
                if (const FFX_Element* other = find(k);
                    other != nullptr && other->linkId == leadingNumber(label.substr(at + 3)))
                    visibility.push_back({ i, k, isShown });
        }
    }
}

/// Masters take precedence over what selectors show, and that over what they hide.
void Model::updateActivity() {
    // An element that some selector shows is active only while at least one such selector is on,
    // and its hiding rows then don't count. With a showing selector at 0.8 and a hiding one at 0.9
    // it is active; with the first at 0.2 it is not. One without rows is active unless a master
    // sleeps.
    for (int i = 0; i < size(); ++i) {
        State& own = states[static_cast<std::size_t>(i)];
        bool isHidden = false, isListed = false, isShown = false;
        for (const Visibility& row : visibility) {
            if (row.element != i) continue;
            // Never null, since linkElements makes rows only for elements that exist.
            const bool isOn = find(row.selector)->value > 0.5f;
            (row.isShown ? isShown : isHidden) |= isOn;
            isListed |= row.isShown;
        }
        const bool isActive = sleepingMastersOf(i).empty() && (isListed ? isShown : !isHidden);
        if (std::exchange(own.isActive, isActive) != isActive) changes.standing.set(static_cast<std::size_t>(i));
    }
}

void Model::setShown(int index, bool isShown) {
    if (FFX_Element* const element = find(index); element != nullptr && element->visible != isShown) {
        element->visible = isShown;
        // Checks the place again, so that an element that can't be drawn stays hidden even when
        // asked for.
        makeSound(*element);
        changes.ground = true;
    }
}

void Model::updateText(int index, std::string_view text) {
    if (state(index) == nullptr) return;
    State& own = states[static_cast<std::size_t>(index)];
    // Only the newest text is kept while the hand has the control; releaseHand shows it.
    if (own.isSetByHand)
        own.newestText = text;
    else
        setText(index, text);
}

void Model::setText(int index, std::string_view text) {
    FFX_Element* const element = find(index);
    if (element == nullptr || text == element->valueText) return;
    // The copy into a string adds the terminating 0 that a string_view may lack.
    kqv::toolbox::txt::utf8::strncpy_0(element->valueText, std::string(text).c_str(), sizeof element->valueText);
    changes.standing.set(static_cast<std::size_t>(index));
}

void Model::fadeValue(int index, float level, float fall) {
    FFX_Element* const element = find(index);
    if (element == nullptr) return;
    // Rises to the level at once but sinks by at most `fall` per call: from 0.8 with level 0 and
    // fall 0.1 to 0.7. Once it rests, nothing more is marked.
    const float faded = std::max(level, element->valueReveal - fall);
    if (std::exchange(element->valueReveal, faded) != faded) changes.standing.set(static_cast<std::size_t>(index));
}

// --- Values

void Model::replaceCurve(int index, const KELO_SHAPE_Store& shape) {
    if (state(index) == nullptr) return;
    states[static_cast<std::size_t>(index)].curve = drawingOf(shape);
    changes.standing.set(static_cast<std::size_t>(index));
}

// A new shape is taken over even while the hand has the control; only the values wait.
void Model::update(report::ElementMoved moved, std::unique_ptr<KELO_SHAPE_Store> shape, double nowMs) {
    if (find(moved.element) == nullptr) return;
    if (shape != nullptr) replaceCurve(moved.element, *shape);
    // Done before the report can be set aside, because letReportsBackIn applies it later without
    // another check.
    for (float* value : { &moved.value, &moved.output, &moved.shown }) *value = clamp01(*value);

    State& own = states[static_cast<std::size_t>(moved.element)];
    // Say the hand set 0.7 at 1000 ms. A report of 0.4 at 1100 ms is set aside, and the element's
    // own values replace it, while its grid, trail and shape count still get through. A report of
    // 0.7 at 1150 ms agrees with the hand and ends the wait early, unless the control is still
    // held.
    if (own.isSetByHand && (own.isHeld || nowMs < own.handUntilMs) && !isSamePosition(moved.value, own.handValue)) {
        own.newest = moved;
        const FFX_Element& element = *find(moved.element);
        moved.value = element.value;
        moved.output = element.outputValue;
        if (!own.ringFollowsCurve) moved.shown = element.auxValue;
    } else if (own.isSetByHand && !own.isHeld) {
        releaseHand(moved.element);
    } else {
        // Either no hand is involved or a held control's report agrees with it; an older report
        // set aside is out of date then.
        own.newest.reset();
    }
    apply(moved);
}

// Expects an element that exists and values already within range. The comparisons have to come
// before the assignments, or no change would be noticed.
void Model::apply(const report::ElementMoved& moved) {
    const auto index = static_cast<std::size_t>(moved.element);
    FFX_Element& element = *find(moved.element);
    const bool movesValue = element.value != moved.value || element.auxValue != moved.shown;
    const bool movesOutput = element.outputValue != moved.output;
    element.value = moved.value;
    element.outputValue = moved.output;
    element.auxValue = moved.shown;
    element.shapeCount = moved.shapeCount;
    if (moved.hasTrail) element.trail = moved.trail;

    if (element.gridDivisionsX != moved.gridX || element.gridDivisionsY != moved.gridY) {
        element.gridDivisionsX = moved.gridX;
        element.gridDivisionsY = moved.gridY;
        changes.standing.set(index);
    }
    if (isCurve(element)) {
        // Curves are marked apart from standing controls, and nothing below concerns them.
        changes.playing.set(index);
        return;
    }
    if (movesValue) changes.standing.set(index);
    if (!movesOutput && !movesValue) return;
    // spanOf reads the output, so the curve has to be redrawn even if only the output moved.
    if (const int curve = states[index].movedWindow; curve >= 0) changes.standing.set(static_cast<std::size_t>(curve));
    if (!isButtons(element)) return;
    // Selectors and masters may have switched others on or off.
    updateActivity();
    if (hasTag(element, Tag::theme)) {
        const int theme = quantize_01(element.outputValue, themeCount);
        // The |= keeps a mark that is already set.
        changes.ground |= std::exchange(themeNumber, theme) != theme;
    }
}

void Model::setByHand(int index, float value, double nowMs) {
    const FFX_Element* const element = find(index);
    if (element == nullptr) return;
    State& own = states[static_cast<std::size_t>(index)];
    // Counted only on the first change; releaseHand takes the 1 off again.
    if (!std::exchange(own.isSetByHand, true)) ++handCount;
    own.handValue = value;
    own.handUntilMs = nowMs + handHoldsMs;
    // What was reported before this change is older than the hand.
    own.newest.reset();
    // apply overwrites the grid and the shape count too, so the present ones are passed along. A
    // ring that follows its curve stays where the reports put it.
    apply({ .element = index,
            .gridX = element->gridDivisionsX,
            .gridY = element->gridDivisionsY,
            .shapeCount = element->shapeCount,
            .value = value,
            .output = value,
            .shown = own.ringFollowsCurve ? element->auxValue : value });
}

// Restarts the wait on release as well as on press. It doesn't mark the control as set by hand, so
// one that is held but not yet moved still follows the reports.
void Model::hold(int index, bool isHeld, double nowMs) {
    if (find(index) == nullptr) return;
    State& own = states[static_cast<std::size_t>(index)];
    own.isHeld = isHeld;
    own.handUntilMs = nowMs + handHoldsMs;
}

// Call it only for an element that is set by hand, or the count goes wrong.
void Model::releaseHand(int index) {
    State& held = states[static_cast<std::size_t>(index)];
    held.isSetByHand = false;
    held.newest.reset();
    --handCount;
    if (const auto text = std::exchange(held.newestText, std::nullopt)) setText(index, *text);
}

// Covers controls for which no further report arrives: once the wait is over, the last one set
// aside takes effect.
void Model::letReportsBackIn(double nowMs) {
    for (int i = 0; i < size(); ++i) {
        const State& held = states[static_cast<std::size_t>(i)];
        if (!held.isSetByHand || held.isHeld || nowMs < held.handUntilMs) continue;
        // A copy, because releaseHand clears the original.
        const auto newest = held.newest;
        releaseHand(i);
        if (newest) apply(*newest);
    }
}

}  // namespace tovex::face
