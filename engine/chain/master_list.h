// The controls that host and view see: a copy of every exposed generator, and the nine plates that the face is drawn
// on.
#pragma once

#include "engine/chain/modulation_structure.h"

namespace tovex {

using FixedVisuals = std::array<std::unique_ptr<SG>, 9>;

/// BACK, FRONT, PLAQUE 1 and 2, SUPERFORM 1 to 5.
FixedVisuals makeFixedVisuals();

/// In the order in which the view draws and numbers its elements.
GeneratorList makeMasterList(const GeneratorList& generators, const FixedVisuals& visuals);
/// Takes over what the generator does; the master keeps its looks. [audio]
void updateMaster(SG& master, const SG_Settings& generator) noexcept;

}  // namespace tovex
