/*
 * Joins the face, the preset strip and the shape editor in one window and carries out what they
 * ask for. Commands arrive in handleCommandMessage, which looks them up in commandRows; most end
 * in a post to the engine or a call to one of the panels. The window starts black, and frame fades
 * it in once setProportion has reported the engine's answer or the wait has run out. The shape
 * editor is created on first opening and later only hidden, so code that touches sgEditor must
 * expect null.
 */
#include "gui/main_panel.h"

#include "engine/chain/label_tags.h"
#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sync_rates.h"
#include "gui/window/dropped_file.h"
#include "gui/window/editor_command.h"
#include "gui/window/window_layout.h"

#include <algorithm>

namespace tovex {

// The panels get the parameter and not the member, because they are declared before context and so
// are initialised before it.
KELO_GUI_MAIN::KELO_GUI_MAIN(EditorContext& window, float ratio)
    : view(window), presetPanel(window), context(window), faceRatio(ratio), ticks([this](float seconds) {
          frame(seconds);
      }) {
    setOpaque(true);
    // The list names the base type because the two pointers differ in type.
    for (POST_COMMAND* const panel : std::initializer_list<POST_COMMAND*>{ &view, &presetPanel })
        panel->forwardTo(*this);
    addAndMakeVisible(view);
    addAndMakeVisible(presetPanel);
    // Frames must run from the start, since frame also counts the time spent waiting for the
    // engine.
    ticks.wake();
}

// Members go in reverse order of declaration: ticks first, so that no frame reaches a
// half-destroyed panel, and sgEditor before sgCopy, to which it was given a plain pointer. Keep
// that order in the class.
KELO_GUI_MAIN::~KELO_GUI_MAIN() = default;

// ------------------------------------------------------------------------------------------------ layout and light

void KELO_GUI_MAIN::paint(juce::Graphics& g) {
    // setOpaque promises JUCE that the whole area is painted, so this fill has to cover all of it.
    g.fillAll(juce::Colours::black);
}

void KELO_GUI_MAIN::resized() {
    const auto areas = layOutWindow(getWidth(), getHeight(), faceRatio);
    presetPanel.setBounds(areas.strip);
    view.setBounds(areas.face);
    if (sgEditor != nullptr) sgEditor->setBounds(getLocalBounds());
}

void KELO_GUI_MAIN::setProportion(float newFaceRatio) {
    // A ratio out of range, or NaN, keeps the old one. It still counts as an answer, so the window
    // fades in either way.
    if (newFaceRatio >= 0.1f && newFaceRatio <= 100.0f) faceRatio = newFaceRatio;
    resized();
    isAnswered = true;
    ticks.wake();
}

/// Fades the window in once the engine has sent its content. If that takes too long, an incomplete window is better
/// than none.
void KELO_GUI_MAIN::frame(float seconds) {
    constexpr float clearingSeconds = 0.13f;
    constexpr double longestWait = 0.5;
    hiddenSeconds += static_cast<double>(seconds);
    // At 60 frames a second each frame takes about 0.128 off, so the window is clear after 8
    // frames. Both conditions outlast the first fade, so a later blackFlash begins to clear with
    // the next frame.
    if (isAnswered || hiddenSeconds > longestWait) blackness = std::max(0.0f, blackness - seconds / clearingSeconds);
    view.setFade(blackness);
    presetPanel.setFade(blackness);
    if (sgEditor != nullptr) sgEditor->setFade(blackness);
    // The comparison with 0 is reliable because std::max ends the fade at exactly 0.
    if (blackness == 0.0f) ticks.sleep();
}

// ------------------------------------------------------------------------------------------------ the shape editor

void KELO_GUI_MAIN::showShapeEditor(bool isOpen) {
    // Closing an editor that was never created also returns here, so everything below may rely on
    // creating it only to open it.
    if (isOpen == isShapeEditorOpen()) return;
    if (sgEditor == nullptr) {
        sgEditor = std::make_unique<KELO_SG_EDITOR_COMMON>(context);
        sgEditor->forwardTo(*this);
        // Replays the stored preferences into the new editor. setPreference passes them on only
        // when sgEditor is set, so this has to follow its creation.
        for (int i = 0; i < Preference::count; ++i) setPreference(i, context.preferences[static_cast<std::size_t>(i)]);
        addChildComponent(*sgEditor);
        // frame hands the fade only to an editor that exists, so a new one has to catch up with
        // the current level.
        sgEditor->setFade(blackness);
    }
    view.setVisible(!isOpen);
    presetPanel.setVisible(!isOpen);
    sgEditor->setVisible(isOpen);
    // A new editor has no bounds yet, because earlier calls of resized passed it over.
    resized();
    // Must precede keyTaker, which reads this setting to decide whether the editor gets the focus.
    sgEditor->setWantsKeyboardFocus(context.preferences[Preference::escapeCloses]);  // it needs no other key
    if (auto* const taker = keyTaker()) taker->grabKeyboardFocus();
}

juce::Component* KELO_GUI_MAIN::keyTaker() const {
    return isShapeEditorOpen() && sgEditor->getWantsKeyboardFocus() ? sgEditor.get() : nullptr;
}

// Takes ownership of the copy; the editor only receives a pointer to it, valid until the next call
// replaces it. Null leaves the present copy in place.
void KELO_GUI_MAIN::setGenerator(std::unique_ptr<SG> newCopy, int lastStroke, int loads, int lists, int settings) {
    if (newCopy == nullptr) return;
    std::swap(sgCopy, newCopy);
    if (sgEditor != nullptr) sgEditor->update_SG_Current(sgCopy.get(), lastStroke, loads, lists, settings);
}  // the old copy is deleted only now that the editor shows the new one

void KELO_GUI_MAIN::setPreference(int index, bool on) {
    if (index < 0 || index >= Preference::count) return;
    context.preferences[static_cast<std::size_t>(index)] = on;
    if (sgEditor != nullptr) sgEditor->PROPS->set_Preference(index, on);
}

bool KELO_GUI_MAIN::keyPressed(const juce::KeyPress& key) {
    // An open prompt has the first claim on a key, Escape included. Returning true tells JUCE that
    // the key is used up.
    if (context.prompts.takeKey(key)) return true;
    if (key != juce::KeyPress::escapeKey || !isShapeEditorOpen() || !context.preferences[Preference::escapeCloses])
        return false;  // all other keys are the host's
    if (sgEditor->is_showing_load)
        sgEditor->handleCommandMessage(EditorCommand::close);  // one step back: the curves are still being edited
    else
        closeShapeEditor();
    return true;
}

void KELO_GUI_MAIN::closeShapeEditor() {
    // Sends the request and turns the window black, but leaves the editor visible: hiding it is
    // the task of showShapeEditor(false).
    post(command::CloseShapeEditor{ .rate = rateChoice() });
    handleCommandMessage(EditorCommand::blackFlash);
}

// ------------------------------------------------------------------------------------------------ morphs of curves

const FFX_Element* KELO_GUI_MAIN::findElement(std::initializer_list<int> types, const char* tag, int except) const {
    // Returns the first element in list order that has one of the types and the tag anywhere in
    // its label, in upper or lower case. Slots may be null and are skipped. The default except of
    // -1 equals no index, so it excludes nothing.
    const ElementList& elements = view.elements();
    for (std::size_t i = 0; i < elements.size(); ++i)
        if (const auto* const element = elements[i].get(); element != nullptr && static_cast<int>(i) != except &&
                                                           std::ranges::count(types, element->type) > 0 &&
                                                           containsAnyCase(element->label, tag))
            return element;
    return nullptr;
}

const FFX_Element* KELO_GUI_MAIN::rateKnob() const {
    return findElement({ ElementType::knob }, "RATE:");
}

int KELO_GUI_MAIN::rateChoice() const {
    const auto* const rate = rateKnob();
    // Without a rate knob the commands carry -1 as their rate.
    return rate != nullptr ? quantize_01(rate->value, rateSteps) : -1;
}

void KELO_GUI_MAIN::captureAllMorphs() {
    const auto* const curve = findElement({ ElementType::followCurve, ElementType::morphCurve }, "MORPHMENUDST1");
    if (curve != nullptr)
        post(command::SnapshotShapes{ .generator = { 0, curve->level, 0, curve->index }, .rate = rateChoice() });
}

void KELO_GUI_MAIN::captureMorph() {
    // Passes over the curve under the pointer, so that another one with the same tag is captured.
    const auto* const curve =
        findElement({ ElementType::followCurve, ElementType::morphCurve }, "MORPHMENUDST1", view.hoveredElement());
    // Turns the pointer back into the index that shapeOf takes. A null curve could match an empty
    // slot here, so the test that follows must come before any use of found.
    const auto found = std::ranges::find(view.elements(), curve, &std::unique_ptr<FFX_Element>::get);
    if (curve == nullptr) return;
    const auto* const shown = view.shapeOf(static_cast<int>(found - view.elements().begin()));
    if (shown == nullptr) return;
    // The command takes its payload over, so it gets a copy and the view keeps its own shape.
    auto shape = std::make_unique<KELO_SHAPE_Store>();
    shape->copy_from_short(shown);
    post({ command::AddSnapshot{ .rate = rateChoice() }, CommandPayload(std::move(shape)) });
}

void KELO_GUI_MAIN::applyMorphs() {
    const auto* const curve = findElement({ ElementType::followCurve, ElementType::morphCurve }, "MORPHMENUDST1");
    if (curve == nullptr) return;
    const auto* const rate = rateKnob();
    // Names the knob by its host parameter, not by its step as the capturing commands do; -1 means
    // that there is none.
    post(command::ApplySnapshots{ .generator = { 0, curve->level, 0, curve->index },
                                  .rateControl = rate != nullptr ? rate->hostParamIndex : -1 });
}

// ------------------------------------------------------------------------------------------------ what panels ask for

/// Locking and MIDI learn exclude each other: entering one mode leaves the other.
void KELO_GUI_MAIN::setLockMode(int mode) {
    // The engine counts from -1: mode 0, no lock, is sent as -1, and mode 4 as 3.
    post(command::SetPresetLock{ .lockMode = mode - 1 });
    post(command::SetLearnMode{ .isOn = false, .wantsMap = true });
    view.setLockMode(mode);
    presetPanel.setLockMode(mode);
}

void KELO_GUI_MAIN::showHelpLine(HelpLine line) {
    // Replaced before the comparison, so that shownHelp holds the line really shown and repeated
    // calls for save don't reach the view again.
    if (line == HelpLine::save && context.hasPacks) line = HelpLine::saveIntoPacks;
    if (std::exchange(shownHelp, line) != line) view.showHelpLine(line);
}

void KELO_GUI_MAIN::choosePacks() {
    const FileQuestion question{ .title = "Load Packs",
                                 .folder = juce::File::getSpecialLocation(juce::File::userDesktopDirectory),
                                 .pattern = "*.zip",
                                 .areSeveralAllowed = true };
    // The callback keeps a pointer to this panel, so it must not run after the panel is gone.
    context.prompts.chooseFiles(*this, question, [this](const juce::Array<juce::File>& files) {
        // Files whose name yields no pack name are passed over, and the others are still imported.
        for (const auto& file : files)
            if (packNameOf(file.getFileName()).isNotEmpty()) presetPanel.import_PRESET_Pack(file.getFullPathName());
    });
}

// A row answers every command from first to last, both included. obey is a plain function pointer,
// so its lambda can capture nothing and gets the panel as an argument; the command number serves
// rows that span several, as when userLock minus lockOff becomes the lock mode.
struct KELO_GUI_MAIN::CommandRow {
    int first, last;
    void (*obey)(KELO_GUI_MAIN& panel, int command);
};

// clang-format off
constexpr KELO_GUI_MAIN::CommandRow KELO_GUI_MAIN::commandRows[] = {
    { EditorCommand::close, EditorCommand::close, [](auto& p, int) { p.closeShapeEditor(); } },
    { EditorCommand::presetEdited, EditorCommand::presetEdited, [](auto& p, int) {
         p.presetPanel.presetDesk().markEdited();
     } },
    { EditorCommand::blackFlash, EditorCommand::blackFlash, [](auto& p, int) { p.blackness = 1.0f; p.ticks.wake(); } },
    { EditorCommand::helpChanged, EditorCommand::helpChanged, [](auto& p, int) {
         // The message carries no text, so the current help is fetched from the view and handed to
         // the preset strip.
         const auto help = p.view.hoverHelp();
         p.presetPanel.showHelp(help.text, help.index);
     } },
    { EditorCommand::openWebPage, EditorCommand::openWebPage, [](auto& p, int) { p.view.toggleAbout(); } },
    { EditorCommand::loadPacks, EditorCommand::loadPacks, [](auto& p, int) { p.choosePacks(); } },
    { EditorCommand::toggleAbout, EditorCommand::toggleAbout, [](auto& p, int) { p.view.toggleAbout(); } },
    { EditorCommand::captureAllMorphs, EditorCommand::captureAllMorphs, [](auto& p, int) { p.captureAllMorphs(); } },
    { EditorCommand::captureMorph, EditorCommand::captureMorph, [](auto& p, int) { p.captureMorph(); } },
    { EditorCommand::applyMorphs, EditorCommand::applyMorphs, [](auto& p, int) { p.applyMorphs(); } },
    { EditorCommand::learnOff, EditorCommand::learnOff, [](auto& p, int) { p.setLockMode(0); } },
    { EditorCommand::learnOn, EditorCommand::learnOn, [](auto& p, int) {
         // Has to come first: setLockMode itself switches learning off, and in the other order it
         // would undo the command that follows.
         p.setLockMode(0);
         p.post(command::SetLearnMode{ .isOn = true, .wantsMap = true });
     } },
    { EditorCommand::flashLearn, EditorCommand::flashLearn, [](auto& p, int) { p.presetPanel.flashLearn(); } },
    { EditorCommand::helpClosed, EditorCommand::settingsOpened, [](auto& p, int) { p.setLockMode(0); } },
    { EditorCommand::lockOff, EditorCommand::userLock, [](auto& p, int c) { p.setLockMode(c - EditorCommand::lockOff); } },
};
// clang-format on

void KELO_GUI_MAIN::handleCommandMessage(int command) {
    // The search doesn't stop at a match, so rows with overlapping ranges would all run, in table
    // order. A command without a row does nothing.
    for (const CommandRow& row : commandRows)
        if (command >= row.first && command <= row.last) row.obey(*this, command);
}

}  // namespace tovex
