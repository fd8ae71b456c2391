// Mouse and wheel on the face.
#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/dsp/toolbox/numeric.h"
#include "gui/face/performance_view.h"
#include "gui/window/editor_command.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex {

using face::Target;

namespace {

// On macOS isPopupMenu also holds for a Ctrl-click, so the handlers here ask this and not which
// button is down.
bool isRight(const juce::MouseEvent& event) {
    return event.mods.isPopupMenu();
}

}  // namespace

// --- Hover

void KELO_OPENGL_FINAL_FX::mouseMove(const juce::MouseEvent& event) {
    // The place is kept so that the lookup can be repeated without an event, as mouseExit does
    // once it has cleared it.
    pointer = event.position;
    lookUnderMouse();
}
void KELO_OPENGL_FINAL_FX::mouseEnter(const juce::MouseEvent& event) {
    mouseMove(event);
}
void KELO_OPENGL_FINAL_FX::mouseExit(const juce::MouseEvent&) {
    pointer.reset();
    if (turned >= 0) letGo();  // so that UNDO, which isn't on the face, finds the turn of the wheel
    lookUnderMouse();
}

void KELO_OPENGL_FINAL_FX::lookUnderMouse() {
    // While the about box is open the pointer counts as being over nothing, so no control behind
    // the box lights up or gives help.
    hover(pointer && !isAboutOpen ? face::targetAt(model, *pointer, size()) : Target());
}

void KELO_OPENGL_FINAL_FX::hover(const Target& target) {
    // Also when nothing is under the mouse now: with a new list, `hovered` has been forgotten, but its help still
    // shows.
    if (std::exchange(helpOf, target.element) != target.element) tellParent(*this, EditorCommand::helpChanged);
    if (std::exchange(hovered, target) == target) return;
    // hoveredCurve is not cleared when the pointer leaves a curve, so the fading light still has a
    // curve to belong to. The level starts from zero only on a different curve; coming back to the
    // same one goes on from the level reached.
    if (target.kind == Target::curve || target.kind == Target::menuGrip) {
        if (std::exchange(hoveredCurve, target.element) != target.element) hoverLevel.value = 0.0f;
    }
    // changed() only wakes the frame clock, so while learning the whole face is marked for
    // redrawing here.
    if (learning.isOn) repaint();
    changed();
}

/// Whether a double-click at the pointer would take a step: at the end of its travel a knob has none left.
bool KELO_OPENGL_FINAL_FX::invitesStep() const {
    // Anything but a knob gives null, which ends the test below before canStep needs an element.
    const FFX_Element* const knob = hovered.kind == Target::knob ? model.find(hovered.element) : nullptr;
    return knob != nullptr && !isDragging && lockMode != face::usersLock && !learning.isOn &&
           face::canStep(*knob, stepContext(hovered));
}

face::StepContext KELO_OPENGL_FINAL_FX::stepContext(const Target& target) const {
    // The shape count is that of the curve this knob morphs, or 0 if it morphs none. Each call
    // draws a new random number, so two contexts made for the same target differ in it.
    const FFX_Element* const curve = model.find(model.morphPartnerOf(target.element));
    return { target.zone, curve != nullptr ? curve->shapeCount : 0, juce::Random::getSystemRandom().nextFloat() };
}

// --- Press, drag, release

