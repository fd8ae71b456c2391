/*
 * Lays out and runs the bar with the preset selector, save, undo, redo, lock, MIDI learn, meters,
 * help and settings. Some controls are child components that report through handleCommandMessage;
 * the others are mere areas, located by placeOf and hit-tested by areaAt. Clicks change the state
 * here and go on as commands to the parent or the engine, while preset work goes to the desk. What
 * moves is stepped in frame, which puts the ticks to sleep when nothing changes any more, so code
 * that starts a movement must call ticks.wake.
 */
#include "gui/presets/preset_panel.h"

#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/widgets/help_lines.h"
#include "gui/window/editor_command.h"

#include <algorithm>

namespace tovex {

KELO_GUI_PRESET::KELO_GUI_PRESET(EditorContext& window)
    : context(window),
      desk(*this, window.files),
      presetSelector(window.prompts, EditorCommand::presetSelector),
      settingsPanel(window),
      ticks([this](float seconds) { frame(seconds); }) {
    setOpaque(true);
    settingsPanel.forwardTo(*this);
    presetSelector.helpLine = HelpLine::presetList;
    saveButton.helpLine = HelpLine::save;
    for (auto* const child :
         std::initializer_list<juce::Component*>{ &presetSelector, &saveButton, &inputMeter, &outputMeter,
                                                  &settingsButton, &settingsPanel, &helpButton, &helpPanel })
        addAndMakeVisible(child);
    // The thumbnails start hidden; resized shows those that are loaded.
    for (auto& thumbnail : thumbnails) addChildComponent(thumbnail);
    for (auto& level : hoverLevels) level.rise = level.fall = 4.9f;
    // A press lights up about three times as fast as hovering, and fades equally slowly.
    for (auto& level : pressLevels) level.rise = 14.9f, level.fall = 4.9f;
    // Now and then the logo lights up once, some seconds after the window has opened.
    constexpr int windowsPerHint = 7;
    const auto now = juce::Time::getCurrentTime();
    // Minute 12 and second 24 add up to 36, which leaves 1 when divided by 7, so the hint comes
    // after 2.9 seconds.
    if ((now.getMinutes() + now.getSeconds()) % windowsPerHint == 1) secondsToHint = 2.9f;
    // The desk is opened last, when the children are set up and its messages have somewhere to go.
    desk.forwardTo(*this);
    desk.open();
}

// ------------------------------------------------------------------------------------------------ layout

void KELO_GUI_PRESET::resized() {
    const int width = getWidth(), height = getHeight();
    if (width < 1 || height < 1) return;
    const auto part = [width](double share) { return juce::roundToInt(share * width); };
    presetSelector.setBounds(part(0.196), juce::roundToInt(0.18 * height), part(0.2), juce::roundToInt(0.64 * height));
    saveButton.setBounds(part(0.373), 0, part(0.05), height);
    // In mode 1 the morph row takes this space. At a width of 1000 the selector ends at 396, and
    // the button would reach from 373 to 423, into the row.
    saveButton.setVisible(lockButton.mode != 1);
    settingsButton.setBounds(width - height, 0, height, height);
    helpButton.setBounds(width - 2 * height, 0, height, height);

    // The meters stay while a panel slides out and go only when it is fully open. For the morph
    // row they go as soon as it begins to appear.
    const bool hasMeters = helpOpen.value != 1.0f && settingsOpen.value != 1.0f && morphRow.value <= 0.0f;
    // Ends exactly where LOCK begins, four heights from the right: with 1000 by 40, it starts at
    // 510, is 330 wide and ends at 840.
    const juce::Rectangle<int> meters(part(0.55) - height, 0, part(0.45) - 3 * height, height);
    const auto placeMeter = [&](KELO_VUMETER& shown, int onlyLayout, int row) {
        // Layout 0 shows both meters, one above the other; 1 shows only the input and 2 only the
        // output, at full height.
        const bool isShown = hasMeters && (meterLayout == 0 || meterLayout == onlyLayout);
        shown.setVisible(isShown);
        shown.setEnabled(isShown);
        shown.setBounds(
            meterLayout == 0
                ? meters.withHeight(juce::roundToInt(0.5 * height)).withY(row * juce::roundToInt(0.5 * height))
                : meters);
    };
    placeMeter(inputMeter, 1, 0);
    placeMeter(outputMeter, 2, 1);
    for (std::size_t i = 0; i < snapshots; ++i) {
        // Needs the selector's new bounds, which morphCell starts from, so the selector is placed
        // first.
        thumbnails[i].setBounds(snapshotPlace(i).toNearestInt());
        thumbnails[i].setVisible(thumbnailLoaded[i] && !hasMeters);
    }

    // Help and settings slide out from behind their buttons.
    const int right = width - 2 * height, room = right - part(0.486);
    const auto slide = [&](juce::Component& panel, float amount) {
        // The root makes the panel start fast and slow down: at 1000 by 40 the room is 434, and a
        // quarter of the time already shows 217 of it.
        const int shown = static_cast<int>(static_cast<float>(room) * std::sqrt(amount));
        panel.setVisible(shown > 0);
        panel.setBounds(right - shown, 0, shown, height);
    };
    slide(helpPanel, helpOpen.value);
    slide(settingsPanel, settingsOpen.value);
}

juce::Rectangle<float> KELO_GUI_PRESET::placeOf(Area area) const {
    const float width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const auto at = [width](double share) { return std::round(static_cast<float>(share) * width); };
    const juce::Rectangle<float> cell(height, height);
    // LOCK and learn are followed by the help and settings buttons, each one height wide, up to
    // the right edge.
    switch (area) {
        case Area::logo:
            return { at(0.08), std::round(0.8f * height) };
        case Area::web:
            return { at(0.086), 0.0f, at(0.017), height };
        case Area::star:
            return { at(0.176), 0.0f, at(0.02), height };
        case Area::undo:
            return cell.withX(at(0.424));
        case Area::redo:
            return cell.withX(at(0.424) + height);
        case Area::lock:
            return cell.withX(width - 4.0f * height);
        case Area::learn:
            return cell.withX(width - 3.0f * height);
        case Area::addMorph:
            return morphCell(0, 2);
        case Area::createMorph:
            return morphCell(12, 2);
        // An empty rectangle contains no point, so such an area is never hit.
        default:
            return {};
    }
}

/// The row between preset and LOCK has fourteen columns: two to add, ten for the shapes, two to create the morph.
juce::Rectangle<float> KELO_GUI_PRESET::morphCell(int column, int columns) const {
    const float margin = 0.05f * static_cast<float>(getHeight());
    // At 1000 by 40 the margin is 2 and the row starts at 400. LOCK is at 840, so a column is (840
    // - 2 - 400) / 14, about 31.3 wide, and each cell ends one margin earlier to leave a gap.
    const float start = static_cast<float>(presetSelector.getRight()) + 2.0f * margin;
    const float step = (placeOf(Area::lock).getX() - margin - start) / 14.0f;
    return { start + static_cast<float>(column) * step, margin, static_cast<float>(columns) * step - margin,
             static_cast<float>(getHeight()) - 2.0f * margin };
}

juce::Rectangle<float> KELO_GUI_PRESET::snapshotPlace(std::size_t index) const {
    return morphCell(2 + static_cast<int>(index), 1);
}

/// While morphs are being collected, their row covers UNDO and REDO.
KELO_GUI_PRESET::Area KELO_GUI_PRESET::areaAt(juce::Point<int> place) const {
    // Starts at 1 because 0 is Area::none. Where areas overlap, the first in the order of the enum
    // wins.
    for (int i = 1; i < static_cast<int>(Area::count); ++i) {
        const auto area = static_cast<Area>(i);
        const bool isMorph = area == Area::addMorph || area == Area::createMorph;
        const bool isCovered = area == Area::undo || area == Area::redo;
        if (lockButton.mode == 1 ? isCovered : isMorph) continue;
        if (placeOf(area).contains(place.toFloat())) return area;
    }
    return Area::none;
}

// ------------------------------------------------------------------------------------------------ the mouse

void KELO_GUI_PRESET::hover(Area area) {
    // Moving within the same area ends here, so the help line and the cursor are set only on a
    // change.
    if (std::exchange(hovered, area) == area) return;
    constexpr HelpLine lines[] = { HelpLine::none,     HelpLine::about,      HelpLine::website, HelpLine::favourite,
                                   HelpLine::undo,     HelpLine::redo,       HelpLine::lock,    HelpLine::midiLearn,
                                   HelpLine::addMorph, HelpLine::createMorph };  // by Area
    // A new area without a help line doesn't compile, instead of reading past the end of the
    // table.
    static_assert(std::size(lines) == static_cast<std::size_t>(Area::count));
    showHelpLine(*this, lines[static_cast<std::size_t>(area)]);
    setMouseCursor(area == Area::web ? juce::MouseCursor::PointingHandCursor : juce::MouseCursor::NormalCursor);
    ticks.wake();
}

void KELO_GUI_PRESET::mouseDown(const juce::MouseEvent& event) {
    const auto& keys = event.mods;
    const Area area = areaAt(event.getPosition());
    switch (area) {
        case Area::logo:
            // Shift is asked before Alt, so with both held the factory presets are installed and
            // not restored. A right click opens the about box whatever key is held.
            if (keys.isShiftDown() && !keys.isPopupMenu()) return desk.installFactoryPresets();
            if (keys.isAltDown() && !keys.isPopupMenu()) return desk.restoreFactoryPresets();
            return tellParent(*this, EditorCommand::toggleAbout);
        case Area::web:
            return tellParent(*this, EditorCommand::openWebPage);
        case Area::star:
            return desk.toggleFavourite();
        case Area::undo:
            // Availability decides only whether the button lights up; the command is sent in
            // either case.
            if (undoAvailable) pressed = area;
            post(command::UndoKnob{});
            break;
        case Area::redo:
            if (redoAvailable) pressed = area;
            post(command::RedoKnob{});
            break;
        case Area::lock:
            return pressLock(keys.isPopupMenu());
        case Area::learn:
            return pressLearn(keys);
        case Area::addMorph:
        case Area::createMorph:
            return pressMorph(area);
        default:
            return;
    }
    ticks.wake();
}

void KELO_GUI_PRESET::mouseUp(const juce::MouseEvent&) {
    // Applies wherever the button is released, so no area stays lit after the mouse was dragged
    // away.
    pressed = Area::none;
    ticks.wake();
}

void KELO_GUI_PRESET::pressLock(bool isRight) {
    if (lockButton.press(isRight) == LockButton::Press::done) return lockChanged();
    context.prompts.confirm(*this, "Apply Morph Creation?", "Click OK to proceed with creating loaded Morphs.",
                            [this](bool isOk) {
                                // The mode may have changed while the question was open, for
                                // example through setLockMode; then the answer no longer counts.
                                if (lockButton.mode != 1) return;
                                if (isOk) return createMorph();
                                // Declining goes on to mode 2, and lockChanged then has the
                                // collected shapes dropped.
                                lockButton.set(2);
                                lockChanged();
                            });
}

/// Notifies the window, which notifies the engine and the face.
void KELO_GUI_PRESET::lockChanged() {
    // Indexed by the mode, which must be 0 to 4. The callers that take a mode from outside limit
    // it to this range.
    constexpr int commands[] = { EditorCommand::lockOff, EditorCommand::lock1, EditorCommand::lock2,
                                 EditorCommand::lock3, EditorCommand::userLock };
    tellParent(*this, commands[lockButton.mode]);
    // Entering mode 1 captures the morphs; any other mode drops what was collected.
    if (lockButton.mode == 1)
        tellParent(*this, EditorCommand::captureAllMorphs);
    else
        post(command::DropSnapshots{});
    // The save button's visibility depends on the mode, so the layout is redone at once and not
    // only with the next frame.
    resized();
    ticks.wake();
}

/// The engine discards the collected shapes when it has used them. Discarding them here would be too early.
void KELO_GUI_PRESET::createMorph() {
    tellParent(*this, EditorCommand::applyMorphs);
    // Set here directly and not through lockChanged, which would post DropSnapshots for mode 0.
    lockButton.set(0);
    tellParent(*this, EditorCommand::lockOff);
    resized();
    ticks.wake();
}

void KELO_GUI_PRESET::pressLearn(const juce::ModifierKeys& keys) {
    // A right click or any modifier key switches whether the MIDI map is kept; a plain click
    // switches learning itself.
    if (keys.isAnyModifierKeyDown() || keys.isPopupMenu()) {
        keepMidiLearn = !keepMidiLearn;
        post(command::KeepMidiMap{ .isOn = keepMidiLearn });
    } else {
        midiLearnOn = !midiLearnOn;
        tellParent(*this, midiLearnOn ? EditorCommand::learnOn : EditorCommand::learnOff);
    }
    repaint();
    ticks.wake();
}

void KELO_GUI_PRESET::pressMorph(Area area) {
    if (area == Area::createMorph) return createMorph();
    // Slots are filled from the left. With all of them loaded, the click does nothing.
    const auto free = std::ranges::find(thumbnailLoaded, false);
    if (free == thumbnailLoaded.end()) return;
    tellParent(*this, EditorCommand::captureMorph);
    lockButton.hasCaptured = true;
    // Only the flash is started here. The slot counts as loaded once showSnapshots says so, so
    // until then a second click finds the same slot.
    morphSlotFlashIndex = static_cast<int>(free - thumbnailLoaded.begin());
    slotFlash.value = 1.0f;
    ticks.wake();
}

// ------------------------------------------------------------------------------------------------ help and settings

/// One covers the other.
void KELO_GUI_PRESET::showSide(bool isHelp, bool isSettings) {
    // The settings are opened only when they weren't shown before, not again on each call. With
    // both arguments false, both panels slide shut.
    if (isSettings && !settingsShown) settingsPanel.open();
    helpPanel.enabled = helpShown = isHelp;
    settingsShown = isSettings;
    post(command::SetHelpOpen{ .isOpen = isHelp });
    post(command::SetSettingsOpen{ .isOpen = isSettings });
    ticks.wake();
}

/// Help opens the way it was left. Only the file's existence counts.
void KELO_GUI_PRESET::rememberHelp(bool isOpen) {
    // Runs on the file worker, so the disk doesn't hold up the window. Only the flag is captured,
    // and the task doesn't depend on the panel.
    context.files.run([isOpen] {
        const auto marker = Paths::get(Folder::preferences).getChildFile("helpactive.txt");
        if (isOpen)
            (void)replaceFile(marker, marker.getFullPathName() + "\r\n");
        else
            marker.deleteFile();
    });
}

void KELO_GUI_PRESET::setMeterLayout(int layout) {
    meterLayout = layout;
    post(command::SetMeterLayout{ .layout = layout });
    inputMeter.expanded = layout == 1;
    outputMeter.expanded = layout == 2;
    resized();
    repaint();
}

void KELO_GUI_PRESET::handleCommandMessage(int command) {
    switch (command) {
        case EditorCommand::helpOpened:
            rememberHelp(true);
            showSide(true, false);
            return tellParent(*this, command);
        case EditorCommand::helpClosed:  // the other one reappears if its button is still on
            rememberHelp(false);
            // Closing help brings the settings back if their button is still on, and
            // settingsClosed does the same for help.
            showSide(false, settingsButton.open);
            return tellParent(*this, command);
        case EditorCommand::settingsOpened:
            showSide(false, true);
            return tellParent(*this, command);
        case EditorCommand::settingsClosed:
            showSide(helpButton.on, false);
            return tellParent(*this, command);
        case EditorCommand::inputMeter:
        case EditorCommand::outputMeter:
            // A click on either meter goes back to both if one is enlarged; otherwise it enlarges
            // the clicked one.
            return setMeterLayout(meterLayout != 0 ? 0 : command == EditorCommand::inputMeter ? 1 : 2);

        case EditorCommand::presetSelector:
            return presetChosen();
        case EditorCommand::openPresetMenu:
            return openMenu();
        case EditorCommand::previousOfEmpty:
            return repeatWithList(EditorCommand::previous);
        case EditorCommand::nextOfEmpty:
            return repeatWithList(EditorCommand::next);
        case EditorCommand::randomOfEmpty:
            return repeatWithList(EditorCommand::random);
        case EditorCommand::plus:
            return presetSelector.Set_Edit_Name_For_Save();
        case EditorCommand::plusRight:
            return showMoveMenu();
        case EditorCommand::savePreset:
            return desk.saveAs(presetSelector.enteredName, browsedPack());
        case EditorCommand::exportPreset:
            return desk.exportToDesktop();
        case EditorCommand::deletePreset:
            return desk.deleteCurrent();
        case EditorCommand::storeMidiMap:
            return post(command::StoreDefaultMidiMap{});
        case EditorCommand::exportFavourites:
            return askForPackName();
        case EditorCommand::autoSaveSession:
            return desk.toggleAutoSave();
        default:
            // Lock commands from the children are passed on to the window. This relies on the
            // codes from lockOff to lock3 being consecutive.
            if (command >= EditorCommand::lockOff && command <= EditorCommand::lock3) tellParent(*this, command);
    }
}

// ------------------------------------------------------------------------------------------------ what moves

void KELO_GUI_PRESET::visibilityChanged() {
    // The ticks may have gone to sleep, so they are started again when the panel appears.
    if (isVisible()) ticks.wake();
}

void KELO_GUI_PRESET::frame(float seconds) {
    bool moves = false;
    for (std::size_t i = 1; i < hoverLevels.size(); ++i) {
        const auto area = static_cast<Area>(i);
        // The single bar is needed: with two, a moving hover level would keep the press level from
        // being stepped in this frame.
        if (hoverLevels[i].step(area == hovered, seconds) | pressLevels[i].step(area == pressed, seconds)) {
            repaint(placeOf(area).expanded(1.0f).getSmallestIntegerContainer());
            moves = true;
        }
    }
    // Steps one level towards its target and repaints its area only if it has changed.
    const auto follow = [&](Fade& level, bool on, Area area) {
        if (!level.step(on, seconds)) return;
        repaint(placeOf(area).getSmallestIntegerContainer());
        moves = true;
    };
    follow(lockLevel, lockButton.mode > 0, Area::lock);
    follow(learnLevel, midiLearnOn, Area::learn);
    // The countdown itself draws nothing, but has to count as movement, or the ticks would sleep
    // before the hint comes.
    if (secondsToHint > 0.0f) {
        secondsToHint -= seconds;
        if (secondsToHint <= 0.0f) logoHint.value = 1.0f;
        moves = true;
    }
    // These three have no lasting "on" state: something sets them to 1, and here they only fade
    // out.
    follow(logoHint, false, Area::logo);
    follow(activityFlash, false, Area::learn);
    follow(assignFlash, false, Area::learn);

    // Here, too, each level must be stepped, hence the single bars. The layout reads these levels,
    // so it has to be redone with each change.
    if (helpOpen.step(helpShown, seconds) | settingsOpen.step(settingsShown, seconds) |
        morphRow.step(lockButton.mode == 1, seconds)) {
        resized();
        repaint();
        moves = true;
    }
    const bool isWaiting = lockButton.mode == 1 && hoverLevels[static_cast<std::size_t>(Area::addMorph)].value > 0.0f;
    // The pulse runs from 0 to 2 and begins again; at 5.9 per second, one round takes about a
    // third of a second.
    if (isWaiting) addPulse = std::fmod(addPulse + 5.9f * seconds, 2.0f);
    // The flash is stepped on the left, so that it also fades while the slots are pulsing.
    if (slotFlash.step(false, seconds) || isWaiting) {
        repaint(morphCell(2, 10).getSmallestIntegerContainer());
        moves = true;
    }
    // Reached only when no level has changed in this frame, so an idle panel costs nothing.
    if (!moves) ticks.sleep();
}

void KELO_GUI_PRESET::setFade(float level) {
    if (std::exchange(blackFade, juce::jlimit(0.0f, 1.0f, level)) != blackFade) repaint();
}

// ------------------------------------------------------------------------------------------------ from outside

/// A restored project, or a window that has just opened.
void KELO_GUI_PRESET::set_PRESET(const PresetPanelState& state) {
    lockButton.set(juce::jlimit(0, 4, state.lock));
    // Thumbnails belong to mode 1; in any other mode no slot may count as loaded.
    if (lockButton.mode != 1) thumbnailLoaded.fill(false);
    midiLearnOn = state.learnOn;
    helpButton.on = helpShown = helpPanel.enabled = state.helpOpen;
    settingsButton.open = state.settingsOpen;
    // If both were open, help covers the settings, but their button stays on, so they reappear
    // when help is closed.
    settingsShown = state.settingsOpen && !state.helpOpen;
    // The levels jump to their ends, so a restored panel is open at once and doesn't slide.
    helpOpen.value = helpShown ? 1.0f : 0.0f;
    settingsOpen.value = settingsShown ? 1.0f : 0.0f;
    // An unknown layout becomes 0, both meters.
    meterLayout = state.layout == 1 || state.layout == 2 ? state.layout : 0;
    inputMeter.expanded = meterLayout == 1;
    outputMeter.expanded = meterLayout == 2;
    resized();
    repaint();
    ticks.wake();
    desk.restore({ state.name, state.favourite, state.edited, state.sound });
}

void KELO_GUI_PRESET::setKnobUndo(bool canUndo, bool canRedo) {
    undoAvailable = canUndo;
    redoAvailable = canRedo;
    for (const Area area : { Area::undo, Area::redo }) repaint(placeOf(area).getSmallestIntegerContainer());
}

void KELO_GUI_PRESET::setLearning(bool on, bool keep, bool ask, int count) {
    midiLearnOn = on;
    keepMidiLearn = keep;
    askKeepMidiLearn = ask;
    midiMapCount = count;
    repaint(placeOf(Area::learn).getSmallestIntegerContainer());
    ticks.wake();
}

void KELO_GUI_PRESET::midiActivity() {
    // Counts 0 to 4 and begins again, one step for each activity.
    midiActivityPin = (midiActivityPin + 1) % 5;
    activityFlash.value = 1.0f;
    ticks.wake();
}

void KELO_GUI_PRESET::flashLearn() {
    assignFlash.value = 1.0f;
    ticks.wake();
}

void KELO_GUI_PRESET::showSnapshots(int last) {
    // `last` is an index and not a count: 2 marks the first three slots as loaded, and -1 clears
    // them all.
    for (int i = 0; i < static_cast<int>(snapshots); ++i) thumbnailLoaded[static_cast<std::size_t>(i)] = i <= last;
    resized();
    repaint();
}

void KELO_GUI_PRESET::setSnapshot(int index, std::unique_ptr<KELO_SHAPE_Store> shape) {
    // The cast turns a negative index into a huge one, so this single comparison refuses both
    // ends.
    if (static_cast<std::size_t>(index) >= snapshots) return;
    thumbnails[static_cast<std::size_t>(index)].Update_Shape_from_engine(std::move(shape));
    // Whether the thumbnail is visible still depends on showSnapshots; this sets only its shape.
    resized();
}

void KELO_GUI_PRESET::showHelp(const juce::String& text, int index) {
    helpPanel.set_Current_Help(text, index);
}

void KELO_GUI_PRESET::setLockMode(int mode) {
    mode = juce::jlimit(0, 4, mode);
    // Unlike pressLock, this tells neither the window nor the engine, so a mode that comes from
    // there isn't sent back.
    if (mode == lockButton.mode) return;
    lockButton.set(mode);
    if (mode != 1) thumbnailLoaded.fill(false);
    resized();
    ticks.wake();
}

}  // namespace tovex
