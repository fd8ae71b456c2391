#include "gui/presets/preset_desk.h"

#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/paths.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr const char *organizedMarker = "allpresetsubmenus.txt", *midiMapMarker = "midiauto.txt";

CommandText pathText(const juce::File& file) {
    return CommandText(file.getFullPathName().toRawUTF8());
}

/// The list shows only one INIT, the one that new instances start with. It has no pack.
juce::String inPack(const juce::String& pack, const juce::String& name) {
    return pack.isEmpty() || name.equalsIgnoreCase("INIT") ? name : pack + "/" + name;
}

}  // namespace

PresetDesk::~PresetDesk() {
    sendSaves(lastTicket);
    if (autoSaveSession) post(command::SetAutoSave{});
    // A restore has put these aside, and its end can no longer be reported here. The player has agreed to lose them.
    if (folderAside != juce::File()) files.run([aside = folderAside] { (void)moveToTrash(aside); });
}

void PresetDesk::open() {
    recoverAbandonedPresets();
    if (presetCache.loadCache()) adoptList();
    refreshList();
}

// ------------------------------------------------------------------------------------------------ loading

/// In an auto-save session the engine first saves what the player has edited.
void PresetDesk::loadWanted() {
    sendSaves(lastTicket);
    openLoad = ++lastTicket;
    owner.loadBegins();
    post({ command::LoadPreset{ .ticket = openLoad }, pathText(presetFile(wantedName)) });
}

void PresetDesk::presetLoaded(const report::PresetLoaded& loaded, const juce::String& name) {
    // Ticket 0: loaded by MIDI, which overrides any load that was on its way.
    if (loaded.ticket == openLoad || loaded.ticket == 0) openLoad = 0;
    if (loaded.isKept)
        owner.presetChanged();
    else
        setCurrent({ name, loaded.isFavourite, false, loaded.sound });
    answered();
}

void PresetDesk::loadFailed(const report::PresetNotLoaded& failure) {
    if (failure.ticket == openLoad) openLoad = 0;
    owner.presetChanged();
    owner.inform("Failed to Load...",
                 "Could not load Preset...(error " + juce::String(static_cast<int>(failure.error) - 526) + ")");
    refreshList();
    answered();
}

void PresetDesk::restore(CurrentPreset restored) {
    openLoad = 0;
    const auto name = restored.name;
    const int sound = restored.sound;
    setCurrent(std::move(restored));
    files.run(
        *this, [file = presetFile(name)] { return stampOf(file); },
        [this, name, sound](const FileStamp& stamp) {
            if (current.name == name && current.sound == sound) followFile({ name, name, {}, stamp });
        });
    answered();
}

/// The engine knows whether the edit came before or after a preset that was on its way, and reports the latter.
void PresetDesk::markEdited() {
    post(command::SetPresetEdited{ .isEdited = true });
    showEdited();
}

void PresetDesk::showEdited() {
    if (std::exchange(current.isEdited, true)) return;
    owner.marksChanged();
}

void PresetDesk::presetMoved() {
    if (!std::exchange(current.isMoved, true)) owner.marksChanged();
}

void PresetDesk::setCurrent(CurrentPreset preset) {
    current = std::move(preset);
    owner.presetChanged();
}

void PresetDesk::followFile(const MovedPreset& moved) {
    const bool isRenamed = moved.from != moved.to;
    post({ command::SetPresetFile{ .sound = current.sound, .before = moved.before, .after = moved.after },
           CommandText(isRenamed ? moved.to.toRawUTF8() : "") });
    current.name = moved.to;
    if (isRenamed) owner.presetChanged();
}

// ------------------------------------------------------------------------------------------------ one after the other

void PresetDesk::whenAnswered(std::function<void()> work) {
    if (!mustWait()) return work();
    waiting.push_back(std::move(work));
    // A lost answer must not hold up the user for good. A disk that has to wake up first may take longer, too.
    constexpr int longestWaitMs = 3000;
    juce::Timer::callAfterDelay(longestWaitMs, [desk = juce::WeakReference(this), ticket = lastTicket] {
        if (desk == nullptr || desk->lastTicket != ticket) return;
        desk->openLoad = desk->awaitedSave = 0;
        desk->answered();
    });
}

void PresetDesk::answered() {
    while (!mustWait() && !waiting.empty()) {
        const auto work = std::move(waiting.front());
        waiting.erase(waiting.begin());
        work();
    }
}

// ------------------------------------------------------------------------------------------------ saving

void PresetDesk::saveAs(const juce::String& typed, const juce::String& pack) {
    auto name = possibleFileName(typed);
    if (name.isEmpty()) return;
    if (name.equalsIgnoreCase("INIT")) name = "INIT";  // the list shows only one, however it is written
    // An unchanged name means the preset's own file, in any pack.
    const auto path = name == current.bareName() ? current.name : inPack(pack, name);
    save({ .file = presetFile(path), .isFavourite = current.isFavourite });
}

