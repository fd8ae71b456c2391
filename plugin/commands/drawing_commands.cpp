// Strokes of the shape editor.

#include "engine/chain/messages/drawing_messages.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

void drawShape(Processor& processor, const command::DrawShape& command, COMMAND_POST& record) {
    Engine_FX_Chain& chain = processor.fx_chain;
    SG* const sg = chain.get_modulator(command.generator);
    auto* const stroke = record.payload.get<ShapeStroke>();
    if (sg == nullptr || stroke == nullptr || command.loads != chain.editor.LOADS) return;
    if (command.lists != processor.shape_lists) return;  // another shape may stand in its place
    if (!sg->replaceShape(command.shape, *stroke)) return;
    chain.editor.LAST_STROKE = command.stroke;
    chain.shapesHaveChanged(*sg);
}

void loadShape(Processor& processor, const command::LoadShape& command, COMMAND_POST& record) {
    const auto* const loaded = record.payload.get<KELO_SHAPE_Store>();
    if (loaded == nullptr) return;
    changeShapes(processor, command.generator, UndoCopy::store, [&](ShapeEdit& edit) {
        const auto place = static_cast<std::size_t>(command.shape);
        if (place >= edit.shapes.size()) return false;
        edit.shapes[place] = *loaded;
        if (command.gridX > 0) {
            fast_Bezier curves;
            edit.shapes[place].chop_on_grid_keep_vertical(command.gridX, &curves);
        }
        edit.flashes.push_back(command.shape);
        return true;
    });
}

constexpr CommandRow rows[] = {
    inEngineInOrder<drawShape>(),
    inService<loadShape>(),
};

}  // namespace

std::span<const CommandRow> drawingCommands() {
    return rows;
}

}  // namespace tovex
