// The preset menu with all that it offers: packs, the auto-save session, and the factory presets behind the logo.
#include "engine/chain/messages/midi_messages.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/presets/preset_panel.h"
#include "gui/window/editor_command.h"

#include <algorithm>

namespace tovex {

// ------------------------------------------------------------------------------------------------ the menu

void KELO_GUI_PRESET::openMenu() {
    constexpr int longestWaitMs = 100;
    isMenuWanted = true;
    refreshList([this] { showMenu(); });
    juce::Timer::callAfterDelay(longestWaitMs, [panel = juce::Component::SafePointer(this)] {
        if (panel != nullptr) panel->showMenu();
    });
}

void KELO_GUI_PRESET::showMenu() {
    if (!std::exchange(isMenuWanted, false)) return;
    menuState.hasModifier = juce::ModifierKeys::getCurrentModifiers().isAnyModifierKeyDown();
    auto menu = menuState.build(list->items, list->packs, { presetSelector.selected, presetSelector.menuCode });
    menu.narrowest = std::max(menu.narrowest, presetSelector.getWidth());
    context.prompts.showMenu(presetSelector, menu, [this, shown = list](int code) { menuChosen(*shown, code); });
}

/// `shown` is the list as the menu had it; another one may stand here by now.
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
            return toggleMarker("allpresetsubmenus.txt", {});
        case PresetMenu::defaultMidiMap:
            return toggleMarker("midiauto.txt", [this] { post(command::StoreDefaultMidiMap{}); });
        case PresetMenu::autoSave:
            return toggleAutoSave();
        case PresetMenu::exportFavourites:
            return exportFavourites();
        default:
            break;
    }
    const PresetPlace chosen{ -1, code - 1 };
    const auto section = sectionOf(shown.packs, chosen);
    const auto place = static_cast<int>(chosen.place());
    juce::String name;
    if (section.pack.isNotEmpty())
        name = shown.packs[static_cast<std::size_t>(chosen.section() - PresetPlace::firstPack)]->presets[place];
    else
        name = presetPath(shown.items[place]);
    const auto found = findPlace(*list, name, section, chosen);
    if (found.selected < 0) return refreshList();  // gone while the menu was open
    presetSelector.selected = found.selected;
    presetSelector.menuCode = found.code;
    presetSelector.sectionDirty = true;
    repaint();
    presetChosen();
}

void KELO_GUI_PRESET::toggleMarker(const char* fileName, std::function<void()> done) {
    const auto toggle = [fileName] {
        const auto marker = Paths::get(Folder::preferences).getChildFile(fileName);
        return marker.existsAsFile() ? marker.deleteFile() : replaceFile(marker, juce::String("On\r\n"));
    };
    context.files.run(*this, toggle, [this, done = std::move(done)](bool isDone) {
        if (!isDone) return reportFailure("Save Setting", "This switch", Paths::get(Folder::preferences));
        if (done) done();
        refreshList();
    });
}

void KELO_GUI_PRESET::toggleAutoSave() {
    const auto set = [this](bool isOn) {
        autoSaveSession = isOn;
        repaint();
    };
    if (autoSaveSession) return set(false);
    context.prompts.confirm(
        *this, "Start Auto-Save Session?",
        "Until you close the GUI, any modification made to a preset will be auto-saved when loading a new one, "
        "allowing you to make global changes more efficiently. \n\nThe preset browser border will turn reddish to "
        "indicate that you are in an Auto-Save session.",
        [set](bool isOk) {
            if (isOk) set(true);
        });
}

// ------------------------------------------------------------------------------------------------ packs

namespace {

constexpr const char* notAPack =
    "This file is not a Preset PACK. \n\nPlease choose another file.\n\n\nNote : file name should start with \n\"ZARN "
    "Tovex_PACK_\".";

}  // namespace

void KELO_GUI_PRESET::exportFavourites() {
    context.prompts.askText(*this, "Set PACK Name...",
                            "Please enter a name for PACK.\n\nAll favorites will move into this pack and lose their "
                            "stars.",
                            "Name Pack Here", [this](const juce::String& typed) {
                                const auto pack = possibleFileName(typed);
                                if (pack.isEmpty()) return context.prompts.inform(*this, "Not a Preset PACK", notAPack);
                                whenAnswered([this, pack] { exportPack(pack); });
                            });
}

void KELO_GUI_PRESET::exportPack(const juce::String& pack) {
    juce::StringArray favourites;
    for (const auto& item : list->items)
        if (passesFilter(item, 2)) favourites.add(presetPath(item));
    const auto write = [pack, favourites] {
        return tovex::exportPack(pack, favourites, fileIn(Paths::desktop(), "ZARN Tovex_PACK_" + pack + ".zip"));
    };
    context.files.run(*this, write, [this, pack](const PackExport& result) {
        if (result.result != FileJob::done) return reportFailure("Export Pack", pack, Paths::desktop());
        for (const auto& [from, to] : result.moved)
            if (current.name == from) {
                current.isFavourite = false;
                followFile(to);
                break;
            }
        if (!result.leftOut.isEmpty())
            context.prompts.inform(
                *this, pack + " PACK exported",
                "Left out, since they are damaged or gone:\n\n" + result.leftOut.joinIntoString("\n"));
        filesChanged();
    });
}

