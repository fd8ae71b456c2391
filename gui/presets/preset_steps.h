// Which preset is next: a step or a throw of the die stays within the section that the user browses.
#pragma once

#include <juce_core/juce_core.h>

#include <array>
#include <memory>
#include <optional>
#include <vector>

namespace tovex {

/// A named group of presets, by their names as the list shows them.
struct PRESET_PACK {
    juce::String name;
    juce::StringArray presets;
};
using PresetPacks = std::vector<std::unique_ptr<PRESET_PACK>>;

/// The name of a list's entry "Stage/Haze(A10)": without folder and tag.
juce::String presetName(const juce::String& item);
/// The same with its folder: "Stage/Haze".
juce::String presetPath(const juce::String& item);

/// Filters: 0 all, 1 the user's own, 2 favourites, 3..10 a category. They depend on a preset's tag, three characters in
/// brackets at the end of its name.
bool passesFilter(const juce::String& item, int filter);

/// The place of the selection. The code contains the section and the place in it: section * 10000 + place. Section 0 is
/// the whole list, 1 to 10 are filters, and 11 is the first pack.
struct PresetPlace {
    static constexpr int sectionSize = 10000, firstPack = 11;
    int selected = -1, code = -1;

    int section() const noexcept { return code < 0 ? 0 : code / sectionSize; }
    int place() const noexcept { return code < 0 ? code : code % sectionSize; }
    bool operator==(const PresetPlace&) const = default;
};

/// The entry of this name: the same path, otherwise one that differs in capitals, has the same bare name, or contains
/// it. -1 = none.
int findPreset(const juce::StringArray& items, const juce::String& name);

/// Empty when there is no further preset in this direction.
std::optional<PresetPlace> steppedPreset(const juce::StringArray& items, const PresetPacks& packs, PresetPlace from,
                                         bool forwards);

/// A fixed walk through random numbers, so that stepping back finds the presets that were played before.
class RandomWalk {
public:
    explicit RandomWalk(juce::int64 seed);
    int step(bool forwards) noexcept;

private:
    std::array<int, 1024> table;
    int cursor = 0;
};

std::optional<PresetPlace> randomPreset(const juce::StringArray& items, const PresetPacks& packs, PresetPlace from,
                                        RandomWalk& walk, bool forwards);

}  // namespace tovex
