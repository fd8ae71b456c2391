// How a preset is chosen and filed from the strip, and how the strip follows the desk.
#include "engine/chain/messages/midi_messages.h"
#include "engine/dsp/toolbox/file_manager.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/presets/preset_panel.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"

#include <algorithm>

namespace tovex {

/// Its file has been deleted, perhaps in another window, or a project has come without it.
static bool isMissing(const PresetDesk& desk) {
    // With an empty list nothing counts as missing; otherwise marksChanged would show the edited
    // mark whenever there is no list to look in.
    const auto& items = desk.presets()->items;
    return !items.isEmpty() && itemOf(items, desk.currentPreset().name) < 0;
}

// ------------------------------------------------------------------------------------------------ choosing

void KELO_GUI_PRESET::presetChosen() {
    const auto name = presetSelector.get_Current_Selected_char();
    // Noted before the early return, so that choices made while the question is open replace one
    // another. If A is chosen and then B before the answer, loadWanted is called once, with B as
    // the name last wanted.
    desk.want(name);
    if (name.isEmpty() || isAskingToKeepMap) return;  // the answer will load the last one chosen
    // The question comes only when there is something to lose and nothing is settled: with
    // keepMidiLearn on, askKeepMidiLearn off or no control mapped, the preset is loaded at once.
    if (keepMidiLearn || !askKeepMidiLearn || midiMapCount == 0) return desk.loadWanted();
    isAskingToKeepMap = true;
    context.prompts.confirm(*this, "Keep MIDI Learn?", "Keep current MIDI learned controls?", [this](bool isOk) {
        // Cleared first, so that the next choice can load or ask again; while it is set,
        // presetChosen only notes the name.
        isAskingToKeepMap = false;
        if (isOk) {
            keepMidiLearn = true;
            post(command::KeepMidiMap{ .isOn = true });
        } else {
            // A refusal is remembered too: later choices then load without asking.
            askKeepMidiLearn = false;
        }
        post(command::SetLearnPanelValue{ .value = isOk ? 1 : 0 });
        desk.loadWanted();
    });
}

// The command reaches the selector only after the refresh. If the list is still empty it is
// dropped, because the selector answers an empty list by telling its parent, and the two could go
// round in circles.
void KELO_GUI_PRESET::repeatWithList(int command) {
    desk.refreshList([this, command] {
        if (!presetSelector.items.isEmpty()) presetSelector.handleCommandMessage(command);
    });
}

// ------------------------------------------------------------------------------------------------ menus

void KELO_GUI_PRESET::openMenu() {
    // The menu opens at the end of the refresh or after this delay, whichever comes first. When
    // the delay wins, the list that the desk already holds is shown.
    constexpr int longestWaitMs = 100;
    isMenuWanted = true;
    desk.refreshList([this] { showMenu(); });
    // The delayed call cannot be cancelled, so it holds a SafePointer, which turns null if the
    // strip is deleted in the meantime.
    juce::Timer::callAfterDelay(longestWaitMs, [panel = juce::Component::SafePointer(this)] {
        if (panel != nullptr) panel->showMenu();
    });
}

void KELO_GUI_PRESET::showMenu() {
    // Read and cleared in one step: the refresh and the timer both call this, and the later of
    // them finds false and does not open a second menu.
    if (!std::exchange(isMenuWanted, false)) return;
    const auto& list = desk.presets();
    const PresetMenu content{ .isOrganized = desk.presetOptions().isOrganized,
                              .hasMidiMap = desk.presetOptions().hasMidiMap,
                              .hasModifier = juce::ModifierKeys::getCurrentModifiers().isAnyModifierKeyDown() };
    auto menu = content.build(list->items, list->packs, presetSelector.place());
    menu.narrowest = std::max(menu.narrowest, presetSelector.getWidth());
    // The lambda keeps its own copy of the list pointer, so that a code is read against the
    // entries the user saw, even if the desk takes on another list while the menu is open.
    context.prompts.showMenu(presetSelector, menu, [this, shown = list](int code) { menuChosen(*shown, code); });
}

/// `shown` is the list that the menu was built from; the desk may have read another one since.
void KELO_GUI_PRESET::menuChosen(const PresetItems& shown, int code) {
    switch (code) {
        case 0:
            return;
        case PresetMenu::importPacks:
            return tellParent(*this, EditorCommand::loadPacks);
        case PresetMenu::revealFolder:
            (void)openFolder(Paths::get(Folder::presets).getFullPathName());
            return;
        case PresetMenu::organize:
            return desk.toggleOrganized();
        case PresetMenu::defaultMidiMap:
            return desk.toggleDefaultMidiMap();
        case PresetMenu::autoSave:
            return desk.toggleAutoSave();
        case PresetMenu::exportFavourites:
            return askForPackName();
        default:
            break;
    }
    // Preset entries have menu codes one above their place codes, which keeps zero free for
    // "nothing chosen": entry 8 is place code 7. The -1 says that the index in the list is not
    // known yet.
    const PresetPlace chosen{ -1, code - 1 };
    const auto section = sectionOf(shown.packs, chosen);
    const auto place = static_cast<int>(chosen.place());
    juce::String name;
    // Inside a pack the place counts that pack's presets, elsewhere it counts the whole list. Both
    // are turned into a name, since positions may differ between the list shown and the one the
    // desk holds now.
    if (section.pack.isNotEmpty())
        name = shown.packs[static_cast<std::size_t>(chosen.section() - PresetPlace::firstPack)]->presets[place];
    else
        name = presetPath(shown.items[place]);
    const auto found = findPlace(*desk.presets(), name, section, chosen);
    if (found.selected < 0) return desk.refreshList();  // deleted while the menu was open
    // Must come before presetChosen, which asks the selector for the name at its current place.
    presetSelector.setPlace(found);
    repaint();
    presetChosen();
}

void KELO_GUI_PRESET::showMoveMenu() {
    const bool isUnsaved = desk.currentPreset().isEdited || isMissing(desk);
    if (isUnsaved)  // the name is only asked for when this is answered: both want the keyboard
        return confirm("Please save first",
                       "This preset has been edited, please save this edited preset before moving it.",
                       [this](bool isOk) {
                           if (isOk) presetSelector.Set_Edit_Name_For_Save();
                       });
    // The packs are looked up afresh and the menu is built when the answer arrives, which also
    // updates context.hasPacks. Without packs there is nowhere to move to, so a new name is asked
    // for instead.
    context.files.run(*this, findPackNames, [this](const juce::StringArray& packs) {
        context.hasPacks = !packs.isEmpty();
        if (packs.isEmpty()) return presetSelector.Set_Edit_Name_For_Save();
        // Numbers start at 1, so a result of 0 stays below outOfPacks and moves nothing. With
        // packs A and B, 3 gives packs[3 - 2], which is B, while 1 passes an empty name for "in no
        // pack".
        constexpr int outOfPacks = 1, firstPack = 2;
        CustomPopupMenu menu;
        menu.addItem(outOfPacks, "Move To All Presets");
        menu.addSeparator();
        for (int i = 0; i < packs.size(); ++i) menu.addItem(firstPack + i, "Move To " + packs[i]);
        context.prompts.showMenu(saveButton, menu, [this, packs](int chosen) {
            if (chosen >= outOfPacks)
                desk.moveCurrentTo(chosen == outOfPacks ? juce::String() : packs[chosen - firstPack]);
        });
    });
}

void KELO_GUI_PRESET::askForPackName() {
    context.prompts.askText(*this, "Set PACK Name...",
                            "Please enter a name for PACK.\n\nAll favorites will move into this pack and lose their "
                            "stars. The file to share appears on the desktop.",
                            "Name Pack Here", [this](const juce::String& typed) { desk.exportFavourites(typed); });
}

// ------------------------------------------------------------------------------------------------ files from outside

juce::String KELO_GUI_PRESET::browsedPack() {
    // Must be called before sectionIsPack is read, because it also brings that flag up to date
    // after a change of place.
    const auto section = presetSelector.get_preset_section();
    return presetSelector.sectionIsPack ? section : juce::String();
}

void KELO_GUI_PRESET::importPreset(const juce::File& file) {
    desk.importPreset(file, browsedPack());
}

void KELO_GUI_PRESET::import_PRESET_Pack(const juce::String& path) {
    desk.importPackFile(juce::File(path));
}

// ------------------------------------------------------------------------------------------------ from the desk

void KELO_GUI_PRESET::inform(const juce::String& title, const juce::String& text) {
    context.prompts.inform(*this, title, text);
}

void KELO_GUI_PRESET::confirm(const juce::String& title, const juce::String& text, std::function<void(bool)> answer) {
    context.prompts.confirm(*this, title, text, std::move(answer));
}

void KELO_GUI_PRESET::loadBegins() {
    lockButton.hasLoaded = lockButton.mode > 0;
}

void KELO_GUI_PRESET::presetChanged() {
    const auto& current = desk.currentPreset();
    // Set even while another preset is loading: the selector falls back on this name when its list
    // is empty or nothing in it is selected.
    presetSelector.fallbackName = current.name;
    if (!desk.isLoading()) {  // the next one is already shown
        const auto old = presetSelector.place();
        presetSelector.setPlace(findPlace(*desk.presets(), current.name, sectionOf(presetSelector.packs, old), old));
    }
    marksChanged();
    repaint();
}

void KELO_GUI_PRESET::marksChanged() {
    const auto& current = desk.currentPreset();
    // One mark covers three states. showMoveMenu insists on saving first for an edited or missing
    // preset, but not for one that was merely moved.
    presetSelector.edited = current.isEdited || current.isMoved || isMissing(desk);
    repaint(placeOf(Area::star).getSmallestIntegerContainer());
    repaint(presetSelector.getBounds().expanded(2));  // with the frame of an auto-save session
}

void KELO_GUI_PRESET::listChanged() {
    const auto& list = *desk.presets();
    const auto old = presetSelector.place();
    // Worked out from the old packs, before they are cleared below; afterwards the old place could
    // point into a different pack.
    const auto section = sectionOf(presetSelector.packs, old);
    presetSelector.items = list.items;
    presetSelector.packs.clear();
    // Each pack is copied, so the selector owns its packs and does not depend on how long the desk
    // keeps this list.
    for (const auto& pack : list.packs) presetSelector.packs.push_back(std::make_unique<PRESET_PACK>(*pack));
    // Looked up again by name, as added or deleted presets shift the indices.
    presetSelector.setPlace(findPlace(list, desk.expectedName(), section, old));
    context.hasPacks = desk.presetOptions().hasPacks;
    marksChanged();
    repaint();
}

}  // namespace tovex
