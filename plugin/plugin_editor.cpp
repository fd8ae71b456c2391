#include "plugin/plugin_editor.h"

#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/reports.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/window/host_window.h"
#include "gui/window/on_screen.h"
#include "gui/window/popup_menu.h"
#include "gui/window/update_file.h"
#include "gui/window/window_layout.h"
#include "plugin/plugin_processor.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr const char* presetHeader = "ZARN Tovex";
constexpr int hiddenRate = 10;               // reads of the reports per second while the window is hidden
constexpr std::uint32_t heightRestMs = 500;  // a window that is being dragged passes through hundreds of heights
constexpr int rounding = 1;                  // of heights, by hosts and their scales
constexpr int ticksToAskHost = 10;           // ticks of the slow clock between checks for a hidden host window

/// In pixels, of which the host's scale makes one of ours. The widest screen decides how large a window may open: the
/// highest may stand upright beside it. Hosts may ask for a window even without a screen.
int screenWidth() {
    int widest = 0;
    for (const auto& display : juce::Desktop::getInstance().getDisplays().displays)
        widest = std::max(widest, display.userArea.getWidth());
    return widest == 0 ? 1920 : std::max(400, widest);
}

std::array<bool, Preference::count> readPreferences(KELOAudioProcessor& processor) {
    std::array<bool, Preference::count> preferences{};
    for (int i = 0; i < Preference::count; ++i)
        preferences[static_cast<std::size_t>(i)] = processor.get_ZARN_Preference(i);
    return preferences;
}

/// If the window disappears while a mouse button is held, JUCE never learns that the button was released: the drag
/// would go on, and the next press in any window would count as part of this one.
void releaseMouse(juce::Component& window) {
    auto* peer = window.getPeer();
    if (peer == nullptr) peer = juce::ComponentPeer::getPeer(0);  // the VST2 client removes the native window first
    const auto* const held = juce::Desktop::getInstance().getMainMouseSource().getComponentUnderMouse();
    auto& keys = juce::ModifierKeys::currentModifiers;
    if (peer == nullptr || held == nullptr || !window.isParentOf(held) || !keys.isAnyMouseButtonDown()) return;
    keys = keys.withoutMouseButtons();
    constexpr juce::Point farAway(-10000.0f, -10000.0f);  // where the release can't click a button
    peer->handleMouseEvent(juce::MouseInputSource::InputSourceType::mouse, farAway, keys, 0.0f, 0.0f,
                           juce::Time::currentTimeMillis());
}

}  // namespace

KELOAudioProcessorEditor::KELOAudioProcessorEditor(KELOAudioProcessor& processorToShow)
    : AudioProcessorEditor(processorToShow),
      owner(processorToShow),
      context{ .prompts = prompts,
               .files = files,
               .controls = owner.fx_chain.host.HOST_PARAMS,
               .preferences = readPreferences(owner) },
      ticks(
          [this](float) {
              if (!isOnScreen(*this)) return ticks.sleep();
              tick();
              beat.standIn();
              handleWaitingEvents();
          },
          FrameTicks::Turn::first) {
    keepErrorsFromHost();
    setLookAndFeel(&PopupMenuLookAndFeel::shared());
    setOpaque(true);
    for (CommandRecord old; owner.ring_engine_to_gui.pop(old);) old.reset();  // meant for an earlier window
    main_panel = std::make_unique<KELO_GUI_MAIN>(context, owner.fx_chain.editor.ZARN_Lock_WH_Proportion);
    main_panel->forwardTo(*this);
    addAndMakeVisible(*main_panel);
    addChildComponent(prompts);

    const double ratio = windowRatio(owner.fx_chain.editor.ZARN_Lock_WH_Proportion);
    size_constrainer.setMinimumSize(juce::roundToInt(smallestWindowHeight * ratio), smallestWindowHeight);
    size_constrainer.setFixedAspectRatio(ratio);
    setConstrainer(&size_constrainer);
    setResizable(true, true);
    chosenHeight = owner.gui_height > 0 ? owner.gui_height.load() : readWindowHeight();
    const auto size = firstWindowSize(ratio, screenWidth(), chosenHeight);
    knownHeight = size.y;
    setSize(size.x, size.y);
    owner.editor_alive = true;
    startTimerHz(hiddenRate);
}

KELOAudioProcessorEditor::~KELOAudioProcessorEditor() {
    prompts.closeFileChooser();  // while everything here still exists
    rememberHeight(true);
    releaseMouse(*this);
    main_panel.reset();  // ends its gestures, which may still post
    sendCommands();
    owner.standInForHost();  // a preset may just have been saved, with no block running to take the command
    setLookAndFeel(nullptr);
    setConstrainer(nullptr);
    owner.editor_alive = false;
}

