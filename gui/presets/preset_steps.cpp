/*
 * Finds list entries by name and works out the place that a step or a random draw leads to. Both
 * take the current place apart, choose among the whole list, the entries that pass a filter or the
 * names in a pack, and put a new code together. Pack names go through findPreset to get back to an
 * index in the list. The caller has to store the returned place: the cursor in RandomWalk is the
 * one state that changes here between calls.
 */
#include "gui/presets/preset_steps.h"

#include "engine/chain/preset_trailer.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr int filterCount = 10;

const PRESET_PACK* packOf(const PresetPacks& packs, int section) {
    // A section below firstPack gives a negative difference, which the cast turns into a huge
    // index, so one comparison covers both ends.
    const auto index = static_cast<std::size_t>(section - PresetPlace::firstPack);
    return index < packs.size() ? packs[index].get() : nullptr;
}

/// The same preset if the list has it, otherwise the selection stays.
PresetPlace placeInPack(const juce::StringArray& items, const PRESET_PACK& pack, PresetPlace from, int place) {
    // The code moves on even if the name isn't found: place 3 of section 11 gives 110003 while
    // selected stays as it was.
    const int found = findPreset(items, pack.presets[place]);
    return { found >= 0 ? found : from.selected, from.section() * PresetPlace::sectionSize + place };
}

}  // namespace

juce::String presetPath(const juce::String& item) {
    juce::String path = item;
    takeRankTag(path);
    return path;
}

juce::String presetName(const juce::String& item) {
    return presetPath(item).fromLastOccurrenceOf("/", false, false);
}

bool passesFilter(const juce::String& item, int filter) {
    if (filter <= 0) return true;
    juce::String path = item;
    const auto marks = takeRankTag(path);
    if (!marks) return false;
    if (filter == 1) return marks->isUsers && path.fromLastOccurrenceOf("/", false, false) != "INIT";
    if (filter == 2) return marks->isFavourite;
    // Filter 3 compares with 'A' and filter 10 with 'H'; higher numbers match nothing.
    return filter <= filterCount && marks->group == 'A' + filter - 3;
}

int findPreset(const juce::StringArray& items, const juce::String& name) {
    using Test = bool (*)(const juce::String& item, const juce::String& name);
    constexpr Test tests[] = {
        [](const juce::String& item, const juce::String& wanted) { return presetPath(item) == wanted; },
        [](const juce::String& item, const juce::String& wanted) { return presetPath(item).equalsIgnoreCase(wanted); },
        [](const juce::String& item, const juce::String& wanted) {
            return presetName(item).equalsIgnoreCase(wanted.fromLastOccurrenceOf("/", false, false));
        },
        [](const juce::String& item, const juce::String& wanted) { return item.containsIgnoreCase(wanted); },
    };
    // Each test goes through the whole list before a looser one starts, so an exact path further
    // down wins over a partial match near the top.
    for (const Test matches : tests)
        for (int i = 0; i < items.size(); ++i)
            if (matches(items[i], name)) return i;
    return -1;
}

std::optional<PresetPlace> steppedPreset(const juce::StringArray& items, const PresetPacks& packs, PresetPlace from,
                                         bool forwards) {
    const int section = from.section(), direction = forwards ? 1 : -1;
    // A place of 10000 or more would spill into the next section's code, so later entries are left
    // out.
    const int count = std::min(items.size(), PresetPlace::sectionSize);
    if (count == 0) return {};
    // Where a preset was deleted, the next one has already taken its place.
    const bool isGap = from.selected < 0 && from.code >= 0;
    // With code 20005 and nothing selected, a step forwards counts from 4 and looks at 5 first;
    // backwards it counts from 5 and looks at 4.
    const int here = from.place() - (isGap && forwards ? 1 : 0);
    if (section == 0) {
        const int next = count == 1 ? 0 : (from.selected >= 0 ? from.selected : here) + direction;
        if (next < 0 || next >= count) return {};
        return PresetPlace{ next, next };
    }
    if (section <= filterCount) {
        for (int i = juce::jlimit(-1, count, here + direction); i >= 0 && i < count; i += direction)
            if (passesFilter(items[i], section)) return PresetPlace{ i, section * PresetPlace::sectionSize + i };
        return {};
    }
    const auto* const pack = packOf(packs, section);
    if (pack == nullptr) return {};
    // If the pack has shrunk to 3 names while the place is 7, a step back lands on 2, its last.
    const int next = std::min(here, pack->presets.size()) + direction;
    if (next < 0 || next >= pack->presets.size()) return {};
    return placeInPack(items, *pack, from, next);
}

RandomWalk::RandomWalk(juce::int64 seed) {
    juce::Random random(seed);
    for (int& number : table) number = random.nextInt(10000);
}

int RandomWalk::step(bool forwards) noexcept {
    constexpr int size = static_cast<int>(std::tuple_size_v<decltype(table)>);
    // Backwards adds 1023 instead of subtracting 1, so the cursor can't become negative: from 0 it
    // goes to 1023.
    cursor = (cursor + (forwards ? 1 : size - 1)) % size;
    return table[static_cast<std::size_t>(cursor)];
}

std::optional<PresetPlace> randomPreset(const juce::StringArray& items, const PresetPacks& packs, PresetPlace from,
                                        RandomWalk& walk, bool forwards) {
    const int section = from.section(), count = std::min(items.size(), PresetPlace::sectionSize);
    if (count == 0) return {};
    if (section == 0) {
        const int drawn = walk.step(forwards) % count;
        return PresetPlace{ drawn, drawn };
    }
    if (section <= filterCount) {
        std::vector<int> drawable;
        for (int i = 0; i < count; ++i)
            if (passesFilter(items[i], section)) drawable.push_back(i);
        if (drawable.size() < 2) return {};
        const auto draw = [&] { return drawable[static_cast<std::size_t>(walk.step(forwards)) % drawable.size()]; };
        int drawn = draw();
        // The limit of 100 ends the search if the table keeps giving the current entry.
        for (int tries = 0; drawn == from.selected && tries < 100; ++tries) drawn = draw();
        return PresetPlace{ drawn, section * PresetPlace::sectionSize + drawn };
    }
    const auto* const pack = packOf(packs, section);
    // An empty pack has to stop here, as the remainder below would divide by zero.
    if (pack == nullptr || pack->presets.isEmpty()) return {};
    return placeInPack(items, *pack, from, walk.step(forwards) % pack->presets.size());
}

}  // namespace tovex
