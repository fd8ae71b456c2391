#include "gui/window/late_clicks.h"

namespace tovex {
namespace {

bool rests(const juce::MouseEvent& event) {
    constexpr float reach = 8.0f;  // pixels within which JUCE counts two clicks as a double-click
    const auto place = event.eventComponent->localPointToGlobal(event.position);
    return event.source.getLastMouseDownPosition().getDistanceFrom(place) <= reach;
}

/// How long a press can still be the second half of a double-click; 0 = it can't.
int waitFor(const juce::MouseEvent& event) {
    // What appears late can still get a press that has waited in the queue. Within the reaction time, no player can
    // have meant it.
    constexpr int latestMs = 1000, reactionMs = 150;
    const auto since = (event.eventTime - event.source.getLastMouseDownTime()).inMilliseconds();
    if (since < 0 || since > latestMs) return 0;
    return std::max(reactionMs, juce::MouseEvent::getDoubleClickTimeout() - static_cast<int>(since));
}

}  // namespace

LateClicks::LateClicks(juce::Component& owner) : window(owner) {
    setWantsKeyboardFocus(false);
    setMouseClickGrabsKeyboardFocus(false);
    setAlwaysOnTop(true);
    window.addChildComponent(this);
    window.addMouseListener(this, true);
}

LateClicks::~LateClicks() {
    window.removeMouseListener(this);
}

void LateClicks::mouseDown(const juce::MouseEvent& event) {
    if (event.originalComponent == this) return;
    pressed = event.originalComponent;
    pressTime = event.mouseDownTime;
}

/// Moving a little from a button to its neighbour doesn't count: what was pressed is still there. A press on a menu,
/// which has a window of its own, doesn't arrive here, and all that the menu uncovers has appeared.
bool LateClicks::hasAppeared(const juce::MouseEvent& event) const {
    if (event.originalComponent == pressed) return false;
    const auto place = window.getLocalPoint(nullptr, event.source.getLastMouseDownPosition());
    return pressed == nullptr || pressTime != event.source.getLastMouseDownTime() ||
           window.getComponentAt(place) != pressed;
}

void LateClicks::mouseEnter(const juce::MouseEvent& event) {
    if (event.originalComponent == this || !rests(event)) return;
    const int wait = waitFor(event);
    if (wait == 0 || !hasAppeared(event)) return;
    pressed = event.originalComponent;  // it isn't new any more when the mouse enters it from the cover
    setBounds(window.getLocalBounds());
    toFront(false);
    setVisible(true);
    startTimer(wait);
    // JUCE would only look for what lies under the mouse at the next event, which may already be the second press.
    if (auto* const peer = window.getPeer())
        peer->handleMouseEvent(event.source.getType(), event.getEventRelativeTo(&peer->getComponent()).position,
                               event.source.getCurrentModifiers(), event.pressure, event.orientation,
                               event.eventTime.toMilliseconds(), {}, event.source.getIndex());
}

void LateClicks::mouseMove(const juce::MouseEvent& event) {
    if (isVisible() && !rests(event)) timerCallback();
}

void LateClicks::timerCallback() {
    stopTimer();
    setVisible(false);
}

}  // namespace tovex
