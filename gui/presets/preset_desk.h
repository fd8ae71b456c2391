// Loads, saves, files and packs presets. It knows no component: the strip shows its results and asks its questions.
//
// The desk neither decodes nor plays presets. It asks the engine and relies only on the answer: CurrentPreset is the
// one that sounds. All work on files runs on the window's file worker, and begins when the engine owes no answer.
#pragma once

#include "engine/chain/command.h"
#include "engine/chain/messages/preset_messages.h"
#include "gui/presets/preset_jobs.h"
#include "gui/presets/preset_list.h"
#include "gui/window/file_worker.h"

#include <deque>
#include <variant>

namespace tovex {

/// The preset that sounds, as reported by the engine. Save, star, move, export and delete start from it, never from a
/// place in the list.
struct CurrentPreset {
    juce::String name = "INIT";
    bool isFavourite = false, isEdited = false;
    int sound = 0;         // its number in the engine: no other one is saved in its place
    bool isMoved = false;  // by host or controller

    juce::String bareName() const { return name.fromLastOccurrenceOf("/", false, false); }
};

/// The options stored in the preset folder and beside it.
struct PresetOptions {
    bool hasPacks = false;
    bool isOrganized = false;  // the menu lists all presets by their first letters
    bool hasMidiMap = false;   // there is a MIDI mapping for new instances
};

/// The window that the desk works for. Answers may arrive later, but not after the desk has been deleted.
class PresetDeskOwner {
public:
    virtual void inform(const juce::String& title, const juce::String& text) = 0;
    virtual void confirm(const juce::String& title, const juce::String& text,
                         std::function<void(bool isOk)> answer) = 0;
    virtual void loadBegins() {}
    virtual void presetChanged() {}  // another one, or another name
    virtual void marksChanged() {}   // its star, whether it is edited, or the auto-save session
    virtual void listChanged() {}    // or the options

protected:
    ~PresetDeskOwner() = default;
};

class PresetDesk : public POST_COMMAND {
public:
    PresetDesk(PresetDeskOwner& window, FileWorker& worker) : owner(window), files(worker) {}
    ~PresetDesk() override;

    /// Shows the last stored list, then reads it from the disk.
    void open();

    const CurrentPreset& currentPreset() const noexcept { return *current; }
    const std::shared_ptr<const PresetItems>& presets() const noexcept { return list; }
    const PresetOptions& presetOptions() const noexcept { return options; }
    /// The preset that sounds, or the one that will when the engine has loaded it.
    const juce::String& expectedName() const noexcept { return isLoading() ? wantedName : current->name; }
    bool isLoading() const noexcept { return next != nullptr; }
    bool isAutoSaving() const noexcept { return autoSaveSession; }
    /// The engine still owes an answer.
    bool isBusy() const noexcept { return isLoading() || !turns.empty(); }

    // --- From the engine
    void presetLoaded(const report::PresetLoaded& loaded, const juce::String& name);
    void loadFailed(const report::PresetNotLoaded& failure);  // shows why
    void saveAnswered(COMMAND_POST&& report);
    void presetsInstalled(int failed);  // factory presets were written again; that many could not be
    void presetMoved();                 // by host or controller
    void showEdited();
    void restore(CurrentPreset restored);  // a project, or a window that has just opened

    // --- From the player. `pack` is the one that is browsed: new presets are saved there. Empty = none.
    void want(const juce::String& name) { wantedName = name; }
    void loadWanted();
    void markEdited();
    void saveAs(const juce::String& typed, const juce::String& pack);
    void exportToDesktop();
    void deleteCurrent();
    void moveCurrentTo(const juce::String& pack);
    void toggleFavourite();
    void importPreset(const juce::File& file, const juce::String& pack);

    void toggleAutoSave();
    void toggleOrganized();
    void toggleDefaultMidiMap();

    // --- Packs and factory presets (preset_desk_packs.cpp)
    void exportFavourites(const juce::String& typedPackName);
    void importPackFile(const juce::File& file);
    void installFactoryPresets();
    void restoreFactoryPresets();

    /// Reads the list as it is on the disk now. `done` runs after listChanged.
    void refreshList(std::function<void()> done = {});

private:
    /// What the player asks for belongs to the preset that the strip shows at the click. By the time it is done, that
    /// one may have got another name, or given way to the next.
    using Preset = std::shared_ptr<CurrentPreset>;
    const Preset& shown() const noexcept { return isLoading() ? next : current; }

    // --- One after the other: a star set after a save belongs to the new file
    /// From the click to the engine's answer, or to the player's if the engine has found another file of this name.
    struct Save {
        juce::File file{};  // none = the preset's own, whatever its name is by then
        Preset preset;
        bool mayReplace = false;
        bool isStarred = false;  // by this save
        int ticket = 0;
        bool isSent = false;
        CommandPayload asked{};  // the sound, once the player has been asked
    };
    using FileWork = std::function<void()>;
    using Turns = std::deque<std::variant<FileWork, Save>>;
    void save(Save wanted);
    Turns::iterator findSave(int ticket);
    void send(Save& save);
    void sendSaves();
    /// Runs when the engine owes no answer, in the order of the calls.
    void inTurn(FileWork work);
    void takeTurns();

    void move(const juce::String& name, const juce::String& target, bool mayReplace);
    void markFavourite(const Preset& preset, bool isFavourite);
    void copyDropped(const juce::File& file, const juce::String& name, bool mayReplace);
    /// If it is the current preset's file that has been found, marked or renamed.
    void followFile(const MovedPreset& moved);

    // --- Files
    void adoptList();
    void toggleMarker(const char* fileName, std::function<void()> done);
    void exportPack(const juce::String& pack);
    void finishRestore(bool isDone);
    void recoverAbandonedPresets();

    void askToReplace(const juce::File& taken, std::function<void(bool isOk)> answer);
    /// For failures on the disk. `what` as in "Couldn't Save Preset".
    void reportFailure(const char* what, const juce::String& name, const juce::File& folder);

    PresetDeskOwner& owner;
    FileWorker& files;
    PresetCacheManager presetCache;
    std::shared_ptr<const PresetItems> list = std::make_shared<PresetItems>();
    PresetOptions options;
    Preset current = std::make_shared<CurrentPreset>(), next;  // the second one only while the engine loads it
    juce::String wantedName;                                   // the last one chosen
    inline static int lastTicket = 0;                          // of all windows: the next one may get the answer
    int loadTicket = 0;
    Turns turns;
    bool autoSaveSession = false;
    enum class Factory { none, installing, restoring } factory = Factory::none;
    juce::File folderAside;  // the presets that a restore replaces

    JUCE_DECLARE_WEAK_REFERENCEABLE(PresetDesk)
};

}  // namespace tovex
