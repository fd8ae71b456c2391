// Builds a morph from shapes that are set aside one after another, each as it was heard.

#include "engine/chain/messages/shape_messages.h"
#include "engine/shapes/editable_shape.h"
#include "engine/shapes/sync_rates.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

#include <algorithm>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

constexpr int fastestRate = static_cast<int>(mult_values.size()) - 1;

/// One rate control drives all shapes of a generator, so shapes that were heard at a faster step repeat within the
/// cycle. The curve is doubled where possible, since it can then be edited as it sounds; otherwise the shape's own
/// speed is raised.
void repeat(KELO_SHAPE_Store& shape, float times) {
    const int doublings = times == 2.0f ? 1 : times == 4.0f ? 2 : times == 8.0f ? 3 : 0;
    for (int i = 0; i < doublings; ++i) {
        KELO_SHAPE editable;
        shape.update_to_SHAPE(&editable);
        const auto segments = editable.segments.size();
        editable.function_DIV();
        if (editable.segments.size() == segments) break;  // too many to be doubled
        shape.update_from_SHAPE(&editable);
        times /= 2.0f;
    }
    shape.speed = std::clamp(shape.speed * times, 0.0f, 1000.0f);
}

void addSnapshot(Processor& processor, const command::AddSnapshot& command, COMMAND_POST& record) {
    const auto shape = record.payload.take<KELO_SHAPE_Store>();
    auto& snapshots = processor.shape_snapshots;
    if (shape == nullptr || snapshots.size() >= SG::maxShapes) return;
    snapshots.push_back({ std::move(*shape), command.rate });
    processor.Update_SNAPSHOTS_to_GUI();
}

void snapshotShapes(Processor& processor, const command::SnapshotShapes& command) {
    auto copy = processor.copyOf(command.generator);
    if (copy.sg == nullptr) return;
    processor.shape_snapshots.clear();
    for (KELO_SHAPE_Store& shape : copy.sg->SG_LFO_SHAPE)
        processor.shape_snapshots.push_back({ std::move(shape), command.rate });
    processor.Update_SNAPSHOTS_to_GUI();
}

void applySnapshots(Processor& processor, const command::ApplySnapshots& command) {
    auto snapshots = std::exchange(processor.shape_snapshots, {});
    const auto slowest = std::min_element(snapshots.begin(), snapshots.end(),
                                          [](const auto& a, const auto& b) { return a.rate < b.rate; });
    const int rate = slowest != snapshots.end() ? std::min(slowest->rate, fastestRate) : -1;
    const auto barsAt = [](int step) { return mult_values[static_cast<std::size_t>(std::min(step, fastestRate))]; };
    std::vector<KELO_SHAPE_Store> shapes;
    for (ShapeSnapshot& snapshot : snapshots) {
        if (rate >= 0) repeat(snapshot.shape, static_cast<float>(barsAt(rate) / barsAt(snapshot.rate)));
        shapes.push_back(std::move(snapshot.shape));
    }
    const KELO_HOST_PARAM* const control = processor.fx_chain.host.at(command.rateControl);
    changeShapesOnFace(processor, command.generator, [&](ShapeEdit& edit) {
        if (shapes.empty()) return false;
        edit.shapes = shapes;
        edit.morph = 0.0f;
        if (control != nullptr && rate >= 0)
            edit.controls = { { command.rateControl, control->position(), positionOfStep(rate, fastestRate + 1) } };
        return true;
    });
    processor.Update_SNAPSHOTS_to_GUI();
}

void dropSnapshots(Processor& processor, const command::DropSnapshots&) {
    processor.shape_snapshots.clear();
    processor.Update_SNAPSHOTS_to_GUI();
}

constexpr CommandRow rows[] = {
    inService<addSnapshot>(),
    inService<snapshotShapes>(),
    inService<applySnapshots>(),
    inService<dropSnapshots>(),
};

}  // namespace

std::span<const CommandRow> snapshotCommands() {
    return rows;
}

}  // namespace tovex
