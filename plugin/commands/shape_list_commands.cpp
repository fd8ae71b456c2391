// Changes to a generator's list of shapes, from the menu of a curve and from the tiles of the shape editor.

#include "engine/chain/messages/shape_messages.h"
#include "engine/shapes/factory_shapes.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;
using Shape = KELO_SHAPE_Store;

// The six numbers of a segment are x and y of its start, of its bend and of its end.
KELO_SHAPE_Store line(std::initializer_list<KELO_SHAPE_SEGMENT_Store> segments) {
    Shape shape;
    shape.segments = segments;
    return shape;
}

// Start and end have the same height, and the bend at 0.5, 0.5 is the one that createBasicRetime
// uses for straight lines.
KELO_SHAPE_Store flatLine(float height) {
    return line({ { 0.0f, height, 0.5f, 0.5f, 1.0f, height } });
}

/// Inserts a shape after another one and shows it. In an empty list it becomes the only one.
void insertBehind(ShapeEdit& edit, int after, Shape shape) {
    const int count = static_cast<int>(edit.shapes.size()),
              place = after < 0 ? std::min(1, count) : std::min(after, count - 1) + 1;
    edit.shapes.insert(edit.shapes.begin() + place, std::move(shape));
    edit.selected = place;
}

// --- From the menu of a curve

void insertShape(Processor& processor, const command::InsertShape& command, COMMAND_POST& record) {
    const auto* const shape = record.payload.get<Shape>();
    if (shape == nullptr) return;
    changeShapesOnFace(processor, command.generator, [&](ShapeEdit& edit) {
        if (edit.isFull()) return false;
        insertBehind(edit, command.after, *shape);
        // Computed after the insertion, because both the new shape's place and the larger count
        // enter into it. Inserting behind shape 1 of 4 asks for step 2 of 5.
        edit.morph = positionOfStep(edit.selected, static_cast<int>(edit.shapes.size()));
        return true;
    });
}

void removeShape(Processor& processor, const command::RemoveShape& command) {
    changeShapesOnFace(processor, command.generator, [&](ShapeEdit& edit) {
        const int count = static_cast<int>(edit.shapes.size());
        // The last remaining shape can't be removed. An index outside the list is limited, not
        // refused: of 3 shapes, index 7 removes the one at 2.
        if (count < 2) return false;
        edit.shapes.erase(edit.shapes.begin() + std::clamp(command.shape, 0, count - 1));
        return true;
    });
}

void startWithShape(Processor& processor, const command::StartWithShape& command, COMMAND_POST& record) {
    const auto* const shape = record.payload.get<Shape>();
    if (shape == nullptr) return;
    changeShapesOnFace(processor, command.generator, [&](ShapeEdit& edit) {
        // The whole list is replaced by one shape, so isFull needn't be asked, and the morph goes
        // back to its start.
        edit.shapes.assign(1, *shape);
        edit.morph = 0.0f;
        return true;
    });
}

/// Moves the shape at order[i] to i. The current shape stays current.
bool reorder(ShapeEdit& edit, std::span<const std::uint8_t> order) {
    std::vector<std::uint8_t> present(edit.shapes.size());
    std::iota(present.begin(), present.end(), std::uint8_t{ 0 });
    // Rejects an order with a missing, repeated or foreign index, or with the wrong length.
    // Without this, the loop below could read outside the list or move the same shape twice. The
    // indices are bytes, so a list may hold at most 256 shapes.
    if (!std::is_permutation(order.begin(), order.end(), present.begin(), present.end())) return false;
    std::vector<Shape> sorted;
    for (const int from : order) {
        // The current index refers to the old order. With the order 2, 0, 1 and shape 0 current,
        // the selection becomes 1, where that shape now stands.
        if (from == edit.current) edit.selected = static_cast<int>(sorted.size());
        sorted.push_back(std::move(edit.shapes[static_cast<std::size_t>(from)]));
    }
    edit.shapes = std::move(sorted);
    // An empty list passes the test above, but nothing has been changed then, so it is reported as
    // refused.
    return !edit.shapes.empty();
}

void reverseShapes(Processor& processor, const command::ReverseShapes& command) {
    changeShapesOnFace(processor, command.generator, [](ShapeEdit& edit) {
        std::vector<std::uint8_t> order(edit.shapes.size());
        // Counting up through reverse iterators fills the order from its end: 4 shapes give 3, 2,
        // 1, 0. If shape 1 was current, reorder selects place 2.
        std::iota(order.rbegin(), order.rend(), std::uint8_t{ 0 });
        return reorder(edit, order);
    });
}

