// The link between editor and engine: two rings of records, one in each direction. Neither side ever waits.
#pragma once

#include "engine/chain/command.h"
#include "engine/dsp/toolbox/spsc_ring.h"

#include <vector>

namespace tovex {

using CommandRing = SpscRing<CommandRecord, 8192>;

/// Appends everything in the ring to `in`. A reader that has fallen far behind catches up: above 4096 records the
/// oldest 4095 are moved to `dropped`.
void drain(CommandRing& ring, std::vector<CommandRecord>& in, std::vector<CommandRecord>& dropped) noexcept;

/// Sends the pending records in order and empties `out`. What doesn't fit into the ring is moved to `dropped`.
void push(std::vector<CommandRecord>& out, CommandRing& ring, std::vector<CommandRecord>& dropped) noexcept;

}  // namespace tovex