void KELO_GUI_PRESET::import_PRESET_Pack(const juce::String& path) {
    const juce::File file(path);
    const auto pack = packFolderOf(file);
    if (pack.isEmpty()) return context.prompts.inform(*this, "Not a Preset PACK", notAPack);
    const auto read = [file, &files = context.files] {
        return importPack(file, [&files] { return files.isClosing(); });
    };
    context.files.run(*this, read, [this, pack](const PackImport& result) {
        filesChanged();
        if (result.errorCode != 0)
            return context.prompts.inform(
                *this, "Something went wrong when extracting.",
                "Extraction went wrong when trying to unzip to: \n\n" +
                    presetFile(pack).getFullPathName().dropLastCharacters(4) +
                    "\n\nPlease check your pack file, maybe try to download it again.\n\nError Code:" +
                    juce::String(result.errorCode));
        const auto leftOut = result.damaged.isEmpty() ? juce::String()
                                                      : "\n\nLeft out, since they are damaged or have no place:\n" +
                                                            result.damaged.joinIntoString("\n");
        context.prompts.inform(*this, pack + " PACK added !",
                               juce::String(result.added) + " presets added to ZARN Tovex." + leftOut);
    });
}

// ------------------------------------------------------------------------------------------------ factory presets

namespace {

constexpr const char* asideName = "Replaced Presets ";

/// Where neither trash nor the old place takes them, they stay at hand as a pack.
void keepAside(const juce::File& folder) {
    const auto presets = Paths::get(Folder::presets);
    for (int number = 1; number < 100; ++number)
        if (renameFile(folder, presets.getChildFile("Before Restore " + juce::String(number)), false) != Renamed::taken)
            return;
}

}  // namespace

/// The process may have ended in the middle of a restore.
void KELO_GUI_PRESET::recoverAbandonedPresets() {
    context.files.run([] {
        constexpr juce::int64 tenMinutes = 600000;
        const auto home = Paths::get(Folder::plugin);
        for (const auto& folder : listFolders(home)) {
            const auto name = folder.getFileName();
            const auto since = name.fromFirstOccurrenceOf(asideName, false, false).getLargeIntValue();
            if (folder.getParentDirectory() == home && since > 0 &&
                juce::Time::currentTimeMillis() - since > tenMinutes)
                keepAside(folder);
        }
    });
}

void KELO_GUI_PRESET::installFactoryPresets() {
    context.prompts.confirm(
        *this, "Install New Factory Presets ?",
        "This action will install or re-install all factory presets.\n\nIf there are new factory presets available in "
        "this "
        "version, they will be installed. \n\nAll your user presets will remain intact.\n\nProceed?",
        [this](bool isOk) {
            if (!isOk || factory != Factory::none) return;
            factory = Factory::installing;
            post(command::InstallFactoryPresets{});
        });
}

void KELO_GUI_PRESET::restoreFactoryPresets() {
    const auto putAside = [this] {
        const auto move = [] {
            const auto presets = Paths::get(Folder::presets);
            const auto aside = presets.getSiblingFile(asideName + juce::String(juce::Time::currentTimeMillis()));
            return renameFile(presets, aside, false) == Renamed::done ? aside : juce::File();
        };
        context.files.run(*this, move, [this](const juce::File& aside) {
            if (aside == juce::File()) return finishRestore(false);
            folderAside = aside;
            post(command::InstallFactoryPresets{});
        });
    };
    context.prompts.confirm(*this, "Restore Factory Presets ?",
                            "This operation will remove all current presets and perform a clean reinstallation of the "
                            "factory presets.\n\nProceed?",
                            [this, putAside](bool isOk) {
                                if (!isOk || factory != Factory::none) return;
                                factory = Factory::restoring;
                                whenAnswered(putAside);
                            });
}

void KELO_GUI_PRESET::presetsInstalled(int failed) {
    refreshList();
    if (factory == Factory::restoring) return finishRestore(failed == 0);
    if (std::exchange(factory, Factory::none) == Factory::none) return;  // another window has asked for them
    if (failed != 0) return reportFailure("Install Presets", "Factory presets", Paths::get(Folder::presets));
    context.prompts.inform(*this, "Done !", "All ZARN Tovex factory preset have been installed.");
}

void KELO_GUI_PRESET::finishRestore(bool isDone) {
    factory = Factory::none;
    const auto finish = [aside = std::exchange(folderAside, {}), isDone] {
        if (aside == juce::File()) return;
        const auto presets = Paths::get(Folder::presets);
        const bool isGone =
            isDone ? moveToTrash(aside) : moveToTrash(presets) && renameFile(aside, presets, false) == Renamed::done;
        if (!isGone) keepAside(aside);
    };
    context.files.run(*this, finish, [this, isDone] {
        filesChanged();
        if (!isDone) return reportFailure("Restore Presets", "Factory presets", Paths::get(Folder::presets));
        context.prompts.inform(*this, "Done !", "All ZARN Tovex factory preset have been re-installed.");
    });
}

}  // namespace tovex
