#include "plugin/grid_session.h"

#include "engine/chain/label_tags.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/morph_optimizer.h"
#include "engine/shapes/sg_looks.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

namespace tovex {
namespace {

constexpr int rateSteps = 25;

/// The rates that go with a curve of which a half or a quarter is played: one bar, 1/2, 1/4.
struct LinkedRate {
    int step, halvings;
};
constexpr LinkedRate linkedRates[] = { { 7, 0 }, { 10, 1 }, { 12, 2 } };

template <typename Report>
void postTo(KELOAudioProcessor& processor, const Report& report) {
    const EngineGate::Visit visit(processor.gate);
    processor.post(report);
}

}  // namespace

GridWalk GridSession::walkOn(ShapeEdit& edit) {
    return { edit.shapes, edit.grid, &curves, [this](int count) { return random.nextInt(count); } };
}

bool GridSession::walk(const std::function<bool(GridWalk&, ShapeEdit&)>& step) {
    if (!working) return false;
    bool hasEnded = false;
    const bool hasChanged = changeShapesInGridEditor(processor, *working, UndoCopy::keep, [&](ShapeEdit& edit) {
        hasEnded = !edit.grid.isOn();
        if (hasEnded) return false;
        GridWalk grid = walkOn(edit);
        return step(grid, edit);
    });
    if (hasEnded) working.reset();
    return hasChanged;
}

void GridSession::begin(const SG_ID& generator, bool adds) {
    if (working && !isOn(generator)) finish(false, 0);
    const KELO_HOST_PARAM* const rate = rateControlOf(generator);
    int halvings = 0;
    for (const LinkedRate& linked : linkedRates)
        if (rate != nullptr && quantize_01(rate->position(), rateSteps) == linked.step) halvings = linked.halvings;

    bool isFull = false;
    const bool hasBegun = changeShapesInGridEditor(processor, generator, UndoCopy::keep, [&](ShapeEdit& edit) {
        if (edit.grid.isOn()) return false;
        remembered = {};
        if (!edit.shapes.empty()) remembered = GridWalk::requestOf(edit.shapes[static_cast<std::size_t>(edit.current)]);
        const SG_Settings& settings = edit.settings;
        const int tempo = static_cast<int>(240.0 / std::max(0.01, settings.SG_SYNC_BAR_IN_SECOND));
        const int rateStep = quantize_01(settings.SGC_GUI_FOLLOW_OUT[InputSlot::rate], rateSteps) + 1;
        GridWalk grid = walkOn(edit);
        isFull = !grid.begin(settings.SGC_GUI_FOLLOW_OUT[InputSlot::morph], adds, tempo, rateStep);
        if (isFull) return false;
        grid.setHalvings(halvings);
        edit.flashes = { 0 };
        return edit.outdatesStrokes = true;
    });
    if (isFull) postTo(processor, report::FlashListFull{});
    if (!hasBegun) return;
    working = generator;
    added_tile = -1;
    postTo(processor, report::FlashGridStart{});
    postTo(processor, report::GridRecall{ .codes = remembered.codes, .level = remembered.level });
    if (halvings > 0) postTo(processor, report::GridRateChosen{ .choice = halvings });
}

void GridSession::finish(bool cancels, int heldKeys) {
    const bool optimizes = processor.get_ZARN_Preference(Preference::autoOptimize) && (heldKeys & 1) == 0;
    walk([&](GridWalk& grid, ShapeEdit& edit) {
        const bool isCancelled = cancels || grid.request().level == grid::style;
        GridWalk::End end = grid.ended(isCancelled);
        // The player's own shapes are never touched.
        if (optimizes && !isCancelled && !edit.grid.adds) optimizeMorphs(end.shapes, (heldKeys & 2) != 0, &curves);
        edit.grid = {};
        edit.shapes = std::move(end.shapes);
        if (!end.undo.empty()) edit.undoShapes = std::move(end.undo);
        if (isCancelled)
            edit.morph = end.morph;
        else
            edit.selected = static_cast<int>(edit.shapes.size()) - 1;
        return edit.outdatesStrokes = true;
    });
    working.reset();
}

void GridSession::choose(int, int code) {
    walk([&](GridWalk& grid, ShapeEdit& edit) {
        const std::size_t before = edit.shapes.size();
        if (!grid.choose(code)) return false;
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
        return true;
    });
    if (hasChanged && !hasRoom) finish(false, 0);
}

void GridSession::preview(int level, int code, bool isCell) {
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
    if (wanted.codes == remembered.codes) wanted.variant = remembered.variant;
    if (isOn(generator)) setCodes(wanted);
}

KELO_HOST_PARAM* GridSession::rateControlOf(const SG_ID& generator) const {
    Engine_FX_Chain& chain = processor.fx_chain;
    const EngineGate::Visit visit(processor.gate);
    const SG* const sg = chain.get_modulator(generator);
    if (sg == nullptr || (sg->settings.SG_SYNC != SgSync::bar && sg->settings.SG_SYNC != SgSync::midiShot))
        return nullptr;
    const int pair = numberBehind(sg->looks->SG_FINAL_LABEL, "MORPHMENUDST").value_or(0);
    if (pair <= 0) return nullptr;
    const std::string tag = ":LFORATE" + std::to_string(pair);
    for (const auto& control : chain.host.HOST_PARAMS) {
        if (!control->HP_IS_CHOICE || control->HP_STEPS != rateSteps || control->HP_MASTER_INDEX < 0) continue;
        const SG& master = *chain.MASTER_SG_CHAIN[static_cast<std::size_t>(control->HP_MASTER_INDEX)];
        if (containsAnyCase(master.looks->SG_FINAL_LABEL, tag)) return control.get();
    }
    return nullptr;
}

void GridSession::adaptRate() {
    if (!working) return;
    KELO_HOST_PARAM* const rate = rateControlOf(*working);
    int halvings = 0, choice = 0;
    const bool hasChanged = walk([&](GridWalk& grid, ShapeEdit&) {
        halvings = choice = (grid.request().halvings + 1) % 3;
        if (rate == nullptr) return grid.setHalvings(halvings);
        // The curve gets shorter by as much as the cycle does: what is heard keeps its tempo.
        const auto* const present =
            std::ranges::find(linkedRates, quantize_01(rate->position(), rateSteps), &LinkedRate::step);
        const bool isLinked = present != std::end(linkedRates);
        const LinkedRate& next = linkedRates[isLinked ? (present - std::begin(linkedRates) + 1) % 3 : 0];
        halvings = isLinked ? next.halvings : grid.request().halvings;
        choice = next.halvings == 0 ? 16 : next.halvings;
        return grid.setHalvings(halvings) || true;
    });
    if (!hasChanged) return;
    const EngineGate::Visit visit(processor.gate);
    if (rate != nullptr)
        for (const LinkedRate& linked : linkedRates)
            if (linked.halvings == choice % 16) rate->setFromEngine(positionOfStep(linked.step, rateSteps));
    processor.post(report::GridRateChosen{ .choice = choice });
}

}  // namespace tovex
