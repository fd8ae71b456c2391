// The generator that is open in the shape editor: opening and closing it, its settings and its input slots.

#include "engine/chain/messages/shape_messages.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

#include <cmath>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

/// Returns the previous position of the control that drives the morph, if this moves it.
std::optional<KnobStep> leaveMorphSource(Engine_FX_Chain& chain, SG& sg) noexcept {
    const int count = static_cast<int>(sg.SG_LFO_SHAPE.size());
    // With no shapes there is no step to compute, so the position is 0. A value from
    // morphAfterEditor takes precedence over the position of the current shape.
    const float chosen = count > 0 ? positionOfStep(sg.currentShape(), count) : 0.0f,
                wanted = chain.morphAfterEditor(sg).value_or(chosen);
    // Taking the place and setting it to -1 in one step makes a second call harmless: it finds -1
    // and returns before it touches a control.
    const int place = std::exchange(chain.editor.MORPH_SOURCE, -1);
    if (place < 0) return std::nullopt;
    KELO_HOST_PARAM& control = *chain.host.at(place);
    const float before = control.position();
    const bool moves = !isSamePosition(before, wanted);
    if (moves) {
        control.setFromPlayer(wanted);  // the host sees a gesture, as with any other movement of a knob
        chain.markEdited();
    }
    // The position is read back from the control after the move, so the generator follows the
    // control and not the wanted value, from which it may differ slightly.
    sg.set_morph_position(chain.get_HOST_PARAM_shape_morph(control.HP_MASTER_INDEX));
    return moves ? std::optional(KnobStep{ place, before }) : std::nullopt;
}

// The generator is copied before the gate is entered, and the copy is later handed to the window.
// Everything that changes the live generator or the editor's state happens in one visit, so the
// engine can't see the editor half switched.
void openShapeEditor(Processor& processor, const command::OpenShapeEditor& command) {
    Engine_FX_Chain& chain = processor.fx_chain;
    // Grid work on another generator ends here. If the session is already on this one, it goes on.
    if (!processor.grid_session.isOn(command.generator)) processor.grid_session.finish();
    auto copy = processor.copyOf(command.generator);
    if (copy.sg == nullptr) return;
    copy.sg->settings.SG_PENCIL_MODE = command.isBlockEditor ? PencilMode::block : PencilMode::point;

    std::optional<KnobStep> moved;
    {
        const EngineGate::Visit visit(processor.gate);
        SG* const sg = chain.get_modulator(command.generator);
        // The generator was there when it was copied but may have gone before the gate was
        // entered, so it is checked again.
        if (sg == nullptr) return;
        EditorSession& editor = chain.editor;
        // Only a change to another generator moves the old morph control. Opening the same one
        // again skips this.
        if (SG* const last = chain.get_modulator(editor.SG_EDITOR_ID); last != nullptr && last != sg)
            moved = leaveMorphSource(chain, *last);
        // This has to be asked before Enable_SG_EDITOR_SGC_Prop below makes the generator the
        // edited one. When the same generator is opened again, FIRST_SHAPE and HAS_EDITED keep
        // their values from the first opening.
        if (!chain.isEdited(command.generator)) {
            editor.FIRST_SHAPE = sg->currentShape();
            editor.HAS_EDITED = false;
        }
        // Must follow leaveMorphSource, which reads the old source and resets it to -1.
        editor.MORPH_SOURCE = morphSourceOf(chain, sg->settings);
        chain.Enable_SG_EDITOR_SGC_Prop(
            true, { command.generator.ID_RK, command.generator.ID_LV, 0, command.generator.ID_SG });
        // The mode was set on the copy first, so the window and the live generator agree. It is
        // read here before the next line moves the copy away.
        sg->settings.SG_PENCIL_MODE = copy.sg->settings.SG_PENCIL_MODE;
        processor.postGenerator(std::move(copy));
        reportShapeHistory(processor, *sg);
        chain.selectShape(*sg, sg->currentShape());
        // A zoom is sent only if it is narrower than the full range; with 0 and 1 the window gets
        // no ZoomWindow report.
        if (command.zoomFrom > 0.0f || command.zoomTo < 1.0f)
            processor.post(report::ZoomWindow{
                .from = command.zoomFrom, .to = command.zoomTo, .isByWheel = command.isZoomByWheel });
    }
    // Kept after the visit has ended, which is why the step is declared outside its block. It
    // records where the knob stood before the move.
    if (moved) processor.keepFaceStep({ .knobs = { *moved } });
}

