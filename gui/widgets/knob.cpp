/*
 * Changes a value between 0 and 1 by vertical drags, the wheel or a double-click, and draws it as
 * a ring and a pointer. The value is held in valueRecord, which must be set before any input
 * arrives; only paint checks it for null. Input runs through setValue, which sends moved, and a
 * drag or a turn of the wheel closes with released from endGesture. The frame ticks run during a
 * gesture to time the end of a wheel turn and to repeat a value held at an end of the range.
 */
#include "gui/widgets/knob.h"

#include "gui/window/editor_command.h"
#include "gui/window/look.h"

#include <cmath>
#include <numbers>

namespace tovex {
namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr float travelPerPixel = 0.0068f;    // 147 pixels from one end to the other
constexpr float wheelSeconds = 1.0f / 4.3f;  // a turn of the wheel ends this long after its last notch

juce::Rectangle<float> around(juce::Point<float> centre, float radius) {
    return juce::Rectangle<float>(2.0f * radius, 2.0f * radius).withCentre(centre);
}

}  // namespace

KELO_SG_KNOB::KELO_SG_KNOB() : ticks([this](float seconds) { frame(seconds); }) {}

KELO_SG_KNOB::~KELO_SG_KNOB() {
    // A knob destroyed in the middle of a drag still gives the pointer back and sends released.
    endGesture();
}

void KELO_SG_KNOB::send(Message message) {
    if (onMessage != nullptr)
        onMessage(message);
    else
        tellParent(*this, message);
}

void KELO_SG_KNOB::setValue(float newValue) {
    valueRecord->value = juce::jlimit(0.0f, 1.0f, newValue);
    repaint();
    // Sent even if the value is the same as before.
    send(moved);
}

bool KELO_SG_KNOB::hitTest(int x, int y) {
    const auto centre = juce::Point(getWidth(), getHeight()).toFloat() * 0.5f;
    // The radius follows the height only: about 29 at 100 by 100, where the drawn ring reaches 37.
    // Its outer rim therefore doesn't react to the mouse.
    return centre.getDistanceFrom(juce::Point(x, y).toFloat()) < 150.0f / 512.0f * static_cast<float>(getHeight());
}

void KELO_SG_KNOB::mouseDown(const juce::MouseEvent& press) {
    doubleClick.press();
    // Must come before dragging is set, or it would end the drag that starts here. The receiver
    // gets the released of the wheel before the new pressed.
    endGesture();  // of the wheel
    dragBase = lastDragValue = valueRecord->value;
    dragging = true;
    if (hideCursorOnDrag) {
        dragStartScreenPos = press.source.getScreenPosition();
        press.source.enableUnboundedMouseMovement(true);
        pointerIsHidden = true;
    }
    ticks.wake();
    send(pressed);
}

void KELO_SG_KNOB::mouseDrag(const juce::MouseEvent& drag) {
    doubleClick.drag(drag);
    // The gesture may have ended with the button still down, for example because the knob was
    // hidden.
    if (!dragging) return;
    const float distance = static_cast<float>(drag.getDistanceFromDragStartY()) * travelPerPixel;
    lastDragValue = juce::jlimit(0.0f, 1.0f, dragBase - distance);
    // Beyond an end the base moves along, so that turning back acts at once.
    if (lastDragValue == 0.0f || lastDragValue == 1.0f) dragBase = lastDragValue + distance;
    setValue(lastDragValue);
}

void KELO_SG_KNOB::mouseUp(const juce::MouseEvent&) {
    endGesture();
}

void KELO_SG_KNOB::mouseDoubleClick(const juce::MouseEvent&) {
    if (!doubleClick.isMeant()) return;
    const bool isPressed = dragging;
    // A drag that is still going on continues from the default and not from the value before it.
    dragBase = lastDragValue = valueRecord->defaultValue;
    setValue(valueRecord->defaultValue);
    if (!isPressed) send(released);  // otherwise the release that follows sends it
}

void KELO_SG_KNOB::mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails& wheel) {
    if (!wheelEnabled || dragging) return;
    const float step = wheel.deltaY * (juce::ModifierKeys::currentModifiers.isShiftDown() ? 0.05f : 0.5f);
    // Each notch starts the waiting time afresh, so a series of notches is one gesture with a
    // single released at its end. The wheel sends no pressed.
    wheelHold = 1.0f;
    ticks.wake();
    setValue(valueRecord->value + (wheel.isReversed ? -step : step));
}

void KELO_SG_KNOB::mouseExit(const juce::MouseEvent&) {
    // Leaving the knob ends a turn of the wheel early, but a drag goes on outside it.
    if (!dragging) endGesture();
    repaint();
}

