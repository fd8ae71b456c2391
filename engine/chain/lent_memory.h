// Curves and slot values on their way to the editor. The window lends the memory, the audio thread fills it, and it
// returns as the payload of a report. So no block allocates, and the window never enters the engine.
#pragma once

#include "engine/dsp/toolbox/spsc_ring.h"
#include "engine/shapes/sg_processor.h"

#include <memory>

namespace tovex {

class LentMemory {
public:
    /// [window] once a frame, or as often as it reads reports
    void refill();

    static bool fits(const KELO_SHAPE_Store& shape) noexcept { return shape.segments.size() <= segmentRoom; }
    /// Null when all lent memory is in use: try again later. [audio]
    std::unique_ptr<KELO_SHAPE_Store> copyOf(const KELO_SHAPE_Store& shape) noexcept;
    /// Its `extra_list` has room that must not be outgrown.
    std::unique_ptr<SG_EDITOR_SGC_FOR_GUI_UPDATE> takeSlotValues() noexcept;

private:
    static constexpr std::size_t segmentRoom = 2048, markRoom = 256;
    SpscRing<std::unique_ptr<KELO_SHAPE_Store>, 32> curves;
    SpscRing<std::unique_ptr<SG_EDITOR_SGC_FOR_GUI_UPDATE>, 8> slotValues;
};

}  // namespace tovex