/// After the work on files that is still waiting, or before the next preset.
void PresetDesk::save(SavedFile wanted) {
    if (wanted.sound == 0) {
        if (isLoading()) return whenAnswered([this, wanted] { save(wanted); });  // the next preset is meant
        wanted.sound = current.sound;
    }
    wanted.ticket = ++lastTicket;
    openSaves.push_back(std::move(wanted));
    whenAnswered([this, ticket = lastTicket] {
        if (ticket <= lastSentSave) return;
        awaitedSave = ticket;  // also by work that is asked for before it is sent
        files.run(
            *this, [] {}, [this, ticket] { sendSaves(ticket); });
    });
}

void PresetDesk::sendSaves(int last) {
    for (const SavedFile& wanted : openSaves) {
        if (wanted.ticket <= lastSentSave || wanted.ticket > last) continue;
        awaitedSave = lastSentSave = wanted.ticket;
        post({ command::SavePreset{ .ticket = wanted.ticket,
                                    .sound = wanted.sound,
                                    .isUsers = true,
                                    .isFavourite = wanted.isFavourite,
                                    .isQuiet = true,
                                    .isCopy = wanted.isCopy,
                                    .isNew = !wanted.mayReplace,
                                    .isOwn = wanted.isOwn },
               pathText(wanted.file) });
    }
}

void PresetDesk::exportToDesktop() {
    const auto name = current.bareName();
    owner.confirm("Export Preset to Desktop?", "Export preset called " + name + " to desktop ?\n\nClick OK to export.",
                  [this, name](bool isOk) {
                      if (isOk)
                          save({ .file = fileIn(Paths::desktop(), name + ".txt"),
                                 .isFavourite = current.isFavourite,
                                 .isCopy = true });
                  });
}

void PresetDesk::saveAnswered(const COMMAND_POST& record) {
    const auto* const saved = record.as<report::PresetSaved>();
    const auto* const failed = record.as<report::PresetNotSaved>();
    if (saved == nullptr && failed == nullptr) return;  // the list is read from the disk
    if ((saved != nullptr ? saved->ticket : failed->ticket) == 0)
        return autoSaved(textFromBytes(record.text.c_str()), saved);
    const auto open =
        std::ranges::find(openSaves, saved != nullptr ? saved->ticket : failed->ticket, &SavedFile::ticket);
    if (open == openSaves.end()) return;
    const SavedFile wanted = *open;
    openSaves.erase(open);
    if (wanted.ticket == awaitedSave) awaitedSave = 0;
    if (failed != nullptr && failed->isTaken)
        askToReplace(wanted.file, [this, agreed = wanted]() mutable {
            agreed.mayReplace = true;
            save(agreed);
        });
    else if (failed != nullptr && failed->isReplaced)
        owner.inform("Couldn't Save Preset",
                     presetNameOf(wanted.file) + "\n\nNothing was changed, since another preset plays by now.");
    else if (failed != nullptr)
        reportFailure("Save Preset", presetNameOf(wanted.file), wanted.file.getParentDirectory());
    else if (!wanted.isCopy && saved->sound == current.sound)
        setCurrent({ textFromBytes(record.text.c_str()), saved->isFavourite, saved->isEdited, saved->sound });
    if (saved != nullptr) refreshList();
    answered();
}

void PresetDesk::autoSaved(const juce::String& name, const report::PresetSaved* saved) {
    if (saved == nullptr) return reportFailure("Save Preset", name, presetFile(name).getParentDirectory());
    if (saved->sound == current.sound) setCurrent({ name, saved->isFavourite, saved->isEdited, saved->sound });
    refreshList();
}

// ------------------------------------------------------------------------------------------------ filing

void PresetDesk::deleteCurrent() {
    const auto name = current.name;
    if (current.bareName().equalsIgnoreCase("INIT"))
        return owner.inform("Delete Preset", "INIT can't be deleted: each new instance starts with it.");
    owner.confirm(
        "Delete Preset ?", "Delete preset called " + current.bareName() + " ?\n\nClick OK to move file to trash.",
        [this, name](bool isOk) {
            if (!isOk) return;
            whenAnswered([this, name] {
                files.run(
                    *this, [name] { return deletePreset(presetFile(name)); },
                    [this, name](FileJob result) {
                        if (result == FileJob::failed)
                            return reportFailure("Delete Preset", name, presetFile(name).getParentDirectory());
                        refreshList();
                    });
            });
        });
}

void PresetDesk::moveCurrentTo(const juce::String& pack) {
    // By then another preset may sound: the one that the strip already showed when the player chose its pack.
    whenAnswered([this, pack] {
        const bool isCopy = pack.isNotEmpty() && current.bareName().equalsIgnoreCase("INIT");
        move(inPack(pack, isCopy ? "INIT 2" : current.bareName()), false);
    });
}

