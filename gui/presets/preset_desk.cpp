/*
 * Turns the player's actions and the engine's answers into commands for the engine and jobs for
 * the file worker. Work that must keep its order waits in `turns`: takeTurns starts the front
 * entry once no load is pending, takes file work out as it starts it, and leaves a save at the
 * front until its answer has been dealt with. Jobs and questions hold a preset by shared pointer
 * or by name, so they still mean the one that was clicked after another has taken its place. A
 * job's first function gets copies and works on the disk; its second one gets the result and may
 * touch the desk. Work that changes the folder ends with refreshList.
 */
#include "gui/presets/preset_desk.h"

#include "engine/chain/messages/midi_messages.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/trash.h"

#include <algorithm>

namespace tovex {
namespace {

// Only the existence of these files counts: refreshList looks for them and toggleMarker creates or
// deletes them. What is written inside is not read here.
constexpr const char *organizedMarker = "allpresetsubmenus.txt", *midiMapMarker = "midiauto.txt";

CommandText pathText(const juce::File& file) {
    return CommandText(file.getFullPathName().toRawUTF8());
}

/// The list shows only one INIT, the one that new instances start with. It has no pack.
juce::String inPack(const juce::String& pack, const juce::String& name) {
    // Pack "Bass" with "Deep" gives "Bass/Deep", while "Bass" with "init" gives plain "init", and
    // an empty pack gives the bare name.
    return pack.isEmpty() || name.equalsIgnoreCase("INIT") ? name : pack + "/" + name;
}

}  // namespace

PresetDesk::~PresetDesk() {
    // Saves that still wait in the queue leave now, since no later turn will send them. One whose
    // question is still open counts as sent, so nothing is replaced without the player's consent.
    sendSaves();
    if (autoSaveSession) post(command::SetAutoSave{});
    // A restore has put these aside, and its end can no longer be reported here. The player has agreed to lose them.
    if (folderAside != juce::File()) files.run([aside = folderAside] { (void)moveToTrash(aside); });
}

void PresetDesk::open() {
    // Goes to the worker ahead of the job in refreshList, so that a folder brought back as a pack
    // is already in its place when the list is read.
    recoverAbandonedPresets();
    if (presetCache.loadCache()) adoptList();
    refreshList();
}

// ------------------------------------------------------------------------------------------------ loading

/// Saves come first, even before earlier work on files. In an auto-save session the engine itself saves what the player
/// has edited.
void PresetDesk::loadWanted() {
    // A save names its sound by number, and the engine can refuse it once another preset plays.
    // The saves stay in the queue after this, since their answers are still to come.
    sendSaves();
    constexpr int notYet = -1;
    // A fresh object for each load: work asked for during an earlier one keeps its own. The sound
    // of -1 holds until presetLoaded fills in the real number.
    next = std::make_shared<CurrentPreset>(CurrentPreset{ .name = wantedName, .sound = notYet });
    // Loads and saves draw from one counter, so a save with a smaller ticket than this was asked
    // for before this load.
    loadTicket = ++lastTicket;
    owner.loadBegins();
    post({ command::LoadPreset{ .ticket = loadTicket }, pathText(presetFile(wantedName)) });
}

void PresetDesk::presetLoaded(const report::PresetLoaded& loaded, const juce::String& name) {
    // If loads 7 and 8 are both on their way, the answer to 7 becomes `current` but leaves `next`
    // alone, so the desk goes on waiting for 8.
    const bool isNext = isLoading() && loaded.ticket == loadTicket;
    // The awaited object is filled in place rather than replaced. A save or a star asked for
    // during the load holds the same object and so finds the real sound number in it when its turn
    // comes.
    const Preset arrived = isNext ? next : std::make_shared<CurrentPreset>();
    if (isNext || loaded.ticket == 0) next = nullptr;  // 0: called by MIDI, which overrides what was on its way
    if (!loaded.isKept) {
        *arrived = { name, loaded.isFavourite, false, loaded.sound };
        current = arrived;
        if (itemOf(list->items, name) < 0) refreshList();  // a key has called a file that is new in the folder
    }
    owner.presetChanged();
    // The engine answers in order, but not while thousands of commands wait for a disk that hangs. What it has missed
    // by then must not hold up the player for good.
    const auto isLost = [&](const auto& turn) {
        // With save 4 and load 5, an answer to 5 while 4 has none means that 4 was missed. A save
        // with `asked` set has had its answer and waits for the player, so it stays.
        const auto* const save = std::get_if<Save>(&turn);
        return save != nullptr && save->isSent && !save->asked && save->ticket < loadTicket;
    };
    if (isNext) std::erase_if(turns, isLost);
    takeTurns();
}

void PresetDesk::loadFailed(const report::PresetNotLoaded& failure) {
    // Failure of an older load leaves the newer one pending. `current` is untouched, so after a
    // failure of the newest one the strip falls back to the preset that still sounds.
    if (failure.ticket == loadTicket) next = nullptr;
    owner.presetChanged();
    owner.inform("Failed to Load...",
                 "Could not load Preset...(error " + juce::String(static_cast<int>(failure.error) - 526) + ")");
    refreshList();
    takeTurns();
}

void PresetDesk::restore(CurrentPreset restored) {
    // With `next` gone, a late answer to that load no longer counts as awaited, but presetLoaded
    // still accepts it as the preset that sounds.
    next = nullptr;
    current = std::make_shared<CurrentPreset>(std::move(restored));
    owner.presetChanged();
    files.run(
        *this, [file = presetFile(current->name)] { return stampOf(file); },
        [this, preset = current, name = current->name](const FileStamp& stamp) {
            // Compares the objects, not the names: while the worker read the stamp, another
            // preset, or the same one again, may have become current. The old stamp is left empty
            // because none is known here.
            if (preset == current) followFile({ name, name, {}, stamp });
        });
    takeTurns();
}

/// The engine knows whether the edit came before or after a preset that was on its way, and reports the latter.
void PresetDesk::markEdited() {
    post(command::SetPresetEdited{ .isEdited = true });
    showEdited();
}

void PresetDesk::showEdited() {
    // The exchange returns the former value, so a hundred edits in a row update the marks once,
    // until a load or a save has cleared the flag.
    if (std::exchange(current->isEdited, true)) return;
    owner.marksChanged();
}

void PresetDesk::presetMoved() {
    if (!std::exchange(current->isMoved, true)) owner.marksChanged();
}

void PresetDesk::followFile(const MovedPreset& moved) {
    // A job may end after another preset has been loaded; the engine then has no file to follow. A
    // move from "Deep" to "Bass/Deep" sends the new name along, while a star, with equal names,
    // sends only the stamps.
    if (current->name != moved.from) return;
    const bool isRenamed = moved.from != moved.to;
    post({ command::SetPresetFile{ .sound = current->sound, .before = moved.before, .after = moved.after },
           CommandText(isRenamed ? moved.to.toRawUTF8() : "") });
    current->name = moved.to;
    if (isRenamed) owner.presetChanged();
}

// ------------------------------------------------------------------------------------------------ one after the other

void PresetDesk::inTurn(FileWork work) {
    // With an empty queue and no load pending, the work runs before this call returns.
    turns.emplace_back(std::move(work));
    takeTurns();
}

void PresetDesk::takeTurns() {
    while (!isLoading() && !turns.empty()) {
        if (const auto* const save = std::get_if<Save>(&turns.front())) {
            // The engine writes on a thread of its own, so earlier work on files must be done. Later work waits.
            if (!save->isSent)
                files.run(
                    *this, [] {},
                    [this, ticket = save->ticket] {
                        // Looks the save up again by its ticket, since the queue may have changed
                        // while the worker was busy. More than one such job can be under way for
                        // one save; send ignores all but the first.
                        if (const auto turn = findSave(ticket); turn != turns.end()) send(std::get<Save>(*turn));
                    });
            return;
        }
        // Taken out before it runs, because the work may add to the queue or call takeTurns again.
        // It usually just hands a job to the worker, so the next turn can start before that job is
        // done; the worker keeps their order.
        const auto work = std::get<FileWork>(std::move(turns.front()));
        turns.pop_front();
        work();
    }
}

// ------------------------------------------------------------------------------------------------ saving

void PresetDesk::saveAs(const juce::String& typed, const juce::String& pack) {
    auto name = possibleFileName(typed);
    if (name.isEmpty()) return;
    if (name.equalsIgnoreCase("INIT")) name = "INIT";  // the list shows only one, however it is written
    // An unchanged name means the preset's own file, in any pack.
    const auto path = name == shown()->bareName() ? shown()->name : inPack(pack, name);
    // With "Bass/Deep" shown and the pack "Lead" browsed, typing "Deep" saves to "Bass/Deep", and
    // "Deep 2" to "Lead/Deep 2". mayReplace stays false, so a name taken by another preset leads
    // to a question first.
    save({ .file = presetFile(path), .preset = shown() });
}

void PresetDesk::save(Save wanted) {
    wanted.ticket = ++lastTicket;
    turns.emplace_back(std::move(wanted));
    takeTurns();
}

void PresetDesk::send(Save& save) {
    if (std::exchange(save.isSent, true)) return;
    // On the second try, after the player has agreed to replace a file, `asked` returns the
    // payload that came with the engine's refusal. The ticket stays the same, so the answer finds
    // this entry again.
    post({ command::SavePreset{ .ticket = save.ticket,
                                .sound = save.preset->sound,
                                .isFavourite = save.isStarred || save.preset->isFavourite,
                                .mayReplace = save.mayReplace },
           pathText(save.file), std::move(save.asked) });
}

// Callers must check for the end: the save may have been asked for by another window, given up in
// presetLoaded, or settled already.
PresetDesk::Turns::iterator PresetDesk::findSave(int ticket) {
    return std::ranges::find_if(turns, [&](const auto& turn) {
        const auto* const save = std::get_if<Save>(&turn);
        return save != nullptr && save->ticket == ticket;
    });
}

void PresetDesk::sendSaves() {
    for (auto& turn : turns)
        if (auto* const save = std::get_if<Save>(&turn)) send(*save);
}

void PresetDesk::exportToDesktop() {
    const auto name = shown()->bareName();
    owner.confirm("Export Preset to Desktop?", "Export preset called " + name + " to desktop ?\n\nClick OK to export.",
                  [this, name, preset = shown()](bool isOk) {
                      // Saves the preset of the click, even if another one was chosen while the
                      // question was open. Its own file is not the target.
                      if (isOk) save({ .file = fileIn(Paths::desktop(), name + ".txt"), .preset = preset });
                  });
}

void PresetDesk::saveAnswered(COMMAND_POST&& record) {
    const auto* const saved = record.as<report::PresetSaved>();
    const auto* const failed = record.as<report::PresetNotSaved>();
    // The record must hold one of the two reports, as `failed` is read without a check when
    // `saved` is null.
    const int ticket = saved != nullptr ? saved->ticket : failed->ticket;
    const auto name = textFromBytes(record.text.c_str());
    if (saved != nullptr && saved->sound == current->sound) {  // whoever has asked: perhaps the last window
        *current = { name, saved->isFavourite, saved->isEdited, saved->sound };
        owner.presetChanged();
    }
    // Tickets given out here start at 1, so 0 marks a save that no desk has asked for. There is no
    // turn to end, only the failure to show.
    if (failed != nullptr && ticket == 0)
        return reportFailure("Save Preset", name, presetFile(name).getParentDirectory());
    const auto turn = findSave(ticket);
    if (turn == turns.end()) return;
    auto& save = std::get<Save>(*turn);
    // A save from toggleFavourite names no file. It is filled in from the preset's present name,
    // so that the question, the messages and a second try have one.
    if (save.file == juce::File()) save.file = presetFile(save.preset->name);
    if (failed != nullptr && failed->isTaken) {
        save.asked = std::move(record.payload);
        return askToReplace(save.file, [this, ticket](bool isOk) {
            // The question may stay open for long, and additions to a deque make its iterators
            // invalid; hence the ticket. The entry stays in the queue meanwhile and holds up all
            // later turns.
            const auto asked = findSave(ticket);
            if (asked == turns.end()) return;
            if (isOk) {
                auto& agreed = std::get<Save>(*asked);
                agreed.mayReplace = true;
                // Makes the entry look unsent, so that takeTurns sends it once more, this time
                // with leave to replace.
                agreed.isSent = false;
            } else {
                turns.erase(asked);
            }
            takeTurns();
        });
    }
    // Moved out before the entry is erased, since `save` refers into the queue and the messages
    // below still need its file.
    const Save done = std::move(save);
    turns.erase(turn);
    if (saved != nullptr) {
        // Updates the preset of the click, which need not be the current one. If "Deep" was saved
        // as "Deep 2", a star that waits behind this save now finds the new name and marks the new
        // file.
        if (saved->sound != 0) *done.preset = { name, saved->isFavourite, saved->isEdited, saved->sound };
    } else if (failed->isGone) {
        owner.inform("Couldn't Save Preset",
                     presetNameOf(done.file) + "\n\nNothing was changed, since another preset plays by now.");
    } else {
        reportFailure("Save Preset", presetNameOf(done.file), done.file.getParentDirectory());
    }
    takeTurns();
}

// ------------------------------------------------------------------------------------------------ filing

void PresetDesk::deleteCurrent() {
    const auto name = shown()->name;
    // Tests the bare name, so an INIT inside a pack is refused as well.
    if (shown()->bareName().equalsIgnoreCase("INIT"))
        return owner.inform("Delete Preset", "INIT can't be deleted: each new instance starts with it.");
    owner.confirm(
        "Delete Preset ?", "Delete preset called " + shown()->bareName() + " ?\n\nClick OK to move file to trash.",
        [this, name](bool isOk) {
            if (!isOk) return;
            inTurn([this, name] {
                files.run(
                    *this, [name] { return deletePreset(presetFile(name)); },
                    [this, name](FileJob result) {
                        // Other results, such as a file that was already gone, need no message:
                        // the new list shows the state of the folder. The preset itself goes on
                        // sounding.
                        if (result == FileJob::failed)
                            return reportFailure("Delete Preset", name, presetFile(name).getParentDirectory());
                        refreshList();
                    });
            });
        });
}

void PresetDesk::moveCurrentTo(const juce::String& pack) {
    inTurn([this, pack, preset = shown()] {
        // The name is read when the turn comes, as a save ahead may have changed it. INIT can't
        // keep its name in a pack, because inPack would drop the pack again; moved to "Bass" it
        // becomes "Bass/INIT 2".
        const bool isCopy = pack.isNotEmpty() && preset->bareName().equalsIgnoreCase("INIT");
        move(preset->name, inPack(pack, isCopy ? "INIT 2" : preset->bareName()), false);
    });
}

void PresetDesk::move(const juce::String& name, const juce::String& target, bool mayReplace) {
    if (name == target) return;
    const auto job = [name, target, mayReplace] {
        // Both stamps belong to one job. The first must be taken before the move, while the file
        // is still under its old name.
        MovedPreset moved{ name, target, stampOf(presetFile(name)), {} };
        const FileJob result = movePreset(presetFile(name), presetFile(target), mayReplace);
        moved.after = stampOf(presetFile(target));
        return std::pair(result, moved);
    };
    files.run(*this, job, [this, name, target](const std::pair<FileJob, MovedPreset>& answer) {
        const auto& [result, moved] = answer;
        if (result == FileJob::taken)
            return askToReplace(presetFile(target), [this, name, target](bool isOk) {
                if (isOk) move(name, target, true);
            });
        if (result == FileJob::failed)
            return reportFailure("Move Preset", name, presetFile(target).getParentDirectory());
        // INIT goes on sounding under its own name, so the engine must not be told to follow the
        // new file.
        if (result == FileJob::done && !name.equalsIgnoreCase("INIT")) followFile(moved);
        refreshList();
    });
}

void PresetDesk::toggleFavourite() {
    const Preset preset = shown();
    // Removing a star, or starring an unedited preset, only marks the file. An edited one without
    // a star leads to the question: OK saves the edits with the star, Cancel marks the file and
    // leaves the edits unsaved.
    if (preset->isFavourite || !preset->isEdited) return markFavourite(preset, !preset->isFavourite);
    owner.confirm("Save Favorite Preset ?", "This favorite preset has been edited.\n\nPress 'OK' to save this preset.",
                  [this, preset](bool isOk) {
                      if (!isOk) return markFavourite(preset, true);
                      save({ .preset = preset, .isStarred = true });
                  });
}

void PresetDesk::markFavourite(const Preset& preset, bool isFavourite) {
    const auto show = [this, preset](bool isLit) {
        preset->isFavourite = isLit;
        // Compares names, since the same preset may have been loaded again into another object;
        // its star must change too.
        if (preset->name != current->name) return;
        current->isFavourite = isLit;
        post(command::SetPresetFavourite{ .isFavourite = isLit });
        owner.marksChanged();
    };
    // The star lights at the click, before the file has been marked. The answer below confirms it
    // or takes it back.
    show(isFavourite);
    inTurn([this, preset, show, isFavourite] {
        const auto mark = [name = preset->name, isFavourite] {
            const auto file = presetFile(name);
            MovedPreset marked{ name, name, stampOf(file), {} };
            const FileJob result = markPreset(file, isFavourite);
            marked.after = stampOf(file);
            return std::pair(result, marked);
        };
        files.run(*this, mark, [this, preset, show, isFavourite](const std::pair<FileJob, MovedPreset>& answer) {
            const auto& [result, marked] = answer;
            // The file was renamed between the start of the job and its answer, for example by a
            // move to a pack. The mark is tried again under the new name.
            const bool isMoved = result == FileJob::missing && preset->name != marked.from;
            if (isMoved) return markFavourite(preset, isFavourite);
            const bool isRefused = result == FileJob::failed || result == FileJob::refused;
            // Unequal means: as wanted, unless refused. A star that was wanted (true) and refused
            // (true) gives false; a removal (false) that was refused gives true, so the old star
            // returns.
            show(isFavourite != isRefused);  // again: it may have been loaded or saved since the click
            if (result == FileJob::done) followFile(marked);
            if (result == FileJob::failed)
                return reportFailure("Mark Preset", marked.from, presetFile(marked.from).getParentDirectory());
            refreshList();  // a preset without a file keeps its star for the next save
        });
    });
}

void PresetDesk::importPreset(const juce::File& file, const juce::String& pack) {
    const auto name = possibleFileName(file.getFileNameWithoutExtension());
    if (name.isEmpty()) return;
    inTurn([this, file, path = inPack(pack, name)] { copyDropped(file, path, false); });
}

void PresetDesk::copyDropped(const juce::File& file, const juce::String& name, bool mayReplace) {
    const auto copy = [file, name, mayReplace] {
        const auto target = presetFile(name);
        // A preset dropped from its own place needs no copy. It counts as done and is loaded,
        // without a question about replacing itself.
        return file == target ? FileJob::done : copyPreset(file, target, mayReplace);
    };
    files.run(*this, copy, [this, file, name](FileJob result) {
        if (result == FileJob::taken)
            return askToReplace(presetFile(name), [this, file, name](bool isOk) {
                if (isOk) copyDropped(file, name, true);
            });
        if (result != FileJob::done)
            return owner.inform("Could not copy & load Preset", "Could not copy & load Preset.");
        // loadWanted takes its name from here, so the dropped preset overrides whatever the player
        // chose while it was copied.
        wantedName = name;
        loadWanted();
        refreshList();
    });
}

void PresetDesk::askToReplace(const juce::File& taken, std::function<void(bool)> answer) {
    // Saves go either to the preset folder or to the desktop, so a file outside the first is taken
    // to be on the second.
    const bool isPreset = taken.isAChildOf(presetCache.presetsRoot);
    const auto name = taken.getFileNameWithoutExtension();
    owner.confirm(isPreset ? "Replace Preset ?" : "Replace file ?",
                  isPreset ? name + " already exists.\n\nPress 'OK' to overwrite this preset ?"
                           : "A preset called " + name + " is already on the desktop.\n\nReplace file ?",
                  std::move(answer));
}

void PresetDesk::reportFailure(const char* what, const juce::String& name, const juce::File& folder) {
    owner.inform(
        juce::String("Couldn't ") + what,
        name + "\n\nNothing was changed. Please check free space and permissions of\n" + folder.getFullPathName());
}

// ------------------------------------------------------------------------------------------------ the list

void PresetDesk::refreshList(std::function<void()> done) {
    struct Found {
        PresetList presets;
        PresetOptions options;
    };
    const auto read = [] {
        // The worker fills a list of its own. The desk's presetCache changes only in the second
        // function, so the two don't share it.
        PresetCacheManager cache;
        cache.refresh();
        const auto preferences = Paths::get(Folder::preferences);
        return Found{ std::move(cache.presets),
                      { .hasPacks = !findPackNames().isEmpty(),
                        .isOrganized = preferences.getChildFile(organizedMarker).existsAsFile(),
                        .hasMidiMap = preferences.getChildFile(midiMapMarker).existsAsFile() } };
    };
    files.run(*this, read, [this, done = std::move(done)](Found found) {
        presetCache.presets = std::move(found.presets);
        options = found.options;
        adoptList();
        if (done) done();
    });
}

void PresetDesk::adoptList() {
    // Builds a new list instead of changing the old one, so whoever still holds the pointer from
    // presets() keeps a complete list.
    list = std::make_shared<PresetItems>(presetItems(presetCache.presets, presetCache.presetsRoot));
    owner.listChanged();
}

/// An option is on while its file exists.
void PresetDesk::toggleMarker(const char* fileName, std::function<void()> done) {
    // Flips what is on the disk at that moment, not what `options` says, as another window may
    // have switched it. The worker gets the bare pointer, so fileName must outlive the job; both
    // callers pass a constant.
    const auto toggle = [fileName] {
        const auto marker = Paths::get(Folder::preferences).getChildFile(fileName);
        return marker.existsAsFile() ? marker.deleteFile() : replaceFile(marker, juce::String("On\r\n"));
    };
    files.run(*this, toggle, [this, done = std::move(done)](bool isDone) {
        if (!isDone) return reportFailure("Save Setting", "This switch", Paths::get(Folder::preferences));
        if (done) done();
        refreshList();
    });
}

void PresetDesk::toggleOrganized() {
    toggleMarker(organizedMarker, {});
}

void PresetDesk::toggleDefaultMidiMap() {
    // Sent whether the marker has just been created or deleted, and only after that has succeeded.
    toggleMarker(midiMapMarker, [this] { post(command::StoreDefaultMidiMap{}); });
}

void PresetDesk::toggleAutoSave() {
    const auto set = [this](bool isOn) {
        autoSaveSession = isOn;
        post(command::SetAutoSave{ .isOn = isOn });
        owner.marksChanged();
    };
    // Ending a session needs no question; only its start does.
    if (autoSaveSession) return set(false);
    owner.confirm(
        "Start Auto-Save Session?",
        "Until you close the GUI, any modification made to a preset will be auto-saved when loading a new one, "
        "allowing you to make global changes more efficiently. \n\nThe preset browser border will turn reddish to "
        "indicate that you are in an Auto-Save session.",
        [set](bool isOk) {
            if (isOk) set(true);
        });
}

}  // namespace tovex
