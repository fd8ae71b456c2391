/*
 * Resets the effects first, then the nodes in both lists of the modulation tree.
 */
#include "engine/chain/song_start.h"

#include "engine/chain/engine_fx_chain.h"
#include "engine/effects/engine_fx.h"
#include "engine/shapes/modulation_tree.h"

namespace tovex {

void beginSong(Engine_FX_Chain& chain) noexcept {
    for (const auto& slot : chain.FX_CHAIN)
        if (slot->effect != nullptr) slot->effect->reinitialise();
    // Without a tree the effects are already reset, but NEEDS_PRE_INIT stays as it was.
    if (chain.tree == nullptr) return;
    for (const auto* const nodes : { &chain.tree->SG_PROC_CHAIN, &chain.tree->SG_PROC_ROOTS })
        for (const auto& node : *nodes) node->beginSong();
    chain.NEEDS_PRE_INIT = true;
}

}  // namespace tovex
