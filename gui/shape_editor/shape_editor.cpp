/*
 * Joins the curve, the tool panel, the grid screen and the shape browser into one editor that
 * works on SG_Current, a copy of a generator that it doesn't own. A change of the curve goes
 * through takeEdit into that copy, gets a stroke number and is posted to the engine by sendEdit,
 * at once or after a short wait. Copies come back through update_SG_Current, which keeps strokes
 * that the copy lacks and hands it to the panels. While the editor is on screen, frame reads the
 * keys and drives the panels.
 */
#include "gui/shape_editor/shape_editor.h"

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_looks.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <algorithm>
#include <utility>

namespace tovex {
namespace {

// Keeps the drawing commands that takeEdit sends at least 8 ms apart, so at most 125 a second. A
// direct call of sendEdit doesn't wait.
constexpr double leastMsBetweenEdits = 8.0;

/// While it is open, only the editor changes these. The engine may have sent a copy before the last click.
void keepTools(const SG_Settings& present, SG_Settings& copy) noexcept {
    copy.SG_PENCIL_MODE = present.SG_PENCIL_MODE;
    copy.SG_GRID_X = present.SG_GRID_X;
    copy.SG_GRID_Y = present.SG_GRID_Y;
    copy.SG_GRID_XY_LINK = present.SG_GRID_XY_LINK;
    copy.SG_GRID_SNAP = present.SG_GRID_SNAP;
}

}  // namespace

// The children are added hidden, and resized decides which of them are visible. The callbacks hold
// this, and ticks is declared after the panels that frame uses, so it is destroyed before them.
KELO_SG_EDITOR_COMMON::KELO_SG_EDITOR_COMMON(EditorContext& window)
    : WLM_SCREEN(std::make_unique<KELO_SG_EDITOR_WAVLOOM_SCREEN>(window)),
      CURVE_GL(std::make_unique<KELO_SG_EDITOR_CURVE_GL>(window)),
      PROPS(std::make_unique<KELO_SG_EDITOR_PROPS>(window)),
      LOAD(std::make_unique<KELO_SG_EDITOR_LOAD>(window)),
      context(window),
      ticks([this](float seconds) { frame(seconds); }) {
    setOpaque(true);
    CURVE_GL->onEdit = [this] { takeEdit(); };
    CURVE_GL->onMorphPressed = [this] { openMixedShape(); };
    PROPS->onSpeed = [this](int shape, float speed) { setSpeed(shape, speed); };
    for (juce::Component* child :
         { static_cast<juce::Component*>(WLM_SCREEN.get()), static_cast<juce::Component*>(CURVE_GL.get()),
           static_cast<juce::Component*>(PROPS.get()), static_cast<juce::Component*>(LOAD.get()) })
        addChildComponent(child);
    for (POST_COMMAND* child :
         { static_cast<POST_COMMAND*>(WLM_SCREEN.get()), static_cast<POST_COMMAND*>(CURVE_GL.get()),
           static_cast<POST_COMMAND*>(PROPS.get()), static_cast<POST_COMMAND*>(LOAD.get()) })
        child->forwardTo(*this);
    ticks.wake();
}

KELO_SG_EDITOR_COMMON::~KELO_SG_EDITOR_COMMON() {
    // The panels still exist here, and the stroke is read from SG_Current, so the main panel's
    // copy has to be alive, too, unless the pointer is null.
    finishEdit();
}

// --- The generator

const KELO_SHAPE_Store* KELO_SG_EDITOR_COMMON::editedStore() const noexcept {
    // A negative index becomes a huge one here and fails the same test as one past the end.
    const auto index = static_cast<std::size_t>(editedIndex);
    return SG_Current != nullptr && index < SG_Current->SG_LFO_SHAPE.size() ? &SG_Current->SG_LFO_SHAPE[index]
                                                                            : nullptr;
}

void KELO_SG_EDITOR_COMMON::update_SG_Current(SG* generator, int lastStroke, int loads, int lists, int settings) {
    sendEdit();  // it belongs to the shape that was edited so far
    // The old copy is read further down, so the caller may delete it only after this function has
    // returned.
    const SG* const old = std::exchange(SG_Current, generator);
    if (generator == nullptr) return;
    const bool isSame = old != nullptr && static_cast<const SG_ID&>(old->settings) == generator->settings;
    // Without a count (same) the stored one stays as it is and nothing counts as loaded.
    const bool isLoaded = loads != same && std::exchange(loadCount, loads) != loads;
    const bool isOtherList = lists != same && std::exchange(listCount, lists) != lists;
    // The next stroke has to get a higher number than those the engine knows: after a copy with
    // stroke 40 a new window goes on with 41. The value newest isn't a stroke number, and counting
    // on from it would overflow.
    if (lastStroke != newest) strokes = std::max(strokes, lastStroke);  // of a window before this one
    if (isOtherList) lastStrokeOf.fill(0);                              // the engine has refused late strokes
    // If the last stroke on shape 2 was 17 and the copy contains strokes up to 15, shape 2 is
    // taken from the old copy. With lastStroke at newest no stroke is newer, so the copy stays as
    // it came.
    if (isSame && !isLoaded && old->SG_LFO_SHAPE.size() == generator->SG_LFO_SHAPE.size())
        for (std::size_t i = 0; i < generator->SG_LFO_SHAPE.size(); ++i)
            if (hasNewerStroke(static_cast<int>(i), lastStroke))
                generator->SG_LFO_SHAPE[i].copy_from_store_keep_ELS(&old->SG_LFO_SHAPE[i]);
    // Otherwise the tools in the new copy are overwritten with the present ones, so that a late
    // report can't switch the pencil or the grid back under the player's hand.
    const bool takesTools = isOpening || !isSame || isLoaded;
    PROPS->heardSettings(settings);
    isOpening = takesTools && PROPS->isCopyBehind();  // a later copy has what this one lacks
    if (!takesTools) keepTools(old->settings, generator->settings);
    // The stroke numbers belong to curves that are gone. Left in place, they would make
    // hasNewerStroke turn away valid shapes of the new generator.
    if (!isSame || isLoaded) {
        isUnsent = false;
        lastStrokeOf.fill(0);
        CURVE_GL->resetView();
    }
    // Has to come before the shape is loaded, because loading it as an edit stores the curve
    // before it in the history that the tools hold at that moment.
    const bool hasOtherStrokes = takeStrokes(*generator);
    const int index = generator->currentShape();
    // The exchange is skipped when one of the first two tests is true already, so the index is
    // assigned once more below.
    const bool isOtherShape = !isSame || isLoaded || std::exchange(editedIndex, index) != index;
    editedIndex = index;
    if (isOtherShape) CURVE_GL->showMorph(nullptr);
    loadEditedShape(!isOtherShape && !hasOtherStrokes);
    CURVE_GL->followGenerator(*generator);
    LOAD->update_SG_Current(generator);
    PROPS->update_SG_Current(generator);
    WLM_SCREEN->update_SG_Current(generator);
    resized();
}

/// What has been drawn on a list is kept with it. True when the copy holds another list than the one before.
bool KELO_SG_EDITOR_COMMON::takeStrokes(SG& generator) {
    // The tools' history is used without a null test in setSpeed and stepThroughStrokes, so a list
    // that comes without one gets an empty one. Copies that share the same history leave the tools
    // as they are.
    if (generator.strokes == nullptr) generator.strokes = std::make_shared<StrokeHistory>();
    // The list that UNDO leads back to has been changed since: strokes that were undone on it can't be redone.
    if (const ShapeHistoryStep* const earlier = generator.history != nullptr ? generator.history->nextUndo() : nullptr;
        earlier != nullptr && earlier->list->strokes != nullptr)
        earlier->list->strokes->dropRedo();
    auto& present = CURVE_GL->tools.sheet.strokes;
    if (present == generator.strokes) return false;
    CURVE_GL->tools.endGesture();  // belongs to the old one
    present = generator.strokes;
    return true;
}

/// Takes the edited shape from the copy. When it replaces the one that was being drawn, UNDO restores that.
void KELO_SG_EDITOR_COMMON::loadEditedShape(bool asEdit) {
    const KELO_SHAPE_Store* const shape = editedStore();
    if (shape == nullptr) return;
    CurveTools& tools = CURVE_GL->tools;
    // Mostly the engine returns what was just drawn. Then nothing is loaded, so no undo step is
    // added and shownShape doesn't rise.
    if (asEdit && isSameCurve(drawableFrom(*shape), tools.sheet.stored())) return;
    // A paste that is still waiting for the clipboard compares this number and gives up if it has
    // changed.
    ++shownShape;
    if (asEdit && !isGridShape())
        tools.replace(*shape);
    else
        tools.load(*shape);
    tools.sheet.place = editedIndex;
    // If undoPointStored stayed set, the next takeEdit would post a FinishStroke and clear
    // hasLaterList, though the player has drawn nothing.
    tools.sheet.shapeChanged = tools.sheet.undoPointStored = false;  // the engine has it already
    CURVE_GL->shapeHasChanged();
}

void KELO_SG_EDITOR_COMMON::shapeChanged(int index) {
    if (index == editedIndex) loadEditedShape(true);
    PROPS->shapeChanged(index);
    LOAD->shapeChanged(index);
}

bool KELO_SG_EDITOR_COMMON::hasNewerStroke(int index, int lastStroke) const noexcept {
    const auto place = static_cast<std::size_t>(index);
    // An equal number means that the copy has the stroke already, so only a higher one counts. An
    // index outside the array has no strokes.
    return place < lastStrokeOf.size() && lastStrokeOf[place] > lastStroke;
}

void KELO_SG_EDITOR_COMMON::reset_SG_SHAPE_SELECT() {
    if (SG_Current == nullptr) return;
    // DrawShape names editedIndex, so a waiting edit has to leave before the index moves to
    // another shape.
    sendEdit();
    if (const int index = SG_Current->currentShape(); std::exchange(editedIndex, index) != index)
        loadEditedShape(false);
    CURVE_GL->tools.functions.functionRepeatLevel = -1;
    CURVE_GL->followGenerator(*SG_Current);
    PROPS->reset_SG_SHAPE_SELECT();
    LOAD->reset_SG_SHAPE_SELECT();
    resized();
}

void KELO_SG_EDITOR_COMMON::selectShape(int index) {
    // The morph position is put exactly on the shape's step, and reset_SG_SHAPE_SELECT then reads
    // the index back from it. SG_Current must not be null: the callers have tested it.
    SG_Current->set_morph_position(positionOfStep(index, static_cast<int>(SG_Current->SG_LFO_SHAPE.size())));
    reset_SG_SHAPE_SELECT();
    endMorph();
    PROPS->selectShape(index);
}

void KELO_SG_EDITOR_COMMON::showMorph(std::unique_ptr<KELO_SHAPE_Store> shape) {
    CURVE_GL->showMorph(std::move(shape));
}

void KELO_SG_EDITOR_COMMON::endMorph() {
    CURVE_GL->showMorph(nullptr);
}

/// A mixture belongs to no shape, so edits change the nearest one.
void KELO_SG_EDITOR_COMMON::openMixedShape() {
    if (CURVE_GL->showsMorph() && SG_Current != nullptr) selectShape(editedIndex);
}

void KELO_SG_EDITOR_COMMON::flash(ViewFlash kind) {
    CURVE_GL->flash(kind);
}

void KELO_SG_EDITOR_COMMON::armZoom(float from, float to, bool byWheel) {
    CURVE_GL->zoom.arm(from, to, byWheel);
}

void KELO_SG_EDITOR_COMMON::showLive(const SG_EDITOR_SGC_FOR_GUI_UPDATE& record) {
    CURVE_GL->showLive(record);
    PROPS->showMorph(record.slot_value[InputSlot::morph]);
}

void KELO_SG_EDITOR_COMMON::setLists(bool earlier, bool later) {
    hasEarlierList = earlier;
    hasLaterList = later;
}

bool KELO_SG_EDITOR_COMMON::isInGesture() const noexcept {
    return CURVE_GL->tools.isInGesture();
}

void KELO_SG_EDITOR_COMMON::setFade(float level) {
    CURVE_GL->setFade(level);
    PROPS->setFade(level);
    LOAD->setFade(level);
    WLM_SCREEN->setFade(level);
}

// --- Edits on their way to the engine

void KELO_SG_EDITOR_COMMON::takeEdit() {
    CurveSheet& sheet = CURVE_GL->tools.sheet;
    if (std::exchange(sheet.undoPointStored, false)) finishStroke();
    // Reading the flag also clears it, so a second call for the same change sends nothing.
    if (!std::exchange(sheet.shapeChanged, false) || editedStore() == nullptr) return;
    const auto index = static_cast<std::size_t>(editedIndex);
    const KELO_SHAPE stored = sheet.stored();
    const KELO_SHAPE_Store drawn(&stored);
    // A gesture that ends where it began uses up no stroke number.
    if (isSameCurve(drawn, SG_Current->SG_LFO_SHAPE[index])) return;
    SG_Current->SG_LFO_SHAPE[index].copy_from_store_keep_ELS(&drawn);
    // One counter serves all shapes. From here on, copies with a lower lastStroke no longer
    // replace this shape.
    lastStrokeOf[index] = ++strokes;
    isUnsent = true;
    const double waited = juce::Time::getMillisecondCounterHiRes() - sentMs;
    // If 3 ms have passed since the last send, the timer gets 5 ms. A timer that is running isn't
    // started again, since steady drawing would then put the send off without end. Edits that come
    // meanwhile go out together.
    if (waited >= leastMsBetweenEdits)
        sendEdit();
    else if (!isTimerRunning())
        startTimer(std::max(1, static_cast<int>(leastMsBetweenEdits - waited + 0.5)));
}

/// A stroke like any other, for older copies, and for the next stroke, which has the speed, too.
void KELO_SG_EDITOR_COMMON::setSpeed(int shape, float speed) {
    const auto index = static_cast<std::size_t>(shape);
    if (SG_Current == nullptr || index >= SG_Current->SG_LFO_SHAPE.size()) return;
    // A waiting stroke is sent with the present value of strokes, so it has to go before the
    // number is raised for the speed.
    sendEdit();
    KELO_SHAPE_Store& changed = SG_Current->SG_LFO_SHAPE[index];
    // The state before the change has to be stored before the speed is written. The edited shape
    // is left to loadEditedShape below, as its undo step comes from the tools.
    if (shape != editedIndex) CURVE_GL->tools.sheet.strokes->AddPrevValue({ shape, drawableFrom(changed) });
    changed.speed = speed;
    lastStrokeOf[index] = ++strokes;
    post(command::SetShapeSpeed{ SG_Current->settings, shape, speed, strokes, loadCount, listCount });
    if (shape == editedIndex) loadEditedShape(true);
    finishStroke();
}

/// After a new stroke there is nothing to REDO.
void KELO_SG_EDITOR_COMMON::finishStroke() {
    // Cleared here at once, without waiting for the engine to report it through setLists.
    hasLaterList = false;
    if (SG_Current != nullptr) post(command::FinishStroke{ SG_Current->settings, loadCount, listCount });
}

void KELO_SG_EDITOR_COMMON::sendEdit() {
    // Other functions call this early, and the timer would then fire for nothing.
    stopTimer();
    if (!std::exchange(isUnsent, false) || editedStore() == nullptr) return;
    sentMs = juce::Time::getMillisecondCounterHiRes();
    // The stroke is made from the copy as it is now, so several edits become one command that
    // carries the number of the last one.
    post({ command::DrawShape{ SG_Current->settings, editedIndex, strokes, loadCount, listCount },
           CommandPayload(std::make_unique<ShapeStroke>(*SG_Current, editedIndex)) });
    PROPS->shapeChanged(editedIndex);
}

void KELO_SG_EDITOR_COMMON::timerCallback() {
    sendEdit();
}

void KELO_SG_EDITOR_COMMON::finishEdit() {
    // Ending the gesture can make a last edit, which takeEdit may leave waiting for the timer. So
    // the send comes second.
    CURVE_GL->endGesture();
    sendEdit();
}

void KELO_SG_EDITOR_COMMON::visibilityChanged() {
    if (isVisible()) return;
    finishEdit();
    closeBrowser();
    isOpening = true;  // next time it starts with the tool that it is opened for
}

// --- Place and time

void KELO_SG_EDITOR_COMMON::frame(float seconds) {
    if (!isOnScreen(*this)) return;
    readKeys();
    PROPS->frame(seconds);
    const bool isKnobHeld = PROPS->isMorphKnobHeld();
    // While the morph knob is held, a grid shape gives way to the large curve. resized reads
    // wasKnobHeld, which the exchange has updated by then.
    if (std::exchange(wasKnobHeld, isKnobHeld) != isKnobHeld) resized();
    CURVE_GL->frame(seconds);
    PROPS->showSteps(CURVE_GL->stepsToShow());
    if (is_showing_load) LOAD->frame();
}

/// Once for all panels of the editor, since each call may wait for the system's display server.
void KELO_SG_EDITOR_COMMON::readKeys() {
    juce::ModifierKeys keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    const bool hasKeyboard = getTopLevelComponent()->hasKeyboardFocus(true);
    // Say Ctrl is held while another window takes the keyboard: from then on only the mouse
    // buttons count, even if the keyboard comes back, until no modifier is down any more.
    if (std::exchange(hadKeyboard, hasKeyboard) && !hasKeyboard && keys.isAnyModifierKeyDown()) {
        hasLostKeys = true;  // they belong to the next window
        PROPS->forgetKeys();
    }
    hasLostKeys = hasLostKeys && keys.isAnyModifierKeyDown();
    if (hasLostKeys) keys = keys.withOnlyMouseButtons();
    // The repaints below are only needed when a key has changed, and this runs on each frame.
    if (std::exchange(context.keys, keys) == keys) return;
    if (SG_Current != nullptr) CURVE_GL->followGenerator(*SG_Current);  // Shift snaps
    CURVE_GL->repaint();                                                // captions show what it does
    WLM_SCREEN->repaint();                                              // DONE becomes CANCEL
    PROPS->repaint();                                                   // grid shapes show the numbers of their hives
}

void KELO_SG_EDITOR_COMMON::resized() {
    const int width = getWidth(), height = getHeight();
    if (width < 1 || height < 1) return;
    // At a width of 1000 the curve gets 750 and the tools start at 752, which leaves room for the
    // hairline at 750. Even a width of 1 gives a split of 1, so the division below never meets a
    // zero.
    const int split = juce::roundToInt(split_ratio * static_cast<float>(width));
    const bool showsGrid = isGridShape() && !wasKnobHeld;

    PROPS->setBounds(split + 2, 0, width - split - 2, juce::roundToInt(0.96f * static_cast<float>(height)));
    PROPS->setVisible(!is_showing_load);
    if (showsGrid) {  // the curve is a small picture below the grid editor's panel
        const juce::Rectangle<int> panel = PROPS->getBounds();
        // The small picture keeps the proportions of the large one: with a split of 750, a height
        // of 600 and a panel width of 150 the scale is 0.2 and the picture is 120 high.
        const float scale = static_cast<float>(PROPS->grid_panel_width) / static_cast<float>(split);
        const int thumbHeight = juce::roundToInt(static_cast<float>(height) * scale);
        CURVE_GL->setBounds(panel.getX(), panel.getBottom() - thumbHeight, PROPS->grid_panel_width, thumbHeight);
        PROPS->grid_panel_bottom = panel.getHeight() - thumbHeight;
        // setBounds calls this only when the size changes, but the panel's layout also has to
        // follow grid_panel_bottom, which was set after it.
        PROPS->resized();
    } else {
        CURVE_GL->setBounds(0, 0, split, height);
    }
    CURVE_GL->setActive(!showsGrid);
    CURVE_GL->setVisible(!is_showing_load);
    // The small picture lies on top of the tool panel. The false keeps the keyboard focus where it
    // is.
    CURVE_GL->toFront(false);
    WLM_SCREEN->setVisible(showsGrid && !is_showing_load);
    if (showsGrid) {
        WLM_SCREEN->setBounds(0, 0, split, height);
        const auto rows = PROPS->gridGuides();
        WLM_SCREEN->setAnchors({ static_cast<float>(CURVE_GL->getBounds().getCentreY()), static_cast<float>(rows[0]),
                                 static_cast<float>(rows[1]), static_cast<float>(rows[2]) });
    }
    LOAD->setBounds(getLocalBounds());
    LOAD->setVisible(is_showing_load);
}

void KELO_SG_EDITOR_COMMON::paint(juce::Graphics& g) {
    // The component is declared opaque, so each pixel has to be filled here.
    g.fillAll(panelColour::screen);
    if (is_showing_load) return;
    g.setColour(panelColour::hairline);
    g.fillRect(juce::roundToInt(split_ratio * static_cast<float>(getWidth())), 0, 1, getHeight());
}

void KELO_SG_EDITOR_COMMON::mouseDown(const juce::MouseEvent&) {
    if (!isGridShape()) return;
    int& level = SG_Current->SG_LFO_SHAPE[static_cast<std::size_t>(editedIndex)].grid.level;
    // Each click raises the level by one until it is 2: 0 becomes 1, 1 becomes 2, and 2 stays. A
    // level outside the range is limited first, so -3 becomes 1.
    level = std::min(std::clamp(level, 0, 2) + 1, 2);
    resized();
    repaint();
}

}  // namespace tovex
