// What reports of the engine need before the editor reads them.
#pragma once

#include "engine/chain/command.h"
#include "engine/chain/ffx_element.h"
#include "engine/shapes/sg.h"

#include <memory>
#include <vector>

namespace tovex {

/// The payload of the element list: one element for each master, in this order.
using ElementList = std::vector<std::unique_ptr<FFX_Element>>;

FFX_TRAIL_Struct trailOf(const SG_Settings& settings, bool isPlaying) noexcept;

/// The audio thread sends a value with its unit. This writes the text, and leaves every other record alone. [outside]
void writeValueText(COMMAND_POST& record);

}  // namespace tovex
