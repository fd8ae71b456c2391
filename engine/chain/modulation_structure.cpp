/*
 * Keeps the graph of generators consistent: which one feeds which, at what address, and how each
 * is drawn. A link is stored in the receiving generator as the address of its source, so removing
 * or renumbering generators would break it. tidyStructure therefore turns links into pointers,
 * removes what nothing needs, closes the gaps in the addresses and writes the links back. Display
 * kinds are found by following the same links to what a knob drives in the end, and markMoving
 * spreads its mark along them.
 */
#include "engine/chain/modulation_structure.h"

#include "engine/shapes/sg_looks.h"
#include "engine/shapes/value_operations.h"

#include <algorithm>
#include <utility>

namespace tovex {

// The table only remembers where an address was found last. An entry is checked before it is used,
// so after a sort or a removal a stale one costs a search, not a wrong answer. Generators with
// SG_IS_FIXED_VISUAL set are never found.
int AddressBook::find(const GeneratorList& generators, const SG_ID& address) noexcept {
    const auto standsAt = [&](std::size_t place) {
        const SG_Settings& settings = generators[place]->settings;
        return settings == address && !settings.SG_IS_FIXED_VISUAL;
    };
    const bool hasPlace =
        address.ID_LV >= 0 && address.ID_LV < maxLevels && address.ID_SG >= 0 && address.ID_SG < maxIndicesPerLevel;
    // An address outside the table gets this throwaway place, so the list is still searched for
    // it, but nothing is remembered.
    std::int16_t unused = 0;
    std::int16_t& place = hasPlace ? places[address.ID_LV][address.ID_SG] : unused;
    // A negative place becomes a huge unsigned number and fails the size check as well.
    if (static_cast<std::size_t>(place) < generators.size() && standsAt(static_cast<std::size_t>(place))) return place;
    for (std::size_t i = 0; i < generators.size(); ++i)
        if (standsAt(i)) {
            place = static_cast<std::int16_t>(i);
            return static_cast<int>(i);
        }
    return -1;
}

// The receiver keeps the link: CONNECTED_TO_PARENT in the target is the address of its source.
bool feedsMainInput(const SG& source, const SG& target) noexcept {
    return target.settings.CONNECTED_TO_PARENT_SG == source.settings.ID_SG &&
           target.settings.CONNECTED_TO_PARENT_LV == source.settings.ID_LV;
}

// Slots store an index without a level, so a feeder must be on the same level. If SGC_P starts
// with -1, 3, 3, a source with index 3 yields slot 1; further slots that it feeds are not
// reported.
int fedSlot(const SG& source, const SG& target) noexcept {
    if (source.settings.ID_LV != target.settings.ID_LV) return -1;
    const auto& feeders = target.settings.SGC_P;
    const auto found = std::find(feeders.begin(), feeders.end(), source.settings.ID_SG);
    return found == feeders.end() ? -1 : static_cast<int>(found - feeders.begin());
}

// Marks what has a mode other than follow or an operation other than thru, then whatever these
// feed, directly or through others. Flags are only set here, so they have to be false beforehand:
// one left over on a generator that merely follows would keep it off the list, and what it feeds
// might not be reached.
void markMoving(std::span<SG* const> generators) {
    std::vector<const SG*> moving;
    const auto mark = [&](SG& generator) {
        generator.settings.moves = true;
        moving.push_back(&generator);
    };
    for (SG* generator : generators) {
        const int operation = operationAt(generator->settings.SGC_GUI_CURRENT_IN[InputSlot::process]);
        if (generator->settings.SG_MODE != SgMode::follow || operation != ValueOperation::thru) mark(*generator);
    }
    // The list grows while it is walked, hence an index and no iterator. Whatever is marked
    // doesn't enter again, which also ends loops. A source with level -1 is left out: unconnected
    // inputs hold -1 too, and would seem to be fed by it.
    for (std::size_t i = 0; i < moving.size(); ++i)
        for (SG* generator : generators)
            if (!generator->settings.moves && moving[i]->settings.ID_LV >= 0 &&
                (feedsMainInput(*moving[i], *generator) || fedSlot(*moving[i], *generator) >= 0))
                mark(*generator);
}

namespace {

/// The links of one generator while addresses change.
struct Links {
    SG* owner;
    SG *mainInput = nullptr, *follow = nullptr, *label = nullptr;
    std::array<SG*, InputSlot::count> feeders{};
};

// Holds links as pointers, which stay valid while generators are sorted and renumbered. It has to
// be built while the old addresses still hold, and removed generators must stay alive until
// writeBack is done, which reads and writes them too.
class LinkKeeper {
public:
    LinkKeeper(const GeneratorList& generators, std::span<SG* const> parameters) {
        links.reserve(generators.size() + parameters.size());
        // An unconnected or unknown address becomes null, which writeBack turns into -1.
        const auto at = [&](int level, int index) -> SG* {
            const int place = index < 0 || level < 0 ? -1 : book->find(generators, { 0, level, 0, index });
            return place < 0 ? nullptr : generators[place].get();
        };
        const auto keep = [&](SG* owner) {
            const SG_Settings& s = owner->settings;
            Links& own = links.emplace_back(Links{ owner });
            own.mainInput = at(s.CONNECTED_TO_PARENT_LV, s.CONNECTED_TO_PARENT_SG);
            own.follow = at(s.CONNECTED_TO_CHILD_GUI_FOLLOW_LV, s.CONNECTED_TO_CHILD_GUI_FOLLOW_SG);
            own.label = at(s.CONNECTED_TO_CHILD_FX_LABEL_LV, s.CONNECTED_TO_CHILD_FX_LABEL_SG);
            for (std::size_t slot = 0; slot < own.feeders.size(); ++slot)
                own.feeders[slot] = at(s.ID_LV, s.SGC_P[slot]);
        };
        for (const auto& generator : generators) keep(generator.get());
        for (SG* parameter : parameters) keep(parameter);
    }

