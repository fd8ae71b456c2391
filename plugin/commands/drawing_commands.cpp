// Strokes of the shape editor.

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

/// Null if a preset has been loaded or the list of shapes has changed since the stroke was drawn: its target may now be
/// another shape.
template <typename Stroke>
SG* targetOf(Processor& processor, const Stroke& stroke) noexcept {
    Engine_FX_Chain& chain = processor.fx_chain;
    const bool isPresent = stroke.loads == chain.editor.LOADS && stroke.lists == processor.shape_lists;
    return isPresent ? chain.get_modulator(stroke.generator) : nullptr;
}

// Opens no Visit of its own, unlike finishStroke and setShapeSpeed. The new curve arrives as the
// payload of the record. LAST_STROKE and the edit mark are touched only after replaceShape has
// accepted it, so a refused stroke leaves no trace here.
void drawShape(Processor& processor, const command::DrawShape& command, COMMAND_POST& record) {
    SG* const sg = targetOf(processor, command);
    auto* const stroke = record.payload.get<ShapeStroke>();
    if (sg == nullptr || stroke == nullptr || !sg->replaceShape(command.shape, *stroke)) return;
    processor.fx_chain.editor.LAST_STROKE = command.stroke;
    processor.fx_chain.shapesHaveChanged(*sg);
    processor.noteEdit();
}

// Drops the redo steps once a stroke has ended, in two visits to the gate: the first only fetches
// the shared pointer, the second swaps in a shortened history. Copying and shortening happen in
// between, outside the gate. Each visit looks the generator up again, because a preset or another
// list may have arrived meanwhile.
void finishStroke(Processor& processor, const command::FinishStroke& command) {
    std::shared_ptr<const ShapeHistory> history;  // after the swap it holds the old one, to be freed outside
    const auto visit = [&](auto&& action) {
        const EngineGate::Visit inside(processor.gate);
        SG* const sg = targetOf(processor, command);
        if (sg != nullptr) action(*sg);
        return sg != nullptr;
    };
    if (!visit([&](const SG& sg) { history = sg.history; })) return;
    if (history != nullptr && history->redoCount() > 0) {
        // The stored history is const and shared, so its redo steps can only be dropped from a
        // copy.
        auto shorter = std::make_shared<ShapeHistory>(*history);
        shorter->dropRedo();
        history = std::move(shorter);
        visit([&](SG& sg) {
            std::swap(sg.history, history);
            reportShapeHistory(processor, sg);
        });
    }
}

void setShapeSpeed(Processor& processor, const command::SetShapeSpeed& command) {
    const EngineGate::Visit visit(processor.gate);
    SG* const sg = targetOf(processor, command);
    // The cast turns a negative index into a huge one, so this single comparison refuses both ends
    // of the range.
    if (sg == nullptr || static_cast<std::size_t>(command.shape) >= sg->SG_LFO_SHAPE.size()) return;
    // A speed of 5000 becomes 1000, -2 becomes 0, and NaN or infinity becomes 1. The report below
    // carries this corrected value, not the one that was asked for.
    const float speed = std::isfinite(command.speed) ? std::clamp(command.speed, 0.0f, 1000.0f) : 1.0f;
    sg->setShapeSpeed(command.shape, speed);
    processor.fx_chain.editor.LAST_STROKE = command.stroke;
    processor.fx_chain.shapesHaveChanged(*sg);
    processor.noteEdit();
    processor.post(report::ShapeSpeed{ .shape = command.shape, .speed = speed, .lastStroke = command.stroke });
}

void loadShape(Processor& processor, const command::LoadShape& command, COMMAND_POST& record) {
    const auto* const loaded = record.payload.get<KELO_SHAPE_Store>();
    if (loaded == nullptr) return;
    // The callback returns false to refuse the change, here when the place isn't in the list.
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        const auto place = static_cast<std::size_t>(command.shape);
        if (place >= edit.shapes.size()) return false;
        edit.shapes[place] = *loaded;
        // A gridX of 0 or less leaves the loaded shape uncut; a larger one is limited to
        // mostGridSteps.
        if (command.gridX > 0) {
            fast_Bezier curves;
            edit.shapes[place].chop_on_grid_keep_vertical(std::min(command.gridX, SG_Settings::mostGridSteps), &curves);
        }
        edit.flashes.push_back(command.shape);
        return true;
    });
}

// drawShape relies on its caller for access to the engine, while the inService functions open a
// Visit or leave that to changeShapes. Moving a function to another kind of row means revising how
// it uses the gate.
constexpr CommandRow rows[] = {
    inEngineInOrder<drawShape>(),
    inService<finishStroke>(),
    inService<setShapeSpeed>(),
    inService<loadShape>(),
};

}  // namespace

std::span<const CommandRow> drawingCommands() {
    return rows;
}

}  // namespace tovex
