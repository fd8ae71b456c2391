// Packs and the factory presets.
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/trash.h"
#include "gui/presets/preset_desk.h"

#include <cstdlib>

namespace tovex {

// ------------------------------------------------------------------------------------------------ packs

namespace {

constexpr const char* notAPack =
    "This file is not a Preset PACK. \n\nPlease choose another file.\n\n\nNote : file name should start with \n\"ZARN "
    "Tovex_PACK_\".";

}  // namespace

void PresetDesk::exportFavourites(const juce::String& typedPackName) {
    const auto pack = possibleFileName(typedPackName);
    if (pack.isEmpty())
        return owner.inform("PACK Name too Short", "PACK Name is too short. Please enter at least 1 character.");
    // Waits for its turn, so that saves asked for before the export are in their files by then.
    inTurn([this, pack] { exportPack(pack); });
}

void PresetDesk::exportPack(const juce::String& pack) {
    juce::StringArray favourites;
    // Collected from the desk's list here, so that the worker gets plain names and never reads
    // `list` itself.
    for (const auto& item : list->items)
        if (passesFilter(item, 2)) favourites.add(presetPath(item));
    const auto write = [pack, favourites] {
        // The namespace is needed: inside this method, the bare name would find the member
        // function of the same name.
        return tovex::exportPack(pack, favourites, fileIn(Paths::desktop(), "ZARN Tovex_PACK_" + pack + ".zip"));
    };
    files.run(*this, write, [this, pack](const PackExport& result) {
        if (result.result != FileJob::done) return reportFailure("Export Pack", pack, Paths::desktop());
        // Export can give presets a new place. If the one that sounds is among them, it loses its
        // star and takes its new name. The loop must end there, since followFile has changed the
        // name that it compares.
        for (const auto& preset : result.moved)
            if (current->name == preset.from) {
                current->isFavourite = false;
                post(command::SetPresetFavourite{ .isFavourite = false });
                followFile(preset);
                break;
            }
        if (!result.leftOut.isEmpty())
            owner.inform(pack + " PACK exported",
                         "Left out, since they are damaged or gone:\n\n" + result.leftOut.joinIntoString("\n"));
        refreshList();
    });
}

void PresetDesk::importPackFile(const juce::File& file) {
    const auto pack = packFolderOf(file);
    if (pack.isEmpty()) return owner.inform("Not a Preset PACK", notAPack);
    // Refers to the worker, not to the desk, and lets a long import ask whether the window is
    // closing.
    const auto read = [file, &files = files] { return importPack(file, [&files] { return files.isClosing(); }); };
    files.run(*this, read, [this, pack](const PackImport& result) {
        for (const auto& preset : result.moved) followFile(preset);
        // Comes before the check for errors, so that presets added before a failure show up in the
        // list too.
        refreshList();
        if (result.errorCode != 0)
            return owner.inform("Something went wrong when extracting.",
                                "Extraction went wrong when trying to unzip to: \n\n" +
                                    presetFile(pack).getFullPathName().dropLastCharacters(4) +
                                    "\n\nPlease check your pack file, maybe try to download it again.\n\nError Code:" +
                                    juce::String(result.errorCode));
        const auto leftOut = result.damaged.isEmpty() ? juce::String()
                                                      : "\n\nLeft out, since they are damaged or have no place:\n" +
                                                            result.damaged.joinIntoString("\n");
        owner.inform(pack + " PACK added !", juce::String(result.added) + " presets added to ZARN Tovex." + leftOut);
    });
}

// ------------------------------------------------------------------------------------------------ factory presets

namespace {

// The time in milliseconds follows, as in "Replaced Presets 1700000000000".
// recoverAbandonedPresets reads the number back, so both places that build the name must keep this
// form.
constexpr const char* asideName = "Replaced Presets ";

/// If they can be moved neither to the trash nor back, they stay available as a pack.
void keepAside(const juce::File& folder) {
    const auto presets = Paths::get(Folder::presets);
    // Takes the first free number: with 1 and 2 present, the folder becomes "Before Restore 3".
    // Any result but `taken` ends the search, even a failure; the folder then stays where it is,
    // as it does when all 99 are in use.
    for (int number = 1; number < 100; ++number)
        if (renameFile(folder, presets.getChildFile("Before Restore " + juce::String(number)), false) != Renamed::taken)
            return;
}

/// A restore has failed: the presets return to their place. Of what it had installed there by then, or another window
/// has saved there, only what they lack is kept.
void putBack(const juce::File& folder) {
    const auto presets = Paths::get(Folder::presets);
    // Named like a folder put aside, so that recoverAbandonedPresets finds it if the process ends
    // before this function does.
    const auto installed = presets.getSiblingFile(asideName + juce::String(juce::Time::currentTimeMillis()));
    (void)renameFile(presets, installed, false);
    // If the old presets can't return, the installed ones go back to their place and the old ones
    // are offered as a pack.
    if (renameFile(folder, presets, false) != Renamed::done) {
        (void)renameFile(installed, presets, false);
        return keepAside(folder);
    }
    // Files are matched by their path within the folder: "Bass/Deep.txt" is deleted here if the
    // returned "Bass/Deep.txt" has the same content. Those that differ or have no counterpart
    // stay, and go to the trash with the folder, or into a pack if that fails.
    for (const auto& file : listFiles(installed, ".txt"))
        if (file.hasIdenticalContentTo(fileIn(presets, file.getRelativePathFrom(installed)))) file.deleteFile();
    const bool isGone = installed.deleteFile() || moveToTrash(installed);  // deletes only an empty folder
    if (!isGone) keepAside(installed);
}

}  // namespace

/// The process may have ended in the middle of a restore.
void PresetDesk::recoverAbandonedPresets() {
    files.run([] {
        constexpr juce::int64 tenMinutes = 600000;
        const auto home = Paths::get(Folder::plugin);
        for (const auto& folder : listFolders(home)) {
            const auto name = folder.getFileName();
            // Without the prefix the text is empty and the number 0, so other folders are passed
            // over.
            const auto since = name.fromFirstOccurrenceOf(asideName, false, false).getLargeIntValue();
            // A young folder may belong to a restore that is still running in another window. One
            // put aside two minutes ago (120000) is left alone; after eleven (660000) it becomes a
            // pack.
            if (folder.getParentDirectory() == home && since > 0 &&
                std::abs(juce::Time::currentTimeMillis() - since) > tenMinutes)  // the clock may have been ahead
                keepAside(folder);
        }
    });
}

void PresetDesk::installFactoryPresets() {
    owner.confirm(
        "Install New Factory Presets ?",
        "This action will install or re-install all factory presets.\n\nIf there are new factory presets available in "
        "this "
        "version, they will be installed. \n\nAll your user presets will remain intact.\n\nProceed?",
        [this](bool isOk) {
            // Checked when the answer comes, not at the click, as another installation may have
            // begun while the question was open.
            if (!isOk || factory != Factory::none) return;
            factory = Factory::installing;
            post(command::InstallFactoryPresets{});
        });
}

void PresetDesk::restoreFactoryPresets() {
    const auto putAside = [this] {
        const auto move = [] {
            const auto presets = Paths::get(Folder::presets);
            const auto aside = presets.getSiblingFile(asideName + juce::String(juce::Time::currentTimeMillis()));
            // An empty file stands for failure. finishRestore then has no folder to put back and
            // only reports it.
            return renameFile(presets, aside, false) == Renamed::done ? aside : juce::File();
        };
        files.run(*this, move, [this](const juce::File& aside) {
            if (aside == juce::File()) return finishRestore(false);
            // Kept before the engine starts, because finishRestore and the destructor both need to
            // know which folder to deal with.
            folderAside = aside;
            post(command::InstallFactoryPresets{});
        });
    };
    owner.confirm("Restore Factory Presets ?",
                  "This operation will remove all current presets and perform a clean reinstallation of the "
                  "factory presets.\n\nProceed?",
                  [this, putAside](bool isOk) {
                      if (!isOk || factory != Factory::none) return;
                      // Set before the turn comes, so that a second request is ignored while this
                      // one still waits for a save.
                      factory = Factory::restoring;
                      inTurn(putAside);
                  });
}

void PresetDesk::presetsInstalled(int failed) {
    refreshList();
    // A restore succeeds only as a whole: a single preset that could not be written brings the
    // former ones back.
    if (factory == Factory::restoring) return finishRestore(failed == 0);
    if (std::exchange(factory, Factory::none) == Factory::none) return;  // another window has asked for them
    if (failed != 0) return reportFailure("Install Presets", "Factory presets", Paths::get(Folder::presets));
    owner.inform("Done !", "All ZARN Tovex factory presets have been installed.");
}

void PresetDesk::finishRestore(bool isDone) {
    factory = Factory::none;
    // Empties folderAside at once. Otherwise the destructor could send the folder to the trash
    // although this job is to put it back.
    const auto finish = [aside = std::exchange(folderAside, {}), isDone] {
        if (aside == juce::File()) return;
        if (!isDone) return putBack(aside);
        if (!moveToTrash(aside)) keepAside(aside);
    };
    files.run(*this, finish, [this, isDone] {
        // Needed again after the refresh in presetsInstalled, since the job may have exchanged the
        // whole folder since then.
        refreshList();
        if (!isDone) return reportFailure("Restore Presets", "Factory presets", Paths::get(Folder::presets));
        owner.inform("Done !", "All ZARN Tovex factory presets have been re-installed.");
    });
}

}  // namespace tovex