void KELO_SG_KNOB::visibilityChanged() {
    if (!isVisible()) endGesture();
}

// May be called at any time and more than once: without a gesture it sends nothing. The state is
// cleared before released goes out, so a call from the receiver can't send it twice.
void KELO_SG_KNOB::endGesture() {
    if (pointerIsHidden) {
        auto mouse = juce::Desktop::getInstance().getMainMouseSource();
        mouse.enableUnboundedMouseMovement(false);
        mouse.setScreenPosition(dragStartScreenPos);
        pointerIsHidden = false;
    }
    if (!dragging && wheelHold <= 0.0f) return;
    dragging = false;
    wheelHold = 0.0f;
    ticks.sleep();
    repaint();
    send(released);
}

void KELO_SG_KNOB::frame(float seconds) {
    if (wheelHold > 0.0f) {
        // The hold falls from 1 to 0 in about 0.23 seconds; a frame of 0.02 seconds takes off
        // 0.086.
        wheelHold -= seconds / wheelSeconds;
        if (wheelHold <= 0.0f) {
            wheelHold = 1.0f;  // the gesture hasn't ended yet
            endGesture();
        }
    } else if (dragging && (lastDragValue == 0.0f || lastDragValue == 1.0f)) {
        // At an end of the range the value is sent again and again, so that nothing else takes over the control
        // meanwhile. It changes inaudibly each time, since an equal value would be ignored.
        constexpr float nudge = 0.000005f;
        const float inside = lastDragValue == 0.0f ? nudge : 1.0f - nudge;
        // At the upper end the value alternates between 1 and 0.999995. lastDragValue stays at 1,
        // so the condition above holds until the drag moves away.
        valueRecord->value = valueRecord->value == lastDragValue ? inside : lastDragValue;
        send(moved);
    }
}

float KELO_SG_KNOB::angleOf(float value) const noexcept {
    // The range runs from 126 degrees left of the top to 126 degrees right of it. A value of 0.5
    // gives 2 pi, which is the top.
    return (1.3f + 1.4f * value) * pi;  // clockwise from the top
}

void KELO_SG_KNOB::paint(juce::Graphics& g) {
    if (valueRecord == nullptr || getWidth() <= 0 || getHeight() <= 0) return;
    const KELO_SG_KNOB_VALUE& shown = *valueRecord;
    const juce::Point<float> centre = getLocalBounds().toFloat().getCentre();
    const float radius = 0.37f * static_cast<float>(std::min(getWidth(), getHeight()));

    if (shown.arcStyle == 0 || shown.arcStyle == 1) {
        const auto fillRing = [&](float from, float to, float hole, juce::Colour colour) {
            juce::Path ring;
            // The ends are put in order because style 1 also fills to the left: 0.25 gives a ring
            // from 1.65 pi up to 2 pi.
            ring.addPieSegment(around(centre, radius), std::min(from, to), std::max(from, to), hole);
            g.setColour(colour);
            g.fillPath(ring);
        };
        // A full turn and not 0, so that it agrees with angleOf(0.5).
        constexpr float top = 2.0f * pi;
        fillRing(angleOf(0.0f), angleOf(1.0f), 0.6f, juce::Colour(0xff212121));
        const juce::Colour colour = arcColourCustom ? arcColour : panelColour::value;
        if (shown.arcStyle == 1 && std::abs(shown.shownValue - 0.5f) < 0.002f)
            fillRing(top - 0.08f, top + 0.08f, 0.64f, juce::Colour(0xffcacaca));  // in the middle there is only a mark
        else
            fillRing(shown.arcStyle == 1 ? top : angleOf(0.0f), angleOf(shown.shownValue), 0.64f, colour);
    }
    if (highlighted) {
        g.setColour(juce::Colours::royalblue.withAlpha(0.21f));
        g.fillEllipse(around(centre, 0.75f * radius));
    }
    const float angle = angleOf(shown.value);
    // The angle runs clockwise from the top and y grows downwards, hence the minus: at 0.5 the
    // direction is (0, -1), straight up.
    const juce::Point direction(std::sin(angle), -std::cos(angle));
    juce::Path pointer;
    pointer.startNewSubPath(centre + direction * (0.1f * radius));
    pointer.lineTo(centre + direction * (0.5f * radius));
    g.setColour(juce::Colour(isMouseOver() || dragging ? 0xffffffff : 0xffe7e7e7));
    g.strokePath(pointer, juce::PathStrokeType(std::max(1.2f, 0.12f * radius), juce::PathStrokeType::mitered,
                                               juce::PathStrokeType::butt));
}

}  // namespace tovex