void KELO_OPENGL_FINAL_FX::mouseDown(const juce::MouseEvent& event) {
    doubleClick.press();
    // Comes before the new press is recorded, because it clears `pressed`. It also ends a turn of
    // the wheel that has not yet rested, so that the turn and this press stay separate gestures.
    letGo();
    if (isAboutOpen) {  // a click anywhere closes the box and does nothing else
        isAboutOpen = false;
        return changed();
    }
    const Target target = face::targetAt(model, event.position, size());
    hover(target);
    // A right click on a knob waits for mouseUp, which opens the lock menu if the press has not
    // become a drag.
    const bool isLocking = lockMode == face::usersLock;
    if (isLocking && isRight(event) && target.kind != Target::knob)  // a knob may still be dragged
        return openLockMenu();
    const FFX_Element* const element = model.find(target.element);
    if (element == nullptr || !face::isEditable(*element)) return;

    // A double-click on a knob is one action, though its first press may already have woken something.
    const bool isSecondPress = event.getNumberOfClicks() == 2 && target.kind == Target::knob && doubleClick.isMeant();
    // Only a click count of exactly 2 joins the action before it; a third quick click counts 3 and
    // begins its own.
    if (!isSecondPress) moves.beginAction();
    pressed = target;
    pressedAt = event.position;
    changed();
    if (target.kind == Target::knob) {
        if (!learning.isOn) return pressKnob(event);
        // With `pressed` empty, mouseDrag and mouseUp find nothing to act on, so a press that
        // teaches a control can't turn it as well.
        pressed = {};
        return learn(target.element, event.mods);
    }
    // Locking goes before learning. While learning, only keys respond here; a press on a curve or
    // a range bar is swallowed.
    if (isLocking || learning.isOn || target.isRangeBar()) {
        if (isLocking)
            changeLocks([index = static_cast<std::size_t>(target.element)](UserLocks& locks) { locks[index] ^= true; });
        else if (learning.isOn && target.kind == Target::key && !isRight(event))
            learn(target.element, event.mods);
        // In ordinary use a range bar stays pressed, and barStart keeps its window as it was at
        // the press. dragBar works from that start and the whole way moved, so nothing adds up
        // from event to event.
        if (isLocking || learning.isOn) pressed = {};
        barStart = model.spanOf(target.element);
        return;
    }
    if (target.isCurve())
        pressCurve(target, isRight(event) || target.kind == Target::menuGrip);
    else if (!isRight(event))
        pressKey(target);
}

void KELO_OPENGL_FINAL_FX::pressKnob(const juce::MouseEvent& event) {
    const int steps = moves.stepsOf(pressed.element);
    // The position, the steps and the last flag are fixed at the press and hold for the whole
    // drag. The flag can be true only for a knob with 0 steps, pressed with Shift or as a right
    // click; pressing Shift later changes nothing.
    drag = { moves.positionOf(pressed.element), steps, steps == 0 && (event.mods.isShiftDown() || isRight(event)) };
    // A right click may only open a menu, and a click in lock mode only locks, so neither wakes
    // anything yet. If the press becomes a drag, mouseDrag wakes it then.
    if (lockMode != face::usersLock && !isRight(event)) wake(pressed.element);
}

void KELO_OPENGL_FINAL_FX::mouseDrag(const juce::MouseEvent& event) {
    doubleClick.drag(event);
    if (pressed.isRangeBar()) return dragBar(event);
    if (pressed.kind != Target::knob) return;
    const bool isLocking = lockMode == face::usersLock;
    constexpr int clickInLockMode = 17;  // pixels: a click locks here, so turning needs a clear movement
    // Normally a single pixel starts the drag. In lock mode 17 pixels still count as a click and
    // 18 start it. Once it has started the distance is no longer tested, so the pointer may come
    // back close to where it began.
    if (!isDragging && event.getDistanceFromDragStart() <= (isLocking ? clickInLockMode : 0)) return;
    if (!std::exchange(isDragging, true)) {
        wake(pressed.element);
        if (context.preferences[Preference::hideMouse]) {
            // The source is remembered so that letGo can free the same mouse. The second argument,
            // false, hides the pointer at once and not only when it leaves the screen.
            hiddenMouse = event.source;
            hiddenMouse->enableUnboundedMouseMovement(true, false);
        }
    }
    moves.move(pressed.element, drag.valueAt(event.getDistanceFromDragStartY()));
    changed();
}

