#include "plugin/shape_lists.h"

#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/same_curve.h"
#include "engine/shapes/sg_looks.h"
#include "plugin/plugin_processor.h"

#include <algorithm>

namespace tovex {
namespace {

/// The host sees a gesture, as with any other movement of a knob.
void moveMorphKnob(Engine_FX_Chain& chain, const SG_ID& generator, float position) noexcept {
    KELO_HOST_PARAM* const knob = chain.host.at(morphSourceOf(chain, generator));
    if (knob == nullptr || isSamePosition(knob->position(), position)) return;
    knob->setFromPlayer(position);
    (void)chain.get_HOST_PARAM_shape_morph(knob->HP_MASTER_INDEX);  // with the new shapes, not a block later
}

/// Whether nobody could see or hear a difference. The face never shows segments that are a mere point.
bool isSameOnFace(const ShapeList& before, const ShapeEdit& edit) {
    const auto isSameShape = [](const KELO_SHAPE_Store& a, const KELO_SHAPE_Store& b) {
        KELO_SHAPE_Short shown[2];
        a.copy_to_short_remove_zero_points(&shown[0]);
        b.copy_to_short_remove_zero_points(&shown[1]);
        return isSameCurve(shown[0], shown[1]);
    };
    return isSamePosition(edit.morph.value_or(before.morph), before.morph) &&
           edit.settings.SG_SHAPE_MORPH_MODE == before.morphMode &&
           std::ranges::all_of(edit.controls, [](const ControlMove& m) { return isSamePosition(m.from, m.to); }) &&
           std::ranges::equal(edit.shapes, before.shapes, isSameShape);
}

/// A generator whose shapes are being changed.
struct Draft {
    std::unique_ptr<SG> next;  // after the swap it holds the old shapes, which are freed outside the gate
    GeneratorCopy shown;       // for the editor, if it is open on this one
    std::unique_ptr<KELO_SHAPE_Store> previewed;  // the same, if only the last shape has changed
    bool isShown = false;
};

/// Without `next` if there is no such generator.
Draft draftOf(KELOAudioProcessor& processor, const SG_ID& generator) {
    Engine_FX_Chain& chain = processor.fx_chain;
    auto next = std::make_unique<SG>();
    Draft draft;
    const EngineGate::Visit visit(processor.gate);
    const SG* const live = chain.get_modulator(generator);
    if (live == nullptr) return draft;
    next->shapeChanges = live->shapeChanges;
    next->shapeState = live->shapeState;
    next->settings = live->settings;
    *next->looks = *live->looks;  // the editor's copy comes from this one
    next->SG_LFO_SHAPE = live->SG_LFO_SHAPE;
    next->grid = live->grid;
    next->strokes = live->strokes;
    next->history = live->history;
    draft.isShown = chain.isEdited(generator);
    // Where the morph is heading: its control may still be gliding there.
    if (draft.isShown)
        next->set_morph_position(chain.editor.MORPH_CHOSEN);
    else if (const KELO_HOST_PARAM* const knob = chain.host.at(morphSourceOf(chain, generator)))
        next->set_morph_position(knob->position());
    draft.shown.lastStroke = chain.editor.LAST_STROKE;
    draft.shown.loads = chain.editor.LOADS;
    draft.next = std::move(next);
    return draft;
}

enum class Swap { done, gone, overtaken };  // overtaken: the shapes have changed since the draft was made

/// Puts the new shapes in place, and moves what has to move with them.
Swap swapIn(KELOAudioProcessor& processor, const SG_ID& generator, Draft& draft, const ShapeEdit& edit) {
    Engine_FX_Chain& chain = processor.fx_chain;
    const int count = static_cast<int>(edit.shapes.size()), morphMode = edit.settings.SG_SHAPE_MORPH_MODE;
    const EngineGate::Visit visit(processor.gate);
    SG* const live = chain.get_modulator(generator);
    if (live == nullptr) return Swap::gone;
    if (live->shapeChanges != draft.next->shapeChanges) return Swap::overtaken;
    live->swapShapes(*draft.next);
    live->settings.SG_SHAPE_MORPH_MODE = morphMode;
    const auto moveMorph = [&](float position) {
        live->set_morph_position(position);
        if (draft.isShown) chain.editor.MORPH_CHOSEN = position;
    };
    if (edit.morph) moveMorph(*edit.morph);
    if (edit.morph && !draft.isShown) moveMorphKnob(chain, generator, *edit.morph);
    if (edit.selected >= 0) moveMorph(positionOfStep(edit.selected, count));
    chain.shapesHaveChanged(*live);
    // The morph may stand between two shapes of one list and on a shape of the other.
    if (draft.isShown) chain.editor.MORPH_LOOKS = EditorSession::looksAtMorph;

    if (draft.previewed != nullptr) {
        processor.post({ report::ShapeReplaced{ .shape = count - 1, .lastStroke = draft.shown.lastStroke },
                         CommandPayload(std::move(draft.previewed)) });
    } else if (draft.isShown) {
        draft.shown.lists = ++processor.shape_lists;  // strokes on the old list may still be on their way
        processor.postGenerator(std::move(draft.shown));
        reportShapeHistory(processor, *live);
    }
    if (edit.selected >= 0) chain.selectShape(*live, edit.selected);
    // The knob that drives the morph may have been turned since, and would move it away again.
    if (edit.morph) chain.SG_EDITOR_SGC_Set_Value_from_GUI_UP(live, InputSlot::morph, *edit.morph);
    for (const ControlMove& move : edit.controls)
        if (KELO_HOST_PARAM* const control = chain.host.at(move.control);
            control != nullptr && isSamePosition(control->position(), move.from))
            control->setFromPlayer(move.to);
    if (draft.isShown)
        for (const int tile : edit.flashes) processor.post(report::TileFlashed{ .tile = tile });
    if (edit.isStored) processor.noteEdit();
    return Swap::done;
}

}  // namespace

void ShapeEdit::follow(std::shared_ptr<const ShapeList> list, std::vector<ControlMove> between) {
    auto history =
        copy.history != nullptr ? std::make_shared<ShapeHistory>(*copy.history) : std::make_shared<ShapeHistory>();
    history->AddPrevValue({ std::move(list), std::move(between) });
    copy.history = std::move(history);
    copy.strokes = std::make_shared<StrokeHistory>();
}

bool ShapeEdit::step(ShapeList left, bool isForward) {
    if (copy.history == nullptr) return false;
    auto history = std::make_shared<ShapeHistory>(*copy.history);
    const ShapeHistoryStep* const next = isForward ? history->nextRedo() : history->nextUndo();
    if (next == nullptr) return false;
    ShapeHistoryStep now{ std::make_shared<const ShapeList>(std::move(left)), next->controls };
    isForward ? history->redo(now) : history->undo(now);
    controls = std::move(now.controls);
    if (!isForward)
        for (ControlMove& move : controls) move = move.reversed();
    bringBack(*now.list);
    copy.history = std::move(history);
    return true;
}

void ShapeEdit::bringBack(const ShapeList& list) {
    shapes = list.shapes;
    settings.SG_SHAPE_MORPH_MODE = list.morphMode;
    morph = list.morph;
    copy.strokes = list.strokes;
    after = list.state;
}

void reportShapeHistory(KELOAudioProcessor& processor, const SG& live) noexcept {
    const bool isOn = live.grid.isOn();  // UNDO then ends the grid editor's work and restores the player's own shapes
    processor.post(
        report::ShapeHistoryChanged{ .hasEarlier = isOn || (live.history != nullptr && live.history->undoCount() > 0),
                                     .hasLater = !isOn && live.history != nullptr && live.history->redoCount() > 0 });
}

bool changeShapes(KELOAudioProcessor& processor, const SG_ID& generator,
                  const std::function<bool(ShapeEdit&)>& change) {
    if (processor.grid_session.isOn(generator)) processor.grid_session.finish();
    return changeShapesDirectly(processor, generator, [&change](ShapeEdit& edit) {
        auto before = std::make_shared<const ShapeList>(edit.present());
        if (!change(edit)) return false;
        if (edit.joinsLastStep)
            edit.copy.strokes = std::make_shared<StrokeHistory>();
        else
            edit.follow(std::move(before), edit.controls);
        return true;
    });
}

void changeShapesOnFace(KELOAudioProcessor& processor, const SG_ID& generator,
                        const std::function<bool(ShapeEdit&)>& change) {
    FaceStep step{ .curve = generator };
    const bool hasChanged = changeShapes(processor, generator, [&](ShapeEdit& edit) {
        step.before = edit.before;
        step.after = edit.after;
        const ShapeList before = edit.present();
        return change(edit) && !isSameOnFace(before, edit);
    });
    if (hasChanged) processor.keepFaceStep(std::move(step));
}

bool stepThroughShapes(KELOAudioProcessor& processor, const SG_ID& generator, bool isForward,
                       std::optional<std::uint32_t> from) {
    return changeShapesDirectly(processor, generator, [&](ShapeEdit& edit) {
        if (edit.grid.isOn() || (from && *from != edit.before)) return false;
        return isForward ? edit.redo(edit.present()) : edit.undo(edit.present());
    });
}

int morphSourceOf(Engine_FX_Chain& chain, const SG_ID& generator) noexcept {
    const SG* const source = chain.get_PARENT_SG_move_this_one_auto(generator);
    const int master = source != nullptr ? chain.get_master_index(source->settings) : -1;
    const auto& controls = chain.host.HOST_PARAMS;
    for (std::size_t i = 0; i < controls.size() && master >= 0; ++i)
        if (controls[i]->HP_MASTER_INDEX == master && !controls[i]->HP_IS_CHOICE) return static_cast<int>(i);
    return -1;
}

bool changeShapesDirectly(KELOAudioProcessor& processor, const SG_ID& generator,
                          const std::function<bool(ShapeEdit&)>& change) {
    for (;;) {
        Draft draft = draftOf(processor, generator);
        if (draft.next == nullptr) return false;
        ShapeEdit edit{ .copy = *draft.next };
        if (!change(edit)) return false;
        draft.next->shapeState = edit.after;
        draft.next->Update_Morph();
        if (draft.isShown && edit.isPreview)
            draft.previewed = std::make_unique<KELO_SHAPE_Store>(edit.shapes.back());
        else if (draft.isShown)
            draft.shown.sg = std::make_unique<SG>(*draft.next);
        const Swap swap = swapIn(processor, generator, draft, edit);
        if (swap != Swap::overtaken) return swap == Swap::done;
    }
}

}  // namespace tovex