void KELOAudioProcessorEditor::resized() {
    if (const auto size = std::exchange(scaledSize, std::nullopt)) return setSize(size->x, size->y);
    if (main_panel == nullptr) return;
    main_panel->setBounds(getLocalBounds());
    prompts.setBounds(getLocalBounds());
}

/// Hosts tell the scale only after the window has been made. On a fine screen it would reach beyond both edges.
void KELOAudioProcessorEditor::setScaleFactor(float pixelsPerUnit) {
    AudioProcessorEditor::setScaleFactor(pixelsPerUnit);
    const bool isResized = hasNewHeight();
    const auto size = firstWindowSize(size_constrainer.getFixedAspectRatio(),
                                      juce::roundToInt(static_cast<float>(screenWidth()) / pixelsPerUnit),
                                      isResized ? getHeight() : chosenHeight);
    const int change = size.y - getHeight();
    if (std::abs(change) <= rounding || (isResized && change > 0)) return;
    if (!isResized) knownHeight = size.y;
    setSize(size.x, size.y);
    if (getParentComponent() != nullptr) scaledSize = size;  // JUCE's frame is about to give the old size back
}

/// JUCE's frame around this window would answer the next question by itself. Now it passes it on.
void KELOAudioProcessorEditor::parentHierarchyChanged() {
    if (auto* const frame = getParentComponent()) frame->setInterceptsMouseClicks(false, true);
}

/// JUCE asks this when the mouse has done something in this window, before it looks for others that may cover it.
bool KELOAudioProcessorEditor::hitTest(int, int) {
    uncover(*this);
    return true;
}

// ------------------------------------------------------------------------------------------------ time

/// The slow clock. While the window shows, frames take over.
void KELOAudioProcessorEditor::timerCallback() {
    watchHostWindow();
    endLostDrag();
    if (!isOnScreen(*this)) return tick();
    ticks.wake();
    settleKeys();
    if (ticksToFetch > 0) {
        --ticksToFetch;
        fetchKeys();
    }
}

void KELOAudioProcessorEditor::watchHostWindow() {
    const bool wasHidden = getProperties().contains(hiddenByHost);
    if (!wasHidden && ++ticksSinceAsked < ticksToAskHost) return;
    ticksSinceAsked = 0;
    const bool isHidden = isHiddenByHost(*this);
    if (isHidden == wasHidden) return;
    if (isHidden) {
        getProperties().set(hiddenByHost, true);
        releaseMouse(*this);
    } else {
        getProperties().remove(hiddenByHost);
        repaint();  // wakes the animations
    }
}

/// JUCE takes the keyboard focus with each click. After a click, and whenever a component here starts or stops needing
/// keys, the window system is told again for three ticks. Never without a reason, since each call waits for its answer.
/// An open menu needs keys, too.
void KELOAudioProcessorEditor::settleKeys() {
    const KeyState now{ hasKeyboardFocus(true) ||
                            juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0,
                        juce::Desktop::getInstance().getMouseButtonClickCounter(), keyTaker() };
    const bool isNew = now.taker != keyState.taker;
    if (now.clicks != keyState.clicks || isNew) {
        ticksToFetch = 3;
        isTakerNew = isNew;
    }
    if (std::exchange(keyState, now) != now) unsettledTicks = 3;
    if (unsettledTicks > 0) {
        --unsettledTicks;
        takeKeys(*this, now.areWanted);
    }
}

/// A name that is being typed gives the keys up as the window closes, when there is no main panel any more.
juce::Component* KELOAudioProcessorEditor::keyTaker() const {
    if (prompts.isVisible()) return prompts.keyTaker();
    return main_panel != nullptr ? main_panel->keyTaker() : nullptr;
}

/// The window manager gives the keyboard to the host's window at each click, sometimes after a component here has taken
/// it. After a click only where the mouse still is: otherwise the player may already be typing in the host's window.
/// What has just opened gets them anyway: the menu that led to it may reach beyond this window.
void KELOAudioProcessorEditor::fetchKeys() {
    auto* const taker = keyTaker();
    auto* const peer = getPeer();
    if (taker == nullptr || peer == nullptr || peer->isFocused()) return;
    if ((!isTakerNew && !isMouseOver(true)) || !hasHostKeys(*this)) return;
    peer->grabFocus();  // JUCE may not have noticed that this window has lost it
    taker->grabKeyboardFocus();
}

/// Gets the keys that neither a text field nor the shape editor has used.
bool KELOAudioProcessorEditor::keyPressed(const juce::KeyPress& key) {
    return passKeyToHost(*this, key);
}

void KELOAudioProcessorEditor::tick() {
    owner.lendMemory();
    readReports();
    sendCommands();
    watchHost();
    rememberHeight(false);
    if (const auto notice = takeNotice()) prompts.inform(*this, notice->title, notice->text);
}

