#include "plugin/shape_lists.h"

#include "engine/chain/messages/shape_messages.h"
#include "engine/shapes/sg_looks.h"
#include "plugin/plugin_processor.h"

#include <algorithm>

namespace tovex {

bool changeShapes(KELOAudioProcessor& processor, const SG_ID& generator, UndoCopy undo,
                  const std::function<bool(ShapeEdit&)>& change) {
    if (processor.grid_session.isOn(generator)) processor.grid_session.finish(false, 0);
    return changeShapesInGridEditor(processor, generator, undo, change);
}

bool changeShapesInGridEditor(KELOAudioProcessor& processor, const SG_ID& generator, UndoCopy undoCopy,
                              const std::function<bool(ShapeEdit&)>& change) {
    Engine_FX_Chain& chain = processor.fx_chain;
    for (;;) {
        auto next = std::make_unique<SG>();  // and then what was there before, freed outside
        std::unique_ptr<ShapeUndo> undo;
        std::uint32_t changesSoFar = 0;
        GeneratorCopy shown;  // for the editor, if it is open on this one
        bool isShown = false;
        {
            const EngineGate::Visit visit(processor.gate);
            const SG* const live = chain.get_modulator(generator);
            if (live == nullptr || (undoCopy == UndoCopy::restore && live->undo_shapes == nullptr)) return false;
            changesSoFar = live->shapeChanges;
            next->settings = live->settings;
            *next->looks = *live->looks;  // the editor's copy comes from this one
            next->SG_LFO_SHAPE = undoCopy == UndoCopy::restore ? live->undo_shapes->shapes : live->SG_LFO_SHAPE;
            if (undoCopy != UndoCopy::restore) next->grid = live->grid;
            if (undoCopy == UndoCopy::restore) next->settings.SG_SHAPE_MORPH_MODE = live->undo_shapes->morphMode;
            isShown = chain.isEdited(generator);
            shown.lastStroke = chain.editor.LAST_STROKE;
            shown.loads = chain.editor.LOADS;
        }
        if (undoCopy == UndoCopy::store)
            undo = std::make_unique<ShapeUndo>(next->SG_LFO_SHAPE, next->settings.SG_SHAPE_MORPH_MODE);

        ShapeEdit edit{ next->SG_LFO_SHAPE, next->settings, next->grid, next->currentShape() };
        if (!change(edit)) return false;
        if (edit.undoShapes) {
            undoCopy = UndoCopy::store;
            undo = std::make_unique<ShapeUndo>(std::move(*edit.undoShapes), next->settings.SG_SHAPE_MORPH_MODE);
        }
        next->Update_Morph();
        const int count = static_cast<int>(edit.shapes.size()), morphMode = edit.settings.SG_SHAPE_MORPH_MODE;
        std::unique_ptr<KELO_SHAPE_Store> previewed;
        if (isShown && edit.isPreview) {
            previewed = std::make_unique<KELO_SHAPE_Store>(edit.shapes.back());
        } else if (isShown) {
            shown.sg = std::make_unique<SG>(*next);
        }

        {
            const EngineGate::Visit visit(processor.gate);
            SG* const live = chain.get_modulator(generator);
            if (live == nullptr) return false;
            if (live->shapeChanges != changesSoFar) continue;
            live->swapShapes(*next);
            if (undoCopy == UndoCopy::keep)
                std::swap(live->undo_shapes, next->undo_shapes);
            else
                live->undo_shapes = std::move(undo);
            live->settings.SG_SHAPE_MORPH_MODE = morphMode;
            const auto moveMorph = [&](float position) {
                live->set_morph_position(position);
                if (isShown) chain.editor.MORPH_CHOSEN = position;
            };
            if (edit.morph) moveMorph(*edit.morph);
            if (edit.selected >= 0) moveMorph(positionOfStep(edit.selected, count));
            chain.shapesHaveChanged(*live);

            if (previewed != nullptr) {
                processor.post({ report::ShapeReplaced{ .shape = count - 1, .lastStroke = shown.lastStroke },
                                 CommandPayload(std::move(previewed)) });
            } else if (isShown) {
                shown.lists = ++processor.shape_lists;  // strokes on the old one may still be underway
                if (edit.outdatesStrokes) processor.post(report::StrokesOutdated{});
                processor.postGenerator(std::move(shown));
                if (undoCopy != UndoCopy::keep)
                    processor.post(report::ShapeUndoStored{ .isStored = undoCopy == UndoCopy::store });
            }
            if (edit.selected >= 0) chain.selectShape(*live, edit.selected);
            // The knob that moves it may have been turned since, and would take it away again.
            if (edit.morph) chain.SG_EDITOR_SGC_Set_Value_from_GUI_UP(live, InputSlot::morph, *edit.morph);
            if (isShown)
                for (const int tile : edit.flashes) processor.post(report::TileFlashed{ .tile = tile });
            if (!edit.isPreview) processor.noteEdit();
        }
        return true;
    }
}

}  // namespace tovex
