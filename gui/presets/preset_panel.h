// The strip at the top of the window: presets, locks, MIDI learn, undo, meters, help, settings.
//
// The panel decodes and plays nothing. It asks the engine, shows a choice at once, and believes only the answer: what
// CurrentPreset says is what sounds. All work on files runs on the window's file worker, and begins when the engine has
// answered what it was asked before.
#pragma once

#include "engine/chain/messages/preset_messages.h"
#include "engine/shapes/shapes.h"
#include "gui/presets/lock_button.h"
#include "gui/presets/preset_jobs.h"
#include "gui/presets/preset_list.h"
#include "gui/presets/preset_selector.h"
#include "gui/widgets/help_panel.h"
#include "gui/widgets/level_meter.h"
#include "gui/widgets/plus_button.h"
#include "gui/widgets/settings_panel.h"
#include "gui/widgets/thumbnail.h"
#include "gui/window/animation.h"

namespace tovex {

struct PresetPanelState {
    juce::String name;  // with its pack in front: "Stage/Haze"
    bool edited = false, helpOpen = false, settingsOpen = false;
    int layout = 0;  // of the meters: 0 both, 1 input, 2 output
    int lock = 0;    // 0 none, 1..3, 4 the user's own
    bool learnOn = false, favourite = false;
};

/// What sounds, as the engine has told. Save, star, move, export and delete start from it, never from a place in the
/// list.
struct CurrentPreset {
    juce::String name = "INIT";
    bool isFavourite = false, isEdited = false;
    FileStamp file;        // when it was loaded or saved; another one there now is not ours
    bool isMoved = false;  // by host or controller: auto-save must not write a song's automation into its presets

    juce::String bareName() const { return name.fromLastOccurrenceOf("/", false, false); }
};

class KELO_GUI_PRESET : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_GUI_PRESET(EditorContext& context);
    ~KELO_GUI_PRESET() override;