    /// True when something that is kept needs the generator.
    bool isNeeded(const SG* source) const noexcept {
        // Follow and label links keep nothing alive, and neither does a generator that feeds only
        // itself.
        return std::any_of(links.begin(), links.end(), [source](const Links& own) {
            return own.owner != source && !own.owner->to_delete &&
                   (own.mainInput == source ||
                    std::find(own.feeders.begin(), own.feeders.end(), source) != own.feeders.end());
        });
    }

    void writeBack() const noexcept {
        // A link to a removed generator is cut; the others take the new address of their target.
        const auto write = [](const SG* target, int& level, int& index) {
            const bool stays = target != nullptr && !target->to_delete;
            level = stays ? target->settings.ID_LV : -1;
            index = stays ? target->settings.ID_SG : -1;
        };
        for (const Links& own : links) {
            SG_Settings& s = own.owner->settings;
            write(own.mainInput, s.CONNECTED_TO_PARENT_LV, s.CONNECTED_TO_PARENT_SG);
            write(own.follow, s.CONNECTED_TO_CHILD_GUI_FOLLOW_LV, s.CONNECTED_TO_CHILD_GUI_FOLLOW_SG);
            if (s.CONNECTED_TO_CHILD_FX_LABEL_LV >= 0)  // otherwise it names an effect parameter, which never moves
                write(own.label, s.CONNECTED_TO_CHILD_FX_LABEL_LV, s.CONNECTED_TO_CHILD_FX_LABEL_SG);
            // Takes the level that `write` also sets, as slots have no field for it. None is
            // needed: a level is renumbered as a whole, so feeder and owner stay together.
            int level = -1;
            for (std::size_t slot = 0; slot < own.feeders.size(); ++slot)
                write(own.feeders[slot], level, s.SGC_P[slot]);
        }
    }

private:
    std::unique_ptr<AddressBook> book = std::make_unique<AddressBook>();
    std::vector<Links> links;
};

bool comesBefore(const std::unique_ptr<SG>& a, const std::unique_ptr<SG>& b) noexcept {
    return std::pair(a->settings.ID_LV, a->settings.ID_SG) < std::pair(b->settings.ID_LV, b->settings.ID_SG);
}

}  // namespace

// Hands the removed generators to the caller, who then owns them. On return, links and level table
// fit the new addresses.
GeneratorList tidyStructure(GeneratorList& generators, std::span<SG* const> parameters, LevelTable& levels) {
    // Such a level would have no entry in the level table that is read below.
    for (const auto& generator : generators)
        if (generator->settings.ID_LV < 0 || generator->settings.ID_LV >= maxLevels) generator->to_delete = true;
    const LinkKeeper links(generators, parameters);

    // If A feeds B, B feeds C and C feeds nothing, listed in this order, the passes remove C, then
    // B, then A; a fourth finds nothing and ends the loop.
    for (bool hasChanged = true; std::exchange(hasChanged, false);)  // what fed only a removed one is removed next
        for (const auto& generator : generators)
            if (!generator->to_delete && !links.isNeeded(generator.get())) generator->to_delete = hasChanged = true;

    const auto firstRemoved = std::stable_partition(generators.begin(), generators.end(),
                                                    [](const auto& generator) { return !generator->to_delete; });
    GeneratorList removed(std::make_move_iterator(firstRemoved), std::make_move_iterator(generators.end()));
    generators.erase(firstRemoved, generators.end());
    std::stable_sort(generators.begin(), generators.end(), comesBefore);

    LevelTable tidied;
    int level = -1, index = 0, oldLevel = -1;
    // Empty levels close up: (0,0), (2,1), (2,4) become (0,0), (1,0), (1,1), and level 1 takes
    // over the entry of level 2. This relies on the sort, which puts the generators of a level
    // side by side.
    for (const auto& generator : generators) {
        SG_ID& address = generator->settings;
        if (std::exchange(oldLevel, address.ID_LV) != address.ID_LV) {
            tidied[++level] = levels[address.ID_LV];
            index = 0;
        }
        address.ID_LV = level;
        address.ID_SG = index++;
    }
    levels = std::move(tidied);
    // Only now do all targets carry their new addresses.
    links.writeBack();
    return removed;
}

namespace {

constexpr float wideProportion = 1.2f, widening = 1.7f;

/// Curves are wide in the level, knobs narrow. Both keep their right edge.
void setWidth(SG_Looks& looks, float levelProportion, bool wide) noexcept {
    // A box of 10 by 10 in a level of proportion 1 gives 1, so it is narrow. Widened, it measures
    // 17, and its left edge moves by 10 - 17 = -7.
    const bool isWide = levelProportion * looks.SG_GUI_W / looks.SG_GUI_H > wideProportion;
    if (isWide == wide) return;
    const float newWidth = wide ? looks.SG_GUI_W * widening : looks.SG_GUI_W / widening;
    looks.SG_GUI_X += looks.SG_GUI_W - newWidth;
    looks.SG_GUI_W = newWidth;
}

/// What a knob drives, which decides how it is drawn.
class DrivenThings {
public:
    DrivenThings(const GeneratorList& allGenerators, std::span<SG* const> allParameters) noexcept
        : generators(allGenerators), parameters(allParameters) {}