void PresetDesk::move(const juce::String& target, bool mayReplace) {
    const auto name = current.name;
    if (name == target) return;
    const auto job = [name, target, mayReplace] {
        MovedPreset moved{ name, target, stampOf(presetFile(name)), {} };
        const FileJob result = movePreset(presetFile(name), presetFile(target), mayReplace);
        moved.after = stampOf(presetFile(target));
        return std::pair(result, moved);
    };
    files.run(*this, job, [this, name, target](const std::pair<FileJob, MovedPreset>& answer) {
        const auto& [result, moved] = answer;
        if (result == FileJob::taken)
            return askToReplace(presetFile(target), [this, name, target] {
                if (current.name == name) move(target, true);
            });
        if (result == FileJob::failed)
            return reportFailure("Move Preset", name, presetFile(target).getParentDirectory());
        if (result == FileJob::done && current.name == name && !current.bareName().equalsIgnoreCase("INIT"))
            followFile(moved);
        refreshList();
    });
}

void PresetDesk::toggleFavourite() {
    const bool isFavourite = !current.isFavourite;
    if (!isFavourite || !current.isEdited) return markFavourite(isFavourite);
    owner.confirm("Save Favorite Preset ?", "This favorite preset has been edited.\n\nPress 'OK' to save this preset.",
                  [this, name = current.name, sound = current.sound](bool isOk) {
                      if (current.name != name) return;
                      if (!isOk) return markFavourite(true);
                      save({ .file = presetFile(name), .isFavourite = true, .isOwn = true, .sound = sound });
                  });
}

void PresetDesk::markFavourite(bool isFavourite) {
    const auto show = [this](bool isLit) {
        current.isFavourite = isLit;
        post(command::SetPresetFavourite{ .isFavourite = isLit });
        owner.marksChanged();
    };
    show(isFavourite);
    whenAnswered([this, show, isFavourite, name = current.name] {
        const auto mark = [name, isFavourite] {
            const auto file = presetFile(name);
            MovedPreset marked{ name, name, stampOf(file), {} };
            const FileJob result = markPreset(file, isFavourite);
            marked.after = stampOf(file);
            return std::pair(result, marked);
        };
        files.run(*this, mark, [this, show, isFavourite, name](const std::pair<FileJob, MovedPreset>& answer) {
            const auto& [result, marked] = answer;
            const bool isOurs = current.name == name;
            if (result == FileJob::done && isOurs) followFile(marked);
            if (isOurs && (result == FileJob::failed || result == FileJob::refused)) show(!isFavourite);
            if (result == FileJob::failed)
                return reportFailure("Mark Preset", name, presetFile(name).getParentDirectory());
            refreshList();  // a preset without a file keeps its star for the next save
        });
    });
}

void PresetDesk::importPreset(const juce::File& file, const juce::String& pack) {
    const auto name = possibleFileName(file.getFileNameWithoutExtension());
    if (name.isEmpty()) return;
    whenAnswered([this, file, path = inPack(pack, name)] { copyDropped(file, path, false); });
}

void PresetDesk::copyDropped(const juce::File& file, const juce::String& name, bool mayReplace) {
    const auto copy = [file, name, mayReplace] {
        const auto target = presetFile(name);
        return file == target ? FileJob::done : copyPreset(file, target, mayReplace);
    };
    files.run(*this, copy, [this, file, name](FileJob result) {
        if (result == FileJob::taken)
            return askToReplace(presetFile(name), [this, file, name] { copyDropped(file, name, true); });
        if (result != FileJob::done)
            return owner.inform("Could not copy & load Preset", "Could not copy & load Preset.");
        wantedName = name;
        loadWanted();
        refreshList();
    });
}

void PresetDesk::askToReplace(const juce::File& taken, std::function<void()> replace) {
    const bool isPreset = taken.isAChildOf(presetCache.presetsRoot);
    const auto name = taken.getFileNameWithoutExtension();
    owner.confirm(isPreset ? "Replace Preset ?" : "Replace file ?",
                  isPreset ? name + " already exists.\n\nPress 'OK' to overwrite this preset ?"
                           : "A preset called " + name + " is already on the desktop.\n\nReplace file ?",
                  [replace = std::move(replace)](bool isOk) {
                      if (isOk) replace();
                  });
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
    list = std::make_shared<PresetItems>(presetItems(presetCache.presets, presetCache.presetsRoot));
    owner.listChanged();
}

/// An option is on while its file exists.
void PresetDesk::toggleMarker(const char* fileName, std::function<void()> done) {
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
    toggleMarker(midiMapMarker, [this] { post(command::StoreDefaultMidiMap{}); });
}

void PresetDesk::toggleAutoSave() {
    const auto set = [this](bool isOn) {
        autoSaveSession = isOn;
        post(command::SetAutoSave{ .isOn = isOn });
        owner.marksChanged();
    };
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