    // --- From the engine
    void presetsInstalled(int failed);  // factory presets were written anew; so many could not be
    void presetLoaded(const report::PresetLoaded& loaded, const juce::String& name);
    void set_PRESET(const PresetPanelState& state);
    void saveAnswered(const COMMAND_POST& report);
    void presetMoved();                                       // by host or controller
    void loadFailed(const report::PresetNotLoaded& failure);  // shows why
    void editedInEngine();                                    // a shape, or a control that somebody else moves
    void setKnobUndo(bool canUndo, bool canRedo);
    void setLearning(bool on, bool keep, bool ask, int count);
    void midiActivity();
    void showSnapshots(int last);  // 0..9; -1 = none
    void setSnapshot(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    // --- From the window
    void markEdited();
    void showHelp(const juce::String& text, int index);
    void setLockMode(int mode);  // 0 none, 1..3, 4 the user's own
    void importPreset(const juce::File& file);
    void import_PRESET_Pack(const juce::String& path);
    void setFade(float level);  // 0 clear .. 1 black
    void flashLearn();          // a control has got its controller
    KELO_VUMETER& meter(int channel) { return channel == KELO_VUMETER::input ? inputMeter : outputMeter; }

    const CurrentPreset& currentPreset() const noexcept { return current; }
    /// The engine still owes an answer.
    bool isBusy() const noexcept { return openLoad != 0 || !openSaves.empty() || !waiting.empty(); }

    void paint(juce::Graphics& g) override;
    void paintOverChildren(juce::Graphics& g) override;
    void resized() override;
    void visibilityChanged() override;
    void mouseMove(const juce::MouseEvent& event) override { hover(areaAt(event.getPosition())); }
    void mouseEnter(const juce::MouseEvent& event) override { hover(areaAt(event.getPosition())); }
    void mouseExit(const juce::MouseEvent&) override { hover(Area::none); }
    void mouseDown(const juce::MouseEvent& event) override;
    void mouseUp(const juce::MouseEvent&) override;
    void handleCommandMessage(int command) override;

private:
    static constexpr std::size_t snapshots = 10;

    // --- What lies under the pointer
    enum class Area { none, logo, web, star, undo, redo, lock, learn, addMorph, createMorph, count };
    Area areaAt(juce::Point<int> place) const;
    juce::Rectangle<float> placeOf(Area area) const;
    juce::Rectangle<float> morphCell(int column, int columns) const;
    juce::Rectangle<float> snapshotPlace(std::size_t index) const;
    void hover(Area area);
    void pressLock(bool isRight);
    void lockChanged();
    void pressLearn(const juce::ModifierKeys& keys);
    void pressMorph(Area area);
    void createMorph();
    void showSide(bool isHelp, bool isSettings);
    void rememberHelp(bool isOpen);
    void setMeterLayout(int layout);
    void frame(float seconds);

    // --- Presets (preset_panel_files.cpp)
    void presetChosen();
    void loadWanted();
    void load(const juce::String& name, bool onlyAfterSave);
    struct SavedFile {
        juce::File file;
        bool isFavourite = false;
        bool isCopy = false;      // what sounds keeps its name
        bool mayReplace = false;  // the user has agreed, or it is the preset's own file
    };
    struct OpenSave {
        int ticket;
        SavedFile wanted;
    };
    void save(const SavedFile& wanted);
    void saveInTurn(const SavedFile& wanted);
    void saveEntered();
    void askToReplace(const SavedFile& wanted);
    void exportToDesktop();
    void deletePreset();
    void showMoveMenu();
    void movePreset(const juce::String& target, bool mayReplace);
    void toggleFavourite();
    void markFavourite(bool isFavourite);
    void copyDropped(const juce::File& file, const juce::String& name, bool mayReplace);

    // --- The engine's answers
    /// Does the work at once, or as soon as the engine has answered: a star set right after a save belongs to the new
    /// file.
    void whenAnswered(std::function<void()> work);
    void answered();
    void setCurrent(CurrentPreset preset);
    void showEdited();
    /// The file of what sounds has got another name.
    void followFile(const juce::String& newName);

    // --- The list
    struct ListState;
    void refreshList(std::function<void()> done = {});
    void adoptList();
    void showCurrent();  // whatever has been chosen meanwhile
    void repeatWithList(int command);
    void filesChanged();

    // --- Menu, packs and factory presets (preset_panel_menu.cpp)
    void openMenu();
    void showMenu();
    void menuChosen(const PresetItems& shown, int code);
    void toggleMarker(const char* fileName, std::function<void()> done);
    void toggleAutoSave();
    void exportFavourites();
    void exportPack(const juce::String& pack);
    void installFactoryPresets();
    void restoreFactoryPresets();
    void finishRestore(bool isDone);
    void recoverAbandonedPresets();

    /// For what fails on the disk. `what` as in "Couldn't Save Preset".
    void reportFailure(const char* what, const juce::String& name, const juce::File& folder);

    // --- Painting (preset_panel_paint.cpp)
    void paintLogo(juce::Graphics& g) const;
    void paintLock(juce::Graphics& g) const;
    void paintLearn(juce::Graphics& g) const;
    void paintMorphRow(juce::Graphics& g) const;
    void paintUndo(juce::Graphics& g) const;
    void paintStar(juce::Graphics& g) const;

    EditorContext& context;
    PresetSelector presetSelector;
    KELO_VUMETER inputMeter{ KELO_VUMETER::input }, outputMeter{ KELO_VUMETER::output };
    KELO_PREFERENCE_SHOW settingsButton;
    KELO_SETTINGS settingsPanel;
    KELO_HELP_SHOW helpButton;
    KELO_HELP helpPanel;
    KELO_FX_LOAD saveButton;
    std::array<KELO_SG_SHAPE, snapshots> thumbnails;

    // Presets
    PresetCacheManager presetCache;
    std::shared_ptr<const PresetItems> list = std::make_shared<PresetItems>();
    CurrentPreset current;
    bool hasEditedMeanwhile = false;  // since the last save or load was asked for
    juce::String wantedName;          // the last one chosen
    int lastTicket = 0, openLoad = 0;
    std::vector<OpenSave> openSaves;
    std::vector<std::function<void()>> waiting;
    bool isAskingToKeepMap = false, isMenuWanted = false, autoSaveSession = false;
    PresetMenu menuState;
    enum class Factory { none, installing, restoring } factory = Factory::none;
    juce::File folderAside;  // the presets that a restore replaces

    // Buttons
    LockButton lockButton;
    bool midiLearnOn = false, keepMidiLearn = false, askKeepMidiLearn = false;
    int midiMapCount = 0, midiActivityPin = 0;
    bool undoAvailable = false, redoAvailable = false;
    std::array<bool, snapshots> thumbnailLoaded{};
    int morphSlotFlashIndex = -1, meterLayout = 0;
    bool helpShown = false, settingsShown = false;
    Area hovered = Area::none, pressed = Area::none;

    // Levels from 0 to 1
    std::array<Fade, static_cast<std::size_t>(Area::count)> hoverLevels, pressLevels;
    Fade lockLevel{ 0.0f, 4.9f, 4.9f }, learnLevel{ 0.0f, 4.9f, 4.9f }, morphRow{ 0.0f, 4.9f, 4.9f };
    Fade helpOpen{ 0.0f, 4.9f, 4.9f }, settingsOpen{ 0.0f, 4.9f, 4.9f };
    Fade logoHint{ 0.0f, 0.0f, 1.0f };
    Fade activityFlash{ 0.0f, 0.0f, 1.7f }, assignFlash{ 0.0f, 0.0f, 1.7f }, slotFlash{ 0.0f, 0.0f, 1.7f };
    float blackFade = 1.0f, addPulse = 0.0f;
    float secondsToHint = 0.0f;  // 0 = no hint is to come
    FrameTicks ticks;
};

}  // namespace tovex
