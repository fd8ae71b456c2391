// What the engine's reports need before the editor reads them.
#pragma once

#include "engine/chain/command.h"
#include "engine/chain/ffx_element.h"
#include "engine/shapes/sg_processor.h"

#include <memory>
#include <vector>

namespace tovex {

/// The payload of the element list: one element for each master, in this order.
using ElementList = std::vector<std::unique_ptr<FFX_Element>>;

FFX_TRAIL_Struct trailOf(const SG_Settings& settings) noexcept;

/// The curve that the window draws for a generator.
inline const KELO_SHAPE_Store& shownCurveOf(const SG& sg) noexcept {
    return sg.display_shape != nullptr ? *sg.display_shape : sg.SG_LFO_SHAPE_MORPHED;
}

/// What the shape editor's knobs show. Writes no more marks than `target` has room for. [audio]
void writeSlotValues(SG_EDITOR_SGC_FOR_GUI_UPDATE& target, const SG& sg,
                     const SG_EDITOR_SGC_FOR_GUI_UPDATE& present) noexcept;

/// The audio thread sends values as numbers. This writes their texts (report::ValueText and report::SlotText), and
/// leaves every other record alone. [outside]
void writeValueText(COMMAND_POST& record);

}  // namespace tovex