void scaleShapes(Processor& processor, const command::ScaleShapes& command, COMMAND_POST& record) {
    if (!std::isfinite(command.scale) || !std::isfinite(command.centre)) return;
    // The centre is the height that stays put. With a scale of 0.5 around 0.5, a height of 1
    // becomes 0.75 and 0 becomes 0.25. With a scale of 2, a height of 1 would reach 1.5 and is cut
    // to 1, so scaling back doesn't restore it.
    const auto scaled = [&](float y) { return clamp01(command.scale * y + (1.0f - command.scale) * command.centre); };
    const auto* const only = record.payload.get<Shape>();
    changeShapesOnFace(processor, command.generator, [&](ShapeEdit& edit) {
        // The payload is optional. If there is a shape, it first replaces the list and is then
        // scaled like any other; without one, the present shapes are scaled.
        if (only != nullptr) {
            edit.shapes.assign(1, *only);
            edit.morph = 0.0f;
        }
        for (Shape& shape : edit.shapes)
            for (auto& segment : shape.segments) segment.y1 = scaled(segment.y1), segment.y2 = scaled(segment.y2);
        // The list is rebuilt from nothing, so it holds at most the range and the offset control.
        // Each entry has the control's present position and a second one, 1 for range and 0 for
        // offset. A place without a control is skipped.
        edit.controls.clear();
        for (const auto& [place, opened] : { std::pair(command.rangeControl, 1.0f), { command.offsetControl, 0.0f } })
            if (const auto* const control = processor.fx_chain.host.at(place))
                edit.controls.push_back({ place, control->position(), opened });
        return true;
    });
}

/// Replaces all shapes by two that morph evenly into each other.
void startWithPair(Processor& processor, const SG_ID& generator, Shape first, Shape second) {
    changeShapesOnFace(processor, generator, [&](ShapeEdit& edit) {
        edit.shapes = { first, second };
        edit.morph = 0.0f;
        edit.settings.SG_SHAPE_MORPH_MODE = MorphMode::linear;
        return true;
    });
}

void createBasicMorph(Processor& processor, const command::CreateBasicMorph& command) {
    struct Pair {
        int shape;
        bool isCentred;
    };
    // The choice in the command is an index into this table, so its order matters.
    // FactoryShape::count stands for the line, which is made from two flat lines below and never
    // reaches _fill_factory_shape.
    constexpr Pair pairs[] = {
        { FactoryShape::count, false },  // a rising line
        { FactoryShape::sine, false },  { FactoryShape::triangle, false }, { FactoryShape::square, false },
        { FactoryShape::sine, true },   { FactoryShape::triangle, true },  { FactoryShape::square, true },
    };
    if (command.choice < 0 || command.choice >= static_cast<int>(std::size(pairs))) return;
    const Pair& pair = pairs[command.choice];
    // The morph runs from a flat line at 0 to a flat line at 1, so its level rises with the morph
    // position.
    if (pair.shape == FactoryShape::count)
        return startWithPair(processor, command.generator, flatLine(0.0f), flatLine(1.0f));
    Shape flat, full;
    // Only the first of the two shapes depends on isCentred; the second is the same for both
    // variants of a pair.
    _fill_factory_shape(&flat, pair.shape, true, pair.isCentred);
    _fill_factory_shape(&full, pair.shape, false, false);
    startWithPair(processor, command.generator, flat, full);
}

void createBasicRetime(Processor& processor, const command::CreateBasicRetime& command) {
    // Start and end are fixed at 0, 0 and 1, 1, so only the bend tells these curves apart.
    const auto bent = [](float cx, float cy) { return line({ { 0.0f, 0.0f, cx, cy, 1.0f, 1.0f } }); };
    const auto straight = bent(0.5f, 0.5f);
    // Indexed by the choice in the command, like the table in createBasicMorph. In the last pair,
    // the first shape falls from 1 to 0 at the middle and rises again, and the second is its
    // mirror image.
    const std::pair<Shape, Shape> pairs[] = {
        { straight, bent(0.8f, 0.2f) },                                  // groove
        { straight, bent(0.2f, 0.8f) },                                  // inverted
        { straight, line({ { 0.0f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } }) },  // reverse
        { line({ { 0.0f, 1.0f, 0.5f, 0.5f, 0.5f, 0.0f }, { 0.5f, 0.0f, 0.5f, 0.5f, 1.0f, 1.0f } }),
          line({ { 0.0f, 0.0f, 0.5f, 0.5f, 0.5f, 1.0f }, { 0.5f, 1.0f, 0.5f, 0.5f, 1.0f, 0.0f } }) },  // both ways
    };
    if (command.choice < 0 || command.choice >= static_cast<int>(std::size(pairs))) return;
    startWithPair(processor, command.generator, pairs[command.choice].first, pairs[command.choice].second);
}

// --- From the shape editor

void replaceShapes(Processor& processor, const command::ReplaceShapes& command, COMMAND_POST& record) {
    const auto* const source = record.payload.get<SG>();
    // An empty source would leave the generator without shapes, so it is refused before the edit
    // begins.
    if (source == nullptr || source->SG_LFO_SHAPE.empty()) return;
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        edit.shapes = source->SG_LFO_SHAPE;
        // A longer list loses the shapes beyond SG::maxShapes. The loop below runs over the
        // shortened list, so only tiles that exist are flashed.
        if (edit.shapes.size() > SG::maxShapes) edit.shapes.resize(SG::maxShapes);
        for (int i = 0; i < static_cast<int>(edit.shapes.size()); ++i) edit.flashes.push_back(i);
        return true;
    });
}

