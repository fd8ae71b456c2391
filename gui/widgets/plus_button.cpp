/*
 * Draws a disc with a plus that fades in once, brightens under the pointer and bobs while hovered,
 * and passes hovers and clicks on to the parent. Each frame advances these animations and goes to
 * sleep when none is left to run.
 */
#include "gui/widgets/plus_button.h"

#include "gui/window/editor_command.h"
#include "gui/window/on_screen.h"

#include <cmath>
#include <numbers>

namespace tovex {

KELO_FX_LOAD::KELO_FX_LOAD() : ticks([this](float seconds) { frame(seconds); }) {}

juce::Point<float> KELO_FX_LOAD::centre() const {
    return { 0.73f * static_cast<float>(getWidth()), 0.5f * static_cast<float>(getHeight()) };
}

bool KELO_FX_LOAD::hitTest(int x, int y) {
    // The radius comes from the height, that of the drawn disc from the width. At 90 by 40 both
    // are 15. The bobbing does not move the clickable area.
    return centre().getDistanceFrom(juce::Point(x, y).toFloat()) < 0.375f * static_cast<float>(getHeight());
}

void KELO_FX_LOAD::frame(float seconds) {
    if (!isSeen(*this)) return ticks.sleep();  // paint wakes it again
    // A single bar, since || would skip the glow's step while the intro still runs.
    const bool fades = intro.step(true, seconds) | glow.step(hovered, seconds);
    // Kept below 1; one turn takes about 1.1 seconds.
    if (hovered) wobble = std::fmod(wobble + 0.9f * seconds, 1.0f);
    if (fades || hovered)
        repaint();
    else
        ticks.sleep();
}

void KELO_FX_LOAD::paint(juce::Graphics& g) {
    if (intro.value < 1.0f || glow.value > 0.0f) ticks.wake();
    const float diameter = static_cast<float>(getWidth()) / 3.0f;
    const float turn = std::pow(wobble, 0.88f) * 2.0f * std::numbers::pi_v<float>;
    const auto middle = centre().translated(0.0f, hovered ? 0.04f * std::sin(turn) * diameter : 0.0f);
    const auto disc = juce::Rectangle<float>(diameter, diameter).withCentre(middle);
    g.setColour(colour.interpolatedWith(juce::Colours::white, 0.45f * glow.value).withMultipliedAlpha(intro.value));
    g.fillEllipse(disc);
    const auto arm = disc.reduced(diameter * 0.19f, diameter * 0.45f);
    g.setColour(plusColour.withMultipliedAlpha(intro.value));
    juce::Path plus;
    plus.addRectangle(arm);
    plus.addRectangle(arm.withSizeKeepingCentre(arm.getHeight(), arm.getWidth()));
    g.fillPath(plus);
}

void KELO_FX_LOAD::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    // The sine of 0 is 0, so the bobbing starts from the middle without a jump.
    wobble = 0.0f;
    ticks.wake();
    tellParent(*this, EditorCommand::plusHover);
    showHelpLine(*this, helpLine);
}
void KELO_FX_LOAD::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    showHelpLine(*this, HelpLine::none);
}
void KELO_FX_LOAD::mouseDown(const juce::MouseEvent& press) {
    tellParent(*this, press.mods.isPopupMenu() ? EditorCommand::plusRight : EditorCommand::plus);
}

}  // namespace tovex