void KELO_OPENGL_FINAL_FX::dragBar(const juce::MouseEvent& event) {
    const FFX_Element* const curve = model.find(pressed.element);
    if (curve == nullptr) return;
    const auto place = face::placeOf(*curve, size());
    constexpr float tooSmall = 3.0f;
    // The way is divided by these sizes below. In a place 3 pixels high, one pixel would already
    // be a third of the range.
    if (place.getWidth() <= tooSmall || place.getHeight() <= tooSmall) return;
    const auto way = event.position - pressedAt;
    // Movement becomes a share of the curve's own size: 50 pixels down on a curve 200 high give
    // 0.25.
    const float across = way.x / place.getWidth(), down = way.y / place.getHeight();
    // The exchange stands first in the condition so that isDragging is set whichever part of the
    // bar is held. The new offset is written into barStart itself, so later events of this drag
    // start from the middle too.
    if (!std::exchange(isDragging, true) && pressed.kind == Target::rangeHandle && barStart.range >= 1.0f)
        barStart.offset = 0.5f;  // the full range has no offset: it starts from the middle
    setWindow(pressed.element, pressed.kind == Target::rangeHandle ? face::barDragged(barStart, across, down)
                               : pressed.kind == Target::upperEnd  ? face::upperEndDragged(barStart, down)
                                                                   : face::lowerEndDragged(barStart, down));
}

// A window is held by two other controls, the sources of its range and offset. The range must
// first be turned into a position of its control, while the offset is used as it is. The moves
// stay open until letGo, so each caller has to see that it follows.
void KELO_OPENGL_FINAL_FX::setWindow(int curve, face::Span span) {
    moves.move(model.rangeSourceOf(curve), model.reachOf(curve).positionFor(span.range));
    moves.move(model.offsetSourceOf(curve), span.offset);
    changed();
}

void KELO_OPENGL_FINAL_FX::mouseUp(const juce::MouseEvent& event) {
    // Copied first, because letGo clears both.
    const Target released = pressed;
    const bool wasDragged = isDragging;
    letGo();
    if (released.kind != Target::knob || wasDragged) return;
    const FFX_Element* const knob = model.find(released.element);
    if (knob == nullptr) return;
    if (lockMode == face::usersLock) {
        if (isRight(event)) return openLockMenu();
        return changeLocks(
            [index = static_cast<std::size_t>(released.element)](UserLocks& locks) { locks[index] ^= true; });
    }
    // A left click without movement has nothing left to do, since pressKnob has already woken what
    // was asleep.
    if (!isRight(event)) return;
    // A knob that morphs a curve opens that curve's menu, whatever the preference says. Dynamic
    // curves and knobs without a curve get the choice menu, and only if the preference is on.
    const int curve = model.morphPartnerOf(released.element);
    if (const FFX_Element* melted = model.find(curve); melted != nullptr && !face::hasTag(*melted, face::Tag::dynamic))
        openShapeMenu(curve);
    else if (context.preferences[Preference::rightClickMenu])
        openChoiceMenu(released.element);
}

/// Also when the window hides or closes, or another press begins, so that no gesture stays open and no key stays down.
void KELO_OPENGL_FINAL_FX::letGo() {
    // Asked before endAll closes the gestures, since it decides below whether the preset counts as
    // edited.
    const bool hasMoved = moves.isOpen();
    // The key is remembered by host parameter and looked up again here. The exchange makes sure it
    // is released once, however often letGo runs.
    if (const int key = model.findByHostParam(std::exchange(heldKey, -1)); key >= 0) moves.set(key, 0.0f);
    const FFX_Element* const element = model.find(pressed.element);
    // Only a knob that was really dragged springs back; one turned by the wheel isn't in `pressed`
    // and keeps its value. The return follows endAll, so it lies outside the drag's gesture, and
    // it leaves no undo step of its own.
    const bool springs =
        isDragging && element != nullptr && face::isKnob(*element) && face::hasTag(*element, face::Tag::springsBack);
    moves.endAll();
    if (springs) moves.set(pressed.element, element->defaultValue, face::Moves::withoutUndo);
    if (hasMoved) tellEdited();
    pressed = {};
    isDragging = false;
    turned = -1;
    if (auto mouse = std::exchange(hiddenMouse, std::nullopt)) {  // the pointer reappears where the drag began
        mouse->enableUnboundedMouseMovement(false);
        mouse->setScreenPosition(mouse->getLastMouseDownPosition());
    }
    changed();
}