// Puts the pencil back to points and marks the settings of each generator in the chain as changed,
// not just those of the open one. The generator is sent after the gate has been left. If none is
// open, the return leaves the whole function and nothing is sent.
void refreshShapeEditor(Processor& processor, const command::RefreshShapeEditor&) {
    {
        const EngineGate::Visit visit(processor.gate);
        SG* const sg = processor.fx_chain.get_modulator(processor.fx_chain.editor.SG_EDITOR_ID);
        if (sg == nullptr) return;
        sg->settings.SG_PENCIL_MODE = PencilMode::point;
        for (const auto& other : processor.fx_chain.SGCHAIN)
            other->settings.value_updated = other->settings.curve_changed = true;
    }
    processor.sendEditedGenerator();
}

// Copying is done before the visit; inside it, only the settings of the copy are refreshed and the
// report is posted. Ownership of the copied generator passes to the payload.
void sendGenerator(Processor& processor, const command::RequestGenerator& request) {
    auto copy = processor.copyOf(request.generator);
    if (copy.sg == nullptr) return;
    const EngineGate::Visit visit(processor.gate);
    processor.refreshSettings(*copy.sg);
    processor.post(
        { report::GeneratorSent{
              .lastStroke = copy.lastStroke, .loads = copy.loads, .lists = copy.lists, .settings = request.settings },
          CommandPayload(std::move(copy.sg)) });
}

// The grid session finishes first, even if the editor turns out to be closed already. The
// remaining steps run only if it was open, so a second close command posts nothing.
void closeShapeEditor(Processor& processor, const command::CloseShapeEditor& command) {
    Engine_FX_Chain& chain = processor.fx_chain;
    processor.grid_session.finish();
    SG_ID edited = noGenerator;
    std::optional<KnobStep> moved;
    {
        const EngineGate::Visit visit(processor.gate);
        if (!chain.editor.SG_EDITOR_ON) return;
        // The id is kept because the editor is switched to noGenerator below, while the snapshots
        // still need to know which generator was open.
        edited = chain.editor.SG_EDITOR_ID;
        // The morph control has to be left before the editor is switched off. The generator may be
        // gone, in which case only the closing itself is carried out.
        if (SG* const sg = chain.get_modulator(edited)) {
            moved = leaveMorphSource(chain, *sg);
            sg->settings.curve_changed = true;
        }
        chain.Enable_SG_EDITOR_SGC_Prop(false, noGenerator);
        processor.post(report::ShapeEditorClosed{});
        processor.post(report::ShapeHistoryChanged{});
    }
    if (moved) processor.keepFaceStep({ .knobs = { *moved } });
    // If a morph is being made from snapshots, they show what has been drawn.
    if (const auto copy = processor.copyOf(edited); copy.sg != nullptr && !processor.shape_snapshots.empty()) {
        processor.shape_snapshots.clear();
        // The shapes can be moved out because they belong to a private copy; the live generator
        // keeps its own. Each snapshot gets the same rate from the command.
        for (KELO_SHAPE_Store& shape : copy.sg->SG_LFO_SHAPE)
            processor.shape_snapshots.push_back({ std::move(shape), command.rate });
        processor.Update_SNAPSHOTS_to_GUI();
    }
}

void selectShape(Processor& processor, const command::SelectShape& command) {
    const EngineGate::Visit visit(processor.gate);
    SG* const sg = processor.fx_chain.get_modulator(command.generator);
    if (sg == nullptr || static_cast<std::size_t>(command.shape) >= sg->SG_LFO_SHAPE.size()) return;
    processor.fx_chain.selectShape(*sg, command.shape);
}

// Shapes are copied one by one into their own allocations before the visit, so only posting is
// done inside it. TilesCleared goes first, as the tiles that follow are meant to replace the old
// ones; their numbers count up from 0.
void refreshTiles(Processor& processor, const command::RefreshTiles& command) {
    const auto copy = processor.copyOf(command.generator);
    if (copy.sg == nullptr) return;
    std::vector<std::unique_ptr<KELO_SHAPE_Store>> tiles;
    for (const auto& shape : copy.sg->SG_LFO_SHAPE) tiles.push_back(std::make_unique<KELO_SHAPE_Store>(shape));
    const EngineGate::Visit visit(processor.gate);
    processor.post(report::TilesCleared{});
    for (int i = 0; auto& tile : tiles)
        processor.post(
            { report::TileSet{ .tile = i++, .lastStroke = copy.lastStroke }, CommandPayload(std::move(tile)) });
}

// Returns null if the generator is gone, so each caller has to check. It opens no Visit, and the
// pointer is valid only as long as the generator is, so it mustn't be kept beyond the command.
SG_Settings* settingsOf(Processor& processor, const SG_ID& generator) noexcept {
    SG* const sg = processor.fx_chain.get_modulator(generator);
    return sg != nullptr ? &sg->settings : nullptr;
}