void addShape(Processor& processor, const command::AddShape& command) {
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        if (edit.isFull()) return false;
        // An empty list has no current shape to copy, so a flat line is added even if none was
        // asked for. This also keeps the index below valid.
        const bool isFlat = command.isFlat || edit.shapes.empty();
        const float height = std::isfinite(command.height) ? clamp01(command.height) : 0.5f;
        // The new shape is a full copy made before the insertion, which may move the list's
        // memory. A height that isn't finite becomes 0.5.
        insertBehind(edit, std::max(command.after, 0),
                     isFlat ? flatLine(height) : Shape(edit.shapes[static_cast<std::size_t>(edit.current)]));
        edit.flashes = { edit.selected };
        return true;
    });
}

void addKeepingCurrent(Processor& processor, const command::AddKeepingCurrent& command, COMMAND_POST& record) {
    const auto* const shape = record.payload.get<Shape>();
    if (shape == nullptr) return;
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        if (edit.isFull()) return false;
        Shape next = *shape;
        // The sent shape takes the current place, and the one that stood there is inserted behind
        // command.after and selected. With A and B, A current, X sent and after = 0, the list
        // becomes X, A, B with A selected.
        if (!edit.shapes.empty()) std::swap(next, edit.shapes[static_cast<std::size_t>(edit.current)]);
        insertBehind(edit, std::max(command.after, 0), std::move(next));
        edit.flashes = { edit.selected };
        return true;
    });
}

void appendShape(Processor& processor, const command::AppendShape& command, COMMAND_POST& record) {
    const auto* const shape = record.payload.get<Shape>();
    if (shape == nullptr) return;
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        if (edit.isFull()) return false;
        // SG::maxShapes lies beyond the last index, so insertBehind limits it and the shape goes
        // to the end.
        insertBehind(edit, SG::maxShapes, *shape);
        edit.flashes = { edit.selected };
        return true;
    });
}

void deleteShape(Processor& processor, const command::DeleteShape& command) {
    bool isInGridEditor = false;
    const auto remove = [&](ShapeEdit& edit) {
        // The flag is captured by reference, so its value at the time of the call counts. In the
        // grid editor the last shape can't be deleted: of 4 shapes, 0 to 2 can go there, and 0 to
        // 3 elsewhere.
        const int count = static_cast<int>(edit.shapes.size()), last = isInGridEditor ? count - 2 : count - 1;
        if (count < 2 || command.shape < 0 || command.shape > last) return false;
        edit.shapes.erase(edit.shapes.begin() + command.shape);
        edit.joinsLastStep = !command.storesUndo;
        // The selection follows the current shape: with shape 2 current, deleting shape 0 selects
        // 1. If the last of 4 shapes is current and deleted, 3 is limited to 2. In the grid editor
        // the selection isn't set here.
        if (!isInGridEditor)
            edit.selected = std::min(command.shape < edit.current ? edit.current - 1 : edit.current, count - 2);
        return true;
    };
    // In the grid editor, curves that were chosen can be deleted again. UNDO restores the shapes from before its work.
    changeShapesDirectly(processor, command.generator, [&](ShapeEdit& edit) {
        isInGridEditor = edit.grid.isOn();
        return isInGridEditor && remove(edit);
    });
    // Reached with the flag still false if the direct change was refused because no grid work is
    // going on. Once the flag is set, the ordinary way is skipped, even if remove has refused the
    // index.
    if (!isInGridEditor) changeShapes(processor, command.generator, remove);
}

// An undo first tries to step through the shapes. Only if there is no step left does it cancel the
// grid session on this generator. A redo never ends the session.
void undoShapes(Processor& processor, const command::UndoShapes& command) {
    if (stepThroughShapes(processor, command.generator, command.isRedo)) return;
    if (!command.isRedo && processor.grid_session.isOn(command.generator)) processor.grid_session.finish(true);
}

void reorderShapes(Processor& processor, const command::ReorderShapes& command) {
    // The count must fit the array in the command, since the span below covers just that many
    // entries. Whether they form a valid order is checked by reorder.
    if (command.count < 0 || command.count > static_cast<int>(command.order.size())) return;
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        return reorder(edit, { command.order.data(), static_cast<std::size_t>(command.count) });
    });
}

constexpr CommandRow rows[] = {
    inService<insertShape>(),       inService<removeShape>(),   inService<startWithShape>(),
    inService<reverseShapes>(),     inService<scaleShapes>(),   inService<createBasicMorph>(),
    inService<createBasicRetime>(), inService<replaceShapes>(), inService<addShape>(),
    inService<addKeepingCurrent>(), inService<appendShape>(),   inService<deleteShape>(),
    inService<undoShapes>(),        inService<reorderShapes>(),
};

}  // namespace

std::span<const CommandRow> shapeListCommands() {
    return rows;
}

}  // namespace tovex
