/*
 * Turns what the player does to an element into host gestures: the first real change opens one
 * with beginEdit, later values go to setFromEditor, and closing calls endEdit and may post the
 * starting value for undo. Open movements are stored by host parameter, not by place in the
 * element list, so `follow` can find their controls again in a new list. Each new value is also
 * set by hand in the Model, so the face shows it before the engine reports.
 */
#include "gui/face/moves.h"

#include "engine/chain/messages/view_messages.h"
#include "engine/chain/units.h"
#include "gui/face/steps.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex::face {

namespace {

/// The smallest movement of a fine drag is one step of a parameter, 0.01 percent.
bool isSameStep(float a, float b) noexcept {
    // Half a step: 0.50004 counts as equal to 0.5, while 0.5001 does not.
    return std::abs(a - b) < 0.5e-4f;
}

}  // namespace

double nowMs() {
    return juce::Time::getMillisecondCounterHiRes();
}

Moves::Moves(Model& shown, const HostParamList& all, Post sender)
    : model(shown), controls(all), post(std::move(sender)) {}

KELO_HOST_PARAM* Moves::controlOf(int element) const noexcept {
    const FFX_Element* const shown = model.find(element);
    // A missing element gives -1, which becomes the largest size_t and so fails the range check
    // below.
    const auto index = static_cast<std::size_t>(shown != nullptr ? shown->hostParamIndex : -1);
    return index < controls.size() ? controls[index].get() : nullptr;
}

float Moves::positionOf(int element) const noexcept {
    if (const KELO_HOST_PARAM* control = controlOf(element)) return control->position();
    return model.find(element) != nullptr ? model.find(element)->value : 0.0f;
}

int Moves::stepsOf(int element) const noexcept {
    const KELO_HOST_PARAM* const control = controlOf(element);
    return control != nullptr ? face::stepsOf(*model.find(element), control->HP_STEPS) : 0;
}

bool Moves::move(int element, float value, Undo undo) {
    KELO_HOST_PARAM* const control = controlOf(element);
    if (control == nullptr) return false;
    value = snapped(value, stepsOf(element));
    const FFX_Element& shown = *model.find(element);
    const int hostParam = shown.hostParamIndex;
    auto found = std::find_if(open.begin(), open.end(), [&](const Move& m) { return m.hostParam == hostParam; });
    // Within a gesture the last value sent counts, not what the host reports meanwhile.
    const float before = found != open.end() ? found->value : control->position();
    if (isSameStep(value, before)) return false;

    if (found == open.end()) {
        control->beginEdit();
        found = open.insert(open.end(), { hostParam, before, value, isInPresets(shown) ? undo : withoutUndo });
    }
    found->value = value;
    show(element, value);
    control->setFromEditor(value);  // last: the host may answer at once
    return true;
}

void Moves::show(int element, float value) {
    model.setByHand(element, value, nowMs());
    model.hold(element, true, nowMs());
    juce::String text;
    UNIT_get_LABEL(false, text, model.find(element)->unit, value);
    model.setText(element, text.toStdString());
}

void Moves::close(const Move& move) {
    KELO_HOST_PARAM& control = *controls[static_cast<std::size_t>(move.hostParam)];
    control.endEdit();
    // The exchange yields false for the first movement posted in an action and true for the later
    // ones, which joins them to one step. A movement that came back to its start posts nothing.
    if (move.undo == withUndo && !isSameStep(move.value, move.before))
        post(command::StoreKnobValue{ move.hostParam, move.before, std::exchange(hasStep, true) });
    model.hold(model.findByHostParam(move.hostParam), false, nowMs());
}

void Moves::end(int element) {
    const FFX_Element* const shown = model.find(element);
    if (shown == nullptr) return;
    const auto found =
        std::find_if(open.begin(), open.end(), [&](const Move& m) { return m.hostParam == shown->hostParamIndex; });
    if (found == open.end()) return;
    // Copied, as erase invalidates the iterator.
    const Move move = *found;
    open.erase(found);
    close(move);
}

void Moves::endAll() {
    for (const Move& move : std::exchange(open, {})) close(move);
}

bool Moves::set(int element, float value, Undo undo) {
    const bool isChanged = move(element, value, undo);
    end(element);
    return isChanged;
}

void Moves::follow() {
    // The list is taken out first, because the movements that continue are put back into it during
    // the loop.
    for (const Move& move : std::exchange(open, {})) {
        const int element = model.findByHostParam(move.hostParam);
        if (element < 0) {
            close(move);
            continue;
        }
        open.push_back(move);
        show(element, move.value);
    }
}

void Moves::forgetStarts() noexcept {
    for (Move& move : open) move.undo = withoutUndo;
}

}  // namespace tovex::face
