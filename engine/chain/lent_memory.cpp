/*
 * Keeps two rings filled with objects whose vectors already have their room, so that the taking
 * side needs no allocation. refill tops both up; copyOf and takeSlotValues each pop one object and
 * hand its ownership to the caller.
 */
#include "engine/chain/lent_memory.h"

namespace tovex {

void LentMemory::refill() {
    while (!curves.isFull()) {
        auto curve = std::make_unique<KELO_SHAPE_Store>();
        curve->segments.reserve(segmentRoom);
        curves.push(curve);
    }
    while (!slotValues.isFull()) {
        auto slots = std::make_unique<SG_EDITOR_SGC_FOR_GUI_UPDATE>();
        slots->extra_list.reserve(markRoom);
        slotValues.push(slots);
    }
}

std::unique_ptr<KELO_SHAPE_Store> LentMemory::copyOf(const KELO_SHAPE_Store& shape) noexcept {
    std::unique_ptr<KELO_SHAPE_Store> copy;
    // The size is checked first, so a shape that is too long doesn't use up a curve.
    if (!fits(shape) || !curves.pop(copy)) return nullptr;
    copy->linked = shape.linked, copy->start = shape.start, copy->speed = shape.speed;
    // Stays within the room reserved by refill, as fits has allowed at most segmentRoom segments.
    copy->segments.assign(shape.segments.begin(), shape.segments.end());
    copy->display_in = shape.display_in, copy->display_out = shape.display_out;
    copy->display_speed = shape.display_speed;
    copy->grid = shape.grid;
    return copy;
}

std::unique_ptr<SG_EDITOR_SGC_FOR_GUI_UPDATE> LentMemory::takeSlotValues() noexcept {
    std::unique_ptr<SG_EDITOR_SGC_FOR_GUI_UPDATE> values;
    slotValues.pop(values);
    return values;
}

}  // namespace tovex
