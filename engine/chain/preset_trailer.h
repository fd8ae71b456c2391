// What follows a preset's ":END": its name and its rank tag, as in "Stage/Haze(A10)". Browser, star, move and packs
// read and change presets here, without unpacking the sound.
#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace tovex {

struct PresetMarks {
    char group = 'A';  // 'A' to 'H'
    bool isUsers = false, isFavourite = false;

    juce::String tag() const;  // "A10": group, user's own, favourite
    bool operator==(const PresetMarks&) const = default;
};

/// Cuts off the rank tag: "(xyz)" with exactly three characters, at the very end. "Haze (live)" has none.
std::optional<PresetMarks> takeRankTag(juce::String& text);

/// One preset of the browser's list.
struct PresetInfo {
    juce::String name;  // as stored in the file; only used for sorting
    juce::String rank;  // "A10"
    juce::String path;
};

/// The name that players see: the file's, with its pack in front, as in "Stage/Haze".
juce::String presetNameOf(const juce::File& file);
/// The file of that name in the preset folder.
juce::File presetFile(const juce::String& name);
/// The file itself, or the first "Haze 2.txt" that is neither there nor promised to another preset.
juce::File freePresetFile(const juce::File& wanted, const std::set<juce::File>& promised = {});

struct PresetTrailer {
    juce::String name;  // with its pack in front. Only used for sorting: players see the file's name
    std::optional<PresetMarks> marks;
    std::size_t begin = 0;  // its first byte in the text

    /// Null where the text isn't a preset's.
    static std::optional<PresetTrailer> find(std::string_view presetText);
    /// Reads no more than the end of the file.
    static std::optional<PresetTrailer> readFrom(const juce::File& file);

    /// The text with this trailer in place of its own.
    std::string writeInto(std::string_view presetText) const;
    juce::String text() const;
};

}  // namespace tovex
