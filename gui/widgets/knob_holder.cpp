/*
 * Puts a knob under the name of its slot and swaps that name for a text while the knob turns. The
 * component owns the record that the knob works on through a pointer, so values set from outside
 * and values turned by the player meet in one place. Showing a text starts a countdown, which the
 * frame calls run down once the knob is let go.
 */
#include "gui/widgets/knob_holder.h"

#include "engine/dsp/toolbox/numeric.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"

namespace tovex {

KELO_KNOB_SHOW::KELO_KNOB_SHOW(int slot) : slot_index(slot) {
    knob.valueRecord = &record;
    knob.arcColourCustom = true;
    knob.arcColour = panelColour::value;
    knob.onMessage = [this](KELO_SG_KNOB::Message message) {
        // Values from outside are refused during a turn, so the ring is made to follow the pointer
        // here.
        record.shownValue = record.value;
        if (message != KELO_SG_KNOB::pressed && onChange != nullptr)
            onChange(record.value, message == KELO_SG_KNOB::released);
    };
    setInterceptsMouseClicks(false, true);  // its corners lie over other buttons
    knob.addMouseListener(this, false);
    addAndMakeVisible(knob);
}

void KELO_KNOB_SHOW::setValue(float newValue) {
    newValue = clamp01(newValue);  // drawing a pointer far outside the range would never end
    if (isHeld() || (record.value == newValue && record.shownValue == newValue)) return;
    record.value = record.shownValue = newValue;
    knob.repaint();
}

void KELO_KNOB_SHOW::showText(const juce::String& newText) {
    constexpr float longerSeconds = 0.5f;
    textSeconds = longerSeconds;
    // The same text shown again only restarts the countdown, without a repaint.
    if (std::exchange(text, newText) != newText) repaint();
}

void KELO_KNOB_SHOW::frame(float seconds) {
    // The countdown stands still during a turn, so the text outlasts the release.
    if (textSeconds <= 0.0f || isHeld()) return;
    textSeconds -= seconds;
    if (textSeconds > 0.0f) return;
    text.clear();
    repaint();
}

void KELO_KNOB_SHOW::resized() {
    // The ring fills three quarters of the knob, which can reach under the name.
    const int side = juce::roundToInt(0.77f * static_cast<float>(getHeight()));
    // At a height of 100 this is a square of 77, centred and flush with the bottom.
    knob.setBounds((getWidth() - side) / 2, getHeight() - side, side, side);
}

void KELO_KNOB_SHOW::paint(juce::Graphics& g) {
    // The slot indexes this table directly, so it must lie in 0..17.
    constexpr const char* names[] = { "In",     "Up", "Down", "Inertia", "MORPH", "Rate", "Sync",  "REC",  "Range",
                                      "Offset", "A",  "D",    "S",       "R",     "Trig", "Other", "Proc", "Mixer" };
    const float height = static_cast<float>(getHeight());
    g.setFont(editorFont(FontRole::text, 0.205f * height));
    g.setColour(juce::Colours::white.withAlpha(text.isEmpty() ? 0.5f : 0.9f));
    g.drawText(text.isEmpty() ? juce::translate(names[slot_index]) : text,
               getLocalBounds().withHeight(juce::roundToInt(0.23f * height)), juce::Justification::centred);
}

void KELO_KNOB_SHOW::mouseEnter(const juce::MouseEvent&) {
    tellParent(*this, EditorCommand::morphKnobHover);
}

}  // namespace tovex