// An unknown mode is refused here, whereas setPencil limits its value to the valid range.
void setMorphMode(Processor& processor, const command::SetMorphMode& change) {
    SG* const sg = processor.fx_chain.get_modulator(change.generator);
    if (sg == nullptr || change.mode < MorphMode::nearest || change.mode > MorphMode::linear) return;
    // Only a real change of mode counts as an edit, but the shapes are reported as changed in
    // either case.
    if (std::exchange(sg->settings.SG_SHAPE_MORPH_MODE, change.mode) != change.mode) processor.noteEdit();
    processor.fx_chain.shapesHaveChanged(*sg);
    if (change.mode != MorphMode::nearest) processor.fx_chain.selectShape(*sg, sg->currentShape());
}

void setPencil(Processor& processor, const command::SetPencil& change) {
    if (auto* const settings = settingsOf(processor, change.generator))
        settings->SG_PENCIL_MODE = std::clamp<int>(change.pencil, PencilMode::point, PencilMode::block);
}

void setGridX(Processor& processor, const command::SetGridX& change) {
    auto* const settings = settingsOf(processor, change.generator);
    if (settings == nullptr) return;
    // Zero or negative steps become 1. If the axes are linked, the limited value is the one
    // copied, so a request for 0 sets both to 1. setGridY does the same the other way round.
    settings->SG_GRID_X = std::clamp(change.steps, 1, SG_Settings::mostGridSteps);
    if (settings->SG_GRID_XY_LINK == 1) settings->SG_GRID_Y = settings->SG_GRID_X;
}

void setGridY(Processor& processor, const command::SetGridY& change) {
    auto* const settings = settingsOf(processor, change.generator);
    if (settings == nullptr) return;
    settings->SG_GRID_Y = std::clamp(change.steps, 1, SG_Settings::mostGridSteps);
    if (settings->SG_GRID_XY_LINK == 1) settings->SG_GRID_X = settings->SG_GRID_Y;
}

// Linking leaves both step counts as they are. They become equal with the next setGridX or
// setGridY.
void linkGrid(Processor& processor, const command::LinkGrid& change) {
    if (auto* const settings = settingsOf(processor, change.generator)) settings->SG_GRID_XY_LINK = change.isLinked;
}

void setGridSnap(Processor& processor, const command::SetGridSnap& change) {
    if (auto* const settings = settingsOf(processor, change.generator)) settings->SG_GRID_SNAP = change.isOn;
}

// NaN and infinity are dropped, while finite values are limited to 0 to 1. The movement and the
// release of a slot go to different methods of the chain, hence releaseSlot with the same checks.
void dragSlot(Processor& processor, const command::DragSlot& drag) {
    if (SG* const sg = processor.fx_chain.get_modulator(drag.generator); sg != nullptr && std::isfinite(drag.value))
        processor.fx_chain.SG_EDITOR_SGC_Set_Value_from_GUI(sg, drag.slot, clamp01(drag.value));
}

void releaseSlot(Processor& processor, const command::ReleaseSlot& release) {
    if (SG* const sg = processor.fx_chain.get_modulator(release.generator);
        sg != nullptr && std::isfinite(release.value))
        processor.fx_chain.SG_EDITOR_SGC_Set_Value_from_GUI_UP(sg, release.slot, clamp01(release.value));
}

void flashAddedTile(Processor& processor, const command::FlashAddedTile&) {
    const int tile = processor.grid_session.takeAddedTile();
    // A negative number means that there is no added tile to flash, so the gate isn't entered at
    // all.
    if (tile < 0) return;
    const EngineGate::Visit visit(processor.gate);
    processor.post(report::TileFlashed{ .tile = tile, .isStrong = true });
}

// Posts a report that carries no data of its own, so the type must be default constructible. The
// table below uses it for two kinds of flash.
template <typename Report>
void flash(Processor& processor) {
    const EngineGate::Visit visit(processor.gate);
    processor.post(Report{});
}

// The inService functions here each open a Visit, and the inEngine ones open none. A function that
// changes its kind needs its use of the gate changed as well.
constexpr CommandRow rows[] = {
    inService<openShapeEditor>(),
    inService<refreshShapeEditor>(),
    inService<sendGenerator>(),
    inService<closeShapeEditor>(),
    inService<selectShape>(),
    inService<refreshTiles>(),
    inEngineInOrder<setMorphMode>(),
    inEngine<setPencil>(),
    inEngine<setGridX>(),
    inEngine<setGridY>(),
    inEngine<linkGrid>(),
    inEngine<setGridSnap>(),
    inEngineInOrder<dragSlot>(),
    inEngineInOrder<releaseSlot>(),
    inService<[](Processor& p, const command::RequestEditFlash&) { flash<report::FlashEdit>(p); }>(),
    inService<[](Processor& p, const command::RefuseShape&) { flash<report::FlashListFull>(p); }>(),
    inService<flashAddedTile>(),
};

}  // namespace

std::span<const CommandRow> shapeEditorCommands() {
    return rows;
}

}  // namespace tovex
