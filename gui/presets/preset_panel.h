// The strip at the top of the window: the preset's name, locks, MIDI learn, undo, meters, help, settings. The desk does
// all work on presets.
#pragma once

#include "engine/shapes/shapes.h"
#include "gui/presets/lock_button.h"
#include "gui/presets/preset_desk.h"
#include "gui/presets/preset_selector.h"
#include "gui/widgets/help_panel.h"
#include "gui/widgets/level_meter.h"
#include "gui/widgets/plus_button.h"
#include "gui/widgets/settings_panel.h"
#include "gui/widgets/thumbnail.h"
#include "gui/window/animation.h"

namespace tovex {

struct PresetPanelState {
    juce::String name;  // with its pack before it: "Stage/Haze"
    bool edited = false, helpOpen = false, settingsOpen = false;
    int layout = 0;  // of the meters: 0 both, 1 input, 2 output
    int lock = 0;    // 0 none, 1..3, 4 the user's own
    bool learnOn = false, favourite = false;
    int sound = 0;  // see CurrentPreset
};

class KELO_GUI_PRESET : public juce::Component, public POST_COMMAND, private PresetDeskOwner {
public:
    explicit KELO_GUI_PRESET(EditorContext& context);

    // --- From the engine
    void set_PRESET(const PresetPanelState& state);
    void setKnobUndo(bool canUndo, bool canRedo);
    void setLearning(bool on, bool keep, bool ask, int count);
    void midiActivity();
    void showSnapshots(int last);  // 0..9; -1 = none
    void setSnapshot(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    // --- From the window
    void showHelp(const juce::String& text, int index);
    void setLockMode(int mode);  // 0 none, 1..3, 4 the user's own
    void importPreset(const juce::File& file);
    void import_PRESET_Pack(const juce::String& path);
    void setFade(float level);  // 0 clear .. 1 black
    void flashLearn();          // a control has been assigned its controller
    KELO_VUMETER& meter(int channel) { return channel == KELO_VUMETER::input ? inputMeter : outputMeter; }

    /// Loads, saves and files presets. The engine's answers about them go there directly.
    PresetDesk& presetDesk() noexcept { return desk; }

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

    // --- Choosing a preset (preset_panel_menu.cpp)
    void presetChosen();
    void openMenu();
    void showMenu();
    void menuChosen(const PresetItems& shown, int code);
    void showMoveMenu();
    void askForPackName();
    /// The pack that is browsed, or none.
    juce::String browsedPack();
    /// For arrows and die while the list is empty.
    void repeatWithList(int command);

    // --- From the desk
    void inform(const juce::String& title, const juce::String& text) override;
    void confirm(const juce::String& title, const juce::String& text, std::function<void(bool isOk)> answer) override;
    void loadBegins() override;
    void presetChanged() override;
    void marksChanged() override;
    void listChanged() override;

    // --- Painting (preset_panel_paint.cpp)
    void paintLogo(juce::Graphics& g) const;
    void paintLock(juce::Graphics& g) const;
    void paintLearn(juce::Graphics& g) const;
    void paintMorphRow(juce::Graphics& g) const;
    void paintUndo(juce::Graphics& g) const;
    void paintStar(juce::Graphics& g) const;

    EditorContext& context;
    PresetDesk desk;
    PresetSelector presetSelector;
    KELO_VUMETER inputMeter{ KELO_VUMETER::input }, outputMeter{ KELO_VUMETER::output };
    KELO_PREFERENCE_SHOW settingsButton;
    KELO_SETTINGS settingsPanel;
    KELO_HELP_SHOW helpButton;
    KELO_HELP helpPanel;
    KELO_FX_LOAD saveButton;
    std::array<KELO_SG_SHAPE, snapshots> thumbnails;

    bool isAskingToKeepMap = false, isMenuWanted = false;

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
    float secondsToHint = 0.0f;  // 0 = no hint will follow
    FrameTicks ticks;
};

}  // namespace tovex
