/*
 * Finds the preset that comes next, by single steps or at random, in the whole list, a filtered
 * part of it or a pack. The section of the current place picks the case: 0 is the whole list, 1 to
 * 10 are filters, and packs come after. The functions change neither list nor selection but return
 * a new place, or nothing when there is nowhere to go. RandomWalk alone has a state, which moves
 * with each draw.
 */
#include "gui/preset_steps.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr int filterCount = 10;

/// The three characters in brackets at the end, or nothing.
juce::String tagOf(const juce::String& item) {
    // Stage/Haze(F00) has 15 characters, with brackets at 10 and 14, so the tag is F00. The length
    // test keeps the indices from going below zero.
    const int length = item.length();
    const bool hasTag = length >= 5 && item[length - 1] == ')' && item[length - 5] == '(';
    return hasTag ? item.substring(length - 4, length - 1) : juce::String();
}

const PRESET_PACK* packOf(const PresetPacks& packs, int section) {
    // A section below firstPack becomes a huge index through the conversion and gives nullptr too.
    const auto index = static_cast<std::size_t>(section - PresetPlace::firstPack);
    return index < packs.size() ? packs[index].get() : nullptr;
}

/// The same preset where the list has it, else the selection stays.
PresetPlace placeInPack(const juce::StringArray& items, const PRESET_PACK& pack, PresetPlace from, int place) {
    const int found = findPreset(items, presetPath(pack.presets[place]));
    return { found >= 0 ? found : from.selected, from.section() * PresetPlace::sectionSize + place };
}

}  // namespace

juce::String presetPath(const juce::String& item) {
    return tagOf(item).isEmpty() ? item : item.dropLastCharacters(5);
}

juce::String presetName(const juce::String& item) {
    return presetPath(item).fromLastOccurrenceOf("/", false, false);
}

bool passesFilter(const juce::String& item, int filter) {
    if (filter <= 0) return true;
    // An item without a tag passes no filter but 0. Filters 3 to 10 compare the first character
    // with A to H: filter 8 gives A + 5 = F.
    const auto tag = tagOf(item);
    if (tag.isEmpty()) return false;
    if (filter == 1) return tag[1] == '1' && presetName(item) != "INIT";
    if (filter == 2) return tag[2] == '1';
    return filter <= filterCount && tag[0] == static_cast<juce::juce_wchar>('A' + filter - 3);
}

int findPreset(const juce::StringArray& items, const juce::String& name) {
    using Test = bool (*)(const juce::String& item, const juce::String& name);
    constexpr Test tests[] = {
        [](const juce::String& item, const juce::String& wanted) { return presetPath(item).equalsIgnoreCase(wanted); },
        [](const juce::String& item, const juce::String& wanted) {
            return presetName(item).equalsIgnoreCase(wanted.fromLastOccurrenceOf("/", false, false));
        },
        [](const juce::String& item, const juce::String& wanted) { return item.containsIgnoreCase(wanted); },
    };
    // Each test runs over the whole list before the next, looser one: full path, then name without
    // pack, then any part of the item. An exact match far down thus beats a similar name at the
    // top.
    for (const Test matches : tests)
        for (int i = 0; i < items.size(); ++i)
            if (matches(items[i], name)) return i;
    return -1;
}

std::optional<PresetPlace> steppedPreset(const juce::StringArray& items, const PresetPacks& packs, PresetPlace from,
                                         bool forwards) {
    const int section = from.section(), direction = forwards ? 1 : -1;
    // The cap keeps a place within its section, as places are coded as section * sectionSize +
    // place.
    const int count = std::min(items.size(), PresetPlace::sectionSize);
    if (count == 0) return {};
    if (section == 0) {
        // With a single preset a step leads to that preset again; in longer lists the ends don't
        // wrap.
        const int next = count == 1 ? 0 : from.selected + direction;
        if (next < 0 || next >= count) return {};
        return PresetPlace{ next, next };
    }
    if (section <= filterCount) {
        // The start is clamped to the list. With 5 items, a step forwards from 4 tests 4 again and
        // returns it if it passes.
        for (int i = juce::jlimit(0, count - 1, from.place() + direction); i >= 0 && i < count; i += direction)
            if (passesFilter(items[i], section)) return PresetPlace{ i, section * PresetPlace::sectionSize + i };
        return {};
    }
    const auto* const pack = packOf(packs, section);
    if (pack == nullptr) return {};
    // The pack may have become shorter: from place 9 in a pack of 4, a step back gives 4 - 1 = 3,
    // its last preset.
    const int next = std::min(from.place(), pack->presets.size()) + direction;
    if (next < 0 || next >= pack->presets.size()) return {};
    return placeInPack(items, *pack, from, next);
}

// The numbers are drawn once, from 0 to 9999. The same seed gives the same walk, and stepping back
// meets the earlier numbers again.
RandomWalk::RandomWalk(juce::int64 seed) {
    juce::Random random(seed);
    for (int& number : table) number = random.nextInt(10000);
}

int RandomWalk::step(bool forwards) noexcept {
    constexpr int size = static_cast<int>(std::tuple_size_v<decltype(table)>);
    // Adding size - 1 goes back by one without a negative remainder: from 0 it leads to the last
    // number.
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
        // With fewer than two candidates there is nothing to choose between.
        if (drawable.size() < 2) return {};
        const auto draw = [&] { return drawable[static_cast<std::size_t>(walk.step(forwards)) % drawable.size()]; };
        int drawn = draw();
        // Draws again while the result is the current preset. The limit ends the loop when the
        // numbers keep leading to the same one.
        for (int tries = 0; drawn == from.selected && tries < 100; ++tries) drawn = draw();
        return PresetPlace{ drawn, section * PresetPlace::sectionSize + drawn };
    }
    const auto* const pack = packOf(packs, section);
    if (pack == nullptr || pack->presets.isEmpty()) return {};
    return placeInPack(items, *pack, from, walk.step(forwards) % pack->presets.size());
}

}  // namespace tovex