// --- Keys

void KELO_OPENGL_FINAL_FX::pressKey(const Target& target) {
    // The caller must have checked that the element exists; mouseDown does.
    const FFX_Element& element = *model.find(target.element);
    const int count = face::gridOf(element).count();
    const bool isToggle = element.styleValues[Style::isToggle] > 0.5f, hasWoken = wake(target.element);
    bool hasChanged = false;
    if (count > 1) {
        // The press fell between the buttons. What it woke stays awake.
        if (target.button < 0) return;
        hasChanged = moves.set(target.element, positionOfStep(target.button, count));
    } else {
        // A toggle that is on but asleep stays on when the press wakes it: its position is 1,
        // hasWoken is true, and 1 is set again. The next press finds nothing asleep and sets 0. A
        // key that isn't a toggle goes to 1 at each press, and letGo takes it back to 0.
        const bool turnsOn = !isToggle || moves.positionOf(target.element) < 0.5f || hasWoken;
        hasChanged = moves.set(target.element, turnsOn ? 1.0f : 0.0f);
        if (!isToggle) heldKey = element.hostParamIndex;
        if (turnsOn && hasChanged) lightUp(target.element);
    }
    // Choosing the button that is already chosen ends here. Whatever wake switched on has been
    // reported by wake itself.
    if (!hasChanged) return;
    if (face::hasTag(element, face::Tag::updatesAll)) post(command::RestartModulation());
    post(command::ResendValueTexts());
    if (face::isInPresets(element) && !face::hasTag(element, face::Tag::theme)) tellEdited();
}

/// Touching a control that sleeps switches on what it needs.
bool KELO_OPENGL_FINAL_FX::wake(int element) {
    // The list is taken before the first master is switched on, as each switch can change what
    // counts as asleep.
    const auto sleeping = model.sleepingMastersOf(element);
    for (const int master : sleeping) {
        moves.set(master, 1.0f);
        post(command::RestartModulation());
        lightUp(master);
    }
    if (!sleeping.empty()) {
        post(command::ResendValueTexts());
        tellEdited();
    }
    // Callers need the answer: pressKey so as not to switch off what has just woken, pressCurve to
    // stop there.
    return !sleeping.empty();
}

void KELO_OPENGL_FINAL_FX::lightUp(int element) {
    const float* const style = model.find(element)->styleValues;
    if (style[Style::wakes] <= 0.5f) return;
    // One element glows at a time. If several masters wake, the last one keeps the light, and a
    // key lit afterwards by pressKey takes it over.
    wakingElement = element;
    wakingLevel = 1.0f;
    // The added 0.05 keeps the fall above zero: a style value of 0 gives 0.5, and 1 gives 10.5.
    wakingFall = 10.0f * (style[Style::wakingFall] + 0.05f);
    changed();
}

void KELO_OPENGL_FINAL_FX::pressCurve(const Target& target, bool wantsMenu) {
    // A curve is never held, so the drag and release that follow must find nothing.
    pressed = {};
    // The press that wakes a curve does only that; the menu or the editor takes another press.
    if (wake(target.element)) return;
    if (wantsMenu) return openShapeMenu(target.element);
    const FFX_Element& curve = *model.find(target.element);
    post(command::OpenShapeEditor{ .generator = { 0, curve.level, 0, curve.index } });
    tellParent(*this, EditorCommand::blackFlash);
}

// --- Double-click and wheel

