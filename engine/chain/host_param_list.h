// Which controls the host gets, under which names, and how the list stays connected to the controls.
#pragma once

#include "engine/chain/host_param.h"
#include "engine/chain/modulation_structure.h"

#include <string_view>

namespace juce {
class String;
}

namespace tovex {

using HostParamList = std::vector<std::unique_ptr<KELO_HOST_PARAM>>;

/// "+FREE;RUN:VOLUME::help" becomes "Free Run". A tag ":NAME_..." replaces the caption.
juce::String hostNameOf(std::string_view label);

/// One parameter for every master with a host index, in the order of these indices. The order is the host's numbering
/// and the names are its keys, so both must stay the same for a given structure.
/// `needsLook` is raised by everything that the next block must take over from one of them.
HostParamList makeHostParams(const GeneratorList& masters, std::atomic<bool>& needsLook);

/// After the masters have been rebuilt: the n-th parameter of a host index belongs to its n-th master, or to none.
void relinkHostParams(const HostParamList& parameters, const GeneratorList& masters) noexcept;

}  // namespace tovex
