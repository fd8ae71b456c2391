/*
 * Runs the grid editor's work on the shapes of one generator. begin starts it and finish ends it;
 * the steps between go through walk, which builds a short-lived GridWalk over the shapes and lets
 * one lambda change them. What lasts from step to step is held in edit.grid, beside the shapes,
 * while `working` only names the generator. The two can part, so walk looks at edit.grid first and
 * forgets the generator if the work is gone. Reports are posted after the change, in a visit of
 * their own.
 */
#include "plugin/grid_session.h"

#include "engine/chain/label_tags.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/morph_optimizer.h"
#include "engine/shapes/sg_looks.h"
#include "engine/shapes/sync_rates.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

namespace tovex {
namespace {

/// The rates that match a curve of which only a half or a quarter is played: one bar, 1/2, 1/4.
struct LinkedRate {
    int step, halvings;
};
// The order counts: adaptRate moves to the next entry and from the last back to the first.
constexpr LinkedRate linkedRates[] = { { 7, 0 }, { 10, 1 }, { 12, 2 } };

// Gives 0 when no control is found, which is also a real position, so callers test the place for
// -1 as well.
float positionOf(const KELOAudioProcessor& processor, int control) {
    const KELO_HOST_PARAM* const found = processor.fx_chain.host.at(control);
    return found != nullptr ? found->position() : 0.0f;
}

// Passes the gate for a single post. Never call it while this thread is already inside.
template <typename Report>
void postTo(KELOAudioProcessor& processor, const Report& report) {
    const EngineGate::Visit visit(processor.gate);
    processor.post(report);
}

}  // namespace

// The result points into this session and works on the edit, so it must not outlive either.
GridWalk GridSession::walkOn(ShapeEdit& edit) {
    return { edit.shapes, edit.grid, &curves, [this](int count) { return random.nextInt(count); } };
}

bool GridSession::walk(const std::function<bool(GridWalk&, ShapeEdit&)>& step) {
    if (!working) return false;
    bool hasEnded = false;
    const bool hasChanged = changeShapesDirectly(processor, *working, [&](ShapeEdit& edit) {
        hasEnded = !edit.grid.isOn();
        if (hasEnded) return false;
        GridWalk grid = walkOn(edit);
        // Until a style has been chosen, projects store the player's own shapes.
        edit.isStored = grid.request().level != grid::style;
        if (!step(grid, edit)) return false;
        // Asked again because the step may have chosen the first style, from which on the new
        // shapes are stored. A step back to the styles still stores them, a preview doesn't. When
        // finish has turned the grid off, its own choice stands.
        if (edit.grid.isOn()) edit.isStored = !edit.isPreview && (edit.isStored || grid.request().level != grid::style);
        return true;
    });
    if (hasEnded) working.reset();
    return hasChanged;
}

void GridSession::begin(const SG_ID& generator, bool adds) {
    // There is room for one generator only, so work on another is ended first, and kept if
    // possible.
    if (working && !isOn(generator)) finish();
    const int rate = rateControlOf(generator);
    int halvings = 0;
    for (const LinkedRate& linked : linkedRates)
        if (rate >= 0 && quantize_01(positionOf(processor, rate), rateSteps) == linked.step) halvings = linked.halvings;

    bool isFull = false;
    const bool hasBegun = changeShapesDirectly(processor, generator, [&](ShapeEdit& edit) {
        // Already at work on this generator: nothing is started over or reported.
        if (edit.grid.isOn()) return false;
        // Read before grid.begin can change the shapes. With no shapes it stays empty.
        remembered = {};
        if (!edit.shapes.empty()) remembered = GridWalk::requestOf(edit.shapes[static_cast<std::size_t>(edit.current)]);
        const SG_Settings& settings = edit.settings;
        // Four beats to a bar: 2 seconds give 120. The lower limit prevents a division by zero.
        const int tempo = static_cast<int>(240.0 / std::max(0.01, settings.SG_SYNC_BAR_IN_SECOND));
        // One more than the step that linkedRates would hold for the same rate.
        const int rateStep = quantize_01(settings.SGC_GUI_FOLLOW_OUT[InputSlot::rate], rateSteps) + 1;
        GridWalk grid = walkOn(edit);
        isFull = !grid.begin(edit.present(), adds, tempo, rateStep);
        // Nothing has begun, so `working` stays unset. The report has to wait until the change is
        // over.
        if (isFull) return false;
        grid.setHalvings(halvings);
        edit.copy.strokes = std::make_shared<StrokeHistory>();
        edit.flashes = { 0 };
        edit.isStored = false;
        return true;
    });
    if (isFull) postTo(processor, report::FlashListFull{});
    if (!hasBegun) return;
    working = generator;
    added_tile = -1;
    postTo(processor, report::FlashGrid{});
    postTo(processor, report::GridRecall{ .codes = remembered.codes, .level = remembered.level });
    if (halvings > 0) postTo(processor, report::GridRateChosen{ .choice = halvings });
}

void GridSession::finish(bool cancels, bool optimizes) {
    const bool isChosen = processor.get_ZARN_Preference(Preference::autoOptimize);
    bool isKept = false;
    int firstMade = 0, count = 0;
    const bool hasEnded = walk([&](GridWalk& grid, ShapeEdit& edit) {
        GridWalk::End end = cancels ? grid.ended(true) : grid.ended();
        isKept = end.isKept;
        // Taken out only after grid.ended has used it. This turns the grid off, yet keeps the
        // player's own shapes at hand for what follows.
        const GridWork work = std::exchange(edit.grid, {});
        if (isKept) {
            const bool isOptimizable = isChosen && end.isAllMade;
            if (isOptimizable && optimizes) optimizeMorphs(end.shapes, true, &curves);
            edit.isStored = isOptimizable && !optimizes;  // a project saved during the work holds them optimized
            edit.shapes = std::move(end.shapes);
            edit.follow(work.own, { work.rate });
            count = static_cast<int>(edit.shapes.size());
            // With 3 own shapes and 2 added ones, count is 5 and tiles 3 and 4 are marked. If
            // nothing was to be added, marking starts at 0.
            firstMade = work.adds ? static_cast<int>(work.own->shapes.size()) : 0;
            edit.selected = count - 1;
        } else if (end.undo.empty()) {
            // Nothing could be redone, so the own shapes return, and the rate goes back to where
            // adaptRate found it.
            edit.bringBack(*work.own);
            edit.controls = { work.rate.reversed() };
        } else {  // as if it had been kept and undone: REDO restores it
            edit.follow(work.own, { work.rate });
            edit.undo({ std::move(end.undo), edit.settings.SG_SHAPE_MORPH_MODE, 1.0f, edit.copy.strokes, edit.after });
        }
        return true;
    });
    working.reset();
    if (!hasEnded || !isKept) return;
    // One visit for all reports. postTo would open a second one on the same thread, which the gate
    // forbids.
    const EngineGate::Visit visit(processor.gate);
    processor.post(report::FlashGrid{});
    for (int tile = firstMade; tile < count; ++tile) processor.post(report::TileMarked{ .tile = tile });
}

void GridSession::choose(int, int code) {
    walk([&](GridWalk& grid, ShapeEdit& edit) {
        const std::size_t before = edit.shapes.size();
        if (!grid.choose(code)) return false;
        // The old size is the place of the new tile: from 3 shapes to 4, it is tile 3. A choice
        // that only alters the last shape adds none.
        if (edit.shapes.size() > before) added_tile = static_cast<int>(before);
        edit.flashes = { static_cast<int>(edit.shapes.size()) - 1 };
        return true;
    });
}

void GridSession::add(int level, int code) {
    bool hasRoom = true;
    const bool hasChanged = walk([&](GridWalk& grid, ShapeEdit& edit) {
        hasRoom = grid.add(level, code);
        if (hasRoom) added_tile = static_cast<int>(edit.shapes.size()) - 1;
        // True even without room, so that a full list can be told from work that has ended. finish
        // comes after this walk, because it starts another.
        return true;
    });
    if (hasChanged && !hasRoom) finish();
}

void GridSession::preview(int level, int code, bool isCell) {
    // The assignment also clears isPreview when there is nothing to show, and walk reads it to
    // decide what projects store.
    walk([&](GridWalk& grid, ShapeEdit& edit) { return edit.isPreview = grid.preview(level, code, isCell); });
}

void GridSession::back() {
    walk([](GridWalk& grid, ShapeEdit&) { return grid.back(); });
}

void GridSession::stepHive(int, int hives) {
    walk([&](GridWalk& grid, ShapeEdit& edit) {
        edit.flashes = { static_cast<int>(edit.shapes.size()) - 1 };
        return grid.stepHive(hives);
    });
}

void GridSession::setCodes(const GridRequest& request) {
    walk([&](GridWalk& grid, ShapeEdit&) { return grid.setCodes(request); });
}

void GridSession::recall(const SG_ID& generator, const GridRequest& request, bool adds) {
    if (!isOn(generator)) begin(generator, adds);
    GridRequest wanted = request;
    // The same codes as the current shape had bring back its variant too. This needs begin to have
    // filled `remembered`.
    if (wanted.codes == remembered.codes) wanted.variant = remembered.variant;
    // Asked again, since begin fails when the list is full.
    if (isOn(generator)) setCodes(wanted);
}

int GridSession::rateControlOf(const SG_ID& generator) const {
    Engine_FX_Chain& chain = processor.fx_chain;
    // Callers must be outside the gate, so begin and adaptRate look for the rate before they
    // change shapes.
    const EngineGate::Visit visit(processor.gate);
    const SG* const sg = chain.get_modulator(generator);
    if (sg == nullptr || (sg->settings.SG_SYNC != SgSync::bar && sg->settings.SG_SYNC != SgSync::midiShot)) return -1;
    const int pair = numberBehind(sg->looks->SG_FINAL_LABEL, "MORPHMENUDST").value_or(0);
    if (pair <= 0) return -1;
    const std::string tag = ":LFORATE" + std::to_string(pair);
    for (std::size_t place = 0; place < chain.host.HOST_PARAMS.size(); ++place) {
        const KELO_HOST_PARAM& control = *chain.host.HOST_PARAMS[place];
        // Also keeps a negative index from reaching MASTER_SG_CHAIN below.
        if (!control.HP_IS_CHOICE || control.HP_STEPS != rateSteps || control.HP_MASTER_INDEX < 0) continue;
        const SG& master = *chain.MASTER_SG_CHAIN[static_cast<std::size_t>(control.HP_MASTER_INDEX)];
        if (containsAnyCase(master.looks->SG_FINAL_LABEL, tag)) return static_cast<int>(place);
    }
    return -1;
}

void GridSession::adaptRate() {
    if (!working) return;
    const int rate = rateControlOf(*working);
    const float present = positionOf(processor, rate);
    int choice = 0;
    const bool hasChanged = walk([&](GridWalk& grid, ShapeEdit& edit) {
        // Without a rate control only the curve changes: 0, 1, 2 halvings, then 0 again.
        choice = (grid.request().halvings + 1) % 3;
        if (rate < 0) return grid.setHalvings(choice);
        // The curve gets shorter by as much as the cycle does, so the tempo that is heard stays the same.
        const auto* const linked = std::ranges::find(linkedRates, quantize_01(present, rateSteps), &LinkedRate::step);
        const bool isLinked = linked != std::end(linkedRates);
        // From step 10 it goes on to step 12 with 2 halvings, and from there to step 7 with none.
        // A rate outside the table moves to step 7 first.
        const LinkedRate& next = linkedRates[isLinked ? (linked - std::begin(linkedRates) + 1) % 3 : 0];
        choice = next.halvings == 0 ? 16 : next.halvings;
        const ControlMove move{ rate, present, positionOfStep(next.step, rateSteps) };
        edit.controls = { move };
        ControlMove& sinceBegin = edit.grid.rate;
        // Several moves join into one: from step 7 by 10 to 12, `from` stays at 7, so that a
        // cancel returns there. If the knob was turned in between, it starts from the present
        // position.
        if (sinceBegin.control != rate || sinceBegin.to != present) sinceBegin = move;  // or since it was turned
        sinceBegin.to = move.to;
        if (isLinked) grid.setHalvings(next.halvings);
        return true;
    });
    if (hasChanged) postTo(processor, report::GridRateChosen{ .choice = choice });
}

}  // namespace tovex
