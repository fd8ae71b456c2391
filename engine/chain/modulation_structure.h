// The modulation generators as a structure: what feeds what, by which address, and how all this is kept in order after
// an edit.
#pragma once

#include "engine/shapes/sg.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace tovex {

using GeneratorList = std::vector<std::unique_ptr<SG>>;

inline constexpr int maxLevels = 512, maxIndicesPerLevel = 16;

/// Where the generator of an address was when it was last looked up. A remembered place is checked before it is used,
/// so it may go stale without harm; addresses outside the table are searched for.
class AddressBook {
public:
    /// Position of the first generator with this address, or -1. Fixed visuals have none. [audio]
    int find(const GeneratorList& generators, const SG_ID& address) noexcept;

private:
    std::array<std::array<std::int16_t, maxIndicesPerLevel>, maxLevels> places{};
};

/// Settings of the levels, one row each.
struct LevelTable {
    struct Row {
        float WH_P = 13.0f;  // proportion of the level's controls
        int WH_C = 21;       // colour of its generators
        bool WH_S = true;
        char WH_N[128] = "";
    };
    std::vector<Row> rows = std::vector<Row>(maxLevels);

    Row& operator[](int level) noexcept { return rows[level]; }
    const Row& operator[](int level) const noexcept { return rows[level]; }
};

bool feedsMainInput(const SG& source, const SG& target) noexcept;
/// The input slot of `target` that `source` feeds, or -1. Slots are fed from within the level.
int fedSlot(const SG& source, const SG& target) noexcept;

/// Marks what every slice computes: generators that run by themselves, and all that they feed.
void markMoving(std::span<SG* const> generators);

/// Brings the structure back into order: removes what is marked or feeds nothing, sorts by level and index, numbers
/// both without gaps and lets every link follow its generator. `parameters` are the generators of the effect slots.
/// Returns the removed generators. To keep an address, look its generator up before the call and read its address after
/// it.
GeneratorList tidyStructure(GeneratorList& generators, std::span<SG* const> parameters, LevelTable& levels);

/// Decides how each generator is shown, from what it is and what it drives.
void assignDisplayKinds(const GeneratorList& generators, std::span<SG* const> parameters,
                        const LevelTable& levels) noexcept;

}  // namespace tovex