    // 1 stands for bipolar values, 2 for a trigger, 0 for other slots or a knob that drives
    // nothing. The lowest one found wins: offset and trigger together give 1. If chains end only
    // at values that `count` ignores, the result is 3.
    int displayKind(const SG& knob) noexcept {
        // One object serves many knobs, so the last one's kinds have to go.
        hasKind = {};
        if (!followMainInputs(knob, 0)) {  // it feeds input slots only: the first of them decides
            const int slot = firstFedSlot(knob);
            if (slot < 0) return 0;
            count(slot);
        }
        const auto first = std::find(hasKind.begin(), hasKind.end(), true);
        return static_cast<int>(first - hasKind.begin());
    }

private:
    void count(int shownValue) noexcept {
        if (shownValue < 0 || shownValue >= InputSlot::count) return;
        const bool isBipolar = shownValue == InputSlot::offset || shownValue == InputSlot::mixer;
        hasKind[isBipolar ? 1 : shownValue == InputSlot::trigger ? 2 : 0] = true;
    }

    /// Counts the kinds at the far ends of the chains; false when `source` feeds no main input.
    bool followMainInputs(const SG& source, std::size_t depth) noexcept {
        if (depth > generators.size()) return false;  // a loop
        bool feedsSomething = false;
        const auto visit = [&](const SG& target) {
            if (&target == &source || !feedsMainInput(source, target)) return;
            feedsSomething = true;
            // Only the end of a chain counts: if the knob feeds A and A feeds B, what B shows
            // decides.
            if (!followMainInputs(target, depth + 1)) count(target.looks->SG_GUI_SHOWS_IS);
        };
        for (const auto& generator : generators) visit(*generator);
        for (const SG* parameter : parameters) visit(*parameter);
        return feedsSomething;
    }

