// Which controls a preset leaves alone.
#pragma once

#include "engine/shapes/sg.h"

#include <array>

namespace tovex {

/// One flag per master, by position: the user has locked it against presets.
using UserLocks = std::array<bool, 256>;

/// `category` is SG_VPG[KELO_VPG_LOCK], `lockMode` the chain's PresetLockMode: -1 off, 0..2 one of the levels, 3 the
/// user's own locks.
inline bool isLockedAgainstPresets(int category, int masterIndex, int lockMode, const UserLocks& userLocks) noexcept {
    constexpr unsigned keptCategories[] = { 0x59, 0x6A, 0x74 };  // bit n = lock category n
    if (lockMode == 3) return static_cast<std::size_t>(masterIndex) < userLocks.size() && userLocks[masterIndex];
    return lockMode >= 0 && lockMode < 3 && category >= 0 && category <= 6 &&
           (keptCategories[lockMode] >> category & 1u) != 0;
}

}  // namespace tovex