void KELOAudioProcessorEditor::readReports() {
    const auto waiting = owner.ring_engine_to_gui.size();
    CommandRecord record;
    for (std::uint64_t i = 0; i < waiting && owner.ring_engine_to_gui.pop(record); ++i) {
        writeValueText(*record);
        reports.push_back(std::move(record));
    }
    main_panel->COMMAND_execute_GUI_POST(reports);
}

void KELOAudioProcessorEditor::sendCommands() {
    fill_all_posts(commands);
    const auto unsent = std::ranges::find_if_not(
        commands, [this](CommandRecord& command) { return owner.ring_gui_to_engine.push(command); });
    commands.erase(commands.begin(), unsent);
}

/// While the host sends no blocks, the engine runs for the window alone.
void KELOAudioProcessorEditor::watchHost() {
    owner.standInForHost();
    const bool isRunning = owner.isHostRunning();
    if (std::exchange(isHostRunning, isRunning) != isRunning) main_panel->view.setEngineRunning(isRunning);
}

bool KELOAudioProcessorEditor::hasNewHeight() const {
    return std::abs(getHeight() - knownHeight) > rounding;
}

/// Only a height that somebody has chosen: what a small screen allows would make the window tiny on the next large one.
void KELOAudioProcessorEditor::rememberHeight(bool atOnce) {
    const std::uint32_t now = juce::Time::getMillisecondCounter();
    if (std::exchange(lastHeight, getHeight()) != getHeight()) heightChangedMs = now;
    if (!hasNewHeight() || (!atOnce && now - heightChangedMs < heightRestMs)) return;
    chosenHeight = knownHeight = getHeight();
    owner.gui_height = chosenHeight;  // at once: the next window may open before the next block
    post(command::SetWindowHeight{ .height = chosenHeight });
}

// ------------------------------------------------------------------------------------------------ dropped files

/// Hosts ask in every frame of a drag. The first answer holds for all of it, unless Shift overrules a refusal.
const DroppedFile& KELOAudioProcessorEditor::classify(const juce::StringArray& paths) {
    const bool isNew = std::exchange(draggedPaths, paths) != paths;
    const bool mayOverrule = (isNew || dragged.kind == DroppedFile::nothing) && isShiftHeld();
    if (isNew || mayOverrule) dragged = classifyDrop(paths, presetHeader, mayOverrule);
    return dragged;
}

bool KELOAudioProcessorEditor::isInterestedInFileDrag(const juce::StringArray& paths) {
    return classify(paths).kind != DroppedFile::nothing;
}

void KELOAudioProcessorEditor::fileDragEnter(const juce::StringArray& paths, int, int) {
    constexpr Drop overlays[] = { Drop::none, Drop::update, Drop::pack, Drop::preset, Drop::none };
    const DroppedFile& file = classify(paths);
    main_panel->view.showDrop(overlays[file.kind], file.name);
}

/// A program that dies in mid-drag never ends the drag. And if files were refused, JUCE doesn't notice when they are
/// dropped all the same: the next files dragged here would then be ignored.
void KELOAudioProcessorEditor::endLostDrag() {
    auto* const peer = getPeer();
    if (draggedPaths.isEmpty() || peer == nullptr ||
        juce::ModifierKeys::getCurrentModifiersRealtime().isAnyMouseButtonDown())
        return;
    juce::ComponentPeer::DragInfo drag;
    drag.files = std::exchange(draggedPaths, {});
    peer->handleDragExit(drag);
}

void KELOAudioProcessorEditor::fileDragExit(const juce::StringArray&) {
    draggedPaths.clear();
    main_panel->view.showDrop(Drop::none, {});
}

void KELOAudioProcessorEditor::filesDropped(const juce::StringArray& paths, int, int) {
    const DroppedFile file = classify(paths);
    fileDragExit(paths);
    if (file.kind == DroppedFile::update) installUpdate(file.file);
    if (file.kind == DroppedFile::pack) main_panel->presetPanel.import_PRESET_Pack(file.file.getFullPathName());
    if (file.kind == DroppedFile::preset) main_panel->presetPanel.importPreset(file.file);
}

void KELOAudioProcessorEditor::installUpdate(const juce::File& archive) {
    files.run(
        *this, [archive] { return tovex::installUpdate(archive, Paths::get(Folder::updates)); },
        [this](const UpdateResult& result) {
            if (!result.isInstalled)
                return prompts.inform(
                    *this, "Couldn't Install update",
                    "Update couldn't be Installed (could not write file), Please check your permissions.");
            prompts.inform(*this, "New update Successfully installed",
                           result.readMe.isEmpty()
                               ? juce::String()
                               : result.readMe + "\n\nPlease save and reload your project to apply changes.\n\n");
        });
}

}  // namespace tovex