    int firstFedSlot(const SG& source) const noexcept {
        // If it feeds slots of several generators, their order in the list decides.
        for (const auto& generator : generators)
            if (const int slot = fedSlot(source, *generator); slot >= 0 && generator.get() != &source) return slot;
        return -1;
    }

    const GeneratorList& generators;
    std::span<SG* const> parameters;
    std::array<bool, 3> hasKind{};
};

}  // namespace

// Needs levels within the table, as tidyStructure leaves them. Modes other than lfo and follow
// keep their kind and width.
void assignDisplayKinds(const GeneratorList& generators, std::span<SG* const> parameters,
                        const LevelTable& levels) noexcept {
    // Beyond the 0 to 3 that displayKind can return.
    constexpr int operationKnob = 4;
    DrivenThings driven(generators, parameters);
    for (const auto& generator : generators) {
        SG_Settings& s = generator->settings;
        SG_Looks& looks = *generator->looks;
        const float proportion = levels[s.ID_LV].WH_P;
        // Kind 1 is the bipolar one, whose neutral position is the middle.
        if (looks.SG_GUI_SHOWS_AS_FORCED == 1) s.SG_GUI_POS_DEFAULT = 0.5f;

        const bool hasSlotLink = std::any_of(s.SGC_P.begin(), s.SGC_P.end(), [](int feeder) { return feeder != -1; });
        if (s.SG_MODE == SgMode::lfo || (s.SG_MODE == SgMode::follow && hasSlotLink)) {
            s.SG_GUI_SHOWS_AS = showsAsCurve;
            setWidth(looks, proportion, true);
        } else if (s.SG_MODE == SgMode::follow) {
            // The cases go by rank: a connected main input beats a forced kind, which beats the
            // operation. What the knob drives matters only if none of them applies.
            const int operation = operationAt(s.SGC_GUI_FOLLOW_OUT[InputSlot::process]);
            if (s.CONNECTED_TO_PARENT_SG != -1)
                s.SG_GUI_SHOWS_AS = showsAsCurve;
            else if (looks.SG_GUI_SHOWS_AS_FORCED >= 0)
                s.SG_GUI_SHOWS_AS = looks.SG_GUI_SHOWS_AS_FORCED;
            else if (operation >= ValueOperation::input && operation <= ValueOperation::subLevel)
                s.SG_GUI_SHOWS_AS = operationKnob;
            else
                s.SG_GUI_SHOWS_AS = driven.displayKind(*generator);
            // This includes the curve of a generator that has just its main input connected: it
            // stays narrow, unlike the ones above.
            setWidth(looks, proportion, false);
        }
    }
}

}  // namespace tovex
