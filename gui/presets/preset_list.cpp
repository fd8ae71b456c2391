/*
 * Turns the cached presets into the selector's entries and packs, finds a selection again after
 * the list has changed, and builds the popup menu. A selection is one number, section times
 * sectionSize plus place, where the first sections are filters and the packs follow from firstPack
 * on. Because a pack's number shifts when packs come or go, sectionOf keeps the section by name
 * before a reload and findPlace turns it back into a number for the new list. The menu uses the
 * same numbers plus one as its item codes.
 */
#include "gui/presets/preset_list.h"

#include "engine/dsp/toolbox/paths.h"

#include <algorithm>

namespace tovex {
namespace {

// From 201 entries on, letters can be chosen in the options; above 1400 they are used in any case.
// With 200 entries the list stays flat even if the user has asked for letters.
constexpr int fewPresets = 201, manyPresets = 1400;

// "Stage/Haze" gives "Haze"; a name without a folder comes back whole.
juce::String withoutFolder(const juce::String& name) {
    return name.fromLastOccurrenceOf("/", false, false);
}

std::unique_ptr<juce::Drawable> packIcon() {
    juce::Path box;  // in a square of 24
    box.addRectangle(4.0f, 9.0f, 16.0f, 12.0f);
    box.addRectangle(2.0f, 4.0f, 20.0f, 5.0f);
    box.startNewSubPath(9.0f, 13.0f);
    box.lineTo(15.0f, 13.0f);
    auto icon = std::make_unique<juce::DrawablePath>();
    icon->setPath(box);
    // Without this the path would be filled in black; only the outline is to be seen.
    icon->setFill(juce::FillType(juce::Colours::transparentBlack));
    icon->setStrokeFill(juce::Colour(0xffc0c0c0));  // visible on the highlight, too
    icon->setStrokeType(juce::PathStrokeType(2.0f));
    return icon;
}

}  // namespace

PresetItems presetItems(const PresetList& presets, const juce::File& presetsRoot) {
    PresetItems list;
    list.items.ensureStorageAllocated(static_cast<int>(presets.size()));
    // One more for the separator: with the root "/P", "/P/Stage/Haze.txt" is cut after 3
    // characters and becomes "Stage/Haze". Only the last dot ends the name, so "Haze 1.5.txt"
    // keeps its "1.5".
    const int rootLength = presetsRoot.getFullPathName().length() + 1;
    for (const PresetInfo& preset : presets) {
        const auto name = preset.path.substring(rootLength)
                              .replace(juce::File::getSeparatorString(), "/")
                              .upToLastOccurrenceOf(".", false, false);
        list.items.add(name + "(" + preset.rank + ")");
        if (!name.containsChar('/')) continue;
        // The outermost folder is the pack, so "Stage/Old/Haze" belongs to "Stage".
        const auto folder = name.upToFirstOccurrenceOf("/", false, false);
        auto pack = std::ranges::find_if(list.packs, [&](const auto& known) { return known->name == folder; });
        if (pack == list.packs.end())
            pack = list.packs.insert(pack, std::make_unique<PRESET_PACK>(PRESET_PACK{ folder, {} }));
        (*pack)->presets.add(name);
    }
    // Only the packs are sorted; the presets inside them keep the order of the cache.
    std::ranges::sort(list.packs, [](const auto& a, const auto& b) { return a->name.compareIgnoreCase(b->name) < 0; });
    return list;
}

int itemOf(const juce::StringArray& items, const juce::String& name) {
    // The beginning alone isn't enough: "Haze 2(B1)" starts with "Haze" as well, so the whole path
    // decides.
    for (int i = 0; i < items.size(); ++i)
        if (items[i].startsWith(name) && presetPath(items[i]) == name) return i;
    return -1;
}

PresetSection sectionOf(const PresetPacks& packs, PresetPlace place) {
    const int section = place.section(), pack = section - PresetPlace::firstPack;
    // Sections below firstPack are filters and belong to no pack.
    if (pack < 0) return { .filter = section };
    // A pack number beyond the list gives an empty name, which findPlace treats as the filter 0,
    // all presets.
    return { .pack = static_cast<std::size_t>(pack) < packs.size() ? packs[static_cast<std::size_t>(pack)]->name
                                                                   : juce::String() };
}

PresetPlace findPlace(const PresetItems& list, const juce::String& name, const PresetSection& section,
                      PresetPlace old) {
    const int selected = itemOf(list.items, name);
    for (std::size_t i = 0; i < list.packs.size() && section.pack.isNotEmpty(); ++i) {
        const PRESET_PACK& pack = *list.packs[i];
        if (pack.name != section.pack) continue;
        const int code = (PresetPlace::firstPack + static_cast<int>(i)) * PresetPlace::sectionSize;
        // A missing preset leaves its old place, at most one past the end: place 7 in a pack that
        // has shrunk to 5 presets becomes 5. A preset that exists but isn't in this pack gives -1,
        // and the search falls through to the whole list.
        const int place = selected < 0 ? std::min(old.place(), pack.presets.size()) : pack.presets.indexOf(name);
        if (place >= 0) return { selected, code + place };
    }
    const int place = selected < 0 ? std::min(old.place(), list.items.size()) : selected;
    // If the preset no longer passes the filter, for instance after losing its star while the
    // favourites were browsed, the selection moves to the section of all presets.
    const bool staysInFilter = selected < 0 || passesFilter(list.items[selected], section.filter);
    return { selected, place < 0 ? -1 : (staysInFilter ? section.filter * PresetPlace::sectionSize : 0) + place };
}

CustomPopupMenu PresetMenu::build(const juce::StringArray& items, const PresetPacks& packs,
                                  PresetPlace selection) const {
    // Codes are one higher than places, so the last place of a section must stay free: otherwise
    // its code would be the first number of the next section.
    const int count = std::min(items.size(), PresetPlace::sectionSize - 1);
    const bool hasLetters = isOrganized || items.size() > manyPresets;
    const auto current = selection.selected >= 0 ? presetPath(items[selection.selected]) : juce::String();
    const auto sectionMenu = [&](int filter, int& shown) {
        juce::PopupMenu menu;
        std::array<juce::PopupMenu, 26> letters;
        const bool usesLetters = filter == 0 && hasLetters && items.size() >= fewPresets;
        for (int i = 0; i < count; ++i) {
            if (!passesFilter(items[i], filter)) continue;
            ++shown;
            const auto name = presetName(items[i]);
            const auto letter = juce::CharacterFunctions::toUpperCase(name[0]);
            // INIT stays at the top, outside the letters. Names that don't begin with B to Z, such
            // as "808 Kick", are collected under A.
            auto& target = !usesLetters || name == "INIT"
                               ? menu
                               : letters[letter >= 'B' && letter <= 'Z' ? static_cast<std::size_t>(letter - 'A') : 0];
            // The place is the index in the whole list, not in the filtered one, so a preset has
            // the same place under each filter.
            target.addItem(filter * PresetPlace::sectionSize + i + 1, name, true, i == selection.selected);
        }
        for (std::size_t i = 0; i < letters.size() && usesLetters; ++i) {
            // Must be read before the submenu is moved away. A letter without presets is still
            // shown, but disabled.
            const bool hasItems = letters[i].getNumItems() > 0;
            menu.addSubMenu(juce::String::charToString(static_cast<juce::juce_wchar>('A' + i)), std::move(letters[i]),
                            hasItems);
        }
        return menu;
    };

    CustomPopupMenu menu;
    const juce::String titles[] = { "All Presets (" + juce::String(items.size()) + ")", "User", "Favorites" };
    int favourites = 0;
    for (int filter = 0; filter < 3; ++filter) {
        int shown = 0;
        menu.addSubMenu(titles[filter], sectionMenu(filter, shown), true, nullptr, selection.section() == filter);
        // Overwritten in each round, so the count of the last filter, the favourites, remains.
        favourites = shown;
    }
    if (!packs.empty()) menu.addSeparator();
    for (std::size_t i = 0; i < packs.size(); ++i) {
        const int section = PresetPlace::firstPack + static_cast<int>(i);
        juce::PopupMenu pack;
        // Here the place counts within the pack, so the tick is found by comparing paths and not
        // by the index of the selection.
        for (int place = 0; place < std::min(packs[i]->presets.size(), PresetPlace::sectionSize - 1); ++place)
            pack.addItem(section * PresetPlace::sectionSize + place + 1, withoutFolder(packs[i]->presets[place]), true,
                         packs[i]->presets[place] == current);
        menu.addPicturedMenu(packs[i]->name, std::move(pack), packIcon(), selection.section() == section);
    }

    juce::PopupMenu options;
    options.addItem(revealFolder, "Reveal Presets Location...");
    options.addSeparator();
    if (items.size() >= fewPresets) {
        // Also ticked above 1400 presets, when the letters are used without having been chosen.
        options.addItem(organize, "Organize All Presets in Submenus", true, hasLetters);
        options.addSeparator();
    }
    options.addItem(importPacks, "Import Pack(s) Manually...");
    options.addSeparator();
    options.addItem(defaultMidiMap, "Set Current MIDI Mapping as Default", true, hasMidiMap);
    menu.addSeparator();
    menu.addSubMenu("Options", std::move(options));
    if (!hasModifier) return menu;
    menu.addSeparator();
    menu.addItem(exportFavourites, "Export Favorite as Pack...", favourites > 0);
    menu.addSeparator();
    menu.addItem(autoSave, "Start/Stop Auto Save Session...");
    return menu;
}

}  // namespace tovex
