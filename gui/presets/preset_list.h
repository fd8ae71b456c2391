// The presets as the selector lists them, and the menu that it opens.
#pragma once

#include "gui/presets/preset_cache.h"
#include "gui/presets/preset_steps.h"
#include "gui/window/popup_menu.h"

namespace tovex {

/// Entries like "Stage/Haze(A10)" in the order of the cache, and the folders as packs, sorted by name.
struct PresetItems {
    juce::StringArray items;
    PresetPacks packs;
};
PresetItems presetItems(const PresetList& presets, const juce::File& presetsRoot);

/// The entry of exactly this preset, "Stage/Haze", or -1.
int itemOf(const juce::StringArray& items, const juce::String& name);

/// The section of a selection by its content, since packs move when others are added or removed.
struct PresetSection {
    int filter = 0;
    juce::String pack{};  // empty = no pack
};
PresetSection sectionOf(const PresetPacks& packs, PresetPlace place);

/// Where a preset is in a new list: in the section that the user browses, if it belongs there. If it no longer exists,
/// the selection is empty, and the next step continues from its old place.
PresetPlace findPlace(const PresetItems& list, const juce::String& name, const PresetSection& section, PresetPlace old);

struct PresetMenu {
    enum {
        importPacks = 20000003,
        revealFolder = 20000005,
        organize = 20000010,
        defaultMidiMap = 20000013,
        autoSave = 99998,
        exportFavourites = 99999,
    };
    bool isOrganized = false;  // "allpresetsubmenus.txt" exists
    bool hasMidiMap = false;   // "midiauto.txt" exists
    bool hasModifier = false;  // a key was held: shows what is rarely needed

    /// Presets have the code of PresetPlace plus one.
    CustomPopupMenu build(const juce::StringArray& items, const PresetPacks& packs, PresetPlace selection) const;
};

}  // namespace tovex