void KELO_OPENGL_FINAL_FX::mouseDoubleClick(const juce::MouseEvent& event) {
    if (!doubleClick.isMeant() || isAboutOpen || learning.isOn || lockMode == face::usersLock || isRight(event)) return;
    const Target target = face::targetAt(model, event.position, size());
    const FFX_Element* const element = model.find(target.element);
    if (element == nullptr || !face::isEditable(*element)) return;
    if (target.kind == Target::knob) {
        letGo();
        wake(target.element);
        if (const auto value = face::doubleClicked(*element, stepContext(target))) {
            // Asked before the value is set, because the step may be the last one and leave none
            // to take. A new value that isn't a step is set without a flash.
            if (face::canStep(*element, stepContext(target))) {
                flashed = target;
                stepFlash.value = 1.0f;
            }
            if (moves.set(target.element, *value)) tellEdited();
        }
        post(command::ResendValueTexts());
    } else if (target.isRangeBar()) {
        letGo();
        // With a window from 0.2 to 0.6, the upper end gives 0.2 to 1 and the lower end 0 to 0.6.
        const face::Span span = model.spanOf(target.element);
        // The handle opens the whole range, an end opens its own side.
        setWindow(target.element, target.kind == Target::rangeHandle ? face::Span()
                                  : target.kind == Target::upperEnd  ? face::Span::between(span.bottom(), 1.0f)
                                                                     : face::Span::between(0.0f, span.top()));
        // setWindow leaves its moves open. This second letGo closes them and, finding them open,
        // reports the edit.
        letGo();
    }
    changed();
}

void KELO_OPENGL_FINAL_FX::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) {
    const Target target = face::targetAt(model, event.position, size());
    const FFX_Element* const knob = model.find(target.element);
    const bool isFree =
        !isAboutOpen && !learning.isOn && lockMode != face::usersLock && pressed.kind == Target::nothing;
    // The order matters: the knob is dereferenced only after the target has proved to be one.
    // Otherwise the event goes on to the parent component.
    if (!context.preferences[Preference::mouseWheel] || !isFree || target.kind != Target::knob ||
        !face::isEditable(*knob))
        return Component::mouseWheelMove(event, wheel);
    if (turned != target.element) {
        // letGo ends the turn of the previous knob and resets `turned`, so the new one is entered
        // afterwards. wheelRest is carried from event to event within a turn and must not pass
        // from one knob to the next.
        letGo();
        moves.beginAction();
        turned = target.element;
        wheelRest = 0.0f;
    }
    wake(turned);
    // One turn is one gesture: it ends when the wheel has rested.
    constexpr double restMs = 400.0;
    // Each event puts the end off again: with events at 0 and 300 ms, the turn ends at 700.
    wheelEndMs = face::nowMs() + restMs;
    moves.move(turned, face::wheelMove(moves.positionOf(turned), moves.stepsOf(turned),
                                       { wheel.deltaY, wheel.isReversed, wheel.isSmooth, event.mods.isShiftDown() },
                                       wheelRest));
    changed();
}

// --- MIDI learn

void KELO_OPENGL_FINAL_FX::learn(int element, juce::ModifierKeys keys) {
    const FFX_Element& control = *model.find(element);
    // Learning ties a controller to a host parameter, so a control without one can't take part.
    if (control.hostParamIndex < 0) return;
    // With nothing learned yet, Alt is ignored and the click learns as usual.
    if (keys.isAltDown() && !learning.map.empty())
        return context.prompts.confirm(*this, "Confirm Clearing All MIDI Learned Controls?",
                                       "Click OK to proceed with removing current MIDI learning assignments.",
                                       [this](bool isOk) {
                                           if (isOk) post(command::ForgetMidiMap());
                                       });
    // Shift forgets the control. A click on the one already waiting calls the waiting off: both
    // flags are false and `waiting` becomes -1. A click on another control moves the waiting
    // there.
    const bool forgets = keys.isShiftDown(), learns = !forgets && learning.waiting != element;
    learning.waiting = learns ? element : -1;
    learning.phase = 0.0f;
    // Sent in all three cases, so that the engine also hears when learning is called off.
    post(command::LearnControl{ .generator = { 0, control.level, 0, control.index },
                                .hostParam = control.hostParamIndex,
                                .forgets = forgets,
                                .learns = learns });
    repaint();
}

void KELO_OPENGL_FINAL_FX::tellEdited() {
    tellParent(*this, EditorCommand::presetEdited);
}

}  // namespace tovex
