// Loading, saving and filing presets. What the strip shows follows the engine's answers.
#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/presets/preset_panel.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"

#include <algorithm>

namespace tovex {
namespace {

// Load and save send their file this way: the command carries ticket and flags, and the path goes
// beside it as UTF-8 text.
CommandText pathText(const juce::File& file) {
    return CommandText(file.getFullPathName().toRawUTF8());
}

}  // namespace

// ------------------------------------------------------------------------------------------------ loading

void KELO_GUI_PRESET::presetChosen() {
    // Stored before any return, so a choice made while the question is open replaces the earlier
    // one and no second question appears.
    wantedName = presetSelector.get_Current_Selected_char();
    if (wantedName.isEmpty() || isAskingToKeepMap) return;  // the answer will take the last one chosen
    // The question comes up only while the map is not being kept and asking is still on. Otherwise
    // the load starts at once.
    if (keepMidiLearn || !askKeepMidiLearn) return loadWanted();
    isAskingToKeepMap = true;
    context.prompts.confirm(*this, "Keep MIDI Learn?", "Keep current MIDI learned controls?", [this](bool isOk) {
        isAskingToKeepMap = false;
        if (isOk) {
            keepMidiLearn = true;
            post(command::KeepMidiMap{ .isOn = true });
        } else {
            // A refusal turns asking off, so later choices load without the question for as long
            // as askKeepMidiLearn stays false. The preset is loaded after either answer.
            askKeepMidiLearn = false;
        }
        post(command::SetLearnPanelValue{ .value = isOk ? 1 : 0 });
        loadWanted();
    });
}

// Loads wantedName, first saving the edits of the preset being left if autoSaveSession asks for
// that. A default FileStamp stands for no known file, so a preset without one is left without a
// save.
void KELO_GUI_PRESET::loadWanted() {
    if (!autoSaveSession || !current.isEdited || current.file == FileStamp{}) return load(wantedName, false);
    // Another window may have written here since: then both stay.
    const auto find = [name = current.name, ours = current.file, isFavourite = current.isFavourite] {
        // Works on copies of name, stamp and star, because current may already describe another
        // preset by the time the result is used.
        SavedFile wanted{ .file = presetFile(name), .isFavourite = isFavourite, .isCopy = true };
        const FileStamp stamp = stampOf(wanted.file);
        // An equal stamp means the file is still the one this panel knows, so the edits may go
        // over it. If it differs, they are saved under a free name; if the file is gone, an empty
        // File tells the next step to save nothing.
        wanted.mayReplace = stamp == ours;
        if (stamp == FileStamp{})
            wanted.file = juce::File();
        else if (!wanted.mayReplace)
            wanted.file = presetFile(freePresetName(name));
        return wanted;
    };
    current.isEdited = false;  // the next choice must not save what may be half loaded by then
    // Reads wantedName when the result arrives instead of capturing it, so a preset chosen in the
    // meantime is the one that gets loaded.
    context.files.run(*this, find, [this](const SavedFile& wanted) {
        const bool isThere = wanted.file != juce::File();  // nothing is saved for a preset that has gone
        // SavePreset carries a path and flags but no sound, so it has to be posted ahead of the
        // load that replaces the sound. The load is told through onlyAfterSave that it follows a
        // save.
        if (isThere) save(wanted);
        load(wantedName, isThere);
    });
}

void KELO_GUI_PRESET::load(const juce::String& name, bool onlyAfterSave) {
    // Loads and saves draw from one counter, and openLoad holds just the newest load. With loads 7
    // and 8 on their way, the answer to 7 leaves openLoad at 8, and the panel goes on waiting.
    openLoad = ++lastTicket;
    // Edits up to here belong to the preset being left. Those made from now on set the flag again
    // and are credited to the new one in presetLoaded.
    hasEditedMeanwhile = false;
    lockButton.hasLoaded = lockButton.mode > 0;
    post({ command::LoadPreset{ .ticket = openLoad, .onlyAfterSave = onlyAfterSave }, pathText(presetFile(name)) });
}

void KELO_GUI_PRESET::presetLoaded(const report::PresetLoaded& loaded, const juce::String& name) {
    // Ticket 0: MIDI has called it, over whatever was on its way.
    if (loaded.ticket == openLoad || loaded.ticket == 0) openLoad = 0;
    // The new preset starts out as edited if something was changed while it loaded or if the
    // engine reports isKept.
    setCurrent({ name, loaded.isFavourite, hasEditedMeanwhile || loaded.isKept, loaded.file });
    // Comes last, so that waiting work finds the new preset in current.
    answered();
}

void KELO_GUI_PRESET::loadFailed(const report::PresetNotLoaded& failure) {
    // Has to happen before showCurrent, which moves the selection back to the preset still in
    // current only when no load is open. If a newer load is under way, its selection stays.
    if (failure.ticket == openLoad) openLoad = 0;
    showCurrent();
    context.prompts.inform(
        *this, "Failed to Load...",
        "Could not load Preset...(error " + juce::String(static_cast<int>(failure.error) - 526) + ")");
    refreshList();
    answered();
}

/// A restored project, or a window that has just opened.
void KELO_GUI_PRESET::set_PRESET(const PresetPanelState& state) {
    // A load still on its way no longer counts, so showCurrent may place the selection and waiting
    // work may run at the end.
    openLoad = 0;
    lockButton.set(juce::jlimit(0, 4, state.lock));
    if (lockButton.mode != 1) thumbnailLoaded.fill(false);
    midiLearnOn = state.learnOn;
    helpButton.on = helpShown = helpPanel.enabled = state.helpOpen;
    settingsButton.open = state.settingsOpen;
    // Help wins when both are stored as open: the settings button keeps its open state, but only
    // the help side is shown.
    settingsShown = state.settingsOpen && !state.helpOpen;
    // The levels are put straight at their end values, so the restored sides appear in place
    // without sliding in.
    helpOpen.value = helpShown ? 1.0f : 0.0f;
    settingsOpen.value = settingsShown ? 1.0f : 0.0f;
    // Values other than 1 and 2 fall back to 0, both meters; a stored 7, for instance, becomes 0.
    meterLayout = state.layout == 1 || state.layout == 2 ? state.layout : 0;
    inputMeter.expanded = meterLayout == 1;
    outputMeter.expanded = meterLayout == 2;
    // The stamp is left empty and looked up below. Until it is known, loadWanted will not save
    // this preset by itself.
    setCurrent({ state.name, state.favourite, state.edited, {} });
    context.files.run(
        *this, [file = presetFile(state.name)] { return stampOf(file); },
        [this, name = state.name](const FileStamp& stamp) {
            // Fills the stamp only if the same preset is still current and has none yet, so a
            // stamp that came with a load or save in the meantime is kept.
            if (current.name == name && current.file == FileStamp{}) current.file = stamp;
        });
    resized();
    repaint();
    ticks.wake();
    answered();
}

void KELO_GUI_PRESET::markEdited() {
    // Noted even if the preset is marked already, because the answer to an open load or save would
    // otherwise clear the mark. Unlike editedInEngine, this also counts during a load.
    hasEditedMeanwhile = true;
    showEdited();
}

/// What was changed before a load goes with the old sound; what comes after it is reported behind it.
void KELO_GUI_PRESET::editedInEngine() {
    if (openLoad == 0) showEdited();
}

void KELO_GUI_PRESET::showEdited() {
    // The exchange returns the old value, so only the first edit repaints the selector.
    if (std::exchange(current.isEdited, true)) return;
    presetSelector.edited = true;
    presetSelector.repaint();
}

void KELO_GUI_PRESET::presetMoved() {
    // Shows the edited mark but leaves current.isEdited alone, so this by itself neither triggers
    // a save in loadWanted nor holds up showMoveMenu.
    current.isMoved = presetSelector.edited = true;
    presetSelector.repaint();
}

void KELO_GUI_PRESET::setCurrent(CurrentPreset preset) {
    current = std::move(preset);
    if (hasEditedMeanwhile) post(command::SetPresetEdited{ .isEdited = true });  // the engine has just forgotten it
    showCurrent();
}

// For a preset whose file has moved: only the name changes here and in the engine. No load is
// posted, and stamp, star and edited mark stay.
void KELO_GUI_PRESET::followFile(const juce::String& newName) {
    current.name = newName;
    post({ command::SetPresetName{}, CommandText(newName.toRawUTF8()) });
    showCurrent();
}

// ------------------------------------------------------------------------------------------------ one after the other

void KELO_GUI_PRESET::whenAnswered(std::function<void()> work) {
    if (openLoad == 0 && openSaves.empty()) return work();
    waiting.push_back(std::move(work));
    // A lost answer must not hold up the user for good.
    constexpr int longestWaitMs = 3000;
    // An unchanged lastTicket means nothing was posted since. Work queued at ticket 12 is released
    // after 3 seconds if 12 is still the last; if 13 has been given out, this timer does nothing.
    // The SafePointer covers a panel closed by then.
    juce::Timer::callAfterDelay(longestWaitMs, [panel = juce::Component::SafePointer(this), ticket = lastTicket] {
        if (panel == nullptr || panel->lastTicket != ticket) return;
        panel->openLoad = 0;
        panel->openSaves.clear();
        panel->answered();
    });
}

void KELO_GUI_PRESET::answered() {
    // Tested anew in each round, because the work just run may itself post a load or save; the
    // rest then waits for that answer.
    while (openLoad == 0 && openSaves.empty() && !waiting.empty()) {
        // Moved out and erased before it runs, since the work may add to the queue and so shift or
        // reallocate it.
        const auto work = std::move(waiting.front());
        waiting.erase(waiting.begin());
        work();
    }
}

// ------------------------------------------------------------------------------------------------ saving

void KELO_GUI_PRESET::save(const SavedFile& wanted) {
    // The request is kept with its ticket because saveAnswered needs to know what was asked for: a
    // copy, which file, and whether replacing was allowed.
    openSaves.push_back({ ++lastTicket, wanted });
    // A save of the preset itself starts the count afresh, so edits made before the answer keep it
    // marked as edited. A copy leaves the preset as edited as it was.
    if (!wanted.isCopy) hasEditedMeanwhile = false;
    post({ command::SavePreset{ .ticket = lastTicket,
                                .isUsers = true,
                                .isFavourite = wanted.isFavourite,
                                .isQuiet = true,
                                .isCopy = wanted.isCopy,
                                .isNew = !wanted.mayReplace },
           pathText(wanted.file) });
}

void KELO_GUI_PRESET::saveEntered() {
    // The name as it was means the preset's own file, in whatever pack it lies.
    const auto pack = presetSelector.get_preset_section();
    const auto typed = possibleFileName(presetSelector.enteredName);
    // With "Stage/Haze" current and pack "Keys" browsed, typing "Haze" gives "Stage/Haze" and
    // typing "Fog" gives "Keys/Fog". With no pack browsed, "Fog" stays "Fog".
    const auto name = typed == current.bareName()    ? current.name
                      : presetSelector.sectionIsPack ? pack + "/" + typed
                                                     : typed;
    // A name with nothing left after possibleFileName is ignored.
    if (typed.isNotEmpty()) saveInTurn({ .file = presetFile(name), .isFavourite = current.isFavourite });
}

/// Behind the work on files that is still waiting.
void KELO_GUI_PRESET::saveInTurn(const SavedFile& wanted) {
    // Two waits in a row: first for the engine's open answers, then, through an empty job, for a
    // turn in the file work. The save gets its ticket only after both.
    whenAnswered([this, wanted] {
        context.files.run(
            *this, [] {}, [this, wanted] { save(wanted); });
    });
}

// The export is a copy, so its answer leaves name, stamp and edited mark of the current preset
// untouched.
void KELO_GUI_PRESET::exportToDesktop() {
    const auto name = current.bareName();
    context.prompts.confirm(*this, "Export Preset to Desktop?",
                            "Export preset called " + name + " to desktop ?\n\nClick OK to export.",
                            [this, name](bool isOk) {
                                if (isOk)
                                    saveInTurn({ .file = fileIn(Paths::desktop(), name + ".txt"),
                                                 .isFavourite = current.isFavourite,
                                                 .isCopy = true });
                            });
}

void KELO_GUI_PRESET::saveAnswered(const COMMAND_POST& record) {
    const auto* const saved = record.as<report::PresetSaved>();
    const auto* const failed = record.as<report::PresetNotSaved>();
    if (saved == nullptr && failed == nullptr) return;  // the list is read from the disk
    const auto open =
        std::ranges::find(openSaves, saved != nullptr ? saved->ticket : failed->ticket, &OpenSave::ticket);
    // A ticket no longer listed, for example one given up by the timer in whenAnswered, changes
    // nothing.
    if (open == openSaves.end()) return;
    // Copied because erasing the entry would end the life of what it refers to.
    const SavedFile wanted = open->wanted;
    openSaves.erase(open);
    // Both auto-saves and exports are copies; what tells them apart is that auto-saves lie below
    // the presets folder.
    const bool isAutoSave = wanted.isCopy && wanted.file.isAChildOf(presetCache.presetsRoot);
    // A taken name leads to a question, except for an auto-save, which is reported like other
    // failures. A successful copy skips all branches and only refreshes the list.
    if (failed != nullptr && failed->isTaken && !isAutoSave)
        askToReplace(wanted);
    else if (failed != nullptr)
        reportFailure("Save Preset", presetNameOf(wanted.file), wanted.file.getParentDirectory());
    else if (!wanted.isCopy)
        setCurrent({ textFromBytes(record.text.c_str()), saved->isFavourite, hasEditedMeanwhile || saved->isEdited,
                     saved->file });
    if (saved != nullptr) refreshList();
    answered();
}

void KELO_GUI_PRESET::askToReplace(const SavedFile& wanted) {
    const auto name = wanted.file.getFileNameWithoutExtension();
    const auto replace = [this, wanted](bool isOk) {
        if (!isOk) return;
        // The captured request is const inside the lambda, hence the copy. It then goes through
        // the whole save again under a new ticket.
        SavedFile agreed = wanted;
        agreed.mayReplace = true;
        saveInTurn(agreed);
    };
    // Auto-saves are filtered out in saveAnswered, so a copy that gets here is an export.
    if (wanted.isCopy)
        context.prompts.confirm(*this, "Replace file ?",
                                "A preset called " + name + " is already on desktop ?\n\nReplace file ?", replace);
    else
        context.prompts.confirm(*this, "Replace Preset ?",
                                name + " already exists.\n\nPress 'OK' to overwrite this preset ?", replace);
}

// ------------------------------------------------------------------------------------------------ filing

void KELO_GUI_PRESET::deletePreset() {
    // Taken before the question, so the answer applies to the preset it named even if another has
    // been loaded since.
    const auto name = current.name;
    // INIT cannot be deleted, in whatever case it is written and whatever pack it lies in.
    if (current.bareName().equalsIgnoreCase("INIT")) return;
    context.prompts.confirm(*this, "Delete Preset ?",
                            "Delete preset called " + current.bareName() + " ?\n\nClick OK to move file to trash.",
                            [this, name](bool isOk) {
                                if (!isOk) return;
                                whenAnswered([this, name] {
                                    context.files.run(
                                        *this, [name] { return tovex::deletePreset(presetFile(name)); },
                                        [this, name](FileJob result) {
                                            if (result == FileJob::failed)
                                                return reportFailure("Delete Preset", name,
                                                                     presetFile(name).getParentDirectory());
                                            // The deleted preset stays loaded, but without a stamp
                                            // loadWanted will not write it back to disk when the
                                            // user moves on.
                                            if (current.name == name) current.file = {};
                                            filesChanged();
                                        });
                                });
                            });
}

void KELO_GUI_PRESET::showMoveMenu() {
    // Moving touches only the file, so unsaved edits would not go along. The name field is opened
    // for saving instead.
    if (current.isEdited) {
        context.prompts.inform(*this, "Please save first",
                               "This preset has been edited, please save this edited preset before moving it.");
        return presetSelector.Set_Edit_Name_For_Save();
    }
    context.files.run(*this, findPackNames, [this](const juce::StringArray& packs) {
        context.hasPacks = !packs.isEmpty();
        if (packs.isEmpty()) return presetSelector.Set_Edit_Name_For_Save();
        // Item numbers start at 1 because a JUCE menu returns 0 when it is dismissed. With packs
        // "Keys" and "Stage", choosing 3 gives packs[1], and "Haze" gets the target "Stage/Haze".
        constexpr int outOfPacks = 1, firstPack = 2;
        CustomPopupMenu menu;
        menu.addItem(outOfPacks, "Move To All Presets");
        menu.addSeparator();
        for (int i = 0; i < packs.size(); ++i) menu.addItem(firstPack + i, "Move To " + packs[i]);
        context.prompts.showMenu(saveButton, menu, [this, packs](int chosen) {
            if (chosen < outOfPacks) return;
            const auto folder = chosen == outOfPacks ? juce::String() : packs[chosen - firstPack] + "/";
            whenAnswered([this, target = folder + current.bareName()] { movePreset(target, false); });
        });
    });
}

void KELO_GUI_PRESET::movePreset(const juce::String& target, bool mayReplace) {
    const auto name = current.name;
    if (name == target) return;
    const auto move = [name, target, mayReplace] {
        // The qualifier reaches the free function; the bare name would find this member instead.
        return tovex::movePreset(presetFile(name), presetFile(target), mayReplace);
    };
    context.files.run(*this, move, [this, name, target](FileJob result) {
        if (result == FileJob::taken) {
            const auto replace = [this, name, target](bool isOk) {
                // Calls itself again with permission to replace, but only if the preset that was
                // asked about is still current.
                if (isOk && current.name == name) movePreset(target, true);
            };
            return context.prompts.confirm(
                *this, "Replace Preset ?",
                current.bareName() + " already exists.\n\nPress 'OK' to overwrite this preset ?", replace);
        }
        if (result == FileJob::failed)
            return reportFailure("Move Preset", name, presetFile(target).getParentDirectory());
        // After a finished move the panel follows the file, unless another preset has become
        // current or the preset is INIT, which keeps its name here.
        if (result == FileJob::done && current.name == name && !current.bareName().equalsIgnoreCase("INIT"))
            followFile(target);
        filesChanged();
    });
}

void KELO_GUI_PRESET::toggleFavourite() {
    const bool isFavourite = !current.isFavourite;
    // Taking a star away, or starring an unedited preset, needs no question. Only an edited preset
    // about to become a favourite is offered a save.
    if (!isFavourite || !current.isEdited) return markFavourite(isFavourite);
    context.prompts.confirm(*this, "Save Favorite Preset ?",
                            "This favorite preset has been edited.\n\nPress 'OK' to save this preset.",
                            [this, name = current.name](bool isOk) {
                                if (current.name != name) return;
                                // Declining the save still sets the star; only the edits remain
                                // unsaved.
                                if (!isOk) return markFavourite(true);
                                saveInTurn({ .file = presetFile(name), .isFavourite = true, .mayReplace = true });
                            });
}

// Shows the star at once and writes it to the file when its turn comes. If that fails or is
// refused, the star is put back, provided the preset is still current.
void KELO_GUI_PRESET::markFavourite(bool isFavourite) {
    const auto show = [this](bool isLit) {
        current.isFavourite = isLit;
        post(command::SetPresetFavourite{ .isFavourite = isLit });
        repaint(placeOf(Area::star).getSmallestIntegerContainer());
    };
    show(isFavourite);
    whenAnswered([this, show, isFavourite, name = current.name] {
        struct Marked {
            FileJob result;
            FileStamp before, after;
        };
        const auto mark = [name, isFavourite] {
            const auto file = presetFile(name);
            // Stamps are taken on both sides of the marking, so the panel can tell its own change
            // to the file from someone else's.
            Marked marked{ FileJob::done, stampOf(file), {} };
            marked.result = markPreset(file, isFavourite);
            marked.after = stampOf(file);
            return marked;
        };
        context.files.run(*this, mark, [this, show, isFavourite, name](const Marked& marked) {
            const bool isOurs = current.name == name;
            // Without the new stamp, loadWanted would take this marking for a foreign change and
            // save under another name. If the earlier stamp did not match either, the old one is
            // kept so that the foreign change is still noticed.
            if (marked.result == FileJob::done && isOurs && current.file == marked.before) current.file = marked.after;
            if (isOurs && (marked.result == FileJob::failed || marked.result == FileJob::refused)) show(!isFavourite);
            if (marked.result == FileJob::failed)
                return reportFailure("Mark Preset", name, presetFile(name).getParentDirectory());
            refreshList();  // a preset without a file keeps its star for the next save
        });
    });
}

void KELO_GUI_PRESET::importPreset(const juce::File& file) {
    const auto pack = presetSelector.get_preset_section();
    const auto stem = possibleFileName(file.getFileNameWithoutExtension());
    // The file goes into the pack being browsed: "Fog.txt" dropped while "Keys" is open becomes
    // "Keys/Fog".
    const auto name = presetSelector.sectionIsPack ? pack + "/" + stem : stem;
    if (stem.isNotEmpty()) whenAnswered([this, file, name] { copyDropped(file, name, false); });
}

void KELO_GUI_PRESET::copyDropped(const juce::File& file, const juce::String& name, bool mayReplace) {
    const auto copy = [file, name, mayReplace] {
        const auto target = presetFile(name);
        // A file dropped onto its own place needs no copying and counts as done, so it is simply
        // loaded.
        return file == target ? FileJob::done : copyPreset(file, target, mayReplace);
    };
    context.files.run(*this, copy, [this, file, name](FileJob result) {
        if (result == FileJob::taken) {
            const auto replace = [this, file, name](bool isOk) {
                if (isOk) copyDropped(file, name, true);
            };
            return context.prompts.confirm(*this, "Replace Preset ?",
                                           name.fromLastOccurrenceOf("/", false, false) +
                                               " already exists.\n\nPress 'OK' to overwrite this preset ?",
                                           replace);
        }
        if (result != FileJob::done)
            return context.prompts.inform(*this, "Could not copy & load Preset", "Could not copy & load Preset.");
        // Goes through loadWanted, so edits of the current preset can still be saved first, but
        // past presetChosen, so there is no question about MIDI Learn.
        wantedName = name;
        loadWanted();
        filesChanged();
    });
}

void KELO_GUI_PRESET::reportFailure(const char* what, const juce::String& name, const juce::File& folder) {
    context.prompts.inform(
        *this, juce::String("Couldn't ") + what,
        name + "\n\nNothing was changed. Please check free space and permissions of\n" + folder.getFullPathName());
}

// ------------------------------------------------------------------------------------------------ the list

struct KELO_GUI_PRESET::ListState {
    // Everything one pass over the disk finds out, handed to the panel in one piece.
    PresetList presets;
    bool hasPacks, isOrganized, hasMidiMap;
};

void KELO_GUI_PRESET::refreshList(std::function<void()> done) {
    // Reads into a cache of its own and captures nothing, so the panel's list stays whole until
    // the result is taken over.
    const auto read = [] {
        PresetCacheManager cache;
        cache.refresh();
        const auto preferences = Paths::get(Folder::preferences);
        return ListState{ std::move(cache.presets), !findPackNames().isEmpty(),
                          preferences.getChildFile("allpresetsubmenus.txt").existsAsFile(),
                          preferences.getChildFile("midiauto.txt").existsAsFile() };
    };
    context.files.run(*this, read, [this, done = std::move(done)](ListState state) {
        presetCache.presets = std::move(state.presets);
        context.hasPacks = state.hasPacks;
        menuState.isOrganized = state.isOrganized;
        menuState.hasMidiMap = state.hasMidiMap;
        adoptList();
        // Called after adoptList, so the follow-up work sees the new list.
        if (done) done();
    });
}

void KELO_GUI_PRESET::adoptList() {
    // Place and section must be read before items and packs are replaced, as they refer to the old
    // list; findPlace uses them to look for the same spot in the new one.
    const PresetPlace old{ presetSelector.selected, presetSelector.menuCode };
    const auto section = sectionOf(presetSelector.packs, old);
    auto fresh = std::make_shared<PresetItems>(presetItems(presetCache.presets, presetCache.presetsRoot));
    for (const auto& item : fresh->items) learnLettersOf(item);
    presetSelector.items = fresh->items;
    presetSelector.packs.clear();
    // The selector gets copies of the packs that it owns itself, while the list keeps its own.
    for (const auto& pack : fresh->packs) presetSelector.packs.push_back(std::make_unique<PRESET_PACK>(*pack));
    list = std::move(fresh);
    // While a load is open, the selection stays on the preset asked for and not on the one still
    // sounding.
    const auto& shown = openLoad != 0 ? wantedName : current.name;
    const auto place = findPlace(*list, shown, section, old);
    presetSelector.selected = place.selected;
    presetSelector.menuCode = place.code;
    presetSelector.sectionDirty = true;
    repaint();
}

void KELO_GUI_PRESET::showCurrent() {
    const PresetPlace old{ presetSelector.selected, presetSelector.menuCode };
    learnLettersOf(current.name);
    presetSelector.fallbackName = current.name;
    presetSelector.edited = current.isEdited || current.isMoved;
    // During a load the selection already stands on the wanted preset and must not jump back; only
    // name and edited mark are updated.
    if (openLoad == 0) {
        const auto place = findPlace(*list, current.name, sectionOf(presetSelector.packs, old), old);
        presetSelector.selected = place.selected;
        presetSelector.menuCode = place.code;
        presetSelector.sectionDirty = true;
    }
    repaint();
}

/// For arrows and die while the list is empty.
void KELO_GUI_PRESET::repeatWithList(int command) {
    refreshList([this, command] {
        // If the list is still empty after reading, the command is dropped and not tried again.
        if (!presetSelector.items.isEmpty()) presetSelector.handleCommandMessage(command);
    });
}

// For files deleted, moved or copied here. Answered saves and changed stars call refreshList
// alone.
void KELO_GUI_PRESET::filesChanged() {
    post(command::RefreshPresetFiles{});  // MIDI calls presets by their files
    refreshList();
}

}  // namespace tovex
